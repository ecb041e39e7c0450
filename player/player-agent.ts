// The player's page for those without a pointer: tools for a browser's agent, and keys for the workbench. The tools only
// post commands to the page, so that everything takes one way. Also served by itself: it needs nothing of the player.

import { type Fields, isRecord } from "../contracts/values.ts"
import { keepsKey } from "../contracts/workbench/control-keys.ts"
import type { LiveBoot, LiveCommand, LiveNote, LiveReport, ZrLiveResult } from "../contracts/workbench/live-protocol.ts"
import { PLAYER_KEYS } from "../contracts/workbench/player-keys.ts"

type Answer = ZrLiveResult["result"]
/**
 * Without data the message carries only its type and request id, and so merely asks for the
 * player's state.
 */
type Command = (data?: LiveCommand) => Promise<Answer>

type Tool = {
  name: string
  description: string
  inputSchema: object
  annotations?: { readOnlyHint: boolean }
  execute(input?: Fields): Promise<Answer>
}

/**
 * Both methods are optional because a browser may offer the object with only a part of them.
 */
type ModelContext = {
  registerTool?(tool: Tool, options: { signal: AbortSignal }): unknown
  unregisterTool?(name: string): unknown
}

const PATIENCE_MS = 5000
const INVALID_NOTE = "Invalid note / 批注不存在或参数无效"

/**
 * Number.isFinite doesn't convert, so "3" fails along with NaN and Infinity. Zero passes.
 */
const isSecond = (value: unknown): value is number => Number.isFinite(value) && (value as number) >= 0

function playerTools(command: Command): Tool[] {
  const seconds = { type: "number", minimum: 0 }
  // additionalProperties comes last, so that nothing in more can replace it.
  const input = (properties = {}, more = {}) => ({ type: "object", properties, ...more, additionalProperties: false })
  return [
    {
      name: "sorvane_now",
      description:
        "读取当前秒、总秒、播放状态、作品及工程路径。Read current seconds, duration, playing state, work ID and project path.",
      inputSchema: input(),
      annotations: { readOnlyHint: true },
      execute: () => command(),
    },
    {
      name: "sorvane_seek",
      description:
        "跳到指定秒（按帧取整，越界停在最后一帧）。Seek to seconds, rounded to a frame and clamped to the last frame.",
      inputSchema: input({ seconds }, { required: ["seconds"] }),
      // The value is tested here even though the schema describes it. As the function is async,
      // the throw reaches the agent as a rejected promise.
      async execute(given) {
        if (!isSecond(given?.seconds)) throw Error("Invalid seconds / 秒数无效")
        return command({ seekSeconds: given.seconds })
      },
    },
    {
      name: "sorvane_play",
      description: "播放当前作品。Play the current work.",
      inputSchema: input(),
      execute: () => command({ action: "play" }),
    },
    {
      name: "sorvane_pause",
      description: "暂停当前作品。Pause the current work.",
      inputSchema: input(),
      execute: () => command({ action: "pause" }),
    },
    {
      name: "sorvane_select_note",
      description:
        "按从零开始的批注序号或秒数选中批注；无该秒批注时仅定位。Select a note by zero-based index or seconds; seek only if no note matches the second.",
      inputSchema: input(
        { index: { type: "integer", minimum: 0 }, seconds },
        { oneOf: [{ required: ["index"] }, { required: ["seconds"] }] },
      ),
      // Passed on as it came: selectPlayerNote tests it where the message is received, and a bad
      // selection comes back as an error in the answer.
      execute: given => command({ selectNote: given as LiveCommand["selectNote"] }),
    },
  ]
}

/** The interface is experimental and may be forbidden: nothing about it may stop the film. */
async function attempt(call: () => unknown): Promise<boolean> {
  try {
    // Awaited inside the try, so that a call which throws at once and one whose promise rejects
    // later both end as false.
    await call()
    return true
  } catch {
    return false
  }
}

function modelContext(): ModelContext | undefined {
  type Holder = { modelContext?: ModelContext }
  try {
    return (document as Holder).modelContext ?? (navigator as Holder).modelContext
  } catch {
    return undefined
  }
}

