/*
 * Draws small films of 36 frames with the real pipeline and judges the files that come out. A work
 * from the fixture goes through produce, or is only compiled and then handed to exportFilm; the
 * last test runs the export in a process of its own and kills parts of it. Finished segments and
 * stills are kept in a store from one export to the next, so a scene gets a new colour where a
 * test needs it drawn again. ffmpeg, ffprobe, ps and kill must be at hand.
 */
import assert from "node:assert/strict"
import { execFile, spawnSync } from "node:child_process"
import { existsSync, readdirSync, readFileSync, truncateSync, writeFileSync } from "node:fs"
import { mkdir, readFile, writeFile } from "node:fs/promises"
import { dirname, join } from "node:path"
import { after, test } from "node:test"
import { promisify } from "node:util"
import { publicDir } from "../base/disk/paths.ts"
import {
  cleanStoppedTask,
  processRecordFile,
  registerQueuedTask,
  removeProcessRecord,
  terminateTaskProcesses,
} from "../base/processes/process-tree.ts"
import { launchTaskProcess } from "../tasks/task-launch.ts"
import { jobPath, readStoredJob } from "../workspace/jobs/job-store.ts"
import { exportFilm } from "./film-export.ts"
import { produce } from "./pipeline.ts"
import { trackProgress } from "./run-progress.ts"
import { createWork, openTestWorkspace, SOURCE, writeScene } from "./work.fixture.ts"

after(openTestWorkspace())

const run = promisify(execFile)
const quiet = { onProgress() {} }
const filmOf = (id: string) => join(jobPath(id), "preview.mp4")

/**
 * Decodes and counts the frames, since a header can promise more than the file holds.
 */
async function frameCount(file: string): Promise<number> {
  const count = ["-v", "error", "-count_frames", "-select_streams", "v:0", "-show_entries", "stream=nb_read_frames"]
  return Number((await run("ffprobe", [...count, "-of", "csv=p=0", file])).stdout.trim())
}

/**
 * Compiles only, then gathers from the work's files what exportFilm takes, so that a test can
 * change the project before it is drawn.
 */
async function compiledWork() {
  const { id } = await createWork()
  await produce(id, { ...quiet, fromStoryboard: true, compileOnly: true }, { scheduleVerification: readStoredJob })
  const json = async (name: string) => JSON.parse(await readFile(join(jobPath(id), name), "utf8"))
  const [project, board, { settings }] = await Promise.all(["project.json", "storyboard.json", "job.json"].map(json))
  return {
    jobId: id,
    jobDir: jobPath(id),
    project,
    board,
    settings,
    source: SOURCE,
    brandOutroRender: {},
    progress: trackProgress(id, {}, quiet),
  }
}

test("sound and picture begin and end together, on the sample", async () => {
  const film = await compiledWork()
  film.project.timelineAudioSrc = `jobs/${film.jobId}/song.wav`
  const song = join(publicDir(), film.project.timelineAudioSrc)
  await mkdir(dirname(song), { recursive: true })
  // Longer than the film, and loud from its first sample on.
  await run("ffmpeg", ["-v", "error", "-f", "lavfi", "-i", "aevalsrc=0.5:s=48000:d=2", "-ac", "2", song])
  await exportFilm(film)

  const lengths = ["-v", "error", "-show_entries", "stream=duration", "-of", "csv=p=0", filmOf(film.jobId)]
  // One line for each stream: 36 frames at 30 a second are 1.2 s, though the song lasts 2.
  assert.deepEqual((await run("ffprobe", lengths)).stdout.trim().split("\n"), ["1.200000", "1.200000"])
  const decode = ["-v", "error", "-i", filmOf(film.jobId), "-map", "0:a:0", "-f", "s16le", "-ac", "1", "-"]
  const { stdout } = await run("ffmpeg", decode, { encoding: "buffer", maxBuffer: 1e8 })
  // A Buffer may begin in the middle of its memory, hence the offset; a sample takes two bytes.
  const samples = new Int16Array(stdout.buffer, stdout.byteOffset, stdout.length / 2)
  const end = 1.2 * 48_000
  // The first and last 4 ms. Half of full scale is about 16384, so 4000 allows for losses in
  // encoding, while a gap of silence at either end fails.
  for (const part of [samples.subarray(0, 200), samples.subarray(end - 200, end)]) {
    assert.ok(part.every(sample => Math.abs(sample) > 4000))
  }
  assert.equal(await frameCount(filmOf(film.jobId)), 36)
})

