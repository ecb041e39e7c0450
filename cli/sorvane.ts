// The command `sorvane`. Only what a command needs is loaded: help and mistakes answer at once.
import { realpathSync } from "node:fs"
import { resolve } from "node:path"
import { fileURLToPath } from "node:url"
import { parseArgs } from "node:util"
import { COMMANDS, type Command, help, usageOf } from "./commands.ts"
import { WRONG_USAGE, wrongUsage } from "./usage.ts"

/** 0 success, 1 failure, 2 wrong usage. */
export async function main(args: string[]): Promise<number> {
  const [name, ...rest] = args
  if (!name || name === "--help" || name === "-h" || name === "help") {
    console.log(help())
    return name ? 0 : 2
  }
  const asJson = rest.includes("--json")
  try {
    if (!Object.hasOwn(COMMANDS, name)) throw wrongUsage(`没有命令 ${name}。`)
    const command = COMMANDS[name]
    const { operands, options } = readArguments(command, rest)
    if (options.help) {
      console.log(`用法：${usageOf(name)}\n${command.about}`)
      return 0
    }
    const answer = await command.run(operands, options)
    console.log(asJson ? JSON.stringify(answer.body, null, 2) : answer.text)
    return answer.body.ok === false ? 1 : 0
  } catch (error) {
    if ((error as { code?: unknown }).code !== WRONG_USAGE) {
      await report(error, asJson)
      // A signal that ended the command has set its own.
      return Number(process.exitCode ?? 1)
    }
    const hint = Object.hasOwn(COMMANDS, name) ? `用法：${usageOf(name)}` : "用 sorvane --help 查看全部命令。"
    reportMisuse((error as Error).message, hint, asJson)
    return 2
  }
}

function readArguments({ operands, options = {} }: Command, args: string[]) {
  const { values, positionals } = parsed(args, options)
  if (!values.help) {
    const missing = operands.find((operand, i) => !operand.startsWith("[") && positionals[i] === undefined)
    if (missing) throw wrongUsage(`缺少参数 ${missing}。`)
    const unknown = operands.findIndex((operand, i) => /^\w/.test(operand) && positionals[i] !== operand)
    if (unknown >= 0) throw wrongUsage(`这里只能写 ${operands[unknown]}，不能写 ${positionals[unknown]}。`)
    if (positionals.length > operands.length) throw wrongUsage(`多余的参数 ${positionals[operands.length]}。`)
  }
  return { operands: positionals, options: values as Record<string, string | boolean | undefined> }
}

function parsed(args: string[], options: NonNullable<Command["options"]>) {
  try {
    return parseArgs({
      args,
      allowPositionals: true,
      options: { ...options, json: { type: "boolean" }, help: { type: "boolean", short: "h" } },
    })
  } catch (error) {
    const { code, message } = error as NodeJS.ErrnoException
    const [option = ""] = /--?[\w-]+/.exec(message) ?? []
    throw wrongUsage(code === "ERR_PARSE_ARGS_UNKNOWN_OPTION" ? `没有选项 ${option}。` : `选项 ${option} 的值不对。`)
  }
}

function reportMisuse(message: string, hint: string, asJson: boolean): void {
  const error = { sceneId: null, path: "", code: WRONG_USAGE, message, hint, nextActions: [] }
  if (asJson) console.log(JSON.stringify({ ok: false, errors: [error], warnings: [] }, null, 2))
  else console.error(`${message}\n${hint}`)
}

/** What the system, the browser and ffmpeg say of a disk, and what its owner can do. */
const DISK_HINTS: [RegExp, string][] = [
  [/ENOSPC|no space (?:left|available)/i, "磁盘满了。腾出空间后再试一次；已有的影片没有动过。"],
  [
    /EROFS|EACCES.*\b(?:open|mkdir|rename)\b/,
    "这个位置不能写入。检查它的权限，或用 PXN_WORKSPACE（工作区）和 PXN_DATA（数据）另选文件夹。",
  ],
]

async function report(error: unknown, asJson: boolean): Promise<void> {
  const { storyboardImportError } = await import("../service/production/works/storyboard-import.ts")
  const body = storyboardImportError(error)
  for (const entry of body.errors) {
    const [, hint] = DISK_HINTS.find(([words]) => words.test(entry.message)) ?? []
    if (hint) entry.hint = hint
  }
  if (asJson) return console.log(JSON.stringify(body, null, 2))
  // A module that several scenes share is found wrong once for each of them.
  const found = new Map(
    body.errors.map(entry => [entry.file ? `${entry.file}:${entry.line} ${entry.message}` : entry, entry]),
  )
  for (const entry of found.values()) {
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
