/*
 * Runs recorded tool failures through exitError and compares the resulting code and message.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { type CliFailure, exitError } from "./cli-error.ts"
import { FAILURES } from "./recorded.fixture.ts"

test("a failure tells the tool's own reason, whatever stands in the prompt before it", () => {
  for (const { printed, reason } of FAILURES) {
    // The 401 in the runner's message is bait: it must not turn a failure with another reason into
    // a login error.
    const failed = Object.assign(new Error("tool 执行失败 (1)：401"), printed)
    const { code, message } = exitError("tool", "tool login", failed) as CliFailure
    const expected = reason
      ? ["CLI_FAILED", `tool 调用失败：${reason}`]
      : ["CLI_NOT_LOGGED_IN", "tool 未登录；请运行 tool login 登录后重试"]
    assert.deepEqual([code, message], expected)
  }
})
