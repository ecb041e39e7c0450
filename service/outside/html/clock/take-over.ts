// How the clock puts itself in the place of what the browser offers.
import { hint, used } from "./report.ts"

export function attempt(code: string, detail: string, action: () => void) {
  try {
    action()
  } catch {
    hint(code, detail)
  }
}

export function replace(owner: object, name: string, value: unknown) {
  attempt(`CLOCK_PATCH_${name}`, `${name} 无法接管；仍可预览。`, () => {
    Object.defineProperty(owner, name, { value, configurable: true, writable: true })
  })
}

export function use<Value>(name: string, value: Value): Value {
  used.add(name)
  return value
}