/**
 * Shared by claimModelContext, which fills it, and connectPlayerAgent, which prefers it: after the
 * claim, the page's own property reads undefined.
 */
let claimed: ModelContext | undefined

/** What a scene offered as a tool, the browser's agent would take for the player's: only the player may offer any. */
export function claimModelContext(): void {
  // The context has to be read before the loop hides it. On a second call the first one is kept,
  // as by then there is nothing left to find.
  claimed ??= modelContext()
  for (const holder of [Document.prototype, Navigator.prototype, document, navigator]) {
    // Reflect.defineProperty answers false where a property can't be redefined, while
    // Object.defineProperty would throw and break off the loop.
    if ("modelContext" in holder) Reflect.defineProperty(holder, "modelContext", { value: undefined })
  }
}

export function connectPlayerAgent(): { command: Command; dispose(): void } {
  // Holds the open requests by id. An answer, the timeout and dispose all end a request through
  // its settle function, which also removes the entry, so each promise is settled once.
  const pending = new Map<string, (outcome: Answer | Error) => void>()
  const closing = new AbortController()
  const registered: string[] = []
  let requests = 0

  const command: Command = data =>
    new Promise((resolve, reject) => {
      // The id stands last in the message, after the spread data, so a field of the same name in
      // the data can't replace it.
      const requestId = `sorvane-${++requests}`
      const settle = (outcome: Answer | Error) => {
        clearTimeout(timer)
        pending.delete(requestId)
        if (outcome instanceof Error) reject(outcome)
        else resolve(outcome)
      }
      // An answer that comes after this finds no entry in pending and is ignored.
      const timer = setTimeout(() => settle(Error("Player did not respond / 播放器未响应")), PATIENCE_MS)
      pending.set(requestId, settle)
      // The page's own origin may be opaque, and then it has no name to be addressed by.
      window.postMessage({ type: "zr-live", ...data, requestId }, "*")
    })

  function takeAnswer({ source, origin, data }: MessageEvent) {
    // Only messages that this window posted to itself count. The commands arrive here as well and
    // are passed over by their type.
    if (source !== window || origin !== window.origin || data?.type !== "zr-live-result") return
    pending.get(data.requestId)?.(data.error ? Error(data.error) : data.result)
  }

  const context = claimed ?? modelContext()
  // Where tools can't be registered the list is empty, but command still works.
  for (const tool of context?.registerTool ? playerTools(command) : []) {
    void attempt(() => context?.registerTool?.(tool, { signal: closing.signal })).then(isDone => {
      // A name is noted only once its registration has succeeded. One that completes after dispose
      // is left out, as the aborted signal has already withdrawn it.
      if (isDone && !closing.signal.aborted) registered.push(tool.name)
    })
  }
  window.addEventListener("message", takeAnswer)

  return {
    command,
    dispose() {
      // Aborted first, so that a registration still under way sees it and adds no name to the list
      // that is emptied next.
      closing.abort()
      for (const name of registered.splice(0)) void attempt(() => context?.unregisterTool?.(name))
      window.removeEventListener("message", takeAnswer)
      // Callers still waiting are rejected now, not after the five seconds. Each settle deletes
      // its own entry during the loop, which a Map allows.
      for (const settle of pending.values()) settle(Error("Player closed / 播放页已关闭"))
    },
  }
}

type NoteSelection = { index: number | null; id?: string; seconds: number }

/** By its place in the list, or by a second, at which there needn't be one. */
export function selectPlayerNote(selection: unknown, notes: readonly LiveNote[], fps: number): NoteSelection {
  const noteAt = (index: number) => ({ index, id: notes[index].id, seconds: notes[index].t })
  if (!isRecord(selection)) throw Error(INVALID_NOTE)
  const { index, seconds } = selection
  if ("index" in selection) {
    // A selection with both fields is refused, not guessed at. So are 1.5, -1 and an index past
    // the end of the list.
    if ("seconds" in selection || !Number.isInteger(index) || !notes[index as number]) throw Error(INVALID_NOTE)
    return noteAt(index as number)
  }
  if (!isSecond(seconds)) throw Error(INVALID_NOTE)
  // Half a frame either way counts as the same second: at 30 fps that is about 0.017, so a note at
  // 2 is found by 2.01 but not by 2.02. A missing entry yields NaN and never matches.
  const found = notes.findIndex(note => Math.abs(note?.t - seconds) < 0.5 / fps)
  return found < 0 ? { index: null, seconds } : noteAt(found)
}

