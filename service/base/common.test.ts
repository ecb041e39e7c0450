/*
 * Runs real child processes, mostly small node and sh scripts, and checks their output, failures,
 * time limits and aborts. Later tests cover the choice of media program, JSON records,
 * fingerprints and names from outside. They share one temporary folder, and the test of records
 * expects to find the video that the media test left there, so those two must run in this order. A
 * Unix shell and ffmpeg are needed.
 */
import assert from "node:assert/strict"
import { mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { after, test } from "node:test"
import { contentFingerprint, decodeUploadName, localAsset, mediaCommand, probe, run, writeJson } from "./common.ts"
import { safeId } from "./disk/ids.ts"

const folder = mkdtempSync(join(tmpdir(), "sorvane-common-"))
after(() => rmSync(folder, { recursive: true }))

/**
 * Starts the same Node that runs the tests, with no shell between, so the code needs no quoting.
 */
const node = (code: string, options = {}) => run(process.execPath, ["-e", code], options)
const isAlive = (pid: number) => {
  try {
    // The state letter follows the name in parentheses. A killed process can keep its entry for a
    // while as Z or X and counts as gone.
    return !/\) [ZX]/.test(readFileSync(`/proc/${pid}/stat`, "latin1"))
  } catch {
    return false
  }
}

test("output arrives whole, in text and in callbacks", async () => {
  const chunks: string[] = []
  // Each of the two characters takes three bytes, so a cut after four splits the second one.
  // Decoding each piece on its own would give replacement characters.
  const halves = `const b = Buffer.from("画面"); process.stdout.write(b.subarray(0, 4)); setTimeout(() => process.stdout.write(b.subarray(4)), 50)`
  const { stdout } = await node(halves, { onOutput: (text: string) => chunks.push(text) })
  assert.equal(stdout, "画面")
  assert.equal(chunks.join(""), "画面")
  assert.equal((await run("cat", [], { input: "稿" })).stdout, "稿")
  // Fifty blocks of 100,000 digits make 5,000,000 characters, of which run returns 2,000,000:
  // twenty blocks, from a 0 to a 9.
  const long = await node(`for (let i = 0; i < 50; i++) process.stdout.write(String(i % 10).repeat(100_000))`)
  assert.equal(long.stdout.length, 2_000_000)
  assert.ok(long.stdout.endsWith("9") && long.stdout.startsWith("0"))
})

test("a failure names the command, never its arguments", async () => {
  await assert.rejects(
    run("sh", ["-c", "echo secret-free; exit 3", "password"]),
    (error: Error & { stdout: string }) => {
      // The script's own output may appear in the message; the argument "password" may not.
      assert.equal(error.message, "sh 执行失败 (3)：secret-free\n")
      assert.equal(error.stdout, "secret-free\n")
      return true
    },
  )
  // A process ended by a signal has no exit code, so the message shows null.
  await assert.rejects(run("sh", ["-c", "kill -9 $$"]), { message: "sh 执行失败 (null)：" })
  await assert.rejects(run("/no/such/program"), { code: "ENOENT", stdout: "" })
})

test("a run ends at its time limit, also when a grandchild holds its output", async () => {
  const started = Date.now()
  let grandchild = 0
  const onOutput = (text: string) => {
    grandchild = Number(text)
  }
  // `wait` keeps sh running, so only the limit can end it. The sleep inherits the output pipe and
  // would hold it open for 30 seconds.
  await assert.rejects(run("sh", ["-c", "sleep 30 & echo $!; wait"], { timeout: 300, onOutput }), {
    message: "sh 处理超时，已停止。可保留当前资料后重试。",
  })
  assert.ok(Date.now() - started < 5000)
  // This also shows that the grandchild outlived the run, since `process.kill` throws for a
  // process that is gone.
  process.kill(grandchild)
  // Here sh itself ends at once and well. Though the sleep still holds the pipe, the run gives its
  // result and no timeout error.
  assert.equal((await run("sh", ["-c", "sleep 30 & echo $!"], { timeout: 300, onOutput })).stdout, `${grandchild}\n`)
  process.kill(grandchild)
})

test("a child that ignores the stop signal is killed after five seconds", async () => {
  // The process number is printed after the handler is set, so the abort cannot arrive before the
  // child is ready to ignore it.
  const stubborn = `process.on("SIGTERM", () => {}); console.log(process.pid); setInterval(() => {}, 1000)`
  let pid = 0
  const stopping = new AbortController()
  let stoppedAt = 0
  const onOutput = (text: string) => {
    pid = Number(text)
    stoppedAt = performance.now()
    stopping.abort(new Error("enough"))
  }
  await assert.rejects(node(stubborn, { signal: stopping.signal, onOutput }), /enough/)
  // Measured from the abort, with 100 ms of slack for the timers.
  assert.ok(performance.now() - stoppedAt >= 4900)
  assert.equal(isAlive(pid), false)
})

