/*
 * Exports small films through the segment cache and compares the files that come out, by their
 * frames, packets and samples. The file runs in two ways: with a job folder and a target in its
 * arguments it is a child process that exports a film and kills a process halfway; otherwise it
 * registers the tests, one of which starts such children. The tests share a workspace and the
 * store of segments in it, so those that count hits use colours of their own or empty the store
 * first.
 */
import assert from "node:assert/strict"
import { spawn } from "node:child_process"
import { once } from "node:events"
import { mkdir, mkdtemp, readdir, readFile, rm, stat, truncate, utimes, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { after, before, test } from "node:test"
import { compileProjectTransitions } from "../../../contracts/film/compile-transitions.ts"
import type { VideoProject } from "../../../contracts/film/project.ts"
import { probe, readJson, run, writeJson } from "../../base/common.ts"
import { enterDataFolder } from "../../base/disk/scratch.fixture.ts"
import { createFilm } from "../../scenes/compile/film.fixture.ts"
import { stageVerifiedExport } from "../export/export-staging.ts"
import { countPackets } from "../export/film-pieces.ts"
import { renderMedia } from "../renderer/electron-renderer.ts"
import { processRows } from "../sandbox/scene-runner.ts"
import { exportFilm } from "./export.fixture.ts"
import { pruneSegmentCache } from "./segment-render.ts"

/**
 * A pattern picks children of the exporting process by their command line. Null stands for the
 * exporting process itself or its whole group, which need no search.
 */
const KILLS = { encoder: /ffmpeg/, browser: /chrom/, task: null, group: null }

/** In a process of its own: exports a film over the last one, and ends one of the processes halfway. */
async function exportUntilKilled(jobDir: string, target: keyof typeof KILLS): Promise<void> {
  const project: VideoProject = await readJson(join(jobDir, "project.json"))
  let isKilled = false
  const onProgress = async (ratio: number) => {
    // The flag is set before the process list is awaited, so progress that is reported meanwhile
    // does not start a second kill.
    if (isKilled || ratio < 0.3) return
    isKilled = true
    const program = KILLS[target]
    const rows = program ? await processRows() : []
    // Direct children alone are taken, which spares any other encoder or browser that runs on the
    // machine.
    const pids = rows.filter(({ ppid, args }) => ppid === process.pid && program?.test(args)).map(({ pid }) => pid)
    if (target === "task") pids.push(process.pid)
    // A negative id addresses a process group. That works because the child was started detached
    // and so leads a group with its own id.
    if (target === "group") pids.push(-process.pid)
    for (const pid of pids) process.kill(pid, "SIGKILL")
  }
  await stageVerifiedExport({ jobDir, prepare: output => exportFilm({ project, jobId: "film", output, onProgress }) })
}

/**
 * The test runner passes no fourth argument, so its absence means that the tests are wanted.
 */
const [, , jobDirOfChild, killed] = process.argv
if (killed) await exportUntilKilled(jobDirOfChild, killed as keyof typeof KILLS)
else {
  let workspace: string
  before(async () => {
    workspace = await mkdtemp(join(tmpdir(), "segment-render-"))
    // The spawned exports get a copy of process.env and so work in the same workspace.
    process.env.PXN_WORKSPACE = workspace
    enterDataFolder(join(workspace, "data"))
  })
  after(() => rm(workspace, { recursive: true, force: true }))

  const segmentsDir = () => join(workspace, "data", "segments")
  const scene = (colour: string) =>
    `export default ({ frame }) => <div style={{ position: "absolute", inset: 0, background: "${colour}" }}>{frame}</div>`
  // One digest for each decoded picture, with the sound left out, so two films can be compared
  // picture by picture even if their files differ.
  const framesOf = async (file: string) =>
    (await run("ffmpeg", ["-v", "error", "-i", file, "-map", "0:v", "-f", "framemd5", "-"])).stdout

  test("an export draws what has changed, and shows and plays the same as a film drawn in one go", async () => {
    const [frames, second] = [12, 48_000]
    // Four scenes of 12 frames lose 6 to the crossfade, 0.2 seconds at 30 frames a second, and
    // gain 10 for the outro: 52 in all.
    const total = 4 * frames - 6 + 10
    const sound = new Int16Array((total * second) / 30)
    // The knocks lie at the first frame, within the crossfade (18 to 24), at the first frame of
    // the outro and at the last frame of the film. A frame lasts 1600 samples, so the third begins
    // at sample 67200.
    const knocks = [0, 20, 42, total - 1].map(frame => (frame * second) / 30)
    for (const at of knocks) sound.fill(20_000, at, at + 100)
    const sources = { red: scene("red"), green: scene("green"), blue: scene("blue"), grey: scene("grey") }
    const compiled = async (changes = {}) => {
      const { project, publicDir } = await createFilm(workspace, { ...sources, ...changes }, frames)
      const format = ["-f", "s16le", "-ar", String(second), "-ac", "1"]
      const wav = join(publicDir, "jobs", "film", "sound.wav")
      await run("ffmpeg", ["-v", "error", "-y", ...format, "-i", "-", wav], { input: new Uint8Array(sound.buffer) })
      project.scenes[1].transitionOut = { kind: "crossfade", duration: 0.2, overlap: "trim" }
      const brandOutro = { variant: "made-with", version: 1, durationInFrames: 10 } as const
      return compileProjectTransitions({ ...project, brandOutro, timelineAudioSrc: "jobs/film/sound.wav" })
    }
    // Without losses, so that frames can be compared to the bit.
    const make = (project: VideoProject, output: string, whole = false) =>
      exportFilm({ project, jobId: "film", output: join(workspace, output), whole, options: { video: { crf: 0 } } })

    const project = await compiled()
    const cold = await make(project, "cold.mp4")
    assert.deepEqual([cold.fallbackReason, cold.segments, cold.hits], [undefined, 4, 0])
    // The three segments before the outro are neighbours and are drawn in one run; the outro has a
    // run of its own. Segments are numbered from 1 here.
    const runs = cold.rendered.map(({ segments, start, end }) => [segments, start, end])
    const expected = [
      [[1, 2, 3], 0, 42],
      [[4], 42, 52],
    ]
    assert.deepEqual([runs, cold.audio?.source], [expected, "stub"])

    const warm = await make(project, "warm.mp4")
    assert.deepEqual([warm.hits, warm.misses, warm.rendered, warm.audio?.hit], [4, 0, [], true])
    // Joining the same stored pieces again must give the same bytes.
    assert.deepEqual(await readFile(join(workspace, "warm.mp4")), await readFile(join(workspace, "cold.mp4")))

    // The stored sound track loses its last 100 bytes but keeps its name, so looking for the file
    // by name is not enough to find it usable.
    const track = (await readdir(segmentsDir())).find(name => name.startsWith("audio-"))!
    await truncate(join(segmentsDir(), track), (await stat(join(segmentsDir(), track))).size - 100)
    // The scene keeps its id and just its colour changes, so the other three segments must come
    // from the store.
    const changed = await compiled({ grey: scene("navy") })
    const mended = await make(changed, "mended.mp4")
    assert.deepEqual(
      mended.rendered.map(({ scenes }) => scenes),
      [["grey"]],
    )
    assert.equal(mended.audio?.hit, false, "a sound track that was cut off is not used")
    await make(changed, "whole.mp4", true)
    const shown = await framesOf(join(workspace, "mended.mp4"))
    assert.equal(shown, await framesOf(join(workspace, "whole.mp4")))
    // Each picture has a line that begins with the stream's number, 0, so the lines add up to the
    // film's 52 frames.
    assert.equal(shown.match(/^0,/gm)?.length, total)

    const tracks: Buffer[] = []
    for (const name of ["mended.mp4", "whole.mp4"]) {
      const file = join(workspace, name)
      const entries = ["-show_entries", "stream=start_time,duration", "-of", "csv=p=0"]
      const { stdout } = await run("ffprobe", ["-v", "error", ...entries, file])
      // Picture and sound both start at zero and last 52 / 30 = 1.733333 seconds. A longer sound
      // track would show here.
      const length = (total / 30).toFixed(6)
      assert.equal(stdout.trim(), `0.000000,${length}\n0.000000,${length}`)
      const pcm = join(workspace, "heard.raw")
      await run("ffmpeg", ["-v", "error", "-y", "-i", file, "-ac", "1", "-f", "s16le", pcm])
      tracks.push(await readFile(pcm))
      const { buffer, byteOffset, length: bytes } = tracks.at(-1)!
      // The buffer may be a part of a larger block of memory, hence the offset; its length is in
      // bytes, two for each sample.
      const heard = new Int16Array(buffer, byteOffset, bytes / 2)
      // A knock is 100 samples long, and each window covers one half of it. If it came 10 samples
      // late, the left window would hold 40 loud samples and the right one 60, far beyond the 5
      // percent allowed.
      for (const at of knocks) {
        const loud = (from: number, to: number) =>
          heard.subarray(from, to).reduce((sum, value) => sum + Math.abs(value), 0)
        // Encoding blurs the edges a little, but the middle stays where it is.
        const [left, right] = [loud(Math.max(0, at - 50), at + 50), loud(at + 50, at + 150)]
        assert.ok(Math.abs(left - right) < 0.05 * right, `${name}: the knock at sample ${at} has moved`)
      }
    }
    assert.ok(tracks[0].equals(tracks[1]), "a track that is mixed ahead is the one that the page plays")
  })

  test("whatever is killed, the last film stays until the next one is complete", async () => {
    const { project, jobDir } = await createFilm(workspace, { one: scene("olive"), two: scene("teal") }, 40)
    await writeJson(join(jobDir, "project.json"), project)
    const film = join(jobDir, "preview.mp4")
    const last = "the last film"
    // What killed processes leave behind goes with the workspace.
    const env = { ...process.env, NODE_TEST_CONTEXT: undefined, TMPDIR: await mkdtemp(join(workspace, "tmp-")) }
    for (const target of Object.keys(KILLS)) {
      // With segments left from the last round there would be nothing to draw, and so perhaps no
      // encoder or browser to kill.
      await rm(segmentsDir(), { recursive: true, force: true })
      await writeFile(film, last)
      const args = [process.argv[1], jobDir, target]
      // Detached, so that killing the group ends the child and its helpers but not this test.
      const child = spawn(process.execPath, args, { detached: true, stdio: "ignore", env })
      // The code is null if the child itself was killed by a signal.
      const [code] = await once(child, "exit")
      if (code === 0) assert.equal((await countPackets(film)).video, 80, target)
      else assert.equal(await readFile(film, "utf8"), last, target)
      // The export must survive the loss of its encoder and end normally. In the other three cases
      // it has to fail, and the old film is then still in place.
      assert.equal(code === 0, target === "encoder", `${target} ended with ${code}`)
      for (const name of await readdir(segmentsDir())) {
        // Whatever has a finished name in the store must be a whole segment of 40 frames. Names
        // with a dot or a hyphen in front of the ending do not match.
        if (/^\w+\.mp4$/.test(name)) assert.equal((await countPackets(join(segmentsDir(), name))).video, 40, name)
      }
    }
    // A last export in this process has to cope with what the killed ones left, and clears their
    // unfinished films out of the job folder.
    const prepare = (output: string) => exportFilm({ project, jobId: "film", output })
    const { fallbackReason } = await stageVerifiedExport({ jobDir, prepare })
    assert.deepEqual([fallbackReason, (await countPackets(film)).video], [undefined, 80])
    const left = (await readdir(jobDir)).filter(name => name.includes("preview"))
    assert.deepEqual(left, ["preview.mp4"])
  })

  test("frames of a failing scene and damaged files are never used again", async () => {
    const failing = "export default ({ frame }) => { if (frame === 3) throw new Error('third'); return <p>{frame}</p> }"
    const { project } = await createFilm(workspace, { well: scene("plum"), ill: failing }, 8)
    const make = () => exportFilm({ project, jobId: "film", output: join(workspace, "ill.mp4") })
    await rm(segmentsDir(), { recursive: true, force: true })
    await make()
    // Just the sound scene's segment may be stored. The other one holds frames drawn after an
    // error, which a later export must not take for good ones.
    const [kept, ...others] = await readdir(segmentsDir())
    assert.deepEqual(others, [])

    const file = join(segmentsDir(), kept)
    // One second at 30 frames is a valid video, but too long for a segment of 8 frames, so being
    // playable is not enough.
    const longer = ["-f", "lavfi", "-i", "color=s=320x180:r=30:d=1", "-c:v", "libx264", file]
    for (const damage of [
      () => run("ffmpeg", ["-v", "error", "-y", ...longer]),
      // In the midst of its last picture.
      async () => truncate(file, (await stat(file)).size - 10),
    ]) {
      await damage()
      const { hits, fallbackReason } = await make()
      const { video } = await countPackets(join(workspace, "ill.mp4"))
      // No hit, for the damaged file is refused and the failing scene was never stored; yet the
      // film has its 16 frames and needs no fallback.
      assert.deepEqual([hits, fallbackReason, video], [0, undefined, 16])
    }

    const off = { env: { ...process.env, PXN_SEGMENT_CACHE: "0" } }
    const { enabled, ...rest } = await exportFilm({
      project,
      jobId: "film",
      output: join(workspace, "off.mp4"),
      options: off,
    })
    assert.deepEqual([enabled, rest.fallbackReason], [false, "PXN_SEGMENT_CACHE=0：已关闭分段缓存，整片渲染"])
    assert.equal((await countPackets(join(workspace, "off.mp4"))).video, 16)
  })

  test("a segment that was written short costs only itself", async () => {
    const { project } = await createFilm(workspace, { one: scene("navy"), two: scene("gold") }, 8)
    const make = (options = {}) => exportFilm({ project, jobId: "film", output: join(workspace, "short.mp4"), options })
    // Draws as usual, then cuts the end off the first segment's file, as if writing had stopped
    // early.
    const losing: typeof renderMedia = async media => {
      await renderMedia(media)
      const [{ outputLocation }] = media.parts!
      await truncate(outputLocation, (await stat(outputLocation)).size - 10)
    }
    // The export falls back and names segment 1 as the one with the wrong number of frames.
    assert.match((await make({ renderMedia: losing })).fallbackReason!, /第 1 段输出的帧数/)
    // The second segment of the failed attempt was kept, so this time the first alone is drawn.
    const { hits, rendered } = await make()
    assert.deepEqual([hits, rendered.map(({ segments }) => segments)], [1, [[1]]])
  })

  test("a film of odd size is exported without its last column and row", async () => {
    const { project } = await createFilm(workspace, { one: scene("navy") }, 4)
    // H.264 with its usual halved colour planes needs even sides, so 321 by 181 becomes 320 by
    // 180. The cache has to do this itself and not fall back.
    Object.assign(project, { width: 321, height: 181 })
    const output = join(workspace, "odd.mp4")
    assert.equal((await exportFilm({ project, jobId: "film", output })).fallbackReason, undefined)
    const { width, height } = (await probe(output)).streams[0]
    assert.deepEqual([width, height], [320, 180])
  })

  test("the store keeps what was used last, as far as it fits", async () => {
    const dir = join(workspace, "store")
    await mkdir(dir)
    const now = Date.now()
    // Size in bytes and age in hours.
    const files = {
      "new.mp4": [50, 1],
      "old.aac": [10, 5],
      "older.mp4": [30, 9],
      ".unfinished-1.mp4": [5, 30],
      "y.2.part.wav": [5, 2],
    }
    for (const [name, [size, hours]] of Object.entries(files)) {
      await writeFile(join(dir, name), "x".repeat(size))
      await utimes(join(dir, name), now / 1000, now / 1000 - hours * 3600)
    }
    // The newest file is 50 bytes and exceeds the limit of 45 by itself, so it goes, while the
    // older two fit with 10 + 30 = 40. The unfinished file of 30 hours goes too, which makes 55
    // freed. The partial file of 2 hours is neither counted nor removed, as something may still be
    // writing it.
    const expected = { dir, kept: 2, bytes: 40, removed: 2, freed: 55, maxBytes: 45 }
    // A dry run reports the same figures and leaves all five files.
    assert.deepEqual(await pruneSegmentCache({ dir, maxBytes: 45, now, dryRun: true }), expected)
    assert.equal((await readdir(dir)).length, 5)
    assert.deepEqual(await pruneSegmentCache({ dir, maxBytes: 45, now }), expected)
    assert.deepEqual((await readdir(dir)).sort(), ["old.aac", "older.mp4", "y.2.part.wav"])
  })
}
