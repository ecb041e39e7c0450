/*
 * Drives a running server through real sockets and compares its answers with what they leave
 * behind in uploads, works and the inbox. One server over a scratch workspace is opened before the
 * tests and shared by them; the inbox and life-cycle tests start further ones. The tests run in
 * order on the same disk state: the refused uploads expect an empty list of works, so they have to
 * come before the tests that make some. Later tests count from what is there or look works up by
 * id. What happens in the background is awaited by polling.
 */
import assert from "node:assert/strict"
import { spawn } from "node:child_process"
import { once } from "node:events"
import { existsSync, mkdirSync, readFileSync, renameSync, rmSync, symlinkSync, writeFileSync } from "node:fs"
import { connect } from "node:net"
import { join } from "node:path"
import { after, before, describe, test } from "node:test"
import { setTimeout as delay } from "node:timers/promises"
import { routes } from "../../../contracts/workbench/routes.ts"
import { appDir, dataDir, inboxDir, jobsDir, settingsFile, uploadsDir } from "../../base/disk/paths.ts"
import { jobEvents } from "../../opening/job-events.ts"
import { standInTools } from "../../providers/llm/authors.fixture.ts"
import { listJobs, patchJob } from "../../workspace/jobs/job-store.ts"
import { routeHandlers } from "../routes/route-handlers.ts"
import { cancelAll, DOCUMENT, form, openServer, scratchWorkspace, uploads, writeWork } from "./server.fixture.ts"
import { routeList, startServer } from "./server.ts"

const root = scratchWorkspace()
// Works are queued here: none of them may reach an agent tool of the developer's.
standInTools(root).reply({ hangs: true })
let server: Awaited<ReturnType<typeof openServer>>

before(async () => {
  mkdirSync(inboxDir(), { recursive: true })
  // Written before the server starts: a document that was already lying in the inbox must not
  // become a work, or the empty list of works that the upload test expects would fail.
  writeFileSync(join(inboxDir(), "早就在这里.md"), DOCUMENT)
  server = await openServer()
})
after(async () => {
  await cancelAll()
  await server.close()
})

/**
 * Polls every 50 ms and accepts plain and async conditions alike. A condition that already holds
 * returns at once. The limit is checked between polls, so it cannot cut short a condition that
 * itself hangs.
 */
async function until(holds: () => unknown, what: string, limit = 90_000): Promise<void> {
  for (const end = Date.now() + limit; !(await holds()); await delay(50)) {
    if (Date.now() > end) assert.fail(`never happened: ${what}`)
  }
}

test("every route of the table has its handler, and is listed without a port", () => {
  const names = routes.map(({ route }) => route)
  // Compared as sorted lists, so a missing handler, a surplus handler and a route named twice in
  // the table all fail.
  assert.deepEqual(Object.keys(routeHandlers).sort(), [...names].sort())
  // The two extra names are not in the table: the event stream is registered by hand, and the
  // source text comes from the file routes.
  for (const name of [...names, "GET /api/events", "GET /jobs/:id/source.txt"])
    assert.ok(routeList.includes(name), name)
})

test("pages of other origins and other names of this machine are refused on every route", async () => {
  const own = `127.0.0.1:${server.port}`
  const strangers: Record<string, string>[] = [
    { Host: `rebound.example:${server.port}` },
    { Host: "127.0.0.1" },
    { Host: own, Origin: "http://elsewhere.example" },
    { Host: own, Origin: "null" },
    { Host: own, Origin: `http://localhost:${server.port}` },
    { Host: own, Origin: `https://${own}` },
  ]
  // An unknown path and a malformed escape also get 403, not 404 or 400, since the sender is
  // checked before routing begins.
  for (const route of [...routeList, "GET /nowhere", "GET /%zz"]) {
    const answers = await Promise.all(strangers.map(headers => server.raw(route, headers)))
    assert.deepEqual(
      answers.map(({ status }) => status),
      strangers.map(() => 403),
      route,
    )
    assert.equal(JSON.parse(answers[0].text).code, "FORBIDDEN")
  }
  // The three loopback names are accepted as long as the origin repeats the host that was asked
  // for.
  for (const host of [own, `localhost:${server.port}`, `[::1]:${server.port}`]) {
    const { status } = await server.raw("GET /api/describe", { Host: host, Origin: `http://${host}` })
    assert.equal(status, 200, host)
  }
})

