// The command `sorvane`. Only what a command needs is loaded: help and mistakes answer at once.
import { realpathSync } from "node:fs"
import { resolve } from "node:path"
import { fileURLToPath } from "node:url"
import { parseArgs } from "node:util"
import { COMMANDS, type Command, help, usageOf } from "./commands.ts"

/** 0 success, 1 failure, 2 wrong usage. */
export async function main(args: string[]): Promise<number> {
  const [name, ...rest] = args
  if (!name || name === "--help" || name === "-h" || name === "help") {
    console.log(help())
    return name ? 0 : 2
  }
  const command = Object.hasOwn(COMMANDS, name) ? COMMANDS[name] : undefined
  if (!command) return misused(`没有命令 ${name}。用 sorvane --help 查看全部命令。`)

  const input = readArguments(command, rest)
  if (typeof input === "string") return misused(`${input}\n用法：${usageOf(name)}`)
  if (input.options.help) {
    console.log(`用法：${usageOf(name)}\n${command.about}`)
    return 0
  }
  try {
    const answer = await command.run(input.operands, input.options)
    console.log(input.options.json ? JSON.stringify(answer.body, null, 2) : answer.text)
    return answer.body.ok === false ? 1 : 0
  } catch (error) {
    await report(error, Boolean(input.options.json))
    return 1
  }
}

function misused(message: string): number {
  console.error(message)
  return 2
}

function readArguments({ operands, options = {} }: Command, args: string[]) {
  try {
    const { values, positionals } = parseArgs({
      args,
      allowPositionals: true,
      options: { ...options, json: { type: "boolean" }, help: { type: "boolean", short: "h" } },
    })
    const wanted = operands.filter(operand => !operand.startsWith("["))
    if (!values.help && positionals.length < wanted.length) return `缺少参数 ${wanted[positionals.length]}。`
    if (positionals.length > operands.length) return `多余的参数 ${positionals[operands.length]}。`
    return { operands: positionals, options: values as Record<string, string | boolean | undefined> }
  } catch (error) {
    return (error as Error).message
  }
}

async function report(error: unknown, asJson: boolean): Promise<void> {
  const { storyboardImportError } = await import("../service/production/storyboard-import.ts")
  const body = storyboardImportError(error)
  if (asJson) return console.log(JSON.stringify(body, null, 2))
  for (const entry of body.errors as Record<string, any>[]) {
    const place = [entry.sceneId, entry.path || entry.file, entry.line && `第 ${entry.line} 行`]
      .filter(Boolean)
      .join(" ")
    console.error(`${place && `${place}：`}${entry.message}（${entry.code}）`)
    if (entry.hint) console.error(`  ${entry.hint}`)
  }
}

/** Also when the command was started through a symbolic link. */
function isStartedProgram(): boolean {
  const started = process.argv[1]
  if (!started) return false
  const own = fileURLToPath(import.meta.url)
  try {
    return realpathSync(started) === realpathSync(own)
  } catch {
    return resolve(started) === own
  }
}

if (isStartedProgram()) process.exitCode = await main(process.argv.slice(2))
