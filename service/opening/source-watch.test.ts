// The watch and the rebuild, with a production that only copies the project's one file into the picture.

import assert from "node:assert/strict"
import { existsSync } from "node:fs"
import { mkdir, readFile, rename, rm, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { type TestContext, test } from "node:test"
import { setTimeout as pause } from "node:timers/promises"
import { errorSaying } from "../../contracts/failure.ts"
import { scratchWorkspace, writeWork } from "../api/http/server.fixture.ts"
import { readJson, writeJson } from "../base/common.ts"
import { inspectExternalSource } from "../outside/source-state.ts"
import { getJob, jobPath, patchJob, readStoredJob } from "../workspace/jobs/job-store.ts"
import { createExternalSourceWatch, fallbackExternalAccess, refreshExternalRemotion } from "./source-watch.ts"

const root = scratchWorkspace()

/**
 * Polls every 10 ms until the state is truthy, awaiting it so that plain and async checks both
 * work. The deadline is looked at only after a falsy answer, and the failure prints the source
 * text of the check.
 */
async function until(state: () => unknown): Promise<void> {
  for (const deadline = Date.now() + 30_000; !(await state()); await pause(10)) {
    assert.ok(Date.now() < deadline, `never came to ${state}`)
  }
}

/**
 * Makes a source folder and a work whose record already carries the hash of that folder, so that a
 * watch opened on it finds nothing to build until a test saves something else.
 */
async function openProject(t: TestContext, id: string, fields: object = {}) {
  const dir = join(root, id)
  const source = join(dir, "Film.tsx")
  const picture = join(jobPath(id), "project.json")
  await mkdir(dir)
  await writeFile(source, "first")
  // The hash must be taken after Film.tsx is written, or the first check would see a change.
  const externalSource = { kind: "remotion", dir, watchHash: (await inspectExternalSource(dir)).hash }
  writeWork(id, { "project.json": "first" }, { externalSource, compilationToken: "first", ...fields })
  t.after(() => rm(jobPath(id), { recursive: true, force: true, maxRetries: 5 }))

  const built: string[] = []
  // Stands in for the real production. It alters the record and the picture before it fails on
  // "broken", so that a failed rebuild has something to put back.
  async function produce() {
    const text = await readFile(source, "utf8")
    built.push(text)
    await patchJob(id, { status: "running", compilationToken: text })
    await writeFile(picture, text)
    if (text !== "broken") return patchJob(id, { status: "compiled" })
    await writeFile(join(jobPath(id), "timeline.json"), text)
    // A change that is not the rebuild's own, made while it runs: putting the old state back must
    // not undo it.
    await patchJob(id, { title: "Renamed meanwhile" })
    throw errorSaying("No", { errors: [{ file: "Film.tsx", line: 3, message: "Expected >" }] })
  }
  return {
    dir,
    built,
    shown: () => readFile(picture, "utf8"),
    warning: async () => (await getJob(id)).refreshWarning?.code,
    /** As editors do. */
    save: (text: string) => writeFile(`${source}.new`, text).then(() => rename(`${source}.new`, source)),
    // Shortens the waits to milliseconds. Because a refresh is passed in, the watch doesn't start
    // a browser ahead of the rebuild either.
    async watch(options: object = {}) {
      const refresh = (id: string, given: object) => refreshExternalRemotion(id, { ...given, produce })
      const watch = createExternalSourceWatch({ refresh, debounceMs: 5, stabilityMs: 20, pollMs: 40, ...options })
      await watch.ready
      // Lets `await using` close the watch at the end of a test, also when an assertion throws.
      return { ...watch, [Symbol.asyncDispose]: watch.close }
    },
  }
}

test("a source is built once, when it has stayed still", async t => {
  const { built, shown, save, watch } = await openProject(t, "still")
  let clock = 0
  // With the clock held at 0 the wait left over stays 20 - (0 - 0) = 20, so nothing is built
  // however much real time goes by.
  await using _ = await watch({ now: () => clock })
  // The 60 ms pause outlasts the 40 ms poll, so each text can be looked at before the next
  // replaces it.
  for (const text of ["one", "two", "three"]) await save(text).then(() => pause(60))
  assert.deepEqual(built, [])
  // Each look moves the clock on by 1. If "three" was first seen at 0, the build is due at 20,
  // when 20 - (20 - 0) leaves nothing to wait for.
  await until(async () => ++clock && (await shown()) === "three")
  await save("three")
  clock += 1000
  await pause(200)
  assert.deepEqual(built, ["three"])
})

test("a broken save keeps the picture and others' changes, says where, and is not tried again", async t => {
  const { built, shown, save, warning, watch } = await openProject(t, "broken")
  await using _ = await watch()
  await save("broken")
  await until(warning)
  // Room for several polls of 40 ms. Each has to stop at failedWatchHash, or `built` would grow.
  await pause(200)
  const { status, compilationToken, title, refreshWarning } = await getJob("broken")
  // The token is back at "first" although the rebuild had written "broken", while the new title
  // stays.
  assert.deepEqual([status, compilationToken, title], ["compiled", "first", "Renamed meanwhile"])
  assert.equal(refreshWarning?.message, "No\nFilm.tsx: 3: Expected >")
  // The overwritten picture is restored, and the timeline.json that the failed rebuild added is
  // gone.
  assert.deepEqual(
    [await shown(), existsSync(join(jobPath("broken"), "timeline.json")), built],
    ["first", false, ["broken"]],
  )

  // Undo and redo.
  await save("first")
  // The source has its recorded hash again, so the warning goes without a rebuild.
  await until(async () => !(await warning()))
  await save("broken")
  // The same broken text must warn anew. If failedWatchHash outlived the cleared warning,
  // checkProject would return before any rebuild and this would time out.
  await until(warning)
  await save("mended")
  await until(async () => (await shown()) === "mended" && !(await warning()))
})

test("a folder that is moved away is missed, and followed again when it is back", async t => {
  const { dir, built, shown, save, warning, watch } = await openProject(t, "moved")
  await using _ = await watch()
  await rename(dir, `${dir}-away`)
  // Inspecting the absent folder fails, and the code of that failure becomes the warning.
  await until(async () => (await warning()) === "EXTERNAL_SOURCE_INACCESSIBLE")
  await rename(`${dir}-away`, dir)
  await until(async () => !(await warning()))
  // The folder came back with the hash it had, so clearing the warning took no rebuild.
  assert.deepEqual(built, [])
  await save("back")
  await until(async () => (await shown()) === "back")
})

test("a rebuild whose process was killed is made up for", async t => {
  // The owner is meant to count as dead. Were the stored "running" taken at its word, check would
  // return before looking at the source.
  const processingOwner = { pid: 2 ** 22 - 1, birth: "long ago" }
  const { shown, save, watch } = await openProject(t, "killed", { status: "running", processingOwner })
  // Saved before the watch opens, which ignores what it finds at its start: the check that
  // register schedules has to notice it.
  await save("second")
  await using _ = await watch()
  await until(async () => (await shown()) === "second" && (await readStoredJob("killed")).status === "compiled")
})

test("a work that is deleted while its rebuild fails stays deleted", async t => {
  const { save } = await openProject(t, "deleted")
  await save("second")
  // Removes the work's folder and then fails, so whatever the refresh restores or warns about
  // afterwards could bring the folder back.
  const produce = () => rm(jobPath("deleted"), { recursive: true }).then(() => Promise.reject(new Error("No")))
  assert.equal(await refreshExternalRemotion("deleted", { produce }), null)
  assert.equal(existsSync(jobPath("deleted")), false)
})

test("a work whose folder is no longer granted plays from its copy", async t => {
  // The second work is the control: its folder isn't in the list handed to the fallback.
  const [lost, kept] = [await openProject(t, "lost"), await openProject(t, "kept")]
  const external = { kind: "remotion", mode: "in-place", projectDir: lost.dir, sourceDir: lost.dir }
  // The source is named both at the top and inside a scene, and both places must be rewritten.
  await writeJson(join(jobPath("lost"), "project.json"), { external, scenes: [{ external }] })
  await fallbackExternalAccess([lost.dir], { allowedRoots: [root] })

  const copy = join(jobPath("lost"), "external", "source")
  const { externalSource, importWarningCode } = await getJob("lost")
  // `originDir` keeps the folder the work came from, now that `dir` points into the work.
  assert.deepEqual([externalSource?.mode, externalSource?.dir, externalSource?.originDir], ["copied", copy, lost.dir])
  assert.equal(importWarningCode, "EXTERNAL_BOOKMARK_UNAVAILABLE")
  const copied = { kind: "remotion", mode: "copied", projectDir: copy, sourceDir: copy }
  assert.deepEqual(await readJson(join(jobPath("lost"), "project.json")), {
    external: copied,
    scenes: [{ external: copied }],
  })
  assert.equal((await getJob("kept")).externalSource?.dir, kept.dir)
})
