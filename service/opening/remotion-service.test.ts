/*
 * Runs outside projects through the workbench page, an agent's calls and the import function, and
 * the folder picker through a replaced `execute`. The first two tests need a browser page, an
 * agent process and ffmpeg, and they wait by polling the stored job until it reaches the expected
 * state. All the tests share one scratch workspace and one processing lock. The first test
 * therefore has to stay first, as it takes the first folder among the jobs for its own. Later
 * steps wait for the lock to be free before they take it or delete sources.
 */
import assert from "node:assert/strict"
import { execFileSync } from "node:child_process"
import { readdirSync, readFileSync, rmSync } from "node:fs"
import { join } from "node:path"
import { test } from "node:test"
import { setTimeout as pause } from "node:timers/promises"
import { readUntil } from "../../cli/open/outcome.ts"
import { openWorkbench } from "../../tools/test-page.ts"
import { connectAgent, stdioTransport } from "../agents/mcp/agent.fixture.ts"
import { scratchWorkspace } from "../api/http/server.fixture.ts"
import { copyWorkbenchExternal } from "../api/routes/outside-routes.ts"
import { jobsDir } from "../base/disk/paths.ts"
import { exclusive, processingOwnerAlive } from "../base/processes/processing-lock.ts"
import {
  below,
  contentsOf,
  newFolder,
  newProject,
  rootOf,
  STARTER,
  square,
  writeFiles,
} from "../outside/remotion/project.fixture.ts"
import { getJob, jobPath } from "../workspace/jobs/job-store.ts"
import { selectExternalRemotionDirectory } from "./remotion-directory.ts"
import { importExternalRemotion } from "./remotion-service.ts"

scratchWorkspace()
const PATIENCE_MS = 90_000

/**
 * A rebuild started by an open page can hold the lock after the visible result has arrived.
 */
const untilFree = () => readUntil(processingOwnerAlive, isHeld => !isHeld, PATIENCE_MS)
/**
 * The closing "-" sends the output to stdout, so the media comes back as a buffer. A failing
 * ffmpeg throws and ends the test.
 */
const ffmpeg = (...args: string[]) => execFileSync("ffmpeg", ["-v", "error", ...args, "-"])

/** Four columns: a picture from props, an imported one, one from a style sheet, and nothing. */
const opening = (
  word: string,
) => `import { AbsoluteFill, Audio, continueRender, delayRender, Img, Sequence, staticFile, useCurrentFrame, useVideoConfig } from "remotion"
import { useEffect, useState } from "react"
import { brand } from "@/brand"
import dot from "./dot.svg"
import styles from "./title.module.css"
function Depth() {
  const [depth, setDepth] = useState("")
  const [hold] = useState(() => delayRender("the tide's depth"))
  useEffect(() => {
    const read = async () => setDepth((await (await fetch(staticFile("tide.json"))).json()).depth)
    read().then(() => continueRender(hold))
  }, [hold])
  return <i>{depth}</i>
}
export const Title = ({ logo }: { logo: string }) => (
  <AbsoluteFill style={{ flexDirection: "row" }}>
    <Img src={logo} className={styles.column} />
    <Img src={dot} className={styles.column} />
    <div className={styles.column + " tile"} />
    <p>{brand} ${word} {useVideoConfig().id} {useCurrentFrame()}</p>
    <p style={{ top: 40 }}><Depth /></p>
    <Sequence from={5} premountFor={5}><Audio src={staticFile("tone.wav")} /></Sequence>
  </AbsoluteFill>
)`

/**
 * The project sits in `video`, but its `@/` alias leads to `lib` beside it, so following the
 * sources means reading above the chosen folder. `Broken` throws while its metadata is calculated
 * and must not keep the other composition from opening.
 */
function application() {
  const repository = newFolder({
    ".git/HEAD": "",
    "tsconfig.json": { compilerOptions: { paths: { "@/*": ["./lib/*"] } } },
    "lib/brand.ts": `export const brand = "Tide"`,
    ...below("video", {
      ...STARTER,
      "src/Root.tsx": rootOf(
        `<Composition id="片头" {...small} component={undefined} lazyComponent={async () => ({ default: Title })}
          defaultProps={{ logo: staticFile("图 1.svg") }} calculateMetadata={() => ({ durationInFrames: 12 })} />
        <Composition id="Broken" {...small} calculateMetadata={() => { throw Error("no data") }} />`,
        `import { staticFile } from "remotion"\nimport "./index.css"`,
      ),
      "src/Title.tsx": opening("first"),
      "src/index.css": `@import "mood-board";
        body { color: white }
        .tile { background: url(./tile.svg); padding: 20px }
        p { position: absolute; top: 0; margin: 0 }`,
      "src/title.module.css": ".column { width: 80px; height: 180px; object-fit: fill }",
      "src/dot.svg": square("#00ff00"),
      "src/tile.svg": square("#0000ff"),
      "public/tide.json": { depth: "7 m" },
      "public/图 1.svg": square("#ff0000"),
      "public/tone.wav": ffmpeg("-f", "lavfi", "-i", "sine=d=1", "-f", "wav"),
    }),
  })
  return { repository, dir: join(repository, "video") }
}

