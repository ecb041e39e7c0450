/*
 * Checks the JSON that an agent reads after a failure, without starting a server or a client.
 * Thrown values go through errorResult and are parsed back from its text, so fields that JSON
 * drops are missing here as well. Ready-made bodies go straight to actionableBody, which completes
 * their entries, and to withOpenAction, which puts opening the work first. Expected values are
 * written out in full, so a changed advice text or guide page shows up here.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { errorSaying } from "../../../contracts/failure.ts"
import type { Fields } from "../../../contracts/values.ts"
import { workspaceDir } from "../../base/disk/paths.ts"
import { actionableBody, errorResult } from "./actionable-errors.ts"
import { withOpenAction } from "./open-action.ts"

const bodyOf = (error: unknown) => JSON.parse(errorResult(error).content[0].text)

test("whatever is thrown gets a code, next actions and a guide page, at the top and in its entry", () => {
  const tooLong = "当前内容 62.0 秒，加品牌片尾 4.9 秒，共 66.9 秒，超过 60 秒上限"
  // Each row holds the thrown value, then the code, the next actions and the end of the docs
  // address. The rows for musicFile and musicFiles show that a path is compared by whole segments.
  const cases: [unknown, string, object[], string][] = [
    [undefined, "OPERATION_FAILED", [], "guide/errors"],
    ["boom", "OPERATION_FAILED", [], "guide/errors"],
    [errorSaying("忙", { code: "JOB_BUSY" }), "JOB_BUSY", [{ tool: "wait_job" }], "guide/errors"],
    [errorSaying("忙", { code: "JOB_BUSY", nextActions: [], docs: "sorvane://own" }), "JOB_BUSY", [], "own"],
    [new Error(tooLong), "DURATION_MISMATCH", [{ tool: "estimate_duration" }], "guide/errors"],
    [errorSaying("x", { code: "A", path: "settings.musicFile" }), "A", [], "guide/music"],
    [errorSaying("x", { code: "A", path: "settings.musicFiles" }), "A", [], "guide/errors"],
    [errorSaying("x", { code: "A", path: "settings.theme.accent" }), "A", [], "guide/design"],
    [errorSaying("spawn /secret/ffmpeg ENOENT", { code: "ENOENT" }), "LOCAL_COMPONENT_UNAVAILABLE", [], "environment"],
  ]
  for (const [error, ...expected] of cases) {
    const body = bodyOf(error)
    // The same three fields are compared in the body and in its first entry, so an agent may read
    // either.
    for (const { code, nextActions, docs } of [body, body.errors[0]]) {
      assert.deepEqual([code, nextActions, docs.replace("sorvane://", "")], expected, String(error))
    }
    // The failed program's path stands in the thrown message and must not reach the agent.
    assert.doesNotMatch(JSON.stringify(body), /secret/)
  }
  // The message gives content, outro, total and limit in that order; the answer names them, as
  // numbers: 62 + 4.9 = 66.9 against 60.
  const { targetSeconds, actualSeconds, contentSeconds, outroSeconds } = bodyOf(new Error(tooLong)).duration
  assert.deepEqual([targetSeconds, actualSeconds, contentSeconds, outroSeconds], [60, 66.9, 62, 4.9])
})

test("a path outside the workspace is answered with the workspace", () => {
  const { hint, hintEn } = bodyOf(errorSaying("越界", { code: "PATH_OUTSIDE_WORKSPACE", path: "codeDir" }))
  assert.ok(hint.includes(workspaceDir()) && hintEn.includes(workspaceDir()))
})

test("entries keep what they say and get what they lack", () => {
  // The first entry's empty hint counts as missing and is filled; the second's empty nextActions
  // is a statement and stays, although JOB_BUSY usually suggests wait_job.
  const errors: object[] = [
    { code: "A", message: "a", hint: "", line: 3 },
    { code: "JOB_BUSY", message: "b", hint: "own", nextActions: [] },
  ]
  const docs = "sorvane://guide/errors"
  const completed = actionableBody({ errors }).errors as Fields[]
  assert.deepEqual(
    completed.map(({ hintEn, ...entry }) => entry),
    [
      { code: "A", message: "a", hint: "核对输入与当前任务状态后重试", line: 3, nextActions: [], docs },
      { code: "JOB_BUSY", message: "b", hint: "own", nextActions: [], docs },
    ],
  )
  assert.match(String(completed[1].hintEn), /wait_job/)
})

test("a work that can be opened says so first, once", () => {
  const open = { url: "sorvane://open?job=a", command: ["open"] }
  const body = withOpenAction({ play: { open }, nextActions: [{ tool: "wait_job" }] })
  assert.deepEqual(body.nextActions, [{ action: "open", ...open }, { tool: "wait_job" }])
  // Applying it again must not add a second open action.
  assert.deepEqual(withOpenAction(body), body)
  assert.deepEqual(withOpenAction({ play: { open: null } }), { play: { open: null } })
})