test("a body that cannot be read is the sender's fault, and is told so", async () => {
  // The closing boundary is absent. The first multipart case below fails because its type names no
  // boundary, the second because the body ends inside the part.
  const part = '--x\r\nContent-Disposition: form-data; name="file"; filename="a.md"\r\n\r\n水'
  const cases: [type: string, body: string, status: number][] = [
    ["application/json", "{", 400],
    ["application/json", `"${"x".repeat(21 * 1024 * 1024)}"`, 413],
    ["text/plain", "{}", 415],
    ["multipart/form-data", part, 400],
    ["multipart/form-data; boundary=x", part, 400],
  ]
  for (const [type, body, status] of cases) {
    const response = await fetch(`${server.origin}/api/jobs`, {
      method: "POST",
      headers: { "Content-Type": type },
      body,
    })
    // Parsing the body also proves that an answer arrives for the 21 MB text, although the server
    // stops at its 20 MB limit while the sender may still be writing.
    assert.deepEqual([response.status, (await response.json()).ok], [status, false], `${type} ${body.slice(0, 20)}`)
  }
  assert.deepEqual(uploads(), [])
})

describe("uploads", () => {
  // One megabyte above the limit of 80 MB; built once, as it is large.
  const big = new Blob([new Uint8Array(81 * 1024 * 1024)])

  test("what is refused says why and leaves nothing", async () => {
    const file = (name: string, content: string | Blob = DOCUMENT) =>
      [["file", name, content]] as [string, string, string][]
    // Gives n files in the field of the batch route. The cases use 1 and 21, the counts just
    // outside the permitted 2 to 20.
    const documents = (count: number) =>
      Array.from({ length: count }, (_, i): [string, string, string] => ["files", `${i}.md`, DOCUMENT])
    const cases: [string, FormData, number, string][] = [
      ["POST /api/jobs", form({ settings: "{}" }), 400, "请选择文档"],
      ["POST /api/jobs", form({}, file("表格.xlsx")), 400, "不支持这个文档格式"],
      ["POST /api/jobs", form({}, file("水\t.md")), 400, "文件名无效"],
      ["POST /api/jobs", form({}, file("", "")), 400, "请选择文档"],
      ["POST /api/jobs", form({}, file("大.md", big)), 413, "文件不能超过 80 MB"],
      ["POST /api/jobs", form({}, [...file("a.md"), ...file("b.md")]), 400, "一次只能上传一个文件"],
      ["POST /api/jobs", form({ settings: "{" }, file("a.md")), 400, "制作设定不是有效 JSON，请检查引号、逗号与括号"],
      ["POST /api/jobs/batch", form({}, documents(1)), 400, "批量投递请选择 2～20 篇文档"],
      ["POST /api/jobs/batch", form({}, documents(21)), 400, "批量投递请选择 2～20 篇文档"],
      ["POST /api/jobs/batch", form({}, [...documents(1), ["files", "C:\\b.md", DOCUMENT]]), 400, "文件名无效"],
      ["POST /api/jobs/batch", form({ settings: "[]" }, documents(2)), 400, "制作设定需要是对象"],
      ["POST /api/videos/open", form({}), 400, "请选择 MP4、MOV 或 WebM 视频"],
      ["POST /api/assets/library", form({}), 400, "请选择素材文件"],
    ]
    for (const [route, body, status, message] of cases) {
      const answer = await server.ask(route, body)
      assert.deepEqual([answer.status, answer.body.message], [status, message], route)
    }
    // Checked once after the whole list, so a file or work left by any one of the refusals fails
    // here.
    assert.deepEqual([uploads(), await listJobs()], [[], []])
  })

  test("a connection that breaks leaves nothing", async () => {
    const socket = connect(server.port, "127.0.0.1")
    const head = '--x\r\nContent-Disposition: form-data; name="file"; filename="a.md"\r\n\r\n'
    // The announced length is far above what is sent: 90,000 characters of three bytes make
    // 270,000 bytes plus the headers, so the server keeps waiting for the rest of 900,000.
    socket.write(
      `POST /api/jobs HTTP/1.1\r\nHost: 127.0.0.1:${server.port}\r\nContent-Type: multipart/form-data; boundary=x\r\n` +
        `Content-Length: 900000\r\n\r\n${head}${"水".repeat(90_000)}`,
    )
    // Without this wait the socket could break before anything was stored, and the empty folder
    // afterwards would prove nothing.
    await until(() => uploads().length === 1, "the file arrives")
    socket.destroy()
    await until(() => uploads().length === 0, "the file goes")
  })

  test("one that cannot be stored leaves the connection free for the next request", async () => {
    // A plain file takes the place of the uploads folder, so storing a file in it has to fail.
    renameSync(uploadsDir(), `${uploadsDir()}-aside`)
    writeFileSync(uploadsDir(), "")
    const socket = connect(server.port, "127.0.0.1")
    let answers = ""
    socket.setEncoding("utf8").on("data", text => {
      answers += text
    })
    const host = `Host: 127.0.0.1:${server.port}\r\n`
    // Pure ASCII, so the length in characters used for the header below is also the length in
    // bytes.
    const body = `--x\r\nContent-Disposition: form-data; name="file"; filename="a.md"\r\n\r\n${"x".repeat(900_000)}\r\n--x--\r\n`
    const length = `Content-Type: multipart/form-data; boundary=x\r\nContent-Length: ${body.length}\r\n`
    // The second request follows on the same socket straight after the first body. It can be
    // answered only if the server has read that body to its end, even though it could not store
    // it.
    socket.write(`POST /api/jobs HTTP/1.1\r\n${host}${length}\r\n${body}GET /api/llm/none HTTP/1.1\r\n${host}\r\n`)
    try {
      // Matches across line breaks and wants the 500 ahead of the 404, the order in which the
      // requests were sent.
      await until(() => /^HTTP\S+ 500 .*HTTP\S+ 404 /s.test(answers), "both are answered", 20_000)
    } finally {
      socket.destroy()
      // The later tests upload again, so the real folder comes back even if the wait fails; the
      // placeholder has to go before the rename.
      rmSync(uploadsDir())
      renameSync(`${uploadsDir()}-aside`, uploadsDir())
    }
  })

  test("documents become queued works, which can be cancelled", async () => {
    // The folders in the sent name are dropped, while the colon and spaces of the last part stay
    // in the title that is shown.
    const one = await server.ask("POST /api/jobs", form({}, [["file", "../../资料/10:30 城市 水.md", DOCUMENT]]))
    assert.deepEqual([one.status, one.body.originalName], [202, "10:30 城市 水.md"])
    const files = ["第一篇.md", "第二篇.TXT"].map((name): [string, string, string] => ["files", name, DOCUMENT])
    const batch = await server.ask("POST /api/jobs/batch", form({ settings: '{"targetSeconds":30}' }, files))
    const [first, second] = batch.body.jobs
    assert.deepEqual(
      [first.originalName, second.originalName, second.settings.targetSeconds],
      [...files.map(f => f[1]), 30],
    )

    const state = await server.ask("GET /api/state")
    // The state also lists the single work queued above, so the two of the batch are picked by id;
    // their order has to be that of the files sent.
    const tasks = state.body.tasks.filter((task: any) => [first.id, second.id].includes(task.id))
    assert.deepEqual(
      tasks.map((task: any) => [task.id, task.kind]),
      [first, second].map(({ id }) => [id, "compile"]),
    )
    const cancelled = await server.ask(`POST /api/jobs/${second.id}/cancel`, {})
    assert.deepEqual([cancelled.status, cancelled.body.status], [200, "cancelled"])
    await cancelAll()
    assert.deepEqual(uploads(), [])
  })
})

