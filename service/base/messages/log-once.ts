const said = new Set<string>()

/** For a lasting fault that every poll meets again. */
export function logOnce(message: string): void {
  if (said.has(message)) return
  said.add(message)
  console.warn(message)
}
