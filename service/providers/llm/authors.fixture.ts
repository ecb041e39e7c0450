// For tests: programs and a server that stand in for the agent tools and for a chat service, and record what they get.
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { createServer, type IncomingHttpHeaders } from "node:http"
import type { AddressInfo } from "node:net"
import { delimiter, join } from "node:path"
import { json } from "node:stream/consumers"
import { after } from "node:test"
import { setTimeout as delay } from "node:timers/promises"
import { run } from "../../base/processes/run-program.ts"

export type ToolReply = {
  /** Only for a prompt that holds this text. A reply is used once, but the last that fits again and again. */
  when?: string
  /** Handed over as the tool would; a text stands as it is. */
  answer?: unknown
  /**
   * Written after the answer, so that both can be given, for instance to add noise.
   */
  stdout?: string
  stderr?: string
  exit?: number
  /**
   * The call is recorded first; then the tool neither answers nor ends, and the fields below the
   * check in the script have no effect.
   */
  hangs?: boolean
  /** Starts a child that shares its output and never ends. */
  leavesChild?: boolean
  /**
   * Writes about 10 million characters to each of the two output streams, ahead of the answer.
   */
  floods?: boolean
}
export type ToolCall = {
  tool: string
  args: string[]
  input: string
  cwd: string
  files: string[]
  /**
   * The tool's own process comes first, then the child that it left, if there is one.
   */
  pids: number[]
  trusted?: string
}

/**
 * One script serves all three names and tells them apart by its own file name. A first argument
 * other than "exec" or "-p" gets a version and leaves no record. Creating a "used-" folder
 * succeeds once, so two tools running at the same time cannot take the same reply. With two
 * replies that fit, the third call gets the second again; if none fits, the script fails before it
 * records anything. The record is renamed when complete, so that calls() does not read half a
 * file. An answer goes to the file after "-o" for codex, and to the output in an envelope for the
 * others.
 */
const TOOL = `#!${process.execPath}
const fs = require("node:fs"), path = require("node:path")
const tool = path.basename(process.argv[1]), args = process.argv.slice(2), state = path.join(__dirname, "state")
if (args[0] !== "exec" && args[0] !== "-p") return console.log("1.0.0")
const input = fs.readFileSync(0, "utf8")
const replies = JSON.parse(fs.readFileSync(path.join(state, "replies"), "utf8")).map((reply, at) => ({ ...reply, at }))
const fitting = replies.filter(({ when = "" }) => input.includes(when))
const isFresh = ({ at }) => { try { return fs.mkdirSync(path.join(state, "used-" + at)), true } catch { return false } }
const reply = fitting.find(isFresh) ?? fitting.at(-1)
const pids = [process.pid]
if (reply.leavesChild) {
  const child = require("node:child_process").spawn("sleep", ["600"], { stdio: "inherit" })
  child.unref()
  pids.push(child.pid)
}
const call = path.join(state, "call-" + process.hrtime.bigint())
fs.writeFileSync(call, JSON.stringify({ tool, args, input, cwd: process.cwd(), files: fs.readdirSync("."), pids, trusted: process.env.GEMINI_CLI_TRUST_WORKSPACE }))
fs.renameSync(call, call + ".json")
if (reply.hangs) return setInterval(() => {}, 1000)
const { answer } = reply, text = typeof answer === "string" ? answer : JSON.stringify(answer)
if (reply.floods) for (const stream of [process.stdout, process.stderr]) stream.write("no select schema ".repeat(600000))
if (answer !== undefined && tool === "codex") fs.writeFileSync(args[args.indexOf("-o") + 1], text)
else if (answer !== undefined) console.log(JSON.stringify(tool === "claude"
  ? { type: "result", subtype: "success", is_error: false, structured_output: answer, usage: { output_tokens: 7 } }
  : { session_id: "232d2edd", response: text, stats: { models: { pro: 7 } } }))
process.stdout.write(reply.stdout ?? "")
process.stderr.write(reply.stderr ?? "")
process.exitCode = reply.exit ?? 0
`

