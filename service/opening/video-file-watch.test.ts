/*
 * Replaces one video in several ways, one after another, and waits each time until the refresh has
 * read the new text. The watch stays open throughout, so each way starts from what the one before
 * left behind.
 */
import assert from "node:assert/strict"
import { mkdir, readFile, rename, rm, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { test } from "node:test"
import { setTimeout as pause } from "node:timers/promises"
import { scratchWorkspace, writeWork } from "../api/http/server.fixture.ts"
import { createVideoFileWatch } from "./video-file-watch.ts"

const root = scratchWorkspace()

test("a video is followed however a render replaces it", async t => {
  const folder = join(root, "out")
  const path = join(folder, "film.mp4")
  await mkdir(folder)
  await writeFile(path, "first")
  writeWork("video", {}, { sourceVideo: { path } })
  let shown = ""
  const refresh = async () => {
    shown = await readFile(path, "utf8")
  }
  const watch = createVideoFileWatch({ refresh, stabilityMs: 50 })
  t.after(watch.close)

  // The key is also the text written, so `shown` tells which render arrived. "first" writes
  // nothing: registering alone must refresh.
  const renders: Record<string, (text: string) => Promise<unknown>> = {
    first: () => watch.ready,
    "in place": text => writeFile(path, text),
    "by rename": text => writeFile(`${path}.part`, text).then(() => rename(`${path}.part`, path)),
    "after a deletion": text =>
      rm(path)
        .then(() => pause(500))
        .then(() => writeFile(path, text)),
    // The pause lets the removal be noticed before the folder returns, so the path has to be
    // picked up again.
    async "into a new folder"(text) {
      await rm(folder, { recursive: true })
      await pause(500)
      await mkdir(folder)
      await writeFile(path, text)
    },
    "there again": text => writeFile(path, text),
  }
  for (const [way, render] of Object.entries(renders)) {
    await render(way)
    for (const deadline = Date.now() + 20_000; shown !== way; await pause(20)) assert.ok(Date.now() < deadline, way)
  }
})