test("a project opens in place, plays, takes a note, follows its saves and is never written to", async t => {
  const { repository, dir } = application()
  // Compared after the note is written, to show that opening left the repository as it was.
  const before = contentsOf(repository)
  const { page, ask, close } = await openWorkbench({ address: `/?path=${encodeURIComponent(dir)}` })
  t.after(close)
  page.setDefaultTimeout(PATIENCE_MS)
  await page.click("#linkOpen")
  const player = page.frameLocator("#liveFrame")
  // One line proves several things at once: "Tide" comes through the alias, "first" from the
  // current source, then the composition's id and the frame number.
  const words = player.getByText(/^Tide first 片头 \d+$/)
  await words.waitFor()
  const look = await words.evaluate(element => {
    const { color, boxSizing, fontFamily } = getComputedStyle(element)
    return [color, boxSizing, /Noto|sans/.test(fontFamily)]
  })
  // White comes from `index.css`, so the sheet applies although its `mood-board` import is
  // skipped. The last value shows that neither Noto nor a sans font has reached the project's
  // text.
  assert.deepEqual(look, ["rgb(255, 255, 255)", "border-box", false])
  // `decode()` rejects for an image that cannot be shown, which fails the test.
  await player
    .locator(".external-body img")
    .evaluateAll(images => Promise.all(images.map((image: any) => image.decode())))

  const [id] = readdirSync(jobsDir())
  const job = await getJob(id)
  // The 12 frames from `calculateMetadata` last 1.2 seconds, so the project plays at 10 frames a
  // second.
  assert.equal(job.duration, 1.2)
  const { verification } = await readUntil(
    () => getJob(id),
    job => /passed|failed/.test(job.verification?.status ?? ""),
    PATIENCE_MS,
  )
  assert.equal(verification?.status, "passed", JSON.stringify(verification))
  assert.deepEqual(
    job.importWarnings?.map(({ code }) => code),
    ["EXTERNAL_NETWORK_REQUIRED", "EXTERNAL_STYLE_IMPORT_SKIPPED", "EXTERNAL_METADATA_ERROR"],
  )
  const note = await ask(`POST /api/jobs/${id}/review`, { note: "红色再暗一些", start: 0.2, end: 0.6, scope: "range" })
  assert.ok(note.status < 300, JSON.stringify(note.body))
  assert.match(readFileSync(join(dir, "video-review.json"), "utf8"), /红色再暗一些/)
  // The review file is the one addition allowed in the project's folder.
  assert.deepEqual(
    contentsOf(repository).filter(file => !file.includes("video-review")),
    before,
  )

  // `const = 1` is a syntax error, so this save cannot build and has to leave a warning with file
  // and line.
  writeFiles(dir, { "src/Title.tsx": `${opening("second")}\nconst = 1` })
  const broken = await readUntil(
    () => getJob(id),
    ({ refreshWarning }) => Boolean(refreshWarning),
    PATIENCE_MS,
  )
  assert.match(broken.refreshWarning?.message ?? "", /src\/Title\.tsx: \d+: /)
  // The words still say "first": the picture from before the broken save keeps playing.
  await words.waitFor()
  // These sources differ from both the built and the failed ones, so they are built without
  // further prompting.
  writeFiles(dir, { "src/Title.tsx": opening("third") })
  await player.getByText(/^Tide third/).waitFor()
})

