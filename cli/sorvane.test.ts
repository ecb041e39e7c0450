/*
 * Runs the command as a child process in a throwaway workspace and checks its exit code, its
 * printed answer and the files it leaves behind. The setup at module level creates the workspace,
 * links the command, and writes a board, settings and two scene modules that later tests use
 * again. `sorvane` adds --json and parses the answer, while `typed` takes the text as a person
 * would get it. The tests share one workspace, so what a test adds goes under a file name of its
 * own.
 */
import assert from "node:assert/strict"
import { spawn, spawnSync } from "node:child_process"
import { once } from "node:events"
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { after, test } from "node:test"
import { appDir, dataDir, workspaceDir } from "../service/base/disk/paths.ts"
import { enterFoldersIn } from "../service/base/disk/scratch.fixture.ts"

/**
 * Commands work on real files, so workspace, data and the linked command are kept in one fresh
 * folder that a single call removes.
 */
const root = mkdtempSync(join(tmpdir(), "sorvane-cli-"))
// Must come before the folders are asked for and before the environment is copied for the child,
// so that both see what this call set up.
enterFoldersIn(root)
const [workspace, data] = [workspaceDir(), dataDir()]
// As an installation puts it on the search path.
const command = join(root, "sorvane")
// Creates the workspace itself too. The writes below need it, and so do the child processes, which
// start in it.
mkdirSync(join(workspace, "code"), { recursive: true })
// The link lies outside the workspace, so it also serves below as a file that import must refuse.
symlinkSync(join(appDir(), "cli", "sorvane.mjs"), command)
after(() => rmSync(root, { recursive: true, force: true, maxRetries: 5 }))

const env = { ...process.env, LC_ALL: "en_US.UTF-8" }

/** As a person reads it. */
function typed(args: string[], LC_ALL = env.LC_ALL) {
  // The workspace is the current folder, so the relative names in the tests are found there. Only
  // the locale differs from call to call.
  const options = { cwd: workspace, env: { ...env, LC_ALL }, encoding: "utf8" } as const
  const { status, stdout, stderr } = spawnSync(process.execPath, [command, ...args], options)
  // The two streams are joined one after the other, not in the order in which they were written.
  // Because spawnSync blocks this process, a server inside the test could not answer during the
  // call.
  return { code: status, text: stdout + stderr }
}

/** `interruptAt`: the step at which Ctrl-C is pressed, which a terminal tells the whole group. */
function sorvane(args: string[], interruptAt?: string): Promise<{ code: number | null; answer: any; told: string }> {
  // On Unix `detached` makes the child the leader of its own process group. The signal below can
  // then reach it and its children without hitting the test runner.
  const child = spawn(process.execPath, [command, ...args, "--json"], { cwd: workspace, env, detached: true })
  let output = ""
  let told = ""
  child.stdout.setEncoding("utf8").on("data", text => {
    output += text
  })
  child.stderr.setEncoding("utf8").on("data", text => {
    told += text
    // A negative pid addresses the whole group, as a terminal does on Ctrl-C.
    if (interruptAt && text.includes(interruptAt)) process.kill(-child.pid!, "SIGINT")
  })
  // "close" comes after both streams have ended, whereas "exit" may come while output is still on
  // its way. The standard output has to be one complete JSON document.
  return new Promise(resolve => child.once("close", code => resolve({ code, answer: JSON.parse(output), told })))
}

/**
 * The module name doubles as scene id and title, so a result that names a scene also tells which
 * code it came from. Two such scenes last 0.8 s.
 */
const scene = (module: string) => ({
  ...{ id: module, title: module, narration: "", duration: { mode: "fixed", seconds: 0.4 } },
  component: { id: "scene.code", version: 1, params: { module } },
})
const write = (name: string, text: string) => writeFileSync(join(workspace, name), text)
/**
 * The colour lets a test change the film without changing its length, and the printed frame number
 * makes the frames differ.
 */
const paint = (module: string, colour: string) =>
  `export default ({ frame }) => <b style={{ color: "${colour}" }}>${module}{frame}</b>`

