// Mixes what a page says it plays. A sound that has an owner is that owner's concern: where it cannot be read, the film
// goes on without it, and a line among the page's own tells whose it was.
import { mkdtemp, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import type { SoundUse } from "../../timeline/film-page.ts"
import { pageMayLoad } from "../media-access.ts"
import type { RenderBrowser, RenderCallOptions } from "../types.ts"
import { type MixOptions, mixSounds } from "./sound.ts"

/** A record {owner, message} follows. */
export const SOUND_LEFT_OUT = "SORVANE_SOUND_LEFT_OUT "

type Page = Pick<RenderCallOptions, "serveUrl" | "onBrowserLog" | "binariesDirectory"> & { browser: RenderBrowser }
type Heard = Pick<MixOptions, "frames" | "before" | "fps" | "output" | "signal">

export function mixPageSounds({ browser, serveUrl, onBrowserLog, binariesDirectory }: Page, heard: Heard) {
  const onUnreadable = (src: string, error: Error) => {
    const uses = [heard.before ?? [], ...heard.frames].flat().filter(sound => sound.src === src)
    const owners = new Set(uses.map(({ owner }) => owner))
    if (!onBrowserLog || owners.has(undefined)) throw error
    const message = error.message.replace(new URL(".", serveUrl).href, "")
    for (const owner of owners) {
      onBrowserLog({ type: "error", text: SOUND_LEFT_OUT + JSON.stringify({ owner, message }), stackTrace: [] })
    }
  }
  return mixSounds({ ...heard, binariesDirectory, mayRead: pageMayLoad(browser), onUnreadable })
}

/** Mixes the sounds of one frame for nobody to hear, to learn of those that a film would leave out. */
export async function trySounds(page: Page, sounds: SoundUse[], fps: number, signal: AbortSignal): Promise<void> {
  // A video has shown that it is there.
  const owned = sounds.filter(({ owner, kind }) => owner !== undefined && kind === "audio")
  if (!owned.length) return
  const folder = await mkdtemp(join(tmpdir(), "sorvane-sound-"))
  try {
    await mixPageSounds(page, { frames: [owned], fps, output: join(folder, "sound.wav"), signal })
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
}