/** Puts `codex`, `claude` and `gemini` first on the PATH of this process. */
export function standInTools(root: string) {
  const bin = join(root, "bin")
  // The script looks for this folder beside itself. It is made by reply(), which therefore has to
  // come before the first prompt and before calls().
  const state = join(bin, "state")
  mkdirSync(bin, { recursive: true })
  for (const name of ["codex", "claude", "gemini"]) writeFileSync(join(bin, name), TOOL, { mode: 0o755 })
  // The former PATH stays behind the new folder, as the script needs the system's "sleep".
  process.env.PATH = `${bin}${delimiter}${process.env.PATH}`
  return {
    /** Forgets the calls so far. */
    reply(...replies: ToolReply[]) {
      // This also removes the "used-" marks, so the new replies all start fresh.
      rmSync(state, { recursive: true, force: true })
      mkdirSync(state)
      writeFileSync(join(state, "replies"), JSON.stringify(replies))
    },
    calls(): ToolCall[] {
      const names = readdirSync(state).filter(name => name.endsWith(".json"))
      // The names hold a clock reading in nanoseconds, so sorting them as text gives the order of
      // the calls while the numbers have equally many digits.
      return names.sort().map(name => JSON.parse(readFileSync(join(state, name), "utf8")))
    },
  }
}

/**
 * Looks about every 30 ms for up to 90 seconds. Zero, false and an empty text mean "not yet"; an
 * error thrown by look ends the waiting at once.
 */
export async function until<Value>(look: () => Value | Promise<Value>): Promise<NonNullable<Value>> {
  for (const end = Date.now() + 90_000; Date.now() < end; await delay(30)) {
    const found = await look()
    if (found) return found
  }
  throw new Error(`never came true: ${look}`)
}

/** A process that only waits to be reaped counts as ended. */
export async function allEnded(calls: ToolCall[]): Promise<void> {
  const pids = calls.flatMap(({ pids }) => pids).join()
  // When ps fails, as it does if none of the processes is left, the error stands in for the result
  // and its stdout is read instead.
  const states = () => run("ps", ["-o", "stat=", "-p", pids]).catch(none => none)
  // A state such as "S" on any line keeps the waiting going; "Z" or no line at all ends it.
  await until(async () => !/^\s*[^Z\s]/m.test((await states()).stdout))
}

/**
 * A body is sent as it stands and wins over content, which is wrapped in the form of a chat
 * completion.
 */
export type ChatReply = { content?: unknown; body?: string; status?: number; headers?: object; hangs?: boolean }

/**
 * The server has no reply at first: reply() must be called before a request arrives.
 */
export async function standInChat() {
  let replies: ChatReply[] = []
  const requests: { url?: string; headers: IncomingHttpHeaders; body: any }[] = []
  const server = createServer(async (request, response) => {
    requests.push({ url: request.url, headers: request.headers, body: await json(request) })
    // Replies are used up in order, but the last one stays and answers all further requests.
    const { content, body, status = 200, headers, hangs } = replies.length > 1 ? replies.shift()! : replies[0]
    // A hanging request is recorded but gets not even headers, so the client has to give up by
    // itself.
    if (!hangs)
      response.writeHead(status, { ...headers }).end(body ?? JSON.stringify({ choices: [{ message: { content } }] }))
  })
  // Port 0 lets the system pick a free one, so test files can run side by side.
  await new Promise<void>(resolve => server.listen(0, "127.0.0.1", resolve))
  // Closing alone would wait for the hanging requests; their connections have to be cut as well.
  after(() => server.close().closeAllConnections())
  const host = `127.0.0.1:${(server.address() as AddressInfo).port}`
  const reply = (...given: ChatReply[]) => {
    replies = given
    // Emptied in place, because the caller holds this same array.
    requests.length = 0
  }
  return { host, baseUrl: `http://${host}/v1/chat/completions`, requests, reply }
}

export const TIDES =
  "# 潮汐\n\n潮水一天涨落两次，是月亮拉着它走。\n\n海边的人按潮水安排一天：退潮时赶海，涨潮时出船，几百年都是这样过来的。"

/** A storyboard of built-in components, with a null for all that it leaves out, as a model writes it. */
export function draftedTides(quote = "潮水一天涨落两次") {
  // Turns "kicker bullets" into { kicker: null, bullets: null }.
  const nulls = (names: string) => Object.fromEntries(names.split(" ").map(name => [name, null]))
  const scene = (id: string, title: string, narration: string) => ({
    ...nulls("kicker bullets sourceFigure assets hold transition clip duration lyricRange"),
    ...{ id, title, narration, sourceQuote: quote },
    component: {
      id: "motion.symbol",
      version: null,
      params: { ...nulls("nodes metrics transitionVisual"), visual: "globe" },
    },
  })
  return {
    ...nulls("subtitle sourceTitle sourceUrl music soundtrack palette"),
    title: "潮汐从哪里来",
    scenes: [scene("rise", "一天两次", "潮水一天涨落两次。"), scene("moon", "月亮在拉", "是月亮拉着它走。")],
  }
}
