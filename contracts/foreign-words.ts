// The service words its findings in Chinese. Who doesn't read it gets the catalogue's sentence for a finding, and of its
// own words only those that the compiler, the system or the author's code said.

const HAN = /\p{Script=Han}/u

/** A line in other words is kept whole; of a Chinese one stays what it quotes after its last colon. */
export function foreignWords(line: string): string {
  if (!HAN.test(line)) return line
  const quoted = /：([^：]+)$/.exec(line)?.[1] ?? ""
  return HAN.test(quoted) ? "" : quoted.trim()
}

type Finding = { errorKey?: unknown; runtimeCode?: unknown; code?: unknown }

/** The catalogue's keys for a finding, the most exact first. Those that only code can meet begin with "command_". */
export const findingKeys = ({ errorKey, runtimeCode, code }: Finding): string[] =>
  [errorKey, runtimeCode, code].flatMap(key => (typeof key === "string" && key ? [key, `command_${key}`] : []))
