/*
 * Drives a real host over HTTP, with a workspace and a host of its own for each test. All plain
 * requests go through send, which reads port and token from the current host at the moment of the
 * call; put adds the digest of an upload, and rpc wraps a protocol message. Most checks compare
 * the outcome, a pair of status and error code, so a refusal must come from the expected rule and
 * not just fail somehow.
 */
import assert from "node:assert/strict"
import { once } from "node:events"
import { mkdir, readdir, readFile, stat, symlink, writeFile } from "node:fs/promises"
import { type IncomingMessage, request } from "node:http"
import { join } from "node:path"
import { Readable } from "node:stream"
import { text } from "node:stream/consumers"
import { afterEach, beforeEach, test } from "node:test"
import { StreamableHTTPClientTransport } from "@modelcontextprotocol/sdk/client/streamableHttp.js"
import { sha256 } from "../../base/disk/digest.ts"
import { dataDir, workspaceDir } from "../../base/disk/paths.ts"
import { openTestWorkspace } from "../../production/work.fixture.ts"
import { createJobService } from "../../tasks/job-service.ts"
import { patchJob } from "../../workspace/jobs/job-store.ts"
import { boardOf, connectAgent, sceneCode } from "./agent.fixture.ts"
import { discoverMcpHosts } from "./mcp-discovery.ts"
import { type McpHost, startMcpHost } from "./mcp-host.ts"

/**
 * Sixteen characters, the shortest digest that the upload address accepts.
 */
const DIGEST = "0123456789abcdef"
const UPLOADS = `/sorvane/files/${DIGEST}`

let leave: () => void
let host: McpHost
/**
 * Production is replaced by a change of status, so a job finishes without a video being made.
 */
const service = createJobService({ produce: id => patchJob(id, { status: "compiled" }) })
beforeEach(async () => {
  leave = openTestWorkspace()
  // No port is asked for by number, so the tests read the real one from host.port.
  host = await startMcpHost({ ports: [], service })
})
afterEach(async () => {
  // The host is closed before the workspace it serves is left.
  await host.close()
  leave()
})

type Sent = { method?: string; headers?: Record<string, string>; body?: string | Iterable<Buffer> }

async function send(path: string, { method = "GET", headers, body = "" }: Sent = {}) {
  // Headers of the case come last and win, so a case can replace the valid token.
  const all = { authorization: `Bearer ${host.info().token}`, ...headers }
  const outgoing = request({ host: "127.0.0.1", port: host.port, path, method, headers: all })
  // Without a listener, an error on the broken connection would be thrown and end the test run.
  outgoing.on("error", () => {}) // a refused upload is broken off below
  if (typeof body === "string") outgoing.end(body)
  else Readable.from(body).pipe(outgoing)
  // The answer may arrive while the body is still being sent, as it does for uploads over the
  // limit.
  const [response] = (await once(outgoing, "response")) as [IncomingMessage]
  const answer = await text(response)
  // Stops a body that is still flowing once the answer has been read.
  outgoing.destroy()
  const json = response.headers["content-type"]?.includes("json") ? JSON.parse(answer) : undefined
  // The code is a text for the host's own failures, a number for protocol errors and undefined on
  // success.
  return { answer, json, headers: response.headers, outcome: [response.statusCode, json?.error?.code] }
}

/**
 * Another digest can be given to provoke a mismatch.
 */
const put = (path: string, body: string, digest = sha256(body)) =>
  send(path, { method: "PUT", body, headers: { "x-sorvane-sha256": digest } })

function* megabytes(count: number) {
  // The same buffer is yielded each time, so 201 megabytes on the wire need only one in memory
  // here.
  const chunk = Buffer.alloc(1024 * 1024)
  for (let sent = 0; sent < count; sent++) yield chunk
}

function rpc(message: object, session?: string) {
  // The transport refuses a POST that does not accept both types.
  const headers = { "content-type": "application/json", accept: "application/json, text/event-stream" }
  const body = JSON.stringify({ jsonrpc: "2.0", id: 1, ...message })
  return send("/mcp", { method: "POST", body, headers: { ...headers, ...(session && { "mcp-session-id": session }) } })
}
const ping = async (session?: string) => (await rpc({ method: "ping" }, session)).outcome

async function newSession() {
  const params = { protocolVersion: "2025-03-26", capabilities: {}, clientInfo: { name: "a", version: "1" } }
  // The server hands out the session's id in a header of its answer to initialize; later calls
  // must send it back.
  return (await rpc({ method: "initialize", params })).headers["mcp-session-id"] as string
}

