// Makes the film of an export out of its segments: finds them, draws the missing ones, and joins all with the sound.
import { existsSync } from "node:fs"
import { rename, rm } from "node:fs/promises"
import { failure } from "../../../contracts/failure.ts"
import { thousandths } from "../../../contracts/thousandths.ts"
import { encodeAudioTrack, outroAudioTail } from "../export/film-audio.ts"
import { filmHeader } from "../export/film-header.ts"
import { concatSegments, countPackets, isWholeTrack, PROBES, probePiece } from "../export/film-pieces.ts"
import { sideBySide } from "../export/side-by-side.ts"
import { isMixedAhead, mixAhead, type SoundSource, soundProps } from "./film-sound.ts"
import type { SceneScan } from "./scene-scan.ts"
import { cacheFile, type FreshEntries, partFile, type SessionEvidence, touch } from "./segment-cache.ts"
import type { Segment, SegmentPlan } from "./segment-plan.ts"
import { drawBody, drawOutro, drawSound, type FilmRender, type SegmentSession } from "./segment-run.ts"

type AudioReport = { hit: boolean; seconds: number; source: string }

type RunReport = {
  /** Counted from 1. */
  segments: number[]
  scenes: string[]
  outro: boolean
  /**
   * Frames of the film. The end is the first frame after the run, so 120 to 210 are 90 frames.
   */
  start: number
  end: number
  seconds: number
}

export type FilmReport = {
  /**
   * Pieces taken from the store. One that waits in `fresh` from an earlier try counts as a miss,
   * though it is not drawn again.
   */
  hits: number
  misses: number
  /**
   * The sum of the runs, or the time that passed over all of them where they have sessions of
   * their own.
   */
  renderSeconds: number
  concatSeconds: number
  isolatedOutro: { rendered: boolean }
  audio: AudioReport | null
  rendered: RunReport[]
}

/**
 * `report` and `fresh` belong to the caller and are changed along the way.
 */
type FilmJob = {
  film: FilmRender
  plan: SegmentPlan
  /** One for each segment. */
  keys: string[]
  /**
   * Null for a film that is joined without sound.
   */
  track: { name: string; source: SoundSource } | null
  scans: Map<number, SceneScan>
  publicRoot: string
  env: NodeJS.ProcessEnv
  /**
   * Has no effect where `openSession` is given, for each segment is then a run by itself.
   */
  merge: boolean
  /** Every stretch of the body gets a session of its own from here, several side by side. */
  openSession?: () => Promise<SegmentSession>
  workers: number
  fresh: FreshEntries
  report: FilmReport
  output: string
  onProgress(ratio: number, message: string): void
  onEvidence(evidence: SessionEvidence): void
  /** All is drawn and heard. */
  onDrawn?(): void
  /** Whether an error counts before others. */
  isStop(error: unknown): boolean
}

const secondsSince = (startedAt: number) => thousandths((performance.now() - startedAt) / 1000)
const framesOf = (segments: Segment[]) => segments.reduce((sum, { start, end }) => sum + end - start, 0)

/**
 * What lies in `fresh` counts as there, so a call after a failed one with the same entries draws
 * just what is still missing. Nothing here moves drawn segments into the store; that is left to
 * `settle`.
 */
export async function makeFilm(job: FilmJob): Promise<void> {
  const { plan, report, track, openSession, onProgress } = job
  const [fingerprints, isTrackKnown] = await Promise.all([findSegments(job), track ? findTrack(job, track) : false])
  const missing = plan.segments.filter(({ index }) => !fingerprints.has(index))
  const runs = runsOf(missing, job.merge && !openSession)
  const frames = framesOf(missing)
  onProgress(
    0,
    `分段渲染：共 ${plan.segments.length} 段，命中缓存 ${report.hits} 段，需渲染 ${missing.length} 段（${frames} 帧，${runs.length} 次渲染）`,
  )

  const startedAt = performance.now()
  const ratio = progressOf(frames)
  const missingTrack = isTrackKnown ? null : track
  const isAhead = missingTrack && isMixedAhead(missingTrack.source, job.film.project)
  // Starts before the pictures and runs beside them, since this sound needs no drawn run.
  const soundAhead = isAhead ? drawTrack(job, missingTrack) : null
  // Told when the pictures are there.
  soundAhead?.catch(() => {})
  const needsTrack = Boolean(missingTrack) && !isAhead
  const failures = await sideBySide(runs, job.workers, (run, stop) =>
    drawRun(job, run, { fingerprints, ratio, stop, needsTrack }),
  )
  // Waits for the sound also when pictures failed, so that nothing is still writing when this
  // function throws. An error of the sound itself is not thrown here but further down, after those
  // of the pictures.
  await Promise.allSettled([soundAhead])
  // Runs side by side overlap, so their own times must not be added up: two of 10 seconds each,
  // started together, cost 10 and not 20.
  if (openSession && runs.length) report.renderSeconds = thousandths(report.renderSeconds + secondsSince(startedAt))
  if (failures.length) throw failures.find(job.isStop) ?? failures[0]
  // By now the map holds the segments found and those just drawn, and the joining needs one
  // fingerprint for all of them.
  if (new Set(fingerprints.values()).size > 1) {
    // Another encoder made the older ones.
    await forgetSegments(job)
    throw failure("SEGMENTS_NOT_JOINABLE")
  }

  await soundAhead
  // Still without a file if it was neither found, nor mixed ahead, nor recorded with the pictures,
  // for instance because part of the body came from the store and no run covered all of it.
  if (track && !trackFile(job, track.name)) await drawTrack(job, track)
  job.onDrawn?.()
  await joinFilm(job)
}