test("what an earlier export has drawn needs no browser, and every picture is that of the present film", async () => {
  const { id } = await createWork()
  const pictures = ["frames/scene-01.jpg", "frames/scene-02.jpg", "cover.jpg", "share.png", "preview.mp4"]
  const make = async () => {
    const { report } = await produce(id, { ...quiet, fromStoryboard: true })
    assert.deepEqual([report!.warnings, report!.frames!.length], [[], 2])
    return pictures.map(name => readFileSync(join(jobPath(id), name)))
  }
  const first = await make()
  await writeScene(id, "tide", "#ff0000")
  const changed = await make()
  const isKept = changed.map((picture, index) => picture.equals(first[index]))
  // Only tide, the first scene, has changed. The cover is its still, the card is made from the
  // cover, and the film contains it, so the second still alone is the same.
  assert.deepEqual(isKept, [false, true, false, false, false])

  await writeScene(id, "tide", "#123456")
  await writeFile(join(jobPath(id), "frames/scene-02.jpg"), "damaged")
  const { TMPDIR } = process.env
  // Where no browser can put its profile, none starts.
  process.env.TMPDIR = join(jobPath(id), "nowhere")
  try {
    assert.deepEqual(await make(), first)
  } finally {
    // Assigning undefined would set the variable to the text "undefined".
    if (TMPDIR === undefined) delete process.env.TMPDIR
    else process.env.TMPDIR = TMPDIR
  }

  const store = join(process.env.PXN_DATA!, "segments")
  const stored = readdirSync(store).filter(name => name.endsWith(".picture"))
  assert.equal(stored.length, 5)
  // The files stay in their place but break off after 1000 bytes, so finding the name is not
  // enough to use them.
  const damageStills = () => {
    for (const name of stored) truncateSync(join(store, name), 1000)
  }
  damageStills()
  assert.deepEqual(await make(), first)

  // Found out only when the film is joined, while the stills are being drawn.
  damageStills()
  for (const name of readdirSync(store).filter(name => /^[0-9a-f]+\.mp4$/.test(name))) {
    const segment = readFileSync(join(store, name))
    // Twelve bytes after its name, the stco box holds the place where the first chunk of media
    // data begins. It is pointed at the end of the file, where nothing is left to read.
    segment.writeUInt32BE(segment.length, segment.indexOf("stco") + 12)
    writeFileSync(join(store, name), segment)
  }
  // The film itself is left out: drawn in another way, it need not be the same byte for byte.
  assert.deepEqual((await make()).slice(0, -1), first.slice(0, -1))
  assert.equal(await frameCount(filmOf(id)), 36)
  // Had the damaged segments stayed in the store, this export would fail to join them again.
  await make()
  const { segmentCache } = (await readStoredJob(id)).report as any
  assert.equal(segmentCache.enabled, true, "what could not be joined is not tried again")
})

test("a scene that hangs is shown as a card in a finished film", async () => {
  const film = await compiledWork()
  const { id } = await readStoredJob(film.jobId)
  // Frames 0 to 3 can be drawn; from frame 4 on the code never returns.
  const source = "export default ({ frame }) => { while (frame > 3) {} return <b>{frame}</b> }"
  await writeFile(join(jobPath(id), "scenes", "moon.tsx"), source)
  await writeScene(id, "tide", "#2468ac")
  const job = await produce(id, { ...quiet, fromStoryboard: true })
  assert.deepEqual([job.status, job.stage], ["done", "视频已生成，请查看质量与限制"])
  assert.deepEqual(
    (job.report!.sceneCode!.runtime as any).blocked.map(({ sceneId }: any) => sceneId),
    ["moon"],
  )
  const { rendered } = (job.report as any).segmentCache
  const drawn = rendered.map(({ segments }: any) => segments)
  assert.deepEqual(drawn, [[2]], "what was finished before is not drawn again")
  assert.equal(await frameCount(filmOf(id)), 36)
})

