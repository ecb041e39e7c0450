// A film's one sound track: bed, outro music and effects under the narration, limited together.
import { mkdir, readFile, rename, rm } from "node:fs/promises"
import { extname, join } from "node:path"
import { filmLength } from "../../contracts/film/film-length.ts"
import type { VideoProject } from "../../contracts/film/project.ts"
import { MUSIC_DUCK_DB } from "../../contracts/workbench/settings.ts"
import { sha256 } from "../base/disk/digest.ts"
import { safeId } from "../base/disk/ids.ts"
import { publicDir, publicJobsDir } from "../base/disk/paths.ts"
import { throughPending } from "../base/disk/pending.ts"
import { replaceFile } from "../base/disk/replace-file.ts"
import { BRAND_OUTRO_CONFIG } from "../base/outro-config.ts"
import { previewTrace } from "../base/processes/preview-trace.ts"
import { mixTimelineAudio, SAMPLE_RATE, samplesOf } from "../narration/audio.ts"
import { cachedAudio } from "../narration/audio-cache.ts"
import {
  type MusicBoard,
  type MusicSettings,
  type OutroMusic,
  resolveProjectMusic,
} from "../workspace/settings/music-choice.ts"
import { backgroundMusicNarrationWindows, type NarrationWindow } from "./bed-envelope.ts"
import { AS_STEREO, brandOutroStartSeconds, mixOutroMusic, mixStereo, renderBackgroundMusic } from "./music-bed.ts"
import { type MusicReport, musicReport, outroReportOf } from "./music-report.ts"
import { renderSfxTrack } from "./sfx-track.ts"
import { type ResolvedSfx, resolveSfxEvents, type SfxPlan } from "./sound-effects.ts"

/** Without `level` it would raise the sound to its ceiling, and without `latency` the sound would come late. */
export const MUSIC_BUS_LIMITER = "alimiter=limit=0.891:attack=5:release=50:level=disabled:latency=1"

type Settings = MusicSettings & { musicVolume: number; musicDuckDb?: number }
type Options = {
  outro?: OutroMusic | null
  sfx?: SfxPlan | null
  /** For a caller that moves the files into the work's media folder later. */
  folder?: string
}

/** Points the project at its new track. Null, and the project as it was, when there is nothing to add. */
export async function prepareProjectMusic(
  project: VideoProject,
  settings: Settings,
  id: string,
  board: MusicBoard = {},
  { outro = null, sfx: plan = null, folder = join(publicJobsDir(), safeId(id)) }: Options = {},
): Promise<MusicReport | null> {
  // The default applies when `musicDuckDb` is undefined; a given 0 stays 0.
  const { musicVolume: volume, musicDuckDb: duckDb = MUSIC_DUCK_DB } = settings
  const seconds = filmLength(project) / project.fps
  // Volume 0 drops the music bed alone. An outro or effects can still give the film a track.
  const music = volume === 0 ? null : resolveProjectMusic(settings, board, seconds)
  const windows = backgroundMusicNarrationWindows(project)
  const contentEnd = brandOutroStartSeconds(project) ?? seconds
  const placed = plan && resolveSfxEvents(plan, project, { windows, contentEnd })
  // A plan that yields neither effects nor silences counts as no plan. Silences on their own do
  // count, because the music bed is cut by them too.
  const sfx = placed && (placed.events.length || placed.silences.length) ? placed : null
  if (!music && !outro && !sfx) return null

  await mkdir(folder, { recursive: true })
  const narration = join(folder, "timeline.wav")
  // A project that already names a timeline track is not mixed again. `timeline.wav` must then
  // already lie in `folder`, since the cache and the final mix both read it. That is also the
  // state this function leaves behind, so a second call mixes onto the plain narration and not
  // onto the earlier result.
  if (!project.timelineAudioSrc) await mixTimelineAudio(project, narration, { publicRoot: publicDir() })
  // The digest is checked only when the music has a track record. Rendering reads this copy, while
  // the cache is given the path of the source.
  const musicCopy =
    music &&
    (await copyChecked(music.file, join(folder, `music-source${extname(music.file)}`), music.track, DAMAGED_MUSIC))
  const outroCopy =
    outro && (await copyChecked(outro.file, join(folder, `outro-music-${outro.style}.mp3`), outro, DAMAGED_OUTRO))

  const outroFadeSeconds = project.brandOutro ? BRAND_OUTRO_CONFIG.music.bedFadeOutSeconds : null
  // These values go both into the cache parameters and into the bed's render options, so the two
  // cannot drift apart. Music without a known loop length gets 0 for `loopPhraseSeconds`.
  const bed = { volume, duckDb, loopPhraseSeconds: music?.track?.minLoopSeconds ?? 0, outroFadeSeconds }
  const { key, hit, metadata } = await cachedAudio({
    kind: "project-music",
    inputs: [narration, ...[music, outro].flatMap(sound => sound?.file ?? [])],
    outputs: { background: join(folder, "background-music.wav"), mix: join(folder, "timeline-with-music.wav") },
    parameters: {
      ...recipeOf(project),
      windows,
      ...bed,
      outro: outro && { style: outro.style, gainDb: outro.gainDb, sha256: outro.sha256 },
      ...(sfx && { sfx }),
    },
    // The order matters: the bed is written to `background` first, the outro is laid over it, then
    // the effects, and last the narration is mixed with the result. Whatever is returned here
    // comes back as `metadata` and goes into the report.
    async produce({ background, mix }) {
      const options = { ...bed, silences: sfx?.silences }
      const processing = musicCopy && (await renderBackgroundMusic(project, musicCopy.file, background, options))
      // `bed` is falsy when no music was rendered, which tells the outro step that there is no
      // file to lay itself over.
      const over = { bed: processing && background, output: background }
      const laid = outroCopy && (await mixOutroMusic(project, { file: outroCopy.file, gainDb: outro.gainDb }, over))
      if (sfx) await layEffects(project, sfx, windows, background, Boolean(processing || laid))
      await mixStereo([narration, background], FINAL_MIX, mix)
      return { processing, outroReport: laid && outroReportOf(outro, laid.startSeconds, Boolean(processing)) }
    },
  })
  previewTrace("music-cache", { id, hit, key })
  // The path is built from `id` even when `folder` points elsewhere, so a caller with its own
  // folder has to bring the files to where the project will look for them.
  project.timelineAudioSrc = `jobs/${id}/timeline-with-music.wav`
  project.music = { src: "", volume }
  // The report gets the digest of the bytes that were copied, which also covers music that has no
  // record to compare with.
  const chosen = music && musicCopy && { ...music, sha256: musicCopy.sha256 }
  return musicReport({ ...metadata, music: chosen, outro, sfx, volume, limiter: MUSIC_BUS_LIMITER })
}