/** They would spoil every later export as well. */
async function forgetSegments({ keys }: FilmJob): Promise<void> {
  await Promise.all(keys.map(key => rm(cacheFile(key), { force: true })))
}

/** The frames drawn so far by all runs, as a share of those to draw. */
function progressOf(total: number) {
  // Holds the latest count of each run, not the steps, because a run tells its total so far. With
  // 200 frames to draw, 60 of one run and 40 of another give 0.5.
  const drawn = new Map<Segment[], number>()
  return (run: Segment[], frames: number) => {
    drawn.set(run, frames)
    return [...drawn.values()].reduce((sum, count) => sum + count, 0) / Math.max(1, total)
  }
}

/**
 * What this render made goes before the store, where the same key may have no file yet.
 */
const segmentFile = ({ keys, fresh }: FilmJob, index: number) => fresh.fileOf(keys[index]) ?? cacheFile(keys[index])

/** The fingerprints of the segments that are there, after a look at each file. */
async function findSegments(job: FilmJob): Promise<Map<number, string>> {
  const { plan, keys, fresh, report, film } = job
  const fingerprints = new Map<number, string>()
  // Set anew, so that a second call with the same report does not count twice.
  report.hits = 0
  const failures = await sideBySide(plan.segments, PROBES, async ({ index, start, end }) => {
    const file = segmentFile(job, index)
    // Without a fingerprint the segment counts as missing, and `makeFilm` draws it.
    if (!existsSync(file)) return
    const fingerprint = await probePiece(file, end - start, film.composition)
    const isFresh = file !== cacheFile(keys[index])
    if (!fingerprint) {
      // A fresh file has to go together with its entry, or `segmentFile` would go on naming a file
      // that is gone.
      await (isFresh ? fresh.drop(keys[index]) : rm(file, { force: true }))
      return
    }
    fingerprints.set(index, fingerprint)
    if (isFresh) return
    report.hits++
    // Pruning goes by this time, so a segment in use moves to the end of those to be removed.
    await touch(file)
  })
  if (failures.length) throw failures[0]
  report.misses = plan.segments.length - report.hits
  return fingerprints
}

/** Neighbours are drawn in one go. The outro never is, because nothing of the film's code may run beside it. */
function runsOf(missing: Segment[], merge: boolean): Segment[][] {
  const runs: Segment[][] = []
  for (const segment of missing) {
    const run = runs.at(-1)
    // Relies on the segments coming in the order of the film. If 0, 1, 3 and the outro 4 are
    // missing, the runs are [0, 1], [3] and [4]; without merging there are four.
    const follows = run?.at(-1)?.index === segment.index - 1
    if (merge && run && follows && !segment.outro && !run[0].outro) run.push(segment)
    else runs.push([segment])
  }
  return runs
}

type RunContext = {
  fingerprints: Map<number, string>
  ratio: ReturnType<typeof progressOf>
  stop(): void
  needsTrack: boolean
}