test("an agent exports a project with its own pictures, sound and length; a copy outlives the original", async t => {
  const { repository, dir } = application()
  const agent = await connectAgent(stdioTransport())
  t.after(agent.close)
  const { jobId } = await agent.call("make_video", { external: { dir, composition: "片头" }, export: true })
  // Rendering takes longer than opening, hence four times 90 seconds.
  const done = await readUntil(
    () => getJob(jobId),
    ({ status }) => !["queued", "running"].includes(status),
    4 * PATIENCE_MS,
  )
  assert.equal(done.status, "done", done.error ?? "")

  const film = join(jobPath(jobId), "preview.mp4")
  // The 320 pixels of width shrink to 4, one for each 80 pixel column. At 3 bytes a pixel, a frame
  // is 12 bytes.
  const frames = ffmpeg(
    "-i",
    film,
    "-vf",
    "format=rgb24,crop=320:40:0:120,scale=4:1:flags=neighbor",
    "-f",
    "rawvideo",
    "-pix_fmt",
    "rgb24",
  )
  assert.equal(frames.length / 12, 12)
  // In the first frame each byte becomes 0 or 1: 100 is the red prop image, 010 the imported green
  // one, 001 the blue tile and 000 the empty column.
  assert.equal([...frames.subarray(0, 12)].map(value => Math.round(value / 255)).join(""), "100010001000")
  const sound = ffmpeg("-i", film, "-ac", "1", "-ar", "8000", "-f", "s8")
  // One signed byte per sample at 8000 Hz makes a second 8000 bytes long. Values up to 4 count as
  // silence.
  const isHeard = (from: number, to: number) =>
    new Int8Array(sound.subarray(from * 8000, to * 8000)).some(value => value > 4)
  // The sound starts at frame 5, which is 0.5 seconds. Mounting it 5 frames early must not make it
  // audible.
  assert.deepEqual([isHeard(0, 0.4), isHeard(0.6, 1)], [false, true])

  // The workbench is rebuilding after the agent's save when its call arrives.
  await untilFree()
  // Kept outside the callback and awaited after it: the call may be waiting for the lock that the
  // callback holds.
  let again: Promise<any> | undefined
  await exclusive(async () => {
    again = agent.call("make_video", { jobId, waitMs: PATIENCE_MS / 2 })
    await pause(1500)
  })
  assert.notEqual((await again).status, "error")

  await untilFree()
  // From here on the copy cannot draw on the original folder.
  rmSync(repository, { recursive: true })
  const copy: any = (await copyWorkbenchExternal(jobId)).body
  assert.deepEqual([copy.status, copy.externalSource.mode], ["compiled", "copied"])
})

test("an import is refused before anything is created", async () => {
  const dir = newProject()
  const count = () => readdirSync(jobsDir()).length
  const before = count()
  // Replaces the metadata reader alone; the project is still compiled for real. `failed` names
  // compositions that are reported as broken.
  const reading = (ids: string[], failed: string[] = []): any => ({
    metadata: async () => ({
      compositions: ids.map(id => ({ id })),
      diagnostics: failed.map(compositionId => ({ code: "EXTERNAL_METADATA_ERROR", compositionId })),
    }),
  })
  const twoEntries = newProject({ "src/second.ts": STARTER["src/index.ts"] })
  // A relative path is refused before the disk is touched.
  await assert.rejects(importExternalRemotion({ dir: "film" }), { code: "EXTERNAL_DIRECTORY_INVALID", status: 400 })
  await assert.rejects(importExternalRemotion({ dir: twoEntries }), { code: "EXTERNAL_ENTRY_INVALID", message: /2 个/ })
  await assert.rejects(importExternalRemotion({ dir }, reading(["a", "b"])), /请选择一个再打开/)
  // "b" appears in the diagnostics and not among the compositions, so it counts as broken, not as
  // an open choice.
  await assert.rejects(importExternalRemotion({ dir, composition: "b" }, reading(["a"], ["b"])), /无法打开选中的/)
  // The test holds the lock itself, so the import finds production busy and has to say so with its
  // own code.
  await exclusive(() =>
    assert.rejects(importExternalRemotion({ dir }, reading(["a"])), { code: "EXTERNAL_IMPORT_BUSY", status: 409 }),
  )
  assert.equal(count(), before)
})

test("the folder picker tells a choice from a change of mind and from a failure", async () => {
  const pick = (platform: NodeJS.Platform, outcome: object) =>
    selectExternalRemotionDirectory({
      platform,
      // An outcome without `stdout` rejects, as `execFile` does when a program fails.
      execute: async () => ("stdout" in outcome ? (outcome as { stdout: string }) : Promise.reject(outcome)),
    }).catch(error => error.code)
  // The line end goes, but the space before it belongs to the folder's name.
  assert.equal(await pick("win32", { stdout: "C:\\影片 \r\n" }), "C:\\影片 ")
  assert.equal(await pick("darwin", { code: 1, stderr: "User canceled. (-128)" }), null)
  assert.equal(await pick("linux", { code: 1, stderr: "" }), null)
  // The exit code is 1 as in the cancelled case above; without -128 in the message it is a
  // failure.
  assert.equal(await pick("darwin", { code: 1, stderr: "" }), "EXTERNAL_DIRECTORY_PICKER_UNAVAILABLE")
  // A program that is not installed gives ENOENT, which must not pass for a cancelled dialog.
  assert.equal(await pick("linux", { code: "ENOENT" }), "EXTERNAL_DIRECTORY_PICKER_UNAVAILABLE")
})