test("aborting", async () => {
  // "saved" is printed only after the signal, so finding it in the output shows that run keeps
  // collecting until the child has ended.
  const recording = `process.on("SIGINT", () => { console.log("saved"); process.exit(1) }); console.log("on"); setInterval(() => {}, 1000)`
  // The first output means the handler is in place. "saved" triggers a second abort, which has no
  // effect on a controller already aborted.
  const abortOnOutput = (reason?: unknown) => {
    const controller = new AbortController()
    return { signal: controller.signal, onOutput: () => controller.abort(reason), stopSignal: "SIGINT" }
  }
  assert.equal((await node(recording, { ...abortOnOutput(), resolveOnAbort: true })).stdout, "on\nsaved\n")
  // A reason that is not an Error gives way to the general message, while an Error keeps its own.
  await assert.rejects(node(recording, abortOnOutput("text")), { message: "操作已结束", stdout: "on\nsaved\n" })
  await assert.rejects(node(recording, abortOnOutput(new Error("用户停止"))), { message: "用户停止" })
  await assert.rejects(
    run("touch", [join(folder, "never")], { signal: AbortSignal.abort(new Error("early")) }),
    /early/,
  )
  // With a signal aborted beforehand the program must not even start, or touch would have left its
  // file.
  assert.ok(!readdirSync(folder).includes("never"))
})

test("the executable for a media command", async () => {
  const env = { QUENLOMIR_FFMPEG: "/app/ffmpeg", QUENLOMIR_VIDEO_FFMPEG: "/compositor/ffmpeg", QUENLOMIR_FFPROBE: "" }
  assert.equal(mediaCommand("ffmpeg", ["-c:v", "libx264"], env), "/compositor/ffmpeg")
  // The encoder must be an argument of its own; inside a file name it does not count.
  assert.equal(mediaCommand("ffmpeg", ["-i", "my-libx264.mp4"], env), "/app/ffmpeg")
  assert.equal(mediaCommand("ffmpeg", ["-c:v", "libx264"], { QUENLOMIR_FFMPEG: "/app/ffmpeg" }), "/app/ffmpeg")
  // An empty variable counts as unset, which leaves the plain program name.
  assert.equal(mediaCommand("ffprobe", [], env), "ffprobe")
  const video = join(folder, "a.mp4")
  await run("ffmpeg", ["-v", "error", "-f", "lavfi", "-i", "testsrc=s=64x48:d=1", video])
  const { streams, format } = await probe(video)
  assert.deepEqual([streams[0].codec_type, streams[0].width, Number(format.duration)], ["video", 64, 1])
})

test("records are written whole, also by writes at the same moment", async () => {
  const file = join(folder, "new", "record.json")
  // The folder does not exist yet, so writeJson has to create it. Any of the twenty may come last;
  // a text of full length shows that the record left is a whole one.
  await Promise.all(Array.from({ length: 20 }, (_, n) => writeJson(file, { n, text: "字".repeat(10_000) })))
  assert.equal(JSON.parse(readFileSync(file, "utf8")).text.length, 10_000)
  // No temporary file may stay behind, neither here nor after the failed write below.
  assert.deepEqual(readdirSync(join(folder, "new")), ["record.json"])
  await writeJson(file, { a: [1] })
  assert.equal(readFileSync(file, "utf8"), '{\n  "a": [\n    1\n  ]\n}\n')
  // The target is a folder, so the write must fail.
  await assert.rejects(writeJson(join(folder, "new"), {}))
  assert.deepEqual(readdirSync(folder).sort(), ["a.mp4", "new"])
})

test("fingerprints see content, not the order of keys", () => {
  // A key whose value is undefined counts the same as no key.
  const print = contentFingerprint({ b: 1, a: { 10: "x", 9: "y" }, gone: undefined })
  assert.equal(print, contentFingerprint({ a: { 9: "y", 10: "x" }, b: 1 }))
  assert.match(print, /^[0-9a-f]{64}$/)
  assert.notEqual(contentFingerprint([1, 2]), contentFingerprint([2, 1]))
  // JSON.parse makes `__proto__` an ordinary own key. Copying it by plain assignment would set the
  // prototype instead, and the print would equal that of an empty object.
  const withProto = JSON.parse('{"__proto__": {"a": 1}}')
  assert.notEqual(contentFingerprint(withProto), contentFingerprint({}))
  assert.throws(() => contentFingerprint(undefined), { message: "请求内容无法计算指纹" })
})

test("names from outside", () => {
  // An upload name can arrive as UTF-8 bytes read as latin1, and is then turned back.
  assert.equal(decodeUploadName(Buffer.from("季报.pdf").toString("latin1")), "季报.pdf")
  assert.equal(decodeUploadName("季报.pdf"), "季报.pdf")
  // This name would fit into latin1, but its é is the single byte E9, which is not valid UTF-8
  // before a dot. So it stays as it is.
  assert.equal(decodeUploadName("café.pdf"), "café.pdf")
  assert.ok(localAsset("雨.mp3").endsWith("/public/music/雨.mp3"))
  for (const name of ["", "../x.mp3", "sub/x.mp3", ".hidden", "..", "x/"]) {
    assert.throws(() => localAsset(name), { message: "请选择素材库中的文件" }, name)
  }
  assert.equal(safeId("a".repeat(100)), "a".repeat(100))
  // The array would read as "abc" if it were turned into text, so the type counts as well as the
  // characters. 100 characters are the most allowed.
  for (const id of ["", "a".repeat(101), "a.b", "a/b", "a b", "a\n", "作品", ["abc"], undefined]) {
    assert.throws(() => safeId(id), { message: "无效的任务编号" })
  }
})