test("an agent that shares no files finds the host, uploads its scenes and makes a work in the host's queue", async () => {
  // Naming the file directly keeps the search away from records of a host that really runs on this
  // machine.
  const [{ url, token }] = await discoverMcpHosts({ env: { SORVANE_MCP_DISCOVERY: host.info().discoveryFile } })
  const requestInit = { headers: { authorization: `Bearer ${token}` } }
  const agent = await connectAgent(new StreamableHTTPClientTransport(new URL(url), { requestInit }))
  for (const module of ["tide", "moon"]) await put(`${UPLOADS}/${module}.tsx`, sceneCode("#123456"))
  const call = { storyboard: boardOf(["tide", "moon"]), codeDir: `.agent-files/${DIGEST}`, waitMs: 30_000 }
  const { jobId } = await agent.call("make_video", call)
  // The job's events are in the service given to the host, which shows that the work went through
  // that queue.
  assert.ok(service.eventsSince(0, jobId).length)

  const { editable } = await agent.call("get_job", { jobId })
  // Both scenes were uploaded with the same code, so the comparison below does not depend on which
  // is listed first.
  const [moon] = (await send(`/sorvane/files?path=${encodeURIComponent(editable.scenesDir)}`)).json.files
  const { answer, headers } = await send(`/sorvane/files/raw?path=${moon.path}`)
  assert.deepEqual([answer, Number(headers["x-sorvane-mtime"])], [sceneCode("#123456"), moon.mtimeMs])
  await agent.close()
})

test("browsers, foreign host names and wrong tokens get nothing", async () => {
  // An empty origin is refused like any other, since only a missing one passes. The lower-case
  // "bearer" is not recognised as a scheme and so counts as no token, and a bad token is answered
  // before the unknown address is. Only two attempts fail here, too few for the lock, so the last
  // cases still get through.
  const cases: [string, Sent, number, string?][] = [
    ["/sorvane/hello", { headers: { authorization: "" } }, 200],
    ["/sorvane/hello", { headers: { origin: "null" } }, 403, "FORBIDDEN_ORIGIN"],
    ["/mcp", { headers: { origin: "" } }, 403, "FORBIDDEN_ORIGIN"],
    ["/mcp", { headers: { "sec-fetch-site": "none" } }, 403, "FORBIDDEN_ORIGIN"],
    ["/mcp", { headers: { host: "127.0.0.1" } }, 403, "FORBIDDEN_HOST"],
    ["/mcp", { headers: { host: `LOCALHOST:${host.port}` } }, 403, "FORBIDDEN_HOST"],
    ["/unknown", { headers: { authorization: `bearer ${host.info().token}` } }, 401, "AUTH_REQUIRED"],
    ["/sorvane/files?path=jobs", { headers: { authorization: "Bearer x" } }, 401, "AUTH_INVALID"],
    ["/sorvane/opens", { method: "POST" }, 405, "METHOD_NOT_ALLOWED"],
    ["/unknown", {}, 404, "NOT_FOUND"],
  ]
  for (const [path, sent, status, code] of cases) assert.deepEqual((await send(path, sent)).outcome, [status, code])
})

test("ten wrong tokens lock the host for a minute", async t => {
  // Only the date is mocked: the guard's clock stands still while sockets and timers run on.
  t.mock.timers.enable({ apis: ["Date"], now: Date.now() })
  const status = async (headers = {}) => (await send("/sorvane/opens", { headers })).outcome[0]
  // After nine failures the right token still works and sets the count back to 0, so the second
  // round needs all ten. Then even the right token gets 429.
  for (const [tries, then] of [
    [9, 200],
    [10, 429],
  ]) {
    for (let tried = 0; tried < tries; tried++) assert.equal(await status({ authorization: "Bearer x" }), 401)
    assert.equal(await status(), then)
  }
  // The lock holds only while its end lies after now, so exactly one minute is enough.
  t.mock.timers.tick(60_000)
  assert.equal(await status(), 200)
})

test("the token outlives a restart; a new one ends every session", async () => {
  const { token, discoveryFile } = host.info()
  assert.equal((await stat(discoveryFile)).mode & 0o777, 0o600)
  // The port is still held by the first host, so the second must move to another, yet it comes up
  // with the same token without being given it.
  const second = await startMcpHost({ ports: [host.port] })
  await second.close()
  assert.deepEqual([second.info().token, second.port === host.port], [token, false])

  const session = await newSession()
  const renewed = await host.resetToken()
  assert.equal(JSON.parse(await readFile(discoveryFile, "utf8")).token, renewed.token)
  const withOld = await send("/sorvane/opens", { headers: { authorization: `Bearer ${token}` } })
  assert.deepEqual(withOld.outcome, [401, "AUTH_INVALID"])
  // The ping already carries the new token, so the 404 comes from the lost session and not from
  // the guard.
  assert.deepEqual(await ping(session), [404, -32001])
})

