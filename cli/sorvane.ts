// The command `sorvane`. Only what a command needs is loaded: help and mistakes answer at once.

import { realpathSync } from "node:fs"
import { resolve } from "node:path"
import { fileURLToPath } from "node:url"
import { parseArgs } from "node:util"
import { codeOf } from "../contracts/failure.ts"
import { COMMANDS, type Command, help, helpOf, usageOf } from "./commands.ts"
import { say } from "./language.ts"
import { keepServiceLog, tell } from "./service-log.ts"
import { WRONG_USAGE, wrongUsage } from "./usage.ts"

/**
 * These two count wherever they stand among the arguments, not only in first place.
 */
const HELP = ["--help", "-h"]

/** 0 success, 1 failure, 2 wrong usage. */
export async function main(args: string[]): Promise<number> {
  const [first, second] = args
  // Help that was asked for is a success. A bare call gets the same text, but ends with 2 because
  // no command was given.
  if (!first || first === "help" || HELP.includes(first)) {
    console.log(help())
    return first ? 0 : 2
  }
  // A command's name has one or two words. The group holds those that share the first word, so
  // `template` alone finds its actions although it is no command itself.
  const group = Object.keys(COMMANDS).filter(name => name.split(" ")[0] === first)
  const name = group.find(name => name === first || name === `${first} ${second}`)
  // The commands whose help or usage is shown: the one that was found, or else the whole group. It
  // is empty for an unknown word.
  const meant = name ? [name] : group
  // Comes before the arguments are parsed, so help is given even when required operands are
  // missing.
  if (meant.length && args.some(arg => HELP.includes(arg))) {
    console.log(meant.map(helpOf).join("\n\n"))
    return 0
  }
  const asJson = args.includes("--json")
  try {
    if (!name) throw unknownCommand(first, group)
    // Cuts off as many words as the name has: two for `template register`, one for `export`.
    const { operands, options } = readArguments(COMMANDS[name], args.slice(name.split(" ").length))
    const { assertCan } = await import("../service/base/channel.ts")
    assertCan("cli")
    // The log of a server is read by whoever runs it, and has its place.
    if (name !== "mcp") keepServiceLog()
    const answer = await COMMANDS[name].run(operands, options)
    if (answer) console.log(asJson ? JSON.stringify(answer.body, null, 2) : answer.text)
    // A command can answer in full and still have failed; `ok: false` in the body then decides the
    // exit code.
    return answer?.body.ok === false ? 1 : 0
  } catch (error) {
    // Misuse is recognised by its code. Other errors load their reporter only now.
    if (codeOf(error) === WRONG_USAGE) {
      reportMisuse(error as ReturnType<typeof wrongUsage>, meant, asJson)
      return 2
    }
    const { reportFailure } = await import("./report-failure.ts")
    reportFailure(error, asJson)
    // A signal that ended the command has set its own.
    return Number(process.exitCode ?? 1)
  }
}

function unknownCommand(word: string, group: string[]): Error {
  // An empty group means the first word is unknown. Otherwise the word is right and only its
  // action is missing or wrong.
  if (!group.length) return wrongUsage(`没有命令 ${word}。`, `There is no command “${word}”.`)
  const actions = group.map(name => name.split(" ")[1]).join(", ")
  return wrongUsage(`${word} 后面要写 ${actions}。`, `“${word}” is followed by: ${actions}.`)
}

function readArguments({ operands, options = {} }: Command, args: string[]) {
  // The number of operands must match exactly. With one declared and none given, `operands[0]`
  // names the missing one; with two given, `positionals[1]` is the surplus one.
  const { values, positionals } = parsed(args, options)
  const missing = operands[positionals.length]
  if (missing) throw wrongUsage(`缺少参数 ${missing}。`, `${missing} is missing.`)
  const extra = positionals[operands.length]
  if (extra !== undefined) throw wrongUsage(`多余的参数 ${extra}。`, `“${extra}” is one argument too many.`)
  return { operands: positionals, options: values as Record<string, string | boolean | undefined> }
}

function parsed(args: string[], takes: NonNullable<Command["options"]>) {
  // An option with a truthy entry takes a value, the others are switches. `json` is added with
  // null, so each command accepts it as a switch.
  const types = Object.entries({ ...takes, json: null }).map(([name, value]) => [
    name,
    { type: value ? "string" : "boolean" },
  ])
  try {
    return parseArgs({ args, allowPositionals: true, options: Object.fromEntries(types) })
  } catch (error) {
    // The option's name is taken from Node's own message, such as `--fast` from one about an
    // unknown option. It stays empty if the message names none.
    const [option = ""] = /--?[\w-]+/.exec((error as Error).message) ?? []
    throw codeOf(error) === "ERR_PARSE_ARGS_UNKNOWN_OPTION"
      ? wrongUsage(`没有选项 ${option}。`, `There is no option ${option}.`)
      : wrongUsage(`选项 ${option} 的值不对。`, `The value of ${option} is not right.`)
  }
}

function reportMisuse({ message, english }: ReturnType<typeof wrongUsage>, meant: string[], asJson: boolean): void {
  // The indent is as wide as "Usage: ", which aligns further commands of a group below the first.
  const usage = meant.map(usageOf).join("\n       ")
  const hint = usage ? `用法：${usage}` : "用 sorvane --help 查看全部命令。"
  const englishHint = usage ? `Usage: ${usage}` : "sorvane --help lists all commands."
  const error = { sceneId: null, path: "", code: WRONG_USAGE, message, hint, nextActions: [] }
  // JSON goes to standard output and carries the Chinese message; the text for people goes to
  // stderr in their language.
  if (asJson) console.log(JSON.stringify({ ok: false, errors: [error], warnings: [] }, null, 2))
  else tell(say(`${message}\n${hint}`, `${english}\n${englishHint}`))
}

/** Also when the command was started through a symbolic link. */
function isStartedProgram(): boolean {
  // When another program imports this module, the started path is that program's. `main` then does
  // not run here a second time.
  const started = process.argv[1]
  if (!started) return false
  const own = fileURLToPath(import.meta.url)
  try {
    return realpathSync(started) === realpathSync(own)
  } catch {
    // `realpathSync` throws if a path does not exist, so the plain paths are compared instead.
    return resolve(started) === own
  }
}

if (isStartedProgram()) process.exitCode = await main(process.argv.slice(2))
