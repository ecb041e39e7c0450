/*
 * Follows a link both ways: livePlayLink builds one from a work, a second and some options, and
 * validatePreviewOpen takes apart the request that such a link carries. What livePlayLink answers
 * depends on the environment and on the endpoint that was last written, and it reads both anew on
 * each call. The steps of the first test therefore build on each other and can't be reordered. The
 * works and sources lie in one temporary folder, which goes when the tests are done.
 */
import assert from "node:assert/strict"
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { after, test } from "node:test"
import type { JobRecord } from "../../contracts/work/job.ts"
import { cleanupWorkbenchEndpoint, writeWorkbenchEndpoint } from "../base/workbench-endpoint.ts"
import { livePlayLink, previewSourcePathForJob } from "./play-link.ts"
import { validatePreviewOpen } from "./preview-request.ts"

const folder = mkdtempSync(join(tmpdir(), "sorvane-link-"))
// Neither variable may carry over from the shell that runs the tests: SORVANE_CLI at "1" would
// skip the endpoint, and a bundle would give the bare link an appPath.
Object.assign(process.env, { PXN_WORKSPACE: folder, PXN_DATA: folder, SORVANE_CLI: "", SORVANE_APP_BUNDLE: "" })
after(() => rmSync(folder, { recursive: true, force: true }))

test("a link leads to the workbench that runs, or says how to start one", async () => {
  // 12.50004 is rounded to thousandths, so the links below say t=12.5.
  const link = (options = {}) => livePlayLink("tide", "潮汐", 12.50004, options)
  const deep = "sorvane://open?job=tide&live=1&t=12.5"
  const [bare, bundled] = [await link(), await link({ appBundle: "/A/S.app" })]
  assert.deepEqual([bare.open?.kind, bare.hint], ["app", '在 Sorvane 里打开作品「潮汐」，点"即时播放"'])
  const action = { kind: "deeplink", url: deep, app: "Sorvane", registered: false }
  assert.deepEqual(
    [bundled.url, bundled.open],
    [null, { ...action, appPath: "/A/S.app", command: ["open", "-a", "/A/S.app", deep] }],
  )

  // An endpoint without a port makes the deep link itself the url. The note has a space, fails
  // NOTE_ID_PATTERN and is dropped without an error.
  writeWorkbenchEndpoint({ kind: "desktop" })
  assert.deepEqual((await link({ note: "has space" })).open, { ...action, registered: true })
  // A port wins over the deep link. The path takes the place of job and live; its "&" becomes %26,
  // or it would end the parameter there.
  writeWorkbenchEndpoint({ port: 4317 })
  assert.equal(
    (await link({ path: "/films/./a&b.mp4", note: "n1" })).url,
    "http://127.0.0.1:4317/?path=%2Ffilms%2Fa%26b.mp4&t=12.5&note=n1",
  )
  // A second that can't be used is left out, and the link still leads to the work.
  for (const seconds of [-1, Number.NaN, 86_401, null]) {
    assert.equal((await livePlayLink("tide", undefined, seconds)).url, "http://127.0.0.1:4317/?job=tide&live=1")
  }
  // A relative path is not dropped like a bad second or note: linkQuery throws.
  await assert.rejects(link({ path: "films/a.mp4" }), { code: "PREVIEW_PATH_INVALID" })
  cleanupWorkbenchEndpoint()
})

test("the command line links to its own workbench or to none", async t => {
  t.after(() => Object.assign(process.env, { SORVANE_CLI: "" }))
  const linkWith = async (origin: string) => {
    Object.assign(process.env, { SORVANE_CLI: "1", SORVANE_CLI_ORIGIN: origin })
    return (await livePlayLink("tide", "潮汐", 0)).url
  }
  // Second 0 survives because linkQuery tests the text "0", which is truthy, and not the number.
  assert.equal(await linkWith("http://127.0.0.1:5000"), "http://127.0.0.1:5000/?job=tide&live=1&t=0")
  for (const origin of [
    "",
    "http://localhost:5000",
    "http://127.0.0.1:0",
    "http://a@127.0.0.1",
    "http://127.0.0.1/x",
  ]) {
    assert.equal(await linkWith(origin), null, origin)
  }
})

test("only the work that a path opens is linked by that path", async () => {
  const path = join(folder, "clip.mp4")
  const work = { id: "first", sourceVideo: { path } } as JobRecord
  writeFileSync(path, "")
  mkdirSync(join(folder, "jobs/first"), { recursive: true })
  // The lookup goes by the works on disk, so the record has to be there and not just in memory.
  writeFileSync(join(folder, "jobs/first/job.json"), JSON.stringify(work))
  assert.equal(await previewSourcePathForJob(work), path)
  // Opening the path would lead to "first", so the twin gets no path, though its source is the
  // same.
  assert.equal(await previewSourcePathForJob({ ...work, id: "twin" }), undefined)
  rmSync(path)
  assert.equal(await previewSourcePathForJob(work), undefined)
})

test("a request to open names a local path, a plain second and a note's id", () => {
  assert.deepEqual(validatePreviewOpen({ path: "/a//b/../c", t: "1.2346" }), {
    path: "/a/c",
    seconds: 1.235,
    note: null,
  })
  // Each case is laid over a valid path, so one field alone is to blame. An unknown key counts as
  // a bad path.
  const refused = {
    PREVIEW_PATH_INVALID: [{ path: "//host/share" }, { path: "/a\nb" }, { path: "file:///a" }, { more: 1 }],
    PREVIEW_SECONDS_INVALID: [{ t: "1e3" }, { t: -1 }, { t: null }, { t: "86400.1" }],
    PREVIEW_NOTE_INVALID: [{ note: "a b" }, { note: null }],
  }
  for (const [code, cases] of Object.entries(refused)) {
    for (const fields of cases)
      assert.throws(() => validatePreviewOpen({ path: "/a", ...fields }), { code, status: 400 })
  }
})