describe("files of a work", () => {
  test("pages get the listed ones, and only from the work's own folder", async () => {
    writeWork("files", { "report.json": "{}", "source.txt": "原文", "frames/scene-01.jpg": "x" })
    // The name is one that pages may ask for, but the link leads out of the work's folder, so it
    // is answered below as if it did not exist.
    symlinkSync("/etc/hostname", join(jobsDir(), "files", "script.md"))
    // The last two show that a file which exists in the folder is still withheld when its name is
    // not on the list, with an empty body. An encoded slash does not help, as the frame's name has
    // to match a pattern.
    const cases: [string, number, string][] = [
      ["report.json", 200, "{}"],
      ["source.txt", 200, "原文"],
      ["frames/scene-01.jpg", 200, "x"],
      ["frames/..%2Fjob.json", 404, ""],
      ["job.json", 404, ""],
    ]
    const headers = { Host: `127.0.0.1:${server.port}` }
    for (const [path, status, text] of cases) {
      const answer = await server.raw(`GET /jobs/files/${path}`, headers)
      assert.deepEqual([answer.status, answer.text], [status, text], path)
      if (path === "source.txt") assert.equal(answer.headers["content-type"], "text/plain; charset=utf-8")
    }
    // Names that are on the list but cannot be served take the other way to 404, with a message
    // and without telling the path.
    for (const path of ["script.md", "cover.jpg"]) {
      const { status, body } = await server.ask(`GET /jobs/files/${path}`)
      assert.deepEqual([status, body.message, body.path], [404, "文件不存在", undefined], path)
    }
    assert.equal((await server.ask("GET /jobs/none/source.txt")).body.message, "作品不存在")
    // The file holds two bytes, so a range from byte 9 starts beyond its end and the answer states
    // the full size, 2.
    const beyond = await server.raw("GET /jobs/files/report.json", { ...headers, Range: "bytes=9-" })
    assert.deepEqual([beyond.status, beyond.headers["content-range"]], [416, "bytes */2"])
  })
})

