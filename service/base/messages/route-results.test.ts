/*
 * Pins down what a caller sees when a route fails, whether the failure was returned as a body or
 * thrown. One function shapes returned bodies by their status, the other turns anything thrown
 * into a status, a body and a flag for logging; the tests expect both to agree on code, key,
 * parameters and message. Much of the checking is about what must stay out: internal texts,
 * stacks, paths and command names.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { errorSaying, failure as keyed, refusal } from "../../../contracts/failure.ts"
import { httpErrorResponse, refused, workbenchResponseBody } from "./route-results.ts"

const thrown = (message: string, fields = {}) => errorSaying(message, fields)
const GENERIC = "服务暂时无法完成请求，请稍后重试"

test("a success passes unchanged, and so does what a failed body says beside the five fields", () => {
  const body = { jobs: [] }
  // Strict equality on objects compares identity, so a success must come back as the same object,
  // not a copy.
  assert.equal(workbenchResponseBody(body, 200), body)
  assert.equal(workbenchResponseBody(undefined, 200), undefined)
  // The body says ok: false, and that decides even under status 200; its message is repeated as
  // error and the extra limit passes through.
  const told = workbenchResponseBody({ ok: false, message: "画面太大", limit: 3 }, 200)
  assert.deepEqual(told, { ok: false, code: "INVALID_REQUEST", message: "画面太大", error: "画面太大", limit: 3 })
})

test("failed bodies get a code, a message and, where the text is known, a finer key", () => {
  // Codes come from the body, else from its first listed error, else from the status. The word
  // constructor exists on every plain object, so a careless table lookup would take it for a known
  // code. A known sentence yields a finer key unless the code says the same already, and a key
  // given by the body wins over one found by its text.
  const cases: [body: object | null, status: number, expected: object][] = [
    [
      { error: "TASK_BUSY" },
      409,
      { code: "TASK_BUSY", message: "视频生成中，请完成后再保存分镜", errorKey: undefined },
    ],
    [{ error: "constructor" }, 404, { code: "NOT_FOUND", message: "constructor" }],
    [{ error: "NO_SUCH_CODE" }, 400, { code: "NO_SUCH_CODE", message: "请求未能完成，请检查输入后重试" }],
    [{ code: "CONFLICT", error: "作品不存在" }, 409, { code: "CONFLICT", errorKey: "JOB_NOT_FOUND" }],
    [{ code: "CONFLICT", error: "请求未能完成，请检查输入后重试" }, 409, { code: "CONFLICT", errorKey: undefined }],
    [{ code: "JOB_NOT_FOUND", error: "作品不存在" }, 404, { code: "JOB_NOT_FOUND", errorKey: undefined }],
    [{ error: "作品不存在", errorKey: "GONE" }, 404, { code: "NOT_FOUND", errorKey: "GONE" }],
    [
      { errors: [{ code: "QUOTE_NOT_FOUND", message: "没有引用" }] },
      422,
      { code: "QUOTE_NOT_FOUND", error: "没有引用" },
    ],
    [{}, 503, { code: "SERVICE_UNAVAILABLE", message: GENERIC }],
    [null, 502, { code: "INTERNAL_ERROR", message: GENERIC }],
    [{}, 418, { code: "INVALID_REQUEST", message: "请求未能完成，请检查输入后重试" }],
  ]
  for (const [body, status, expected] of cases) {
    const shaped = workbenchResponseBody(body, status)
    // Only the fields a row names are compared; a row that lists undefined demands that the field
    // has no value.
    const seen = Object.fromEntries(Object.keys(expected).map(key => [key, shaped[key]]))
    assert.deepEqual({ ok: shaped.ok, ...seen }, { ok: false, ...expected }, JSON.stringify(body))
  }
})

test("a thrown error becomes a status, a code and a message that may be shown", () => {
  // Each row gives the error, then the expected status, code, message and log flag. The edges are
  // in the neighbours: 599 is kept while 399 and 600 become 500, and a code of 80 characters is
  // kept while one of 81 gives way to that of the status. File errors are logged even at 403 and
  // 404, because their own text is withheld from the caller. Some known sentences bring their
  // status with them, 400 or 409, though none was thrown.
  const cases: [error: unknown, status: number, code: string, message: string, log: boolean][] = [
    [undefined, 500, "INTERNAL_ERROR", GENERIC, true],
    [thrown("secret /home/me"), 500, "INTERNAL_ERROR", GENERIC, true],
    [thrown("没有这支", { status: 404, code: "JOB_NOT_FOUND" }), 404, "JOB_NOT_FOUND", "没有这支", false],
    [thrown("x", { statusCode: 599, code: "ODD" }), 599, "ODD", GENERIC, true],
    [thrown("x", { status: 600 }), 500, "INTERNAL_ERROR", GENERIC, true],
    [thrown("x", { status: 399 }), 500, "INTERNAL_ERROR", GENERIC, true],
    [thrown("坏", { status: 400, code: "not-a-code" }), 400, "INVALID_REQUEST", "坏", false],
    [thrown("坏", { status: 409, code: "A".repeat(80) }), 409, "A".repeat(80), "坏", false],
    [thrown("坏", { status: 409, code: "A".repeat(81) }), 409, "CONFLICT", "坏", false],
    [
      thrown("request too large", { code: "LIMIT_FILE_SIZE", status: 400 }),
      413,
      "LIMIT_FILE_SIZE",
      "文件不能超过 80 MB",
      false,
    ],
    [thrown("open /secret", { code: "ENOENT", status: 404 }), 404, "FILE_OPERATION_FAILED", "文件不存在", true],
    [
      thrown("open /secret", { code: "EACCES", status: 403 }),
      403,
      "FILE_OPERATION_FAILED",
      "文件操作失败，请检查输入后重试",
      true,
    ],
    [thrown("open /secret", { code: "ENOENT" }), 500, "FILE_OPERATION_FAILED", GENERIC, true],
    [thrown("无效的任务编号"), 400, "INVALID_REQUEST", "无效的任务编号", false],
    [thrown("请粘贴新闻或文章正文"), 400, "INVALID_REQUEST", "请粘贴新闻或文章正文", false],
    [thrown("这个任务已在处理中"), 409, "CONFLICT", "这个任务已在处理中", false],
    [thrown(GENERIC), 500, "INTERNAL_ERROR", GENERIC, true],
    [
      thrown("只允许", { code: "PATH_OUTSIDE_WORKSPACE" }),
      400,
      "PATH_OUTSIDE_WORKSPACE",
      "只允许访问当前工作区内的路径",
      false,
    ],
  ]
  for (const [error, status, code, message, log] of cases) {
    const answer = httpErrorResponse(error, "/api/jobs")
    const { body } = answer
    assert.deepEqual([answer.status, body.code, body.message, answer.log], [status, code, message, log])
    assert.equal(body.error, message)
  }
})

test("a failure with a key is answered by it, whether it was thrown or returned", () => {
  const params = { count: 300, limit: 120 }
  const message = "分章合并后共 300 幕，超过 120 幕上限；请缩短文档或减少目标时长"
  const answer = {
    ok: false,
    code: "INVALID_REQUEST",
    errorKey: "CHAPTER_SCENES_LIMIT",
    params,
    message,
    error: message,
  }
  assert.deepEqual(httpErrorResponse(refusal("CHAPTER_SCENES_LIMIT", { params }), "/").body, answer)
  // The returned form goes through the body shaper, as a route's answer would, and must equal the
  // thrown one although its status is 422.
  const { status, body } = refused("CHAPTER_SCENES_LIMIT", { params, status: 422 })
  assert.deepEqual([status, workbenchResponseBody(body, status)], [422, answer])
  // The code says the same already.
  const own = httpErrorResponse(keyed("TASK_BUSY", { status: 409 }), "/")
  // The in operator asks whether the field exists at all; a key set to undefined would fail here.
  assert.deepEqual([own.status, own.body.code, "errorKey" in own.body], [409, "TASK_BUSY", false])
  const listed = { errors: [{ code: "OPERATION_FAILED", message, errorKey: "CHAPTER_SCENES_LIMIT", params }] }
  // The finding's code, key, parameters and message rise to the top level, while the list itself
  // stays in the body.
  assert.deepEqual(workbenchResponseBody(listed, 400), { ...listed, ...answer, code: "OPERATION_FAILED" })
  // Several findings in one message: the page tells the first.
  const joined = httpErrorResponse(thrown("幕太多；标题太长", { ...listed, status: 400 }), "/").body
  // The joined sentence stays whole, but key and parameters describe the first finding alone.
  assert.deepEqual(
    [joined.message, joined.errorKey, joined.params],
    ["幕太多；标题太长", "CHAPTER_SCENES_LIMIT", params],
  )
})

test("a failure that names its sentence is a refusal, with values in it or not; a fault tells no more than the sentence", () => {
  const params = { file: "brief.json" }
  const damaged = httpErrorResponse(keyed("BRIEF_DAMAGED", { params }), "/")
  assert.deepEqual([damaged.status, damaged.body.code, damaged.body.params], [400, "BRIEF_DAMAGED", params])
  // The same kind of error with status 500 keeps its key, but its parameters, its cause and its
  // own sentence must not appear.
  const { status, body } = httpErrorResponse(refusal("OPEN_FAILED", { status: 500, params, cause: "xdg-open" }), "/")
  const fault = { ok: false, code: "INTERNAL_ERROR", errorKey: "OPEN_FAILED", message: GENERIC, error: GENERIC }
  assert.deepEqual([status, body], [500, fault])
})

test("details reach the caller only when the caller can act on them", () => {
  const details = { hint: "换一个", params: { n: 1 }, stack: "at x" }
  const refused = httpErrorResponse(thrown("坏", { ...details, status: 400 }), "/api/jobs").body
  assert.deepEqual([refused.hint, refused.params, refused.stack], ["换一个", { n: 1 }, undefined])
  const failed = httpErrorResponse(thrown("坏", { ...details, status: 500 }), "/api/jobs").body
  // Comparing the whole body proves that hint and parameters are gone too, not just the stack.
  assert.deepEqual(failed, { ok: false, code: "INTERNAL_ERROR", message: GENERIC, error: GENERIC })
})

test("the 21st file of a batch is refused like the batch route refuses it, elsewhere by the general rules", () => {
  // One error object serves both calls, so the route's path alone makes the difference: 413 turns
  // into 400 with another code for the batch route.
  const tooMany = thrown("Reach files limit", { code: "LIMIT_FILE_COUNT", status: 413 })
  const batch = httpErrorResponse(tooMany, "/api/jobs/batch")
  assert.deepEqual([batch.status, batch.body.code, batch.log], [400, "INPUT_INVALID", false])
  assert.equal(batch.body.error, "批量投递请选择 2～20 篇文档")
  assert.equal(httpErrorResponse(tooMany, "/api/assets").body.code, "LIMIT_FILE_COUNT")
})

test("a failure of this machine is named without the command that failed", () => {
  // The syscall marks a program that could not be started; an ENOENT without it is answered above
  // as a file error. The status 400 it carries gives way to 503.
  const spawn = thrown("spawn /opt/tools/ffmpeg ENOENT", { code: "ENOENT", syscall: "spawn ffmpeg", status: 400 })
  const { status, body, log } = httpErrorResponse(spawn, "/api/jobs")
  assert.deepEqual([status, body.ok, body.code, log], [503, false, "LOCAL_COMPONENT_UNAVAILABLE", true])
  assert.equal(body.error, body.userMessage)
  // The body is searched as one text, so a path or command hidden in any of its fields would be
  // found.
  assert.doesNotMatch(JSON.stringify(body), /opt|spawn/)
})
