// A program of the user's choice speaks.
import { type ChildProcess, spawn } from "node:child_process"
import { rm } from "node:fs/promises"
import { failure, sourceSentence } from "../../../contracts/failure.ts"
import { assertCan } from "../../base/channel.ts"
import { messageOf } from "../../base/common.ts"
import { isFile } from "../../base/disk/is-file.ts"
import { appDir } from "../../base/disk/paths.ts"
import { signalGroup } from "../../base/processes/process-group.ts"
import { registerTaskChild } from "../../base/processes/task-registry.ts"
import { isShellLine, withVariables } from "./shell-line.ts"
import { decodeTtsAudio, NORMAL_RATE, notSpoken, oneByOne, redactTtsError } from "./tts-audio.ts"
import type { SpeechSettings, TtsIdentity, TtsItem, TtsProvider } from "./types.ts"

const SHOWN_CHARACTERS = 500
/** More than is shown, so that a key at the cut is still recognised. */
const KEPT_CHARACTERS = 8000
/** For the last words of a program whose descendants keep its pipe open. */
const PIPE_GRACE_MS = 250

/**
 * A placeholder counts wherever it stands in a part, so "--file={out}" holds {out} just as a bare
 * "{out}" does.
 */
const holds = (command: string[], placeholder: string) => command.some(part => part.includes(placeholder))

export function customCommandCacheIdentity({ tts, voice }: SpeechSettings): TtsIdentity {
  const { command = [], input } = tts?.customCommand ?? {}
  // The key takes in the whole command, the way the text goes in and the voice, so a change to one
  // of them gives a new identity. A command that contains {rate} sets its own pace, and applyRate
  // is then false.
  return {
    name: "custom-command",
    key: ["custom-command", command, input, voice],
    applyRate: !holds(command, "{rate}"),
  }
}

export function createCustomCommandProvider(settings: SpeechSettings): TtsProvider {
  assertCan("customCommandTts")

  async function synthesizeOne({ text, output, voice = settings.voice ?? "" }: TtsItem): Promise<void> {
    assertCan("customCommandTts")
    // The command writes beside the output, for example to a.wav.command.wav, and decodeTtsAudio
    // makes the output from that.
    const out = `${output}.command.wav`
    try {
      // A file left by an earlier run would pass the isFile check below for a command that wrote
      // nothing.
      await rm(out, { force: true })
      await speak(settings, { text, out, voice, rate: String(settings.speechRate ?? NORMAL_RATE) })
      if (!(await isFile(out))) throw failure("SPEECH_COMMAND_SILENT")
      await decodeTtsAudio(out, output).catch(() => Promise.reject(failure("SPEECH_UNDECODABLE")))
    } catch (error) {
      await rm(output, { force: true })
      const reason = messageOf(error) || sourceSentence("SPEECH_COMMAND_UNEXPLAINED")
      throw notSpoken("SPEECH_COMMAND_FAILED", error, { text, reason }, settings)
    } finally {
      // A command may have made a directory at this path, hence recursive. With force, a missing
      // file raises no error that would hide the one being thrown.
      await rm(out, { force: true, recursive: true })
    }
  }

  const inOrder = oneByOne(synthesizeOne)
  async function synthesizeBatch(manifest: string): Promise<void> {
    assertCan("customCommandTts")
    await inOrder(manifest)
  }
  return { ...customCommandCacheIdentity(settings), synthesizeOne, synthesizeBatch }
}

const VARIABLES = { text: "SORVANE_TEXT", voice: "SORVANE_VOICE" }

type Values = Record<"text" | "out" | "voice" | "rate", string>