test("a page hears of the changes of its work until it leaves", async () => {
  writeWork("heard", {})
  writeWork("other", {})
  const leave = new AbortController()
  const response = await fetch(`${server.origin}/api/events?job=heard`, { signal: leave.signal })
  assert.equal(response.headers.get("content-type"), "text/event-stream; charset=utf-8")
  const reader = response.body!.pipeThrough(new TextDecoderStream()).getReader()
  let heard = (await reader.read()).value!
  assert.ok(heard.startsWith("retry: 3000\n\n"))
  await delay(500) // the watch needs a moment
  // Changed first on purpose: if this stream also carried news of other works, the first event
  // would name this one.
  await patchJob("other", { title: "海" })
  await patchJob("heard", { title: "河" })
  // One read may bring less than an event, so chunks are joined until data has come.
  while (!heard.includes("data:")) heard += (await reader.read()).value
  const events = heard.match(/(?<=data: ).+/g)!.map(text => JSON.parse(text))
  assert.deepEqual(events[0], { type: "job-updated", jobId: "heard" })
  // What the page reads next is what was written.
  const { body } = await server.ask("GET /api/state")
  assert.equal(body.jobs.find((job: any) => job.id === "heard").title, "河")
  leave.abort()
  await until(() => !jobEvents().watching, "the watch ends")
})

test("a request to open a work is meant for the page that the user had last", async t => {
  writeWork("shown", {})
  const leave = new AbortController()
  // Registered with the test, so the streams are closed even when an assertion fails.
  t.after(() => leave.abort())
  async function listen(page: string) {
    const { body } = await fetch(`${server.origin}/api/events?page=${page}`, { signal: leave.signal })
    const reader = body!.pipeThrough(new TextDecoderStream()).getReader()
    // Takes the opening chunk, after which each read is expected to bring one event that starts
    // with its data field.
    await reader.read()
    return async () => JSON.parse((await reader.read()).value!.slice("data: ".length))
  }
  // Opened one after the other, which makes the second the page used last.
  const [first, second] = [await listen("first"), await listen("second")]
  // Sends one event to both pages. The page that is meant finds no mark in it, the other finds
  // elsewhere set to true.
  const isElsewhere = async () => {
    jobEvents().emit({ type: "focus", jobId: "shown", afterCompile: false, at: "", openPreview: true })
    return [(await first()).elsewhere, (await second()).elsewhere]
  }
  assert.deepEqual(await isElsewhere(), [true, undefined])
  await server.ask("POST /api/events/used?page=first")
  assert.deepEqual(await isElsewhere(), [undefined, true])
})

