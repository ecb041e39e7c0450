/*
 * Follows one imported project through an edit, a syntax error and the loss of its folder. The
 * module address of the first scene tells whether the work was built again, so the steps build on
 * each other and must keep their order.
 */
import assert from "node:assert/strict"
import { rmSync } from "node:fs"
import { test } from "node:test"
import { scratchWorkspace } from "../api/http/server.fixture.ts"
import { readJson } from "../base/common.ts"
import { exclusive } from "../base/processes/processing-lock.ts"
import { newProject, writeFiles } from "../outside/remotion/project.fixture.ts"
import { jobPath } from "../workspace/jobs/job-store.ts"
import { currentProject } from "./current-project.ts"
import { importExternalRemotion } from "./remotion-service.ts"

scratchWorkspace()
const PATIENCE_MS = 60_000

test("whoever looks at a project after an edit sees the edit, or what is wrong with it", async () => {
  const dir = newProject()
  const { id } = await importExternalRemotion({ dir }, { onProgress() {} })
  const module = async () => (await readJson(`${jobPath(id)}/project.json`)).scenes[0].code.src
  const first = await module()
  await currentProject(id, PATIENCE_MS)
  assert.equal(await module(), first)

  const title = (word: string) => ({ "src/Title.tsx": `export const Title = () => <h1>${word}</h1>` })
  writeFiles(dir, title("second"))
  // The lock is held while the call waits, so its 300 ms run out. The edit stays pending for the
  // next call.
  await exclusive(() => assert.rejects(currentProject(id, 300), { code: "JOB_BUSY" }))
  await currentProject(id, PATIENCE_MS)
  const second = await module()
  assert.notEqual(second, first)

  writeFiles(dir, title("{"))
  // Also when it is known already.
  for (const _ of [1, 2]) {
    const error: any = await currentProject(id, PATIENCE_MS).catch(thrown => thrown)
    assert.deepEqual([error.errors?.[0].file, error.errors?.[0].line], ["src/Title.tsx", 1])
  }
  // A failed build leaves the last good module in place.
  assert.equal(await module(), second)

  rmSync(dir, { recursive: true })
  // A missing source gives a warning instead of an error, since the work itself can still be
  // shown.
  assert.equal((await currentProject(id, PATIENCE_MS)).warning?.code, "EXTERNAL_SOURCE_INACCESSIBLE")
})
