// The script that turns a page into a film.
import { readFileSync } from "node:fs"
import { configFile } from "../../base/disk/paths.ts"
import type { ClockConfig } from "./clock/film.ts"
import pageClock from "./clock/page-clock.ts?page"

/** No file lies there: the session answers it. */
export const CLOCK_PATH = ".zr-html/clock.js"

export function htmlClockScript(given: Partial<Omit<ClockConfig, "runtime">> = {}): string {
  const { parentOrigin, fps = 60, durationSeconds = 30, compositionNonce } = given
  checkOrigin(parentOrigin)
  // The page divides 1000 by this to get the length of a frame: 60 gives about 16.67 ms, and 0
  // would give a frame without end.
  if (!Number.isFinite(fps) || fps <= 0 || fps > 240) throw new RangeError("fps must be in (0, 240]")
  // The page counts in milliseconds, so the product must be finite too: 1e306 seconds is finite,
  // but a thousand times that is not.
  if (typeof durationSeconds !== "number" || !(durationSeconds > 0) || !Number.isFinite(durationSeconds * 1000)) {
    throw new RangeError("durationSeconds must be positive and finite")
  }
  // Read at each call, so a changed file counts from the next script on; a missing or malformed
  // one throws here.
  const runtime = JSON.parse(readFileSync(configFile("hyperframes.json"), "utf8"))
  const config: ClockConfig = { parentOrigin, fps, durationSeconds, compositionNonce, runtime }
  return `${pageClock(config)};`
}

function checkOrigin(origin: unknown): asserts origin is string {
  if (origin === "quenlomir://app") return
  if (typeof origin !== "string" || !/^https?:\/\/[^/?#\s]+$/.test(origin) || !URL.canParse(origin)) {
    throw new TypeError("parentOrigin must be an exact HTTP(S) or desktop origin")
  }
  // The page compares this text with the origin of each message, which browsers write in canonical
  // form. A capital letter in the host or a spelled-out default port would make it ignore every
  // command.
  if (new URL(origin).origin !== origin) throw new TypeError("parentOrigin must be canonical")
}
