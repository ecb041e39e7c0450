/*
 * Starts one real server over a temporary render bundle and public folder, then sends it raw HTTP
 * requests and checks the rewritten page, the access decisions, byte ranges and the content
 * policy. The tests share that server and its running request counters, so the access test
 * measures its refusals and served files from where the counters stood when it began. The policy
 * test changes the server's frame proxy port, which alters the headers of later answers, and
 * therefore stands last.
 */
import assert from "node:assert/strict"
import { mkdir, mkdtemp, rm, writeFile } from "node:fs/promises"
import { type IncomingMessage, request as openRequest } from "node:http"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { after, before, test } from "node:test"
import { isolateIndexHtml, type SceneServer, sceneRunnerCsp, startSceneServer } from "./scene-server.ts"

/**
 * The upper-case tag, the blank script and the script with a `src` are edge cases for the
 * rewriting. `$&` means "the whole match" in a string replacement, so it would come out changed if
 * script text were ever passed through one as the replacement.
 */
const PAGE = `<!doctype html><HEAD>
<script>window.remotion_staticFiles = [{"name":"secret.mp4"}]</script>
<script type="module">window.remotion_cwd = "/home/li/films"</script>
<script> </script><script src="./index.js"></script><script>
window.answer = "$&"
</script></HEAD>`

let folder: string
let server: SceneServer

before(async () => {
  folder = await mkdtemp(join(tmpdir(), "scene-server-"))
  // The empty file serves the range test, the name with a space tests percent-decoding, and the
  // two `.map` files show that a map is withheld from the bundle but not from the job's folder.
  const files: Record<string, string> = {
    "page/index.html": PAGE,
    "page/index.js": "run()",
    "page/index.js.map": "{}",
    "page/prebundle-manifest.json": "{}",
    "public/jobs/own/a.png": "0123456789",
    "public/jobs/own/empty.txt": "",
    "public/jobs/own/scene.js.map": "{}",
    "public/jobs/other/mentioned.mp4": "film",
    "public/jobs/other/private.mp4": "film",
    "public/fonts/a b.woff2": "font",
  }
  for (const [name, text] of Object.entries(files)) {
    await mkdir(dirname(join(folder, name)), { recursive: true })
    await writeFile(join(folder, name), text)
  }
  // The two paths sit deep inside `notes` to show that the whole project is searched. The second
  // would lead to `private.mp4` through `..`, and must not open it.
  server = await startSceneServer({
    bundleDir: join(folder, "page"),
    publicRoot: join(folder, "public"),
    jobId: "own",
    project: { scenes: [], notes: { deep: ["jobs/other/mentioned.mp4", "jobs/x/../other/private.mp4"] } } as object,
  })
})

after(async () => {
  await server.close()
  await rm(folder, { recursive: true, force: true })
})

type Answer = { status: number; headers: IncomingMessage["headers"]; body: string }

/** `fetch` would tidy the path first. */
function ask(path: string, { method = "GET", headers = {} } = {}): Promise<Answer> {
  return new Promise((resolve, reject) => {
    const { hostname, port } = new URL(server.origin)
    const request = openRequest({ hostname, port, path, method, headers }, async response => {
      let body = ""
      for await (const part of response) body += part
      resolve({ status: response.statusCode!, headers: response.headers, body })
    })
    // `on` gives back the request, so `end` can follow; without `end` the request would never be
    // completed.
    request.on("error", reject).end()
  })
}

/**
 * A function, because `server` has no value until `before` has run. The result starts and ends
 * with a slash.
 */
const base = () => new URL(server.serveUrl).pathname

test("the page comes without inline scripts and without what it knows of its maker's machine", async () => {
  const { status, body, headers } = await ask(`${base()}?a=1`)
  assert.equal(status, 200)
  assert.match(body, /<HEAD><script src="\.\/__zr\/isolation\.js"><\/script>/)
  assert.match(body, /<script type="module" src="\.\/__zr\/inline-1\.js"><\/script>\n<script> <\/script>/)
  assert.equal(headers["x-content-type-options"], "nosniff")
  assert.equal((await ask(`${base()}__zr/inline-0.js`)).body, "window.remotion_staticFiles = []")
  assert.equal((await ask(`${base()}__zr/inline-1.js`)).body, "window.remotion_cwd = null")
  // Numbers count only the scripts that were moved out: the blank one and the one with a `src`
  // take none, so the fourth inline tag becomes `inline-2`.
  assert.equal((await ask(`${base()}__zr/inline-2.js`)).body, '\nwindow.answer = "$&"\n')
  assert.equal(isolateIndexHtml("<head lang='zh'></head>").html, "<head lang='zh'></head>")
})