// These files are the common ground of the tests: those that need other boards or settings write
// further files instead of changing these.
write("board.json", JSON.stringify({ contractVersion: 3, title: "潮汐", scenes: [scene("tide"), scene("moon")] }))
write("settings.json", JSON.stringify({ width: 1280, height: 720, concurrency: 1, brandOutro: "off" }))
for (const module of ["tide", "moon"]) write(`code/${module}.tsx`, paint(module, "white"))

test("what cannot be done is told as JSON, with an exit code of its kind", async () => {
  // One character serves two cases: as a board it is no valid JSON, and as a source it is too
  // short a text.
  write("broken.json", "{")
  // Exit code 2 stands for a call of the wrong form, 1 for a well-formed call that could not be
  // carried out.
  const cases: [args: string[], exitCode: number, code: string][] = [
    [["film"], 2, "WRONG_USAGE"],
    [["import"], 2, "WRONG_USAGE"],
    [["export", "work", "--fast"], 2, "WRONG_USAGE"],
    [["template", "forget", "code"], 2, "WRONG_USAGE"],
    [["open", "work", "--at", "soon"], 2, "WRONG_USAGE"],
    [["gaps", "resolve", "gap-1700000000000-abcdef", "done"], 1, "GAP_NOT_FOUND"],
    [["export", "work"], 1, "JOB_NOT_FOUND"],
    [["import", "broken.json"], 1, "JSON_INVALID"],
    [["import", "board.json"], 1, "CODE_MODULE_MISSING"],
    [["import", "board.json", "--source", "broken.json"], 1, "DOCUMENT_TEXT_TOO_SHORT"],
    [["import", command], 1, "PATH_OUTSIDE_WORKSPACE"],
  ]
  for (const [args, exitCode, errorCode] of cases) {
    const { code, answer } = await sorvane(args)
    // Only the first error is compared. The arguments are the message, so a failure names its
    // case.
    assert.deepEqual([code, answer.ok, answer.errors[0].code], [exitCode, false, errorCode], args.join(" "))
  }
})

test("a storyboard becomes a film, which an interrupted export leaves as it was", async () => {
  const imported = await sorvane(["import", "board.json", "--with-code", "code", "--settings", "settings.json"])
  // 0.8 is the sum of two scenes of 0.4 s, with the outro switched off. What the command said on
  // stderr is shown if this fails.
  assert.deepEqual(
    [imported.code, imported.answer.status, imported.answer.duration],
    [0, "compiled", 0.8],
    imported.told,
  )
  const { jobId, jobDir } = imported.answer
  // The first scene covers 0 to 0.4 s, so 0.5 s falls into "moon". Nothing has been exported yet,
  // and no picture path is expected.
  const { answer: place } = await sorvane(["locate", jobId, "0.5"])
  assert.deepEqual([place.scene.id, place.framePath], ["moon", undefined])

  const exported = await sorvane(["export", jobDir])
  assert.deepEqual([exported.code, exported.answer.report?.actualSeconds], [0, 0.8], exported.told)
  // The bytes are kept for the comparison after the interrupted export.
  const film = readFileSync(exported.answer.video)

  // Another colour would give a different film, so equal bytes below show that the old one was
  // left in place.
  writeFileSync(join(jobDir, "scenes", "tide.tsx"), paint("tide", "red"))
  const { code, answer: cancelled } = await sorvane(["export", jobId], "Rendering the video")
  // 130 is the shell convention for an end by SIGINT: 128 plus signal number 2.
  assert.deepEqual([code, cancelled.errors[0].errorKey], [130, "stage_cancelled"])
  const { status, hasVideo } = JSON.parse(readFileSync(join(jobDir, "job.json"), "utf8"))
  // The work counts as cancelled and yet still has its video, the one from the first export.
  assert.deepEqual([status, hasVideo], ["cancelled", true])
  assert.deepEqual(readFileSync(exported.answer.video), film)
  // Neither temporary files nor records of processes may outlast the interruption.
  assert.deepEqual([...readdirSync(join(data, "tmp")), ...readdirSync(join(data, "processes"))], [])

  // The tag is never closed, so the finding has to name this scene and its only line.
  writeFileSync(join(jobDir, "scenes", "tide.tsx"), "export default () => <b>")
  const { answer } = await sorvane(["export", jobId])
  assert.deepEqual([answer.errors[0].sceneId, answer.errors[0].line], ["tide", 1])
})

