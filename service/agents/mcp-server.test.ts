// The built server as an agent starts it, with real tasks behind it.
import assert from "node:assert/strict"
import { readFile, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { after, before, test } from "node:test"
import { Ajv } from "ajv"
import { probe, readJson } from "../base/common.ts"
import { workspaceDir } from "../base/disk/paths.ts"
import { addReviewNote } from "../notes/review-notes.ts"
import { openTestWorkspace } from "../production/work.fixture.ts"
import { decodePng } from "../render/stills/png.ts"
import { type Agent, connectAgent, PATIENT, sceneCode, stdioTransport, writeCodeFolder } from "./mcp/agent.fixture.ts"

/** A library that prints whenever a message comes in, in both of the usual ways. */
const CHATTER = `setImmediate(function listen() {
  if (!process.stdin.listenerCount("data")) return setTimeout(listen, 5)
  process.stdin.on("data", () => { console.log("chatter"); process.stdout.write("more\\n") })
})`

/**
 * One workspace and one server serve all tests of this file, so works made by one test are still
 * there for the next.
 */
let leave: () => void
let agent: Agent
// --import loads the chatter before the server's entry, so it prints to stdout while the protocol
// runs there. An empty agent.faults later shows that none of it reached the client.
before(async () => {
  leave = openTestWorkspace()
  agent = await connectAgent(stdioTransport(["--import", `data:text/javascript,${encodeURIComponent(CHATTER)}`]))
})
// The server is closed before the workspace that it works in is given up.
after(async () => {
  await agent.close()
  leave()
})

/** As an agent does when the machine is busy: it goes on waiting for as long as the work is under way. */
async function makeAndWait(args: object, waitFor?: "verified") {
  let answer = await agent.call("make_video", { ...args, waitMs: 50_000, waitFor })
  while (answer.timedOut) {
    // timedOut is reset before the new answer is spread in. If wait_job leaves the field out, the
    // old true would otherwise stay and the loop would never end. Fields that wait_job does not
    // repeat are kept from make_video.
    answer = { ...answer, timedOut: false, ...(await agent.call("wait_job", { jobId: answer.jobId, waitFor })) }
  }
  return answer
}

// Needs the workspace still empty, because it expects get_job to list nothing; it therefore runs
// before the tests that make works.
test("every tool has a schema that a validator takes, and names the argument that is wrong", async () => {
  const { tools } = await agent.client.listTools()
  assert.equal(tools.length, 15)
  for (const { name, inputSchema } of tools) {
    const isValid = new Ajv({ validateFormats: false }).compile(inputSchema)
    const [field] = Object.keys(inputSchema.properties ?? {})
    // An array within an array is wrong for the first argument of each tool. A tool without
    // arguments gets an unknown name instead, which its schema must refuse too.
    const wrong = { [field ?? "unheardOf"]: [[]] }
    assert.equal(isValid(wrong), false, name)
    const { errors } = await agent.refused(name, wrong)
    const { code, path, message, hint, docs } = errors[0]
    assert.deepEqual([code, path], ["INVALID_ARGUMENT", field ?? ""], name)
    assert.match(message, field ? /expected/ : /unheardOf/)
    // The guide page named in docs must really be readable as a resource, not just be named.
    assert.ok(hint && (await agent.client.readResource({ uri: docs })).contents.length)
  }
  // Template numbers mentioned anywhere in the tools' texts are looked up one by one; call fails
  // the test if one of them does not exist.
  for (const [id] of JSON.stringify(tools).matchAll(/\b[TS]\d{2,3}\b/g)) await agent.call("list_templates", { id })
  assert.deepEqual(await agent.call("get_job"), [])
  assert.deepEqual(agent.faults, [])
})

test("from a code folder through a note and an edit to an exported film", async () => {
  await writeCodeFolder("film")
  const made = await makeAndWait({ codeDir: "film" }, "verified")
  const { jobId } = made
  assert.deepEqual([made.status, made.runtimeChecked, made.boundary], ["compiled", true, "全程本机，不发送任何内容"])

  // Each scene lasts 0.4 seconds, so 0.5 falls into the second one, which is why the note is
  // expected on moon.
  await addReviewNote(jobId, { t: 0.5, rect: [0.25, 0.25, 0.5, 0.5], kind: "visual", note: "月亮改成红色" })
  const work = await agent.call("get_job", { jobId, detail: true })
  const { review, editable, brief, presentation } = work
  // Splitting at a word that occurs once gives two pieces.
  assert.equal(JSON.stringify(work).split("checkedScenes").length, 2, "the check of the scenes stands once")
  const [{ id, sceneId, shots }] = review.notes
  assert.deepEqual([sceneId, review.open, presentation.level], ["moon", 1, "none"])
  // The crop's first pixel has moon's colour, #654321, which proves that the picture was taken
  // from the right scene.
  assert.deepEqual([...decodePng(await readFile(shots.crop)).data.subarray(0, 3)], [0x65, 0x43, 0x21])
  assert.match(await readFile(join(workspaceDir(), brief), "utf8"), /月亮改成红色/)

  await agent.call("import_storyboard", { jobId, notes: [{ id, status: "working" }] })
  // The scene is changed on disk before the note is reported done, so the make_video that carries
  // the note also compiles the new colour.
  await writeFile(join(editable.scenesDir, "moon.tsx"), sceneCode("#ff0000"))
  const notes = [{ id, status: "done", agentReply: "改成红色了", focus: { sceneId } }]
  const edited = await agent.call("make_video", { jobId, notes })
  // The answer comes while the work is only queued, so there is nothing to open yet.
  assert.deepEqual([edited.status, edited.notes[0].status, edited.play.open], ["queued", "done", null])
  assert.deepEqual(await readJson(join(editable.dir, "focus.json")), { ...edited.focus, sceneId, afterCompile: true })

  const heard: (string | undefined)[] = []
  const wait = { name: "wait_job", arguments: { jobId } }
  // Goes through the client itself, as agent.call has no way to pass a progress handler.
  await agent.client.callTool(wait, undefined, { ...PATIENT, onprogress: ({ message }) => heard.push(message) })
  assert.match(heard[0]!, /% · 预计剩余 \d+ 秒$/)
  // Starting from 0 replays the events from the beginning, and the cursor to go on from is that of
  // the last one.
  const { events, nextCursor } = await agent.call("wait_job", { jobId, since: 0 })
  assert.equal(nextCursor, events.at(-1).cursor)
  assert.equal((await readJson(join(editable.dir, "job.json"))).beforeRef.ref, edited.notes[0].beforeRef)

  const exported = await makeAndWait({ jobId, export: true })
  assert.equal(exported.status, "done", exported.error)
  const { format } = await probe(join(workspaceDir(), exported.mp4Path))
  // Two scenes of 0.4 seconds with the outro off make 0.8; the tolerance leaves room for rounding
  // to whole frames.
  assert.ok(Math.abs(Number(format.duration) - 0.8) < 0.1)
  assert.deepEqual(agent.faults, [])
})

test("a scene that no longer compiles is named with its line, and the work goes on once it is mended", async () => {
  await writeCodeFolder("broken")
  const { jobId } = await makeAndWait({ codeDir: "broken" })
  const file = join(workspaceDir(), "jobs", jobId, "scenes", "moon.tsx")
  await writeFile(file, "// 月亮\nexport default () => <div>{Math.random()}</div>")
  // At once: the last task's process is still on its way out.
  const failed = await makeAndWait({ jobId })
  assert.deepEqual([failed.status, failed.play.open], ["error", null])
  assert.match(failed.error, /^scenes\/moon\.tsx：.*Math\.random/)
  assert.deepEqual([failed.errorDetail.code, failed.errorDetail.line], ["SCENE_CODE_INVALID", 2])

  await writeFile(file, sceneCode("#000000"))
  const mended = await makeAndWait({ jobId }, "verified")
  // The error of the failed attempt must be gone from the answer, not merely outdated.
  assert.deepEqual([mended.status, mended.error], ["compiled", undefined])
})

test("a work whose session was killed is interrupted, and one call starts it again", async () => {
  await writeCodeFolder("orphan")
  // A second server process of its own, so that killing it leaves the shared agent running to look
  // at what remains.
  const transport = stdioTransport()
  const other = await connectAgent(transport)
  const { jobId } = await other.call("make_video", { codeDir: "orphan", export: true })
  assert.equal((await agent.refused("make_video", { jobId })).code, "JOB_BUSY")
  // SIGKILL cannot be caught, so the server has no chance to record an end; the interruption must
  // be found out by the other one.
  process.kill(transport.pid!, "SIGKILL")

  const { status, retryable, nextActions } = await agent.call("wait_job", { jobId })
  assert.deepEqual([status, retryable], ["interrupted", true])
  assert.equal(nextActions[0].tool, "make_video")
  // The suggested arguments are sent back as they came, which proves that an agent can follow
  // nextActions without adding a jobId itself.
  const again = await makeAndWait(nextActions[0].arguments, "verified")
  assert.equal(again.status, "compiled", again.error)
})