/**
 * Both messages say that the check failed and ask for the original file to be restored.
 */
const DAMAGED_MUSIC = "随包音乐校验失败，请恢复原始曲库文件"
const DAMAGED_OUTRO = "片尾音乐校验失败，请恢复 public/brand/outro-sound 原始文件"
/**
 * `normalize=0` adds the two inputs at their own levels, where `amix` would otherwise scale them
 * down. The sum can therefore pass full scale, so the limiter stands after the mix, where it holds
 * peaks to 0.891, about -1 dB.
 */
const FINAL_MIX = [
  "[0:a]aformat=channel_layouts=stereo[n]",
  "[1:a]aformat=channel_layouts=stereo[m]",
  `[n][m]amix=inputs=2:normalize=0:duration=longest,${MUSIC_BUS_LIMITER}[out]`,
].join(";")

/**
 * The facts about the film and the mix that go into the cache parameters. Absent values become
 * null, so that the fields are present for every film.
 */
const recipeOf = ({ fps, timeline, scenes, brandOutro }: VideoProject) => ({
  recipe: "stereo-music-bus-v2",
  sampleRate: SAMPLE_RATE,
  channels: 2,
  limiter: MUSIC_BUS_LIMITER,
  fps,
  timeline: timeline ?? null,
  durations: scenes.map(({ durationInFrames }) => durationInFrames),
  brandOutro: brandOutro ?? null,
})

/** `expected` is the record of an installed file; the user's own music has none. */
async function copyChecked(source: string, file: string, expected: { sha256: string } | null, refusal: string) {
  // The file is read once, so the digest belongs to exactly the bytes that are written below.
  const bytes = await readFile(source)
  const digest = sha256(bytes)
  if (expected && expected.sha256 !== digest) throw new Error(refusal)
  await replaceFile(file, bytes)
  return { file, sha256: digest }
}

/**
 * Renders the effects to a file beside the background, then either makes that file the background
 * or mixes it into the one already there.
 */
async function layEffects(
  project: VideoProject,
  sfx: ResolvedSfx,
  windows: NarrationWindow[],
  background: string,
  hasMusic: boolean,
): Promise<void> {
  const output = `${background}.sfx.wav`
  try {
    await renderSfxTrack(sfx, { samples: samplesOf(filmLength(project), project.fps), windows, output })
    // With no music there is nothing to mix with. The `await` is needed: without it the `finally`
    // block could delete the file before the rename is done.
    if (!hasMusic) return await rename(output, background)
    const graph = `[0:a]${AS_STEREO}[b];[1:a]${AS_STEREO}[s];[b][s]amix=inputs=2:normalize=0:duration=first[out]`
    // ffmpeg cannot write to a file it is still reading, so the mix goes to a pending file on its
    // way to `background`.
    await throughPending(background, `${background}.${process.pid}.sfx-mix.wav`, pending =>
      mixStereo([background, output], graph, pending),
    )
  } finally {
    // After a rename the file is already gone, and `force` keeps that from being an error.
    await rm(output, { force: true })
  }
}