test("whatever is killed, the last film stays whole and the next export succeeds", async () => {
  const { id } = await createWork()
  await produce(id, { ...quiet, fromStoryboard: true })
  let film = readFileSync(filmOf(id))
  // Counts the tries of all stages together, and so also limits them.
  let colour = 0

  // Exports in a process of its own, kills what victim names once the stage is reported, and
  // answers whether the export was finished all the same. If nothing could be hit in time, it
  // tries again.
  const interrupt = async (stage: string, victim: (worker: number) => number | undefined): Promise<boolean> => {
    // A new colour for each try, or the store could supply the scene and leave little to
    // interrupt.
    await writeScene(id, "tide", `rgb(${++colour}, 0, 0)`)
    const token = registerQueuedTask(id)
    let [isStriking, hasStruck] = [false, false]
    let timer: NodeJS.Timeout | undefined
    const strike = () => {
      const pid = victim((child as { pid: number }).pid)
      // A negative number means a whole process group, and the two dashes keep kill from reading
      // it as an option.
      hasStruck = pid !== undefined && spawnSync("kill", ["-KILL", "--", String(pid)]).status === 0
      if (!hasStruck) timer = setTimeout(strike, 20)
    }
    const onProgress = (value: any) => {
      if (isStriking || value?.message !== stage) return
      isStriking = true
      timer = setTimeout(strike, 200)
    }
    const { child, done } = await launchTaskProcess(id, { fromStoryboard: true }, onProgress, token)
    const isDone = await done.then(
      () => true,
      () => false,
    )
    // Otherwise a late strike could hit a number that now belongs to another process.
    clearTimeout(timer)
    if (isDone) assert.equal(await frameCount(filmOf(id)), 36)
    else assert.deepEqual(readFileSync(filmOf(id)), film, stage)
    await terminateTaskProcesses(id, token)
    await cleanStoppedTask(id, token)
    await removeProcessRecord(id, token)
    film = readFileSync(filmOf(id))
    // On a busy machine a short-lived program can come and go between two looks.
    assert.ok(hasStruck || colour < 10, `nothing was killed during ${stage}`)
    return hasStruck ? isDone : interrupt(stage, victim)
  }
  const program = (name: string) => (): number | undefined => {
    if (!existsSync(processRecordFile(id))) return undefined
    const { entries } = JSON.parse(readFileSync(processRecordFile(id), "utf8"))
    const { stdout } = spawnSync("ps", ["-A", "-o", "pid=,comm="], { encoding: "utf8" })
    return entries.find(({ pid }: any) => new RegExp(`^ *${pid} .*${name}`, "m").test(stdout))?.pid
  }
  assert.equal(await interrupt("正在准备渲染", worker => worker), false)
  const filesNamed = (part: string) =>
    readdirSync(process.env.PXN_DATA!, { recursive: true }).filter(name => String(name).includes(part))
  // Waits until a file is being written, then names the worker's whole group instead of the worker
  // alone.
  const whenHalfWritten = (worker: number) => (filesNamed(".unfinished-").length ? -worker : undefined)
  assert.equal(await interrupt("正在渲染视频", whenHalfWritten), false)
  assert.deepEqual(filesNamed(".unfinished-"), [])
  // Either outcome is allowed here; interrupt itself has checked the film.
  await interrupt("正在渲染视频", program("chrom"))
  // The film is drawn again with another encoder.
  assert.equal(await interrupt("正在渲染视频", program("ffmpeg")), true)

  await produce(id, { ...quiet, fromStoryboard: true })
  assert.equal(await frameCount(filmOf(id)), 36)
  assert.deepEqual(
    readdirSync(jobPath(id)).filter(name => name.includes("pending")),
    [],
  )
})
