// What the service logs is meant for engineers: in Chinese, with whole errors as objects. In a terminal it would stand
// between the lines that the command says to its user.
import { appendFileSync, mkdirSync } from "node:fs"
import { join } from "node:path"
import { format } from "node:util"
import { dataDir } from "../service/base/disk/paths.ts"

/** What the command itself says. */
export const tell = (line: string) => void process.stderr.write(`${line}\n`)

/** From now on the log goes to a file beside the data, each line with its time. */
export function keepServiceLog(): void {
  console.error = console.warn = (...said: unknown[]) => {
    const line = `${new Date().toISOString()} ${format(...said)}`
    try {
      mkdirSync(dataDir(), { recursive: true })
      appendFileSync(join(dataDir(), "command.log"), `${line}\n`)
    } catch {
      tell(line)
    }
  }
}
