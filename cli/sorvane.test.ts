import assert from "node:assert/strict"
import { spawn } from "node:child_process"
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { after, test } from "node:test"
import { appDir } from "../service/base/disk/paths.ts"

const root = mkdtempSync(join(tmpdir(), "sorvane-cli-"))
const workspace = join(root, "workspace")
const data = join(root, "data")
// As an installation puts it on the search path.
const command = join(root, "sorvane")
mkdirSync(join(workspace, "code"), { recursive: true })
symlinkSync(join(appDir(), "cli", "sorvane.mjs"), command)
after(() => rmSync(root, { recursive: true, force: true, maxRetries: 5 }))

/** `interruptAt`: the step at which Ctrl-C is pressed, which a terminal tells the whole group. */
function sorvane(args: string[], interruptAt?: string): Promise<{ code: number | null; answer: any; told: string }> {
  const env = { ...process.env, PXN_WORKSPACE: workspace, PXN_DATA: data }
  const child = spawn(process.execPath, [command, ...args, "--json"], { cwd: workspace, env, detached: true })
  let output = ""
  let told = ""
  child.stdout.setEncoding("utf8").on("data", text => {
    output += text
  })
  child.stderr.setEncoding("utf8").on("data", text => {
    told += text
    if (interruptAt && text.includes(interruptAt)) process.kill(-child.pid!, "SIGINT")
  })
  return new Promise(resolve => child.once("close", code => resolve({ code, answer: JSON.parse(output), told })))
}

const scene = (module: string) => ({
  ...{ id: module, title: module, narration: "", duration: { mode: "fixed", seconds: 0.4 } },
  component: { id: "scene.code", version: 1, params: { module } },
})
const write = (name: string, text: string) => writeFileSync(join(workspace, name), text)
const paint = (module: string, colour: string) =>
  `export default ({ frame }) => <b style={{ color: "${colour}" }}>${module}{frame}</b>`

write("board.json", JSON.stringify({ contractVersion: 3, title: "潮汐", scenes: [scene("tide"), scene("moon")] }))
write("settings.json", JSON.stringify({ width: 1280, height: 720, brandOutro: "off" }))
for (const module of ["tide", "moon"]) write(`code/${module}.tsx`, paint(module, "white"))

test("what cannot be done is told as JSON, with an exit code of its kind", async () => {
  write("broken.json", "{")
  const cases: [args: string[], exitCode: number, code: string][] = [
    [["film"], 2, "WRONG_USAGE"],
    [["import"], 2, "WRONG_USAGE"],
    [["export", "work", "--fast"], 2, "WRONG_USAGE"],
    [["template", "forget", "code"], 2, "WRONG_USAGE"],
    [["export", "work"], 1, "JOB_NOT_FOUND"],
    [["import", "broken.json"], 1, "JSON_INVALID"],
    [["import", "board.json"], 1, "CODE_MODULE_MISSING"],
    [["import", command], 1, "PATH_OUTSIDE_WORKSPACE"],
  ]
  for (const [args, exitCode, errorCode] of cases) {
    const { code, answer } = await sorvane(args)
    assert.deepEqual([code, answer.ok, answer.errors[0].code], [exitCode, false, errorCode], args.join(" "))
  }
})

test("a storyboard becomes a film, which an interrupted export leaves as it was", async () => {
  const imported = await sorvane(["import", "board.json", "--with-code", "code", "--settings", "settings.json"])
  assert.deepEqual(
    [imported.code, imported.answer.status, imported.answer.duration],
    [0, "compiled", 0.8],
    imported.told,
  )
  const { jobId, jobDir } = imported.answer
  const { answer: place } = await sorvane(["locate", jobId, "0.5"])
  assert.deepEqual([place.scene.id, place.framePath], ["moon", undefined])

  const exported = await sorvane(["export", jobDir])
  assert.deepEqual([exported.code, exported.answer.report?.actualSeconds], [0, 0.8], exported.told)
  const film = readFileSync(exported.answer.video)

  writeFileSync(join(jobDir, "scenes", "tide.tsx"), paint("tide", "red"))
  const { code } = await sorvane(["export", jobId], "正在渲染视频")
  assert.equal(code, 130)
  const { status, hasVideo } = JSON.parse(readFileSync(join(jobDir, "job.json"), "utf8"))
  assert.deepEqual([status, hasVideo], ["cancelled", true])
  assert.deepEqual(readFileSync(exported.answer.video), film)
  assert.deepEqual([...readdirSync(join(data, "tmp")), ...readdirSync(join(data, "processes"))], [])

  writeFileSync(join(jobDir, "scenes", "tide.tsx"), "export default () => <b>")
  const { answer } = await sorvane(["export", jobId])
  assert.deepEqual([answer.errors[0].sceneId, answer.errors[0].line], ["tide", 1])
})
