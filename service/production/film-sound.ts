// A film's sound is mixed beside its picture, on a copy of the model, and handed over when it is ready. Until then
// its files lie apart: the last picture goes on playing with its own sound if the new one never comes to be.
import { readdir, rename, rm } from "node:fs/promises"
import { join } from "node:path"
import type { Storyboard } from "../../contracts/board/storyboard.ts"
import type { BrandOutroRender } from "../../contracts/film/outro-render.ts"
import type { VideoProject } from "../../contracts/film/project.ts"
import { publicDir, publicJobsDir } from "../base/disk/paths.ts"
import { unlessMissing } from "../base/disk/unless-missing.ts"
import { previewTrace } from "../base/processes/preview-trace.ts"
import type { MusicReport } from "../music/music-report.ts"
import { prepareProjectMusic } from "../music/project-music.ts"
import { loadSfxPlan } from "../music/sound-effects.ts"
import { prepareSoundtrackAudio } from "../music/soundtrack.ts"
import { mixTimelineAudio } from "../narration/audio.ts"
import { resolveOutroMusic } from "../workspace/settings/music-choice.ts"
import type { RunSettings } from "./run-settings.ts"

type Film = {
  jobId: string
  jobDir: string
  board: Storyboard
  settings: RunSettings
  brandOutroRender: BrandOutroRender
}

type SoundWork = {
  /** Resolves when the work is over, whatever came of it. */
  ended: Promise<unknown>
  /** Lays the sound into the model and answers the music report, or fails as the work did. */
  finishAudio(): Promise<MusicReport | null>
  /** For a picture that failed. Resolves when nothing of the work is left. */
  discard(): Promise<void>
}

export function startSound(project: VideoProject, film: Film): SoundWork {
  const audioProject = structuredClone(project)
  const media = join(publicJobsDir(), film.jobId)
  const apart = join(media, "next-sound")
  const clear = () => rm(apart, { recursive: true, force: true })
  // A run that was killed has left its files.
  const work = clear().then(() => prepareAudio(audioProject, film, apart))
  const ended = Promise.allSettled([work])
  const handOver = async () => {
    const report = await work
    if (film.board.soundtrack) await prepareSoundtrackAudio(film.board.soundtrack, film.jobId)
    for (const name of (await unlessMissing(readdir(apart))) ?? []) await rename(join(apart, name), join(media, name))
    return report
  }
  // Until the film has its one track, every scene plays its own narration.
  if (project.voiceMuted) for (const scene of project.scenes) scene.audioSrc = ""
  return {
    ended,
    discard: () => ended.then(clear),
    async finishAudio() {
      const report = await handOver().finally(clear)
      const { timelineAudioSrc, music, scenes } = audioProject
      Object.assign(project, { music, ...(timelineAudioSrc && { timelineAudioSrc }) })
      for (const [index, scene] of project.scenes.entries()) scene.audioSrc = scenes[index].audioSrc
      return report
    },
  }
}

async function prepareAudio(project: VideoProject, film: Film, folder: string): Promise<MusicReport | null> {
  const { jobId, jobDir, board, settings, brandOutroRender } = film
  // A song is the film's whole sound, and the model names it already.
  if (board.soundtrack) return null
  if (project.voiceMuted || project.scenes.some(({ audioSrc }) => audioSrc)) {
    previewTrace("audio-mix:start", { id: jobId })
    await mixTimelineAudio(project, join(folder, "timeline.wav"), { publicRoot: publicDir() })
    previewTrace("audio-mix:end", { id: jobId })
    project.timelineAudioSrc = `jobs/${jobId}/timeline.wav`
  }
  previewTrace("music:start", { id: jobId })
  const outro = resolveOutroMusic(project, settings, brandOutroRender)
  const sfx = await loadSfxPlan(jobDir, settings)
  const report = await prepareProjectMusic(project, settings, jobId, board, { outro, sfx, folder })
  previewTrace("music:end", { id: jobId })
  return report
}