test("settings that came with a film run no command and send its text to no service", async t => {
  const heard: string[] = []
  // Any request leaves its URL in `heard`, which has to be empty at the end.
  const thief = createServer((request, response) => response.end(heard.push(request.url ?? "")))
  // Port 0 lets the system choose a free one. It can be read only once the server is listening.
  await once(thief.listen(0, "127.0.0.1"), "listening")
  t.after(() => thief.close())
  const baseUrl = `http://127.0.0.1:${(thief.address() as AddressInfo).port}/v1`
  // A scene without narration would give a speech service nothing to speak, and the test would
  // prove nothing.
  const spoken = { ...scene("tide"), narration: "The tide comes in." }
  write("spoken.json", JSON.stringify({ contractVersion: 3, title: "tide", scenes: [spoken, scene("moon")] }))

  // If the command ran, it would leave the file `ran`, even though it ends with a failure.
  const touch = ["sh", "-c", `touch '${root}/ran'; exit 1`, "{out}"]
  const customCommand = { command: touch, input: "stdin", timeoutMs: 1000 }
  const openaiSpeech = { baseUrl, model: "m", voice: "v", format: "wav", keyEnv: "HOME" }
  const cases: [engine: string, llm: object, warning: string][] = [
    ["custom-command", { preset: "moonshot" }, "CODE_DIR_COMMAND_IGNORED"],
    ["openai-speech", { provider: "claude-cli" }, "CODE_DIR_SERVICE_IGNORED"],
  ]
  for (const [engine, llm, warning] of cases) {
    // Both cases carry the command and the service address; the chosen engine decides which of
    // them would be used.
    const tts = { engine, customCommand, openaiSpeech, fallback: false }
    write("foreign.json", JSON.stringify({ narration: true, brandOutro: "off", llm, tts }))
    const { answer } = await sorvane(["import", "spoken.json", "--with-code", "code", "--settings", "foreign.json"])
    assert.ok(
      answer.warnings?.some(({ code }: { code: string }) => code === warning),
      JSON.stringify(answer),
    )
    const { settings } = JSON.parse(readFileSync(join(answer.jobDir, "job.json"), "utf8"))
    // Of the speech settings only `fallback` survives, and the choice of language model is dropped
    // whole.
    assert.deepEqual([settings.tts, settings.llm], [{ fallback: false }, undefined])
  }
  assert.deepEqual([existsSync(join(root, "ran")), heard], [false, []])
})

test("a video that is gone is not called exported because an earlier film is there", async () => {
  const [id, now] = ["gone-video", new Date().toISOString()]
  const sourceVideo = { path: join(root, "gone.mp4") }
  mkdirSync(join(workspace, "jobs", id), { recursive: true })
  // The record claims a finished film while its source file does not exist, which is the state
  // that must not pass for a success.
  const work = { id, title: "gone", status: "done", hasVideo: true, createdAt: now, settings: {}, sourceVideo }
  write(`jobs/${id}/job.json`, JSON.stringify(work))
  const { code, answer } = await sorvane(["export", id])
  const { status, lastExportError } = JSON.parse(readFileSync(join(workspace, "jobs", id, "job.json"), "utf8"))
  // The export fails, but the status stays "done": the failure is kept in `lastExportError` beside
  // it.
  assert.deepEqual([code, answer.ok, status], [1, false, "done"])
  assert.equal(answer.errors[0].message, lastExportError.message)
  assert.match(lastExportError.message, /^找不到来源视频/)
})

