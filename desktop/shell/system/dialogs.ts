// The system's dialogs, shown by zenity.
import { type ChildProcess, spawn } from "node:child_process"
import { once } from "node:events"
import { join } from "node:path"
import { text } from "node:stream/consumers"
import { errorSaying } from "../../../contracts/failure.ts"
import type { Dialogs } from "../types.ts"

export const hasDisplay = (env = process.env) =>
  process.platform !== "linux" || Boolean(env.DISPLAY || env.WAYLAND_DISPLAY)

const UNREADABLE = 255

const unavailable = (cause?: unknown) =>
  errorSaying("No dialog can be shown: it takes a display and the program zenity", {
    code: "DIALOG_UNAVAILABLE",
    status: 503,
    cause,
  })

export function createDialogs(documents: string): Dialogs & { closeAll(): void } {
  const shown = new Set<ChildProcess>()
  let isClosed = false

  /** What was chosen, or null when the dialog was left. */
  async function zenity(args: string[], env = process.env): Promise<string | null> {
    if (isClosed) return null
    // Without a display it ends exactly like a cancelled dialog.
    if (!hasDisplay()) throw unavailable()
    const child = spawn("zenity", args, { env, stdio: ["ignore", "pipe", "ignore"] })
    shown.add(child)
    try {
      const [[code], output] = await Promise.all([once(child, "close"), text(child.stdout)])
      if (isClosed) return null
      // In a locale that is not installed, or not UTF-8, it cannot read any but plain ASCII arguments.
      if (code === UNREADABLE && env === process.env) return await zenity(args, { ...env, LC_ALL: "C.UTF-8" })
      if (code !== 0 && code !== 1) throw new Error(`zenity ended with ${code}`)
      return code === 0 ? output.replace(/\n$/, "") : null
    } catch (error) {
      throw unavailable(error)
    } finally {
      shown.delete(child)
    }
  }
  // zenity reads escapes in the text even without markup: a file's name could push what it is asked about out of sight.
  const message = (kind: string, title: string, words: string, more: string[] = []) =>
    zenity([
      ...[`--${kind}`, "--no-markup", "--width=420", `--title=${title}`],
      ...[`--text=${words.replaceAll("\\", "\\\\")}`, ...more],
    ])

  return {
    async open({ title, message, defaultPath, properties, filters = [] }) {
      const patterns = (extensions: string[]) => extensions.map(end => `*.${end} *.${end.toUpperCase()}`).join(" ")
      const chosen = await zenity([
        "--file-selection",
        ...(properties.includes("openDirectory") ? ["--directory"] : []),
        ...(title ? [`--title=${[title, message].filter(Boolean).join(" · ")}`] : []),
        ...(defaultPath ? [`--filename=${defaultPath}/`] : []),
        ...filters.map(({ name, extensions }) => `--file-filter=${name} | ${patterns(extensions)}`),
      ])
      return chosen ? [chosen] : null
    },
    save: name => zenity(["--file-selection", "--save", "--confirm-overwrite", `--filename=${join(documents, name)}`]),
    async ask({ type = "question", title, message: words, detail, buttons = [], defaultId = 0, cancelId = 1 }) {
      const whole = detail ? `${words}\n\n${detail}` : words
      if (type === "warning") return message("warning", title, whole).then(() => 0)
      const other = 1 - cancelId
      const labels = [`--ok-label=${buttons[other]}`, `--cancel-label=${buttons[cancelId]}`]
      const answer = await message(
        type,
        title,
        whole,
        defaultId === cancelId ? [...labels, "--default-cancel"] : labels,
      )
      return answer === null ? cancelId : other
    },
    /** Never fails: what cannot be shown is still said. */
    async error(title, words) {
      await message("error", title, words).catch(() => console.error(`${title}: ${words}`))
    },
    /** For good: those that are shown count as left, and none opens that would outlive the application. */
    closeAll() {
      isClosed = true
      for (const child of shown) child.kill()
    },
  }
}
