/*
 * Opens real files and folders through openPreviewPath and checks which importer gets them, what
 * is refused, when a work is reused and what a killed process leaves behind. Where the choice or
 * an error matters, functions passed as steps take the importers' place; the other tests run the
 * real ones. All tests share one root and the works made in it. Each therefore uses file and
 * folder names of its own, as a source opened before would be found again.
 */
import assert from "node:assert/strict"
import { spawn } from "node:child_process"
import { once } from "node:events"
import { existsSync, realpathSync } from "node:fs"
import { mkdir, readFile, symlink, writeFile } from "node:fs/promises"
import { dirname, join } from "node:path"
import { test } from "node:test"
import { setTimeout as pause } from "node:timers/promises"
import { scratchWorkspace } from "../api/http/server.fixture.ts"
import { appDir } from "../base/disk/paths.ts"
import { writeVideo } from "../outside/video/video.fixture.ts"
import { openPreviewPath } from "./preview-open.ts"

/**
 * Sources are answered by their real path. Were the scratch folder reached through a link, the
 * expected paths below would not match.
 */
const root = realpathSync(scratchWorkspace())

async function folder(name: string, files: Record<string, unknown>): Promise<string> {
  // Text is written as it stands and anything else as JSON, which lets a test write a manifest
  // that doesn't parse.
  for (const [file, content] of Object.entries(files)) {
    await mkdir(dirname(join(root, name, file)), { recursive: true })
    await writeFile(join(root, name, file), typeof content === "string" ? content : JSON.stringify(content))
  }
  return join(root, name)
}

test("a path goes to the importer of its kind, each place after it was allowed", async () => {
  const [plain, scoped, scripted, site] = await Promise.all([
    folder("plain", { "package.json": {}, "src/films/Root.TSX": "" }),
    folder("scoped", { "package.json": { devDependencies: { "@remotion/cli": "4" } }, "index.html": "" }),
    folder("scripted", { "package.json": { scripts: { render: "npx remotion render" } } }),
    folder("site", { "package.json": { dependencies: { "remotion-like": "1" } }, "Index.htm": "" }),
  ])
  const script = join(plain, "src/films/Root.TSX")
  const project = { mode: "in-place", defaultComposition: "first" }
  const cases: [string, unknown[]][] = [
    [script, [script, plain, { dir: plain, ...project, entry: "src/films/Root.TSX" }]],
    [scoped, [scoped, { dir: scoped, ...project }]],
    [scripted, [scripted, { dir: scripted, ...project }]],
    [site, [site, { source: site, mode: "in-place" }]],
  ]
  for (const [path, expected] of cases) {
    const calls: unknown[] = []
    // push answers the new length, at least 1, so the call goes on to the object that the html
    // importer's caller unpacks.
    const called = async (given: unknown): Promise<any> => calls.push(given) && { job: {} }
    await openPreviewPath({ path }, { authorize: called, html: called, remotion: called })
    // Permissions and imports land in one list, so this also proves their order: the script, then
    // its project, and only then the import.
    assert.deepEqual(calls, expected)
  }
})

test("what cannot be opened says why", async () => {
  // The search for a package.json climbs from a.ts to the root of the disk, so no folder above the
  // scratch workspace may hold one.
  const loose = await folder("loose", { "a.txt": "", "a.ts": "" })
  await folder("loose/broken", { "package.json": "{,}" })
  await folder("loose/unlisted", { "package.json": {}, "src/index.ts": "" })
  // The first entry is used again below. "." has no manifest and keeps the error about the missing
  // page, while the two folders with a manifest get an error about that.
  const refusals: [string, object][] = [
    ["gone.mp4", { code: "PREVIEW_SOURCE_UNAVAILABLE", status: 400 }],
    ["a.txt", { code: "PREVIEW_PATH_INVALID", message: /请选择 Remotion/ }],
    ["a.ts", { code: "PREVIEW_PATH_INVALID", message: /没有 package.json/ }],
    [".", { message: /HTML/ }],
    ["broken", { code: "PROJECT_MANIFEST_BROKEN" }],
    ["unlisted", { code: "PROJECT_FRAMEWORK_UNLISTED", hint: /--entry/ }],
  ]
  for (const [name, error] of refusals) await assert.rejects(openPreviewPath({ path: join(loose, name) }), error)

  // Whoever runs tests as root can read everything but what isn't there.
  const site = await folder("torn", { "index.html": "" })
  const html = (file: string) => () => readFile(file).then(() => assert.fail())
  // The same ENOENT twice: inside the opened folder it becomes a refusal of the source, outside it
  // passes unchanged.
  const [inside, elsewhere] = [join(site, "gone.css"), join(root, "gone.css")]
  await assert.rejects(openPreviewPath({ path: site }, { html: html(inside) }), refusals[0][1])
  await assert.rejects(openPreviewPath({ path: site }, { html: html(elsewhere) }), { code: "ENOENT" })
})

test("a folder, its page and a link to it are one work, also when they are opened at once", async () => {
  const site = await folder("animation", { "index.html": "<h1>Tide</h1>" })
  await symlink(site, join(root, "link"))
  // Both have the same page as identity and so the same lock: the second joins the first. Each
  // still gets its own second.
  const [one, other] = await Promise.all([openPreviewPath({ path: site }), openPreviewPath({ path: site, t: "1.5" })])
  assert.deepEqual([one.jobId, one.kind, one.seconds, other.seconds], [other.jobId, "html", null, 1.5])
  // Which of the two comes first is not settled, only that exactly one made the work.
  assert.notEqual(one.reused, other.reused)
  for (const path of [join(site, "index.html"), join(root, "link")]) {
    const { jobId, reused } = await openPreviewPath({ path })
    assert.deepEqual([jobId, reused], [one.jobId, true])
  }
})

test("the folder of a page that was opened by itself is the same work, and then gets all of it", async () => {
  const downloads = await folder("downloads", { "index.html": "<h1>Tide</h1>", "notes.txt": "" })
  const alone = await openPreviewPath({ path: join(downloads, "index.html") })
  // The page is the identity both times, so the work is found and keeps its id. It is imported
  // again because its record says that it had only the page.
  const whole = await openPreviewPath({ path: downloads })
  assert.deepEqual([whole.jobId, whole.reused], [alone.jobId, true])
  assert.deepEqual(
    [alone, whole].map(({ job }) => job.sourceHtml?.sourceIsDirectory),
    [false, true],
  )
})

test("a process that was killed while it opened a file does not keep it from being opened", async () => {
  const path = await writeVideo(join(root, "clip.mp4"))
  const started = join(root, "started")
  const probe = join(root, "ffprobe")
  // The probe leaves a mark and then sleeps, which holds the opener in the middle of its import.
  await writeFile(probe, `#!/bin/sh\ntouch "${started}"\nexec sleep 600\n`, { mode: 0o755 })
  const env = { ...process.env, QUENLOMIR_FFPROBE: probe }
  // Detached, the child leads a process group of its own, so the negative pid below also reaches
  // the probe. The changed variable is the child's alone; this process keeps its usual probe.
  const opener = spawn(process.execPath, [join(appDir(), "cli/sorvane.mjs"), "open", path], { env, detached: true })
  // Also ends when the opener quits early, or the test would wait forever for the mark.
  while (!existsSync(started) && opener.exitCode === null) await pause(20)
  process.kill(-opener.pid!, "SIGKILL")
  await once(opener, "exit")
  const { kind, reused } = await openPreviewPath({ path })
  // Not reused: the interrupted import left nothing that counts as a work.
  assert.deepEqual([kind, reused], ["video", false])
})
