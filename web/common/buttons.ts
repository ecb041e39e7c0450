import { byId, whileDisabled } from "./elements.ts"
import { report } from "./toast.ts"

/** A button that acts once at a time, and says why it could not. */
export function onClick(id: string, action: () => unknown, explain?: (error: Error) => string): void {
  const button = byId<HTMLButtonElement>(id)
  button.addEventListener("click", () => whileDisabled(button, action).catch(error => report(error, explain)))
}