test("a session reads its page, its own media and what its film mentions", async () => {
  // `served` is a number copied at this moment, while `denied` is the live array that goes on
  // growing. That is why the checks below compare with the first and slice the second.
  const { served, denied } = server.requests
  const known = denied.length
  // A 404 without a reason must leave no entry in `denied`; the bundle's source map is counted
  // elsewhere.
  const cases: [path: string, status: number, reason?: string][] = [
    [base().slice(0, -1), 404, "token"],
    ["/index.html", 404, "token"],
    [`${base()}%2e%2e/secret`, 400, "traversal"],
    [`${base()}public/jobs/own/..%2Fother/private.mp4`, 400, "traversal"],
    [`${base()}%zz`, 400, "encoding"],
    [`${base()}__zr/inline-9.js`, 404, "unknown"],
    [`${base()}prebundle-manifest.json`, 404, "not-in-bundle"],
    [`${base()}/prebundle-manifest.json`, 404, "not-in-bundle"],
    [`${base()}/public/jobs/other/private.mp4`, 404, "not-in-bundle"],
    [`${base()}public/jobs/other/private.mp4`, 404, "not-in-job"],
    [`${base()}public/jobs/own/none.png`, 404, "missing"],
    [`${base()}index.js.map`, 404],
    [`${base()}index.js?scene=s1`, 200],
    [`${base()}public/jobs/other/mentioned.mp4`, 200],
    [`${base()}public/jobs/own/scene.js.map`, 200],
    [`${base()}public/fonts/a%20b.woff2`, 200],
  ]
  // Requests go out one after another, since the reasons are compared in order.
  for (const [path, status] of cases) assert.equal((await ask(path)).status, status, path)
  const reasons = cases.flatMap(([, , reason]) => reason ?? [])
  assert.deepEqual(
    denied.slice(known).map(({ reason }) => reason),
    reasons,
  )
  // Four of the cases expect 200.
  assert.equal(server.requests.served, served + 4)
  assert.equal(server.requests.sourceMapsWithheld, 1)
  // Posted only after the comparison above, because this refusal adds an entry to `denied` too.
  const posted = await ask(base(), { method: "POST" })
  assert.deepEqual([posted.status, posted.body], [405, "not found"])
})

test("a file is sent in the parts that a player asks for", async () => {
  // The file has ten bytes, 0 to 9. An end beyond the file is cut, so `8-99` gives two bytes; a
  // range that selects nothing gets 416; several ranges or a range without numbers are ignored and
  // the whole file is sent.
  const cases: [range: string, status: number, body: string, contentRange?: string][] = [
    ["bytes=0-", 206, "0123456789", "bytes 0-9/10"],
    ["bytes=2-4", 206, "234", "bytes 2-4/10"],
    ["bytes=-3", 206, "789", "bytes 7-9/10"],
    ["bytes=8-99", 206, "89", "bytes 8-9/10"],
    ["bytes=-0", 416, "", "bytes */10"],
    ["bytes=10-", 416, "", "bytes */10"],
    ["bytes=5-4", 416, "", "bytes */10"],
    ["bytes=0-1,3-4", 200, "0123456789"],
    ["bytes=-", 200, "0123456789"],
  ]
  for (const [range, status, body, contentRange] of cases) {
    const answer = await ask(`${base()}public/jobs/own/a.png`, { headers: { range } })
    assert.deepEqual([answer.status, answer.body, answer.headers["content-range"]], [status, body, contentRange], range)
  }
  // An empty file has no byte 0, so even the open range from 0 cannot be met.
  const empty = await ask(`${base()}public/jobs/own/empty.txt`, { headers: { range: "bytes=0-" } })
  assert.equal(empty.status, 416)
  const head = await ask(`${base()}public/jobs/own/a.png`, { method: "HEAD" })
  assert.deepEqual([head.headers["content-length"], head.body], ["10", ""])
})

test("the policy names the frame proxy for pictures and nothing for scripts", async () => {
  // The call returns the policy that later answers carry, so the request has to follow it.
  const policy = server.setFrameProxyPort(4001)
  assert.equal((await ask(base())).headers["content-security-policy"], policy)
  assert.match(
    policy,
    /img-src 'self' data: blob: http:\/\/localhost:4001; media-src 'self' blob: http:\/\/localhost:4001/,
  )
  assert.match(policy, /connect-src 'none'/)
  assert.match(sceneRunnerCsp(4001, { wasm: true }), /script-src 'self' 'report-sample' 'wasm-unsafe-eval';/)
  assert.match(sceneRunnerCsp(4001, { externalNetwork: true }), /connect-src 'self' https:;/)
  // Just below the range, just above it, and not a whole number.
  for (const port of [0, 65536, 80.5]) assert.throws(() => sceneRunnerCsp(port), { message: "帧代理端口无效" })
})