async function speak(settings: SpeechSettings, values: Values): Promise<void> {
  const { command = [], input, timeoutMs = 0 } = settings.tts?.customCommand ?? {}
  // The defaults make missing settings fail here too: an empty command holds no {out}, and a limit
  // of 0 is refused, as is NaN.
  if (!holds(command, "{out}") || (input !== "stdin" && input !== "arg") || !(timeoutMs > 0)) {
    throw failure("SPEECH_COMMAND_INCOMPLETE")
  }
  if (input === "arg" && !holds(command, "{text}")) {
    throw failure("SPEECH_COMMAND_TEXTLESS", { params: { placeholder: "{text}" } })
  }
  // A shell line goes through withVariables before filled, which then puts in the placeholders
  // that are left, such as {out}.
  const parts = command.map((part, index) =>
    filled(isShellLine(command, index) ? withVariables(part, VARIABLES) : part, values),
  )
  const env = { ...process.env, [VARIABLES.text]: values.text, [VARIABLES.voice]: values.voice }
  const { status, stderr } = await runInGroup(parts, { input: input === "stdin" ? values.text : "", env, timeoutMs })
  if (status !== 0) {
    // Redaction has to come before the cut. After 495 other characters a key shows as "[REDA", not
    // as its own first five characters.
    const said = redactTtsError(stderr, settings).slice(0, SHOWN_CHARACTERS)
    throw failure("SPEECH_COMMAND_ENDED", { params: { status: String(status), said } })
  }
}

/** In one pass, as a sentence may itself say "{out}". One that begins with a dash must not become an option. */
function filled(part: string, values: Values): string {
  // The replacement is a function because a replacement string would give "$&" in a sentence a
  // special meaning.
  const text = part.replace(/\{(text|out|voice|rate)\}/g, (_, name: keyof Values) => values[name])
  return /^\{(text|voice)\}/.test(part) && text.startsWith("-") ? ` ${text}` : text
}

type Running = { input: string; env: NodeJS.ProcessEnv; timeoutMs: number }

/** The command may be a wrapper: at the time limit, all that it has started ends with it. */
function runInGroup([program, ...args]: string[], { input, env, timeoutMs }: Running) {
  return new Promise<{ status: number | null; stderr: string }>((resolve, reject) => {
    // Outside Windows the child leads a process group of its own, which is what lets signalGroup
    // reach its descendants.
    const detached = process.platform !== "win32"
    let child: ChildProcess
    try {
      // Bad arguments, such as one with a null byte, make spawn throw at once; a program that
      // doesn't exist is reported later by the "error" event.
      child = spawn(program, args, { cwd: appDir(), env, detached, stdio: ["pipe", "ignore", "pipe"] })
    } catch {
      return reject(failure("SPEECH_COMMAND_NOT_STARTED"))
    }
    registerTaskChild(child, detached, program)
    const closePipes = () => {
      child.stdin?.destroy()
      child.stderr?.destroy()
    }
    let timer = setTimeout(() => {
      // Rejecting first settles the promise, so the "close" event that follows the kill can't
      // resolve it with a null status.
      reject(failure("SPEECH_COMMAND_TIMEOUT", { params: { limit: timeoutMs } }))
      signalGroup(child, "SIGKILL")
      closePipes()
    }, timeoutMs)

    let stderr = ""
    child.stderr?.setEncoding("utf8").on("data", (text: string) => {
      // Only the beginning is kept, but reading goes on, as a full pipe would block the program.
      stderr = (stderr + text).slice(0, KEPT_CHARACTERS)
    })
    child.on("error", () => {
      clearTimeout(timer)
      reject(failure("SPEECH_COMMAND_NOT_STARTED"))
    })
    // "exit" can come long before "close", which waits for the pipes to end. The time limit is
    // exchanged for the short grace period, after which the pipes are destroyed and "close" can
    // follow.
    child.on("exit", () => {
      clearTimeout(timer)
      timer = setTimeout(closePipes, PIPE_GRACE_MS)
    })
    child.on("close", status => {
      clearTimeout(timer)
      resolve({ status, stderr })
    })
    child.stdin?.on("error", () => {}).end(input) // the command may end without reading
  })
}
