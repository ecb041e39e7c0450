import assert from "node:assert/strict"
import { existsSync, mkdtempSync, readdirSync, readFileSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { test } from "node:test"
import { scratchWorkspace } from "../../api/http/server.fixture.ts"
import { aiCacheDir } from "../../base/disk/paths.ts"
import { buildAiStoryboardSchema } from "../../production/authoring/storyboard-authoring.ts"
import { allEnded, draftedTides, standInChat, standInTools, TIDES, type ToolReply, until } from "./authors.fixture.ts"
import { getLlmProvider, inspectLlmProviders } from "./index.ts"
import { compactSchema } from "./json-repair.ts"
import { storyboardWaitBudget, type WaitWindow, waitForStoryboard } from "./storyboard-wait.ts"
import type { StoryboardRequest } from "./types.ts"

const root = scratchWorkspace()
const tools = standInTools(root)
const chat = await standInChat()
/**
 * Twelve characters, the shortest key that is looked for in answers. The slash and the plus make
 * its percent-encoded form differ from the plain one.
 */
const KEY = "sk-te/st+key"
process.env.PXN_LLM_API_KEY = KEY

const BOARD = draftedTides()
/**
 * Readable JSON with a scene too few, for the cases where an answer parses and must still be
 * turned down.
 */
const ONE_SCENE = { ...BOARD, scenes: BOARD.scenes.slice(1) }
/**
 * The leading dashes, the blank and the capitals in the name would show up if it were taken for an
 * option, split, or handed on unchanged where a tool gets its own copy.
 */
const picture = join(root, "--sheet one.PNG")
writeFileSync(picture, "png")

/**
 * The result is returned as a promise that is not awaited, so a test can abort the run or expect
 * its rejection. Fields of the request replace the usual ones, and a job folder that is passed in
 * is used again with whatever it holds.
 */
function ask(llm: object, request: Partial<StoryboardRequest> = {}) {
  const jobDir = request.jobDir ?? mkdtempSync(join(root, "job-"))
  const progress: string[] = []
  const usual = { instruction: "--yolo $(id)", schema: buildAiStoryboardSchema(), jobDir, source: TIDES }
  const result = getLlmProvider({ llm }).generateStoryboard({
    ...usual,
    onProgress: line => progress.push(line),
    ...request,
  })
  return { jobDir, progress, result, read: (name: string) => readFileSync(join(jobDir, name), "utf8") }
}
const service = (structuredOutput: string) => ({
  provider: "openai-compatible",
  baseUrl: chat.baseUrl,
  model: "m",
  structuredOutput,
})

test("Codex gets the prompt as its input, and only what is plainly a model as an argument", async () => {
  tools.reply({ answer: BOARD, stderr: "tokens used\n1,200" })
  // A model name that looks like an option must be dropped: the arguments expected for this call
  // hold no "--model" at all.
  const plain = ask({ model: "--yolo" })
  assert.deepEqual(await plain.result, { board: BOARD, log: "tokens used\n1,200" })
  // With a single attempt no "--output-schema" is expected, while picture, model and effort are
  // passed on.
  const single = ask({ model: "gpt-5.1", effort: "high" }, { singleAttempt: true, images: [picture] })
  await single.result
  const [first, second] = tools.calls()
  const start = ["exec", "--ephemeral", "--skip-git-repo-check", "--sandbox", "read-only", "-C", aiCacheDir()]
  const rest = (folder: string) => [
    "-o",
    join(folder, "storyboard.ai.json"),
    "--color",
    "never",
    "-c",
    'web_search="disabled"',
  ]
  assert.equal(first.input, "--yolo $(id)")
  assert.doesNotMatch(plain.read("storyboard.schema.json"), /maxLength/)
  assert.deepEqual(first.args, [
    ...start,
    "--output-schema",
    join(plain.jobDir, "storyboard.schema.json"),
    ...rest(plain.jobDir),
    "-",
  ])
  assert.deepEqual(second.args, [
    ...start,
    "--image",
    picture,
    ...rest(single.jobDir),
    "--model",
    "gpt-5.1",
    "-c",
    'model_reasoning_effort="high"',
    "-",
  ])

  // The folder still holds the first run's storyboard. This run writes none, so it must fail on an
  // empty answer and not return the old board.
  tools.reply({ stderr: "thinking" })
  const silent = ask({}, { jobDir: plain.jobDir })
  await assert.rejects(silent.result, SyntaxError, "the answer of the run before is not this one's")
  assert.equal(silent.read("ai.log"), "thinking")
})

test("Claude Code answers once, also from a run that was stopped at its turn limit", async () => {
  // The error flag is set although a board is there; the board decides.
  tools.reply({ stdout: JSON.stringify({ is_error: true, structured_output: BOARD, usage: { n: 1 } }) })
  const { result, read } = ask({ provider: "claude-cli", model: "--dangerous" }, { images: [picture] })
  assert.deepEqual(await result, { board: BOARD, log: "claude-cli 编稿完成；尝试 1 次", usage: [{ n: 1 }] })
  assert.equal(read("storyboard.ai.json"), `${JSON.stringify(BOARD)}\n`)
  const [{ args, input }] = tools.calls()
  assert.match(args.join(" "), / --max-turns 4 .* --setting-sources user /)
  assert.deepEqual(args.slice(-3), ["--disable-slash-commands", "--input-format", "stream-json"])
  assert.deepEqual(JSON.parse(input).message.content[1].source, {
    type: "base64",
    media_type: "image/png",
    data: btoa("png"),
  })

  // The provider doesn't ask again here: one bad answer is the end, and it is handed over as the
  // candidate.
  tools.reply({ answer: ONE_SCENE })
  const refusal = {
    code: "CLI_SCHEMA_INVALID",
    message: "claude-cli 输出不符合 schema（1 次尝试）",
    candidate: ONE_SCENE,
  }
  await assert.rejects(ask({ provider: "claude-cli" }).result, refusal)
})

test("Gemini CLI is shown its mistakes twice", async () => {
  // One reply for each attempt: text that isn't JSON, a board with a scene too few, and one that
  // is accepted. That makes three usages and two lines of progress.
  tools.reply({ answer: "好的：{" }, { answer: ONE_SCENE }, { answer: draftedTides("不在原文") })
  const { result, progress } = ask({ provider: "gemini-cli", model: "pro" }, { images: [picture] })
  assert.equal((await result).usage?.length, 3)
  assert.deepEqual(
    progress,
    [1, 2].map(n => `gemini-cli 分镜校验未通过，正在修正（重试 ${n}/2）`),
  )
  // The third prompt carries both earlier answers with their errors. The first could not be parsed
  // and is shown as "{}".
  const { input, args, files, cwd, trusted } = tools.calls()[2]
  assert.match(
    input,
    /用 read_file 查看）：image-1\.png\n上次输出：\n\{\}\n.*\n.*JSON_INVALID.*\n上次输出：\n.*月亮在拉.*\n.*\n.*个场景/,
  )
  assert.deepEqual(
    [args.slice(-2), files],
    [
      ["--model", "pro"],
      ["image-1.png", "tools.toml"],
    ],
  )
  assert.deepEqual([trusted, existsSync(cwd)], ["true", false], "only a folder of ours is trusted")

  // The one reply serves all three attempts. The log of the failure holds figures and a code, and
  // its keys leave no place for what the tool said.
  tools.reply({ answer: { title: 1 } })
  const failing = ask({ provider: "gemini-cli" })
  await assert.rejects(failing.result, { message: "gemini-cli 输出不符合 schema（3 次尝试）", candidate: { title: 1 } })
  assert.deepEqual(Object.keys(JSON.parse(failing.read("ai.log"))), [
    "provider",
    "elapsedMs",
    "attempts",
    "usage",
    "code",
  ])
})

test("a tool's failure is named, and its output is not repeated", async () => {
  // Where a reply has readable text, "secret" is planted in it, and the message pattern below
  // refuses that word. In the fifth case a 401 stands in loose text before a JSON error: the JSON
  // counts, so it is a plain failure and not a missing login.
  const cases: [ToolReply, string][] = [
    [{ stderr: "HTTP 401 /home/me/secret", exit: 1 }, "CLI_NOT_LOGGED_IN"],
    [{ stdout: JSON.stringify({ is_error: true, result: "Invalid API key · secret" }) }, "CLI_NOT_LOGGED_IN"],
    [{ stdout: "No usable secret credentials" }, "CLI_NOT_LOGGED_IN"],
    [{ stdout: JSON.stringify({ error: { message: "overloaded secret" } }) }, "CLI_FAILED"],
    [{ stderr: 'my secret 401\n{\n"error": { "message": "overloaded" } }', exit: 1 }, "CLI_FAILED"],
    [{ floods: true, exit: 1 }, "CLI_FAILED"],
    [{ floods: true }, "CLI_SCHEMA_INVALID"],
    [{}, "CLI_SCHEMA_INVALID"],
  ]
  for (const [reply, code] of cases) {
    tools.reply(reply)
    const { result, read } = ask({ provider: "claude-cli" })
    await assert.rejects(result, { code, message: /^claude-cli (?!.*secret)/ })
    assert.equal(JSON.parse(read("ai.log")).code, code)
  }
  // The images must be an array, of absolute paths, to files that exist; each entry breaks one of
  // these. The cast gets the first one past the type checker.
  for (const [images, message] of [
    ["a.png", /数组/],
    [["a.png"], /绝对路径$/],
    [["/none.png"], /不存在/],
  ] as const) {
    await assert.rejects(ask({}, { images: images as never }).result, message)
  }
})

test("nothing of a tool outlives its answer or its stop", async () => {
  tools.reply({ answer: BOARD, leavesChild: true })
  assert.deepEqual((await ask({}).result).board, BOARD)
  await allEnded(tools.calls())

  tools.reply({ hangs: true, leavesChild: true })
  const stop = new AbortController()
  const { result } = ask({ provider: "gemini-cli" }, { signal: stop.signal })
  // Aborting before the tool has started would prove nothing about ending a running process and
  // its child.
  await until(() => tools.calls().length)
  stop.abort()
  await assert.rejects(result, { code: "CLI_FAILED" })
  await allEnded(tools.calls())
})

test("a chat service that is free in its form is asked to repair; one that enforces the schema is asked once", async () => {
  const text = JSON.stringify(BOARD)
  // An answer cut off after 80 characters, one with a scene too few, then the whole board in two
  // parts with an empty one between them. The first two cost a repair each, so the third request
  // is the one to look at.
  chat.reply(
    { content: text.slice(0, 80) },
    { content: JSON.stringify(ONE_SCENE) },
    { content: [{ text: text.slice(0, 9) }, {}, { text: text.slice(9) }] },
  )
  const { result, read } = ask(service("json_object"))
  assert.equal((await result).log, `发往 ${chat.host} 的 openai-compatible 编稿请求完成；输出 json_object；尝试 3 次`)
  assert.equal(read("storyboard.ai.json"), text)
  const { url, headers, body } = chat.requests[2]
  assert.deepEqual([url, headers.authorization], ["/v1/chat/completions", `Bearer ${KEY}`])
  assert.equal(
    body.messages.map(({ role }: { role: string }) => role).join(),
    "system,user,assistant,user,assistant,user",
  )

  // Too short to be looked for, so an answer that mentions "ollama" is not refused as one that
  // holds the key.
  process.env.PXN_LLM_API_KEY = "ollama"
  // The braces in the thinking are bait: a cut from the first brace to the last would not parse if
  // it began there. The fenced board has to be found.
  const thinking = `<think>{"title": 1}? No.</think>\nHere it is, from ollama:\n\`\`\`json\n${text}\n\`\`\``
  chat.reply({ content: thinking })
  const thoughtful = ask(service("json_object"))
  assert.deepEqual((await thoughtful.result).board, BOARD)
  assert.equal(thoughtful.read("storyboard.ai.json"), text)
  // The tests after this one expect the long key again.
  process.env.PXN_LLM_API_KEY = KEY

  chat.reply({ content: "抱歉" })
  // This form gets no second request, and with nothing parsed the candidate is null.
  await assert.rejects(ask(service("json_schema")).result, {
    message: /（1 次尝试）：整份分镜 \/ \[JSON_INVALID\]/,
    candidate: null,
  })
  const [{ schema }] = chat.requests.map(({ body }) => body.response_format.json_schema)
  assert.doesNotMatch(JSON.stringify(schema), /minLength|maxLength|\$schema/)
  // The length limits are taken out as keywords and come back as words in the description.
  assert.deepEqual(schema.properties.title, {
    type: "string",
    description: "影片主标题，建议 22 字以内；至少 1 个字符，最多 60 个字符",
  })
})

test("the key goes into its header and nowhere else, and the content to no other address", async () => {
  // With its first letter escaped the key is not in the raw response. It appears once the content
  // has been parsed, so the check of the board has to catch it.
  const escaped = KEY.replace("s", "\\u0073")
  const cases = [
    [{ status: 401, body: `Bearer ${KEY}` }, /失败 \(401\)；请检查服务配置与账户权限$/],
    [{ status: 307, headers: { location: `http://${chat.host}/elsewhere` } }, /\(307\)/],
    [{ content: JSON.stringify({ title: encodeURIComponent(KEY) }) }, /服务返回了凭证内容/],
    [{ content: `{"title":"${escaped}"}` }, /分镜包含凭证内容/],
    [{ body: " ".repeat(21_000_000) }, /响应读取失败/],
  ] as const
  for (const [reply, message] of cases) {
    chat.reply(reply)
    const { result, jobDir } = ask(service("json_schema"))
    await assert.rejects(result, { message })
    // Nothing may be written for a refused answer, and the single request shows that the redirect
    // was not followed.
    assert.deepEqual([readdirSync(jobDir), chat.requests.length], [[], 1])
  }

  chat.reply({ hangs: true })
  // Needs DEEPSEEK_API_KEY to be unset where the tests run. This call and the next must fail
  // before anything is sent, which the count at the end confirms.
  await assert.rejects(ask({ preset: "deepseek", baseUrl: chat.baseUrl }).result, /前未设置环境变量 DEEPSEEK_API_KEY/)
  await assert.rejects(ask({ ...service("json_schema"), baseUrl: `${chat.baseUrl}?key=1` }).result, /不含凭证/)
  const stop = new AbortController()
  const { result } = ask(service("json_schema"), { signal: stop.signal })
  await until(() => chat.requests.length)
  stop.abort()
  await assert.rejects(result, /的编稿请求失败：/)

  const report = await inspectLlmProviders({ llm: service("json_schema") as never }, { hasCommand: () => false })
  // The five agent tools come first, so the chat service is the sixth entry.
  assert.deepEqual(report.providers.slice(5), [{ name: "openai-compatible", available: true }])
  // The one request is the aborted one; neither the two early failures nor the inspection added
  // another.
  assert.equal(chat.requests.length, 1)
})

test("a compact schema keeps fields that are called like its prose", () => {
  // The outer title is prose and goes; the title under properties names a field and stays. Inside
  // that field, description and examples are prose again.
  const field = { type: "array", description: "x", items: { examples: [1], type: "string" } }
  const compact = { properties: { title: { type: "array", items: { type: "string" } } } }
  assert.deepEqual(compactSchema({ title: "x", $schema: "x", properties: { title: field } }), compact)
})

test("an attempt that was ended never counts, and its window is gone before that is told", async () => {
  // 30 seconds count as 60 and give 12 minutes. 90 add 30 / 6 = 5, so 17 minutes or 1,020,000 ms;
  // 1800 add 290, so 302 minutes. NaN is treated like 60.
  assert.deepEqual(
    [30, 90, 1800, Number.NaN].map(s => storyboardWaitBudget(s).warningMs),
    [720e3, 1020e3, 18120e3, 720e3],
  )
  // Resolves, and doesn't reject, once it is aborted: a result that arrives after the end must
  // still be thrown away.
  const answersLate = (signal: AbortSignal) => new Promise(resolve => signal.addEventListener("abort", resolve))
  // In the first case 5 ms of grace let the deadline strike. The others have ten minutes, so only
  // the answer to the poll, or its failure, can end them.
  const cases = [
    [5, () => false, /^分镜编稿等待结束/],
    [600_000, () => true, /^你已结束/],
    [600_000, () => Promise.reject(new Error("坏了")), /^无法读取编稿结束请求：坏了$/],
  ] as const
  for (const [graceMs, shouldStop, message] of cases) {
    const windows: (WaitWindow | null)[] = []
    const options = { budget: { warningMs: 1, graceMs }, pollMs: 1, shouldStop, onState: windows.push.bind(windows) }
    await assert.rejects(waitForStoryboard(answersLate, options), { message })
    // The window spans the warning time of 1 ms plus the grace, and the closing null must already
    // be there when the rejection is seen.
    assert.deepEqual(
      windows.map(window => window && window.deadlineAt - window.startedAt),
      [graceMs + 1, null],
    )
  }
})