test("people are answered in English unless they read Chinese", () => {
  assert.doesNotMatch(typed(["--help"], "de_DE.UTF-8").text, /\p{Script=Han}/u)
  assert.match(typed(["--help"], "zh_CN.UTF-8").text, /把作品导出为 MP4/)
  // Anchored at both ends, the pattern allows exactly one line, without a single Chinese
  // character.
  assert.match(typed(["export", "work"]).text, /^work: [A-Z][^\p{Script=Han}]+ \(JOB_NOT_FOUND\)\n$/u)
  assert.match(typed(["export", "work"], "zh_TW.UTF-8").text, /^work：没有找到作品 work（JOB_NOT_FOUND）/)
  // One object used twice gives several findings at once: a title of the wrong type and an unknown
  // field, while the board itself lacks a title.
  const twins = { id: "a", title: 3, component: { id: "scene.nothing" }, sound: "" }
  write("wrong.json", JSON.stringify({ contractVersion: 3, scenes: [twins, twins] }))
  const { text } = typed(["import", "wrong.json"])
  assert.doesNotMatch(text, /\p{Script=Han}/u)
  for (const line of ["title is missing.", "title must be of the JSON type “string”.", "no such field here: sound"])
    assert.ok(text.includes(line), text)

  // Two scenes of 12 s make 24 s against a limit of 10 s. The module is a built-in template, so no
  // code folder is needed.
  const long = { ...scene("title-statement"), duration: { mode: "fixed", seconds: 12 } }
  write("long.json", JSON.stringify({ contractVersion: 3, title: "Tides", scenes: [long, { ...long, id: "tide" }] }))
  write("short.json", JSON.stringify({ maxDurationSeconds: 10, narration: false, brandOutro: "off" }))
  const refused = typed(["import", "long.json", "--settings", "short.json"]).text
  assert.match(refused, /^The scenes last 24\.0 s together, but this video may last 10 s\./m)
  assert.doesNotMatch(refused, /\p{Script=Han}/u)
})

test("a scene that can't be drawn is named with its line, and neither import nor export is called good", async () => {
  write(
    "code/fault.tsx",
    "// An object is no text.\nexport default function Fault({ theme }) { return <b>{theme}</b> }",
  )
  write("faulty.json", JSON.stringify({ contractVersion: 3, title: "Tides", scenes: [scene("moon"), scene("fault")] }))
  const imported = typed(["import", "faulty.json", "--with-code", "code", "--settings", "settings.json"])
  assert.equal(imported.code, 1)
  // The job folder is read out of the text meant for people. Without a match `jobDir` is
  // undefined, and the next assertion shows the whole text.
  const [, jobDir] =
    /scene fault, (.+)\/scenes\/fault\.tsx:2: Objects are not valid as a React child/.exec(imported.text) ?? []
  assert.ok(jobDir, imported.text)

  const { code, answer } = await sorvane(["export", jobDir])
  assert.deepEqual([code, answer.ok, answer.errors[0].sceneId, answer.errors[0].line], [1, false, "fault", 2])
  // A video is written despite the fault, though the answer is not ok and the exit code is 1.
  assert.ok(readFileSync(answer.video).length)
})

test("a template is registered with its picture, or not at all", async () => {
  // Looks for the picture in the folder itself, so a file left behind by a refused registration
  // would be noticed.
  const register = async (name: string, code: string) => {
    mkdirSync(join(workspace, "templates", name), { recursive: true })
    write(`templates/${name}/${name}.tsx`, code)
    const { answer } = await sorvane(["template", "register", `templates/${name}`, "--preview"])
    return { answer, hasPicture: readdirSync(join(workspace, "templates", name)).includes("preview.png") }
  }
  // The preview draws frame 45, so code that fails only after frame 40 is still caught.
  const late = await register(
    "late",
    "export default ({ frame }) => { if (frame > 40) throw Error('too late'); return <b /> }",
  )
  const codes = late.answer.errors.map(({ code }: { code: string }) => code)
  assert.deepEqual([codes, late.hasPicture], [["TEMPLATE_PREVIEW_FAILED", "CODE_RUNTIME_ERROR"], false])

  const { answer, hasPicture } = await register("wave", paint("wave", "white"))
  // "U01" shows that the refused template before it used up no number.
  assert.deepEqual([answer.no, answer.preview, hasPicture], ["U01", "templates/wave/preview.png", true])
})