async function drawRun(job: FilmJob, run: Segment[], context: RunContext) {
  const { fingerprints, ratio, stop, needsTrack } = context
  const { film, plan, keys, fresh, report, track, openSession, onProgress } = job
  const [{ start, outro: isOutro }, end] = [run[0], run.at(-1)!.end]
  // Only a run over the full body hears the film's sound from its first frame to its last. The
  // outro is not part of `contentFrames`.
  const isWholeBody = !isOutro && start === 0 && end === plan.contentFrames
  // One drawing fills several files, one for each segment, and `first` is the frame where its file
  // begins. The order is that of the run, on which the lookups by index below rely.
  const parts = run.map(segment => ({ first: segment.start, outputLocation: partFile(`${keys[segment.index]}.`) }))
  const { outputLocation } = parts[0]
  // Recorded along with the pictures, which saves a second pass for the sound. Sessions of their
  // own never do this, so their track is made after the runs.
  const wav = needsTrack && isWholeBody && !openSession ? `${outputLocation}.wav` : undefined
  const startedAt = performance.now()
  try {
    const progress = ({ renderedFrames }: { renderedFrames: number }) => onProgress(ratio(run, renderedFrames), "")
    const output = { outputLocation, onProgress: progress }
    if (isOutro) {
      await drawOutro(film, output)
      report.isolatedOutro.rendered = true
    } else {
      await inSession(job, own => drawBody(film, { ...output, start, end, parts, wav }, own))
    }
    // A file joins the fresh entries only after its frames were checked, so one bad segment does
    // not undo its neighbours.
    const failures = await sideBySide(run.entries(), PROBES, ([index, segment]) =>
      keepSegment(job, segment, parts[index].outputLocation, fingerprints),
    )
    if (failures.length) throw failures[0]
    if (track && wav) {
      await keepTrack(job, track, wav)
      const how = film.project.brandOutro ? "随正文渲染" : "随整片渲染"
      report.audio = { hit: false, seconds: 0, source: `${track.source}（${how}）` }
    }
  } catch (error) {
    stop()
    // A scene that hangs costs only its own segment.
    if (job.isStop(error)) await Promise.all(run.map((segment, index) => keepIfWhole(job, segment, parts[index])))
    // Files that passed the check now belong to `fresh` and must stay. If a run of three stops in
    // the third, the first two can be kept and the third file is deleted.
    const kept = run.map(({ index }) => fresh.fileOf(keys[index]))
    const left = parts.map(part => part.outputLocation).filter(file => !kept.includes(file))
    await Promise.all(left.map(file => rm(file, { force: true })))
    throw error
  } finally {
    // The track has been encoded from it by now, or the run has failed.
    if (wav) await rm(wav, { force: true })
  }

  const seconds = secondsSince(startedAt)
  // With sessions of their own, `makeFilm` measures the time over all runs instead.
  if (!openSession) report.renderSeconds = thousandths(report.renderSeconds + seconds)
  const scenes = sceneIdsOf(job, run)
  const segments = run.map(({ index }) => index + 1)
  const outro = run.at(-1)!.outro
  report.rendered.push({ segments, scenes, outro, start, end, seconds })
  const names = `${scenes.join("、") || "片尾"}${outro && scenes.length ? " + 片尾" : ""}`
  const message = `已渲染第 ${segments.join("、")} 段（${names}，${end - start} 帧，${seconds} 秒）`
  // Sets the run to its full length, whatever its last progress said.
  onProgress(ratio(run, end - start), message)
}

const sceneIdsOf = ({ film }: FilmJob, run: Segment[]) =>
  run.flatMap(({ scenes }) => scenes.map(index => film.project.scenes[index].id))

async function inSession({ openSession, onEvidence }: FilmJob, task: (own?: SegmentSession) => Promise<void>) {
  if (!openSession) return task()
  // Opened outside the `try`, because a session that never opened has nothing to close.
  const own = await openSession()
  try {
    await task(own)
  } finally {
    // Closed also after a failure, for the evidence is needed then to tell which entries may be
    // kept.
    const evidence = await own.close()
    if (evidence) onEvidence(evidence)
  }
}

async function keepIfWhole(job: FilmJob, segment: Segment, { outputLocation }: { outputLocation: string }) {
  // The map is thrown away, since this try joins no film. An error is swallowed so that the one
  // that stopped the run is the one reported; the file is then deleted by `drawRun`.
  if (existsSync(outputLocation)) await keepSegment(job, segment, outputLocation, new Map()).catch(() => {})
}