type CommandContext = {
  local: boolean
  player: { getCurrentFrame(): number; isPlaying(): boolean } | null
  boot: LiveBoot
  durationInFrames: number
  notes: readonly LiveNote[]
  report(report: LiveReport): void
}

/** A selected note becomes the message's `seekSeconds`. Answers whether the rest of the message may be applied. */
export function handlePlayerAgentCommand(message: Fields, context: CommandContext): boolean {
  const { local, player, boot, durationInFrames, notes, report } = context
  const { fps } = boot.project
  let error: string | undefined
  if ("selectNote" in message) {
    try {
      const selected = selectPlayerNote(message.selectNote, notes, fps)
      // The message is changed in place, so the caller must apply seekSeconds after this call, not
      // before. If the selection is invalid, neither this nor the report happens.
      message.seekSeconds = selected.seconds
      report({ kind: "select-note", ...selected })
    } catch {
      error = INVALID_NOTE
    }
  }

  const { requestId } = message
  // Other messages can still be applied, but they get no answer.
  if (local && typeof requestId === "string") {
    // The state is read a frame later, after this function has returned, so the caller can apply
    // the rest of the message first and the answer can show its effect.
    requestAnimationFrame(() => {
      const result = {
        seconds: (player?.getCurrentFrame() ?? 0) / fps,
        durationSeconds: durationInFrames / fps,
        playing: player?.isPlaying() ?? false,
        jobId: boot.jobId ?? null,
        path: boot.sourcePath ?? null,
      }
      // The state goes along even with an error, but takeAnswer then rejects the command and drops
      // it.
      const answer: ZrLiveResult = { type: "zr-live-result", requestId, ...(error && { error }), result }
      window.postMessage(answer, "*")
    })
  }
  return !error
}

/** The workbench decides what a key does, also while the player has the focus. */
export function playerKeyHandler(report: (report: LiveReport) => void): (event: KeyboardEvent) => void {
  // The order of the tests matters: saving and leaving full screen come before the test for text
  // fields and so work while typing, whereas undo, submit and the player's keys come after it.
  return event => {
    // While an input method is composing, Enter and the like belong to it.
    if (event.isComposing || event.defaultPrevented) return
    const { shiftKey, altKey } = event
    // Some key events carry no key, as when a browser fills in a field. Lower case makes the
    // comparisons independent of Shift and Caps Lock.
    const key = event.key?.toLowerCase()
    const withCommand = event.metaKey || event.ctrlKey
    const target = event.target as Partial<Element> | null
    const handOver = (pressed: { key: string; shiftKey?: boolean }) => {
      report({ kind: "key", ...pressed })
      event.preventDefault()
    }

    if (withCommand && key === "s") return handOver({ key: "save" })
    // Outside full screen, Escape falls through to the tests below like any other key.
    if (key === "escape" && !withCommand && !altKey && document.fullscreenElement) {
      void attempt(() => document.exitFullscreen())
      return event.preventDefault()
    }
    if (target?.closest?.('input, textarea, select, [contenteditable="true"]')) return
    // Space and Enter must press the focused button. Handed over, their default would be prevented
    // and the button would do nothing.
    if ((key === " " || key === "enter") && !withCommand && target?.closest?.('button[name^="sorvane_"]')) return
    if (!withCommand && keepsKey(target, key ?? "")) return
    if (withCommand && !shiftKey && !altKey && key === "z") return handOver({ key: "undo" })
    if (withCommand && !shiftKey && !altKey && key === "enter") return handOver({ key: "submit" })
    // Shift is passed along and not tested, so the workbench can tell the two cases apart.
    // Combinations with Alt, Ctrl or Meta that got this far stay with the browser.
    if (!withCommand && !altKey && PLAYER_KEYS.has(key)) handOver({ key, shiftKey })
  }
}