test("documents in the inbox become works once, and failures are written beside them", async () => {
  const put = (name: string, content: string) => {
    mkdirSync(join(inboxDir(), name, ".."), { recursive: true })
    writeFileSync(join(inboxDir(), name), content)
  }
  const before = (await listJobs()).length
  // A second server of the same workspace watches the same folder.
  const second = await openServer()
  put("投递.TXT", DOCUMENT)
  // None of these may become a work: a hidden file, an editor's lock file, a picture, a document
  // in a subfolder and an earlier error report.
  for (const name of [".隐藏.md", "~$报告.docx", "图.png", "下一层/文章.md", "旧.md.error.txt"]) put(name, DOCUMENT)
  await until(async () => (await listJobs()).length > before, "the document is taken in")
  // The first work has been seen by now; the extra second gives the other server and the ignored
  // files time to produce a wrong second one.
  await delay(1000)
  const taken = await listJobs()
  assert.deepEqual([taken.length, taken[0].originalName], [before + 1, "投递.TXT"])
  await cancelAll()
  await second.close()

  // Settings that name a template which does not exist make the next document fail after it has
  // been picked up.
  writeFileSync(settingsFile(), JSON.stringify({ templateId: "gone" }))
  put("失败.md", DOCUMENT)
  const report = join(inboxDir(), "失败.md.error.txt")
  // The report can exist for a moment before its text is in it, so an empty one does not count.
  await until(() => existsSync(report) && readFileSync(report, "utf8") !== "", "the failure is written down")
  rmSync(settingsFile())
  assert.match(readFileSync(report, "utf8"), /模板不存在/)
  assert.ok(existsSync(join(inboxDir(), "失败.md")))
})

describe("life of the server", () => {
  const record = () => join(dataDir(), "workbench.json")

  test("a port that is taken ends the start, and the running server stays known until it is closed", async () => {
    // This server was the last to write the record. The failed start below must neither overwrite
    // it nor remove it.
    const running = await openServer()
    await assert.rejects(startServer({ signals: false, port: running.port }), { code: "EADDRINUSE" })
    assert.equal(JSON.parse(readFileSync(record(), "utf8")).port, running.port)
    await running.close()
    assert.equal(existsSync(record()), false)
  })

  test("a signal ends it at once although pages listen", async () => {
    // Folders of its own, so the child's record is not mixed up with that of the servers in this
    // process.
    const env = { ...process.env, PXN_WORKSPACE: join(root, "second"), PXN_DATA: join(root, "second-data") }
    const file = join(root, "second-data", "workbench.json")
    for (const [signal, code] of [
      ["SIGINT", 130],
      ["SIGTERM", 143],
    ] as const) {
      const program = join(appDir(), "dist", "tools", "run.js")
      const child = spawn(process.execPath, [program, "workbench", "--port", "0"], { env, stdio: "ignore" })
      try {
        await until(() => existsSync(file), "the server says where it is")
        const { port } = JSON.parse(readFileSync(file, "utf8"))
        const stream = await fetch(`http://127.0.0.1:${port}/api/events`)
        assert.equal(stream.status, 200)
        const started = Date.now()
        child.kill(signal)
        // A code together with a null signal means that the process handled the signal and exited
        // by itself, rather than being killed by it.
        assert.deepEqual(await once(child, "exit"), [code, null])
        // Below the 2000 ms after which a closing server cuts its connections, so that fallback
        // cannot be what ended the stream.
        assert.ok(Date.now() - started < 1500, "streams do not hold it")
        // The second round waits for the same file to appear, so a leftover would give it the port
        // of a dead server.
        assert.equal(existsSync(file), false)
        await stream.body!.cancel().catch(() => {})
      } finally {
        child.kill("SIGKILL")
      }
    }
  })
})