test("the session used least recently makes room, and what is no message is refused", async () => {
  const [first, second] = [await newSession(), await newSession()]
  // Moves the first session behind the second in the order of use.
  await ping(first)
  // 2 + 31 = 33 sessions, one over the limit of 32, so exactly one must go: the second, now the
  // oldest in use. Starting them together also tests that the limit holds under concurrency.
  await Promise.all(Array.from({ length: 31 }, newSession))
  assert.deepEqual([host.sessionCount(), (await ping(first))[0], await ping(second)], [32, 200, [404, -32001]])
  assert.deepEqual(await ping(), [400, -32000])
  assert.deepEqual((await send("/mcp", { method: "POST", body: "{" })).outcome, [400, -32700])
  // One megabyte over the limit for a message. The status tells it from broken JSON, as the
  // protocol code is the same.
  assert.deepEqual((await send("/mcp", { method: "POST", body: megabytes(65) })).outcome, [413, -32700])
})

test("an upload lands whole below its folder, or not at all", async () => {
  const uploads = join(workspaceDir(), ".agent-files", DIGEST)
  assert.deepEqual((await put(`${UPLOADS}/%E6%BD%AE.txt`, "old")).json, {
    path: `.agent-files/${DIGEST}/潮.txt`,
    size: 3,
  })
  await mkdir(join(workspaceDir(), "jobs"))
  // One link leaves the workspace, the other stays inside but leads to another folder; each is
  // stopped by a different check.
  await symlink(dataDir(), join(uploads, "out"))
  await symlink(join(workspaceDir(), "jobs"), join(uploads, "in"))
  // An encoded slash survives the parsing of the address and is refused only after decoding. %00
  // decodes to a null character, and %E6 alone is an incomplete sequence that cannot be decoded at
  // all.
  const cases: [string, number, string][] = [
    ...["..%2F..%2Fa", "a//b", "a%5Cb", "C:/a", "%00", "%E6"].map((name): [string, number, string] => [
      name,
      400,
      "UPLOAD_INVALID",
    ]),
    ["out/a", 403, "PATH_OUTSIDE_WORKSPACE"],
    ["in/a", 403, "PATH_NOT_EXPOSED"],
  ]
  for (const [name, ...outcome] of cases) {
    assert.deepEqual((await put(`${UPLOADS}/${name}`, "x")).outcome, outcome, name)
  }
  const target = `${UPLOADS}/%E6%BD%AE.txt`
  assert.deepEqual((await put(target, "new", sha256("other"))).outcome, [400, "UPLOAD_HASH_MISMATCH"])
  // A streamed body has no declared length, so the refusal must come from counting the bytes
  // received.
  const endless = { method: "PUT", body: megabytes(201), headers: { "x-sorvane-sha256": sha256("") } }
  assert.deepEqual((await send(target, endless)).outcome, [413, "UPLOAD_TOO_LARGE"])
  // No temporary file is left by the mismatch or by the upload that was broken off.
  assert.deepEqual((await readdir(uploads)).sort(), ["in", "out", "潮.txt"])
  assert.equal(await readFile(join(uploads, "潮.txt"), "utf8"), "old")
})

test("listings and downloads stay in the open folders and follow no link out of them", async () => {
  const at = (path: string) => join(workspaceDir(), path)
  for (const folder of ["jobs/node_modules", "private"]) await mkdir(at(folder), { recursive: true })
  for (const file of ["jobs/empty", "jobs/node_modules/b", "private/c", "top"]) await writeFile(at(file), "")
  await symlink(at("private/c"), at("jobs/private"))
  // This link points at the record that holds the token, outside the workspace.
  await symlink(host.info().discoveryFile, at("jobs/token"))
  const { files } = (await send("/sorvane/files?path=.")).json
  // One file remains: node_modules is skipped, private is not open, top lies loose in the
  // workspace, and the two links are not followed.
  assert.deepEqual([files.length, files[0].path], [1, "jobs/empty"])
  // The two links fail for different reasons: one ends in a closed folder, the other outside the
  // workspace. A path with two dots is refused even where it would stay inside.
  const cases: [string, number, string?][] = [
    ["/raw?path=jobs/empty", 200],
    ["", 403, "PATH_OUTSIDE_WORKSPACE"],
    ["?path=inbox", 404, "FILE_NOT_FOUND"],
    ["/raw?path=jobs", 400, "NOT_A_FILE"],
    ["/raw?path=top", 403, "PATH_NOT_EXPOSED"],
    ["/raw?path=jobs/private", 403, "PATH_NOT_EXPOSED"],
    ["/raw?path=jobs/token", 403, "PATH_OUTSIDE_WORKSPACE"],
    ["/raw?path=jobs/../private/c", 403, "PATH_OUTSIDE_WORKSPACE"],
  ]
  for (const [rest, status, code] of cases) {
    assert.deepEqual((await send(`/sorvane/files${rest}`)).outcome, [status, code], rest)
  }
})
