/*
 * Turns three kinds of DevTools events into `BrowserLog` records with a type, a text and a list of
 * places, and hands them to `onLog` as they come. Console arguments are rendered by `textOf`, and
 * uncaught exceptions pass through `errorFromException`. The caller ends it with the function that
 * comes back, which removes the same three listeners.
 */
import type { BrowserLog, RenderPage } from "../types.ts"
import { errorFromException } from "./errors.ts"

type CallFrame = { url: string; lineNumber: number; columnNumber: number }
type RemoteValue = {
  type: string
  subtype?: string
  value?: unknown
  unserializableValue?: string
  description?: string
  preview?: { subtype?: string; overflow: boolean; properties: { name: string; type: string; value?: string }[] }
}

/** Every console line of the page, what the browser itself reports and uncaught errors, in the order they arise. */
export async function watchConsole(page: RenderPage, onLog: (log: BrowserLog) => void): Promise<() => void> {
  const onConsole = ({ type, args, stackTrace }: any) =>
    onLog({ type, text: args.map(textOf).join(" "), stackTrace: places(stackTrace) })

  const onEntry = ({ entry }: any) => {
    // Without a stack, the entry's own address is the one place; there is no column for it, so
    // that is 0.
    const place = entry.url ? [{ url: entry.url, lineNumber: entry.lineNumber ?? 0, columnNumber: 0 }] : []
    const stackTrace = entry.stackTrace ? places(entry.stackTrace) : place
    onLog({ type: entry.level, text: entry.text, stackTrace })
  }

  const onException = ({ exceptionDetails }: any) => {
    const { url = "", lineNumber, columnNumber, stackTrace, text } = exceptionDetails
    const error = errorFromException(exceptionDetails)
    onLog({
      type: "error",
      text: `${text} ${exceptionDetails.exception?.subtype === "error" ? error.stack : error.message}`,
      stackTrace: stackTrace ? places(stackTrace) : [{ url, lineNumber, columnNumber }],
    })
  }

  page.cdp.on("Runtime.consoleAPICalled", onConsole)
  page.cdp.on("Log.entryAdded", onEntry)
  page.cdp.on("Runtime.exceptionThrown", onException)
  // The listeners are in place first, because enabling the log makes the browser send the entries
  // it has collected so far.
  await page.cdp.send("Log.enable")
  return () => {
    page.cdp.off("Runtime.consoleAPICalled", onConsole)
    page.cdp.off("Log.entryAdded", onEntry)
    page.cdp.off("Runtime.exceptionThrown", onException)
  }
}

function places(stackTrace?: { callFrames: CallFrame[] }): CallFrame[] {
  return (stackTrace?.callFrames ?? []).map(({ url, lineNumber, columnNumber }) => ({ url, lineNumber, columnNumber }))
}

/**
 * The order of the checks counts: null has the type object in DevTools, and NaN or a bigint comes
 * without `value`. An array [1, "a"] with a preview becomes `[1, "a"]`, and { n: 1 } becomes `{n:
 * 1}`; without a preview the description or the bare type has to do.
 */
function textOf({ type, subtype, value, unserializableValue, description, preview }: RemoteValue): string {
  if (type === "string") return String(value)
  if (subtype === "null") return "null"
  if (unserializableValue) return unserializableValue
  if (value !== undefined) return String(value)
  if (!preview || subtype === "error") return description ?? type
  const list = subtype === "array"
  const members = preview.properties.map(({ name, type, value = type }) => {
    const shown = type === "string" ? JSON.stringify(value) : value
    return list ? shown : `${name}: ${shown}`
  })
  if (preview.overflow) members.push("…")
  return list ? `[${members.join(", ")}]` : `{${members.join(", ")}}`
}