async function keepSegment(job: FilmJob, segment: Segment, file: string, fingerprints: Map<number, string>) {
  const { film, keys, fresh } = job
  const { index, start, end, scenes } = segment
  // The piece must have exactly the frames of its segment: one from 120 to 210 needs 90.
  const fingerprint = await probePiece(file, end - start, film.composition)
  if (!fingerprint) throw failure("SEGMENT_FRAMES_WRONG", { params: { number: index + 1 } })
  fingerprints.set(index, fingerprint)
  // Where scene code took part, an error that names no scene counts against the segment too.
  const code = scenes.some(scene => film.project.scenes[scene].code)
  // Two segments with the same key end up with one file, the one added last, and both find it by
  // that key.
  await fresh.add(keys[index], { file, final: cacheFile(keys[index]), sceneIds: sceneIdsOf(job, [segment]), code })
}

type Track = NonNullable<FilmJob["track"]>

function trackFile({ fresh }: FilmJob, name: string): string | undefined {
  return fresh.fileOf(name) ?? (existsSync(cacheFile(name)) ? cacheFile(name) : undefined)
}

async function findTrack(job: FilmJob, { name, source }: Track): Promise<boolean> {
  const file = trackFile(job, name)
  if (!file) return false
  const hit = file === cacheFile(name)
  // Only a track from the store is checked. A damaged one is deleted and counts as missing, so it
  // is made anew.
  if (hit && !(await isWholeTrack(file))) {
    await rm(file, { force: true })
    return false
  }
  if (hit) await touch(file)
  job.report.audio = { hit, seconds: 0, source }
  return true
}

async function drawTrack(job: FilmJob, track: Track): Promise<void> {
  const { film, plan, report, publicRoot } = job
  const { contentFrames: frames } = plan
  const wav = partFile(`${track.name}.`, "wav")
  const startedAt = performance.now()
  try {
    // Both ways leave a plain recording in the same place, which `keepTrack` then encodes.
    if (isMixedAhead(track.source, film.project)) {
      const { binariesDirectory } = film.shared
      await mixAhead(film.project, { publicRoot, frames, output: wav, binariesDirectory })
    } else await drawSound(film, soundProps(track.source, film), frames, wav)
    await keepTrack(job, track, wav)
  } finally {
    await rm(wav, { force: true })
  }
  report.audio = { hit: false, seconds: secondsSince(startedAt), source: track.source }
}

/** Encodes the film's sound. What scene code has made waits, like pictures, for the word that no scene failed. */
async function keepTrack(job: FilmJob, { name, source }: Track, wav: string): Promise<void> {
  const { film, plan, env, publicRoot, fresh, scans } = job
  const { project, composition } = film
  const file = partFile(`${name}.`)
  const final = cacheFile(name)
  try {
    // With an outro the track is as long as the whole film, not just its body: 390 frames at 30
    // per second make 13 seconds.
    const seconds = project.brandOutro ? plan.total / composition.fps : undefined
    await encodeAudioTrack(wav, file, env, seconds, outroAudioTail(project, publicRoot))
    // Goes into the store at once, without waiting for any evidence.
    if (source === "stub") await rename(file, final)
  } catch (error) {
    await rm(file, { force: true })
    throw error
  }
  // The track runs through all scenes, so a failure in any one that was scanned keeps it out of
  // the store.
  const sceneIds = [...scans.values()].map(({ sceneId }) => sceneId)
  if (source === "full") await fresh.add(name, { file, final, sceneIds, code: true })
}

async function joinFilm(job: FilmJob): Promise<void> {
  const { film, plan, track, report, output } = job
  const startedAt = performance.now()
  const sound = (track && trackFile(job, track.name)) ?? null
  const files = plan.segments.map(({ index }) => segmentFile(job, index))
  // The exact length of each piece by its frames: 45 at 30 per second are 1.5 seconds.
  const seconds = plan.segments.map(({ start, end }) => (end - start) / film.composition.fps)
  try {
    await concatSegments(files, sound, output, seconds)
    // A file without a video stream counts as 0 frames and fails the check below.
    const { video = 0, audio } = await countPackets(output)
    if (video !== plan.total) {
      // A film that is not whole says nothing against its segments: the disk may be full.
      if (await filmHeader(output)) await forgetSegments(job)
      throw failure("JOINED_FRAMES_WRONG", { params: { found: video, expected: plan.total } })
    }
    // Wrong both ways: a film that lost its sound, and one that has sound though none was given.
    if ((audio !== undefined) !== Boolean(sound)) throw failure("JOINED_SOUND_WRONG")
  } catch (error) {
    // A damaged track would spoil every later export as well.
    if (sound) await rm(sound, { force: true })
    throw error
  }
  report.concatSeconds = thousandths(report.concatSeconds + secondsSince(startedAt))
}
