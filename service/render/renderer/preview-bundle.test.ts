/*
 * Checks that several processes asking for the preview page at once get one and the same complete
 * folder. It plays both parts: with `BUNDLE_TASK` set it builds and answers over the IPC channel,
 * otherwise it registers the test, which forks this same module three times on a fresh data
 * folder.
 */
import assert from "node:assert/strict"
import { fork } from "node:child_process"
import { readdirSync } from "node:fs"
import { mkdtemp, readdir, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { test } from "node:test"
import { fileURLToPath } from "node:url"
import { previewBundle } from "./preview-bundle.ts"

if (process.env.BUNDLE_TASK) {
  // What a second process finds at the moment when it gets the folder.
  const folder = await previewBundle()
  // Disconnecting waits for the send callback, so the answer is out before the channel closes.
  process.send!({ folder, files: readdirSync(folder).length }, () => process.disconnect())
} else {
  test("processes that need the page at the same time all get it whole", async t => {
    const data = await mkdtemp(join(tmpdir(), "preview-bundle-"))
    t.after(() => rm(data, { recursive: true, force: true }))
    const env = { ...process.env, PXN_DATA: data, BUNDLE_TASK: "1" }
    const answers = [1, 2, 3].map(
      () =>
        new Promise<any>((resolve, reject) => {
          const child = fork(fileURLToPath(import.meta.url), { env })
          child.once("message", resolve)
          // After an answer this rejection has no effect, as the promise is settled. It counts for
          // a child that ends silently.
          child.once("exit", code => reject(new Error(`ended with ${code}`)))
        }),
    )
    const [first, ...others] = await Promise.all(answers)
    for (const other of others) assert.deepEqual(other, first)
    assert.ok(first.files > 5)
    const kept = await readdir(join(data, "preview-bundles"))
    assert.equal(kept.length, 2, "the page and its empty public folder, no half-built ones")

    process.env.PXN_DATA = data
    const [again, same] = await Promise.all([previewBundle(), previewBundle()])
    assert.deepEqual([again, same], [first.folder, first.folder])
  })
}
