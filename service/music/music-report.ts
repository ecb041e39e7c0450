// Whose music a film holds and what was done to it. No path of this machine stands in it.
import { SAMPLE_RATE } from "../narration/audio.ts"
import type { OutroMusic, ProjectMusic } from "../workspace/settings/music-choice.ts"
import type { BedProcessing } from "./music-bed.ts"
import { type ResolvedSfx, sfxReport } from "./sound-effects.ts"

export type MusicReport = ReturnType<typeof musicReport>

/**
 * The file is named by its public path, built from the style. The fade length is null without a
 * bed, since nothing was faded then.
 */
export function outroReportOf(outro: OutroMusic, startSeconds: number, hasBed: boolean) {
  const { style, sha256, gainDb, integratedLufs: sourceLufs, license, licenseNote } = outro
  const file = `public/brand/outro-sound/${style}.mp3`
  const bedFadeOutSeconds = hasBed ? outro.bedFadeOutSeconds : null
  return { style, file, sha256, startSeconds, gainDb, bedFadeOutSeconds, sourceLufs, license, licenseNote }
}

/**
 * Music and processing belong together: a bed is reported only if both are present.
 */
type Bus = {
  music: (ProjectMusic & { sha256: string }) | null
  processing: BedProcessing | null
  outro: OutroMusic | null
  outroReport: ReturnType<typeof outroReportOf> | null
  sfx: ResolvedSfx | null
  volume: number
  limiter: string
}

/**
 * The bed's part comes first and the fields of the whole bus follow. The sfx key is left out, not
 * set to null, when there are no effects.
 */
export function musicReport({ music, processing, outro, outroReport, sfx, volume, limiter }: Bus) {
  return {
    ...(music && processing ? ofBed(music, processing, Boolean(sfx?.silences.length)) : withoutBed(outro)),
    volume,
    outro: outroReport,
    limiter,
    ...(sfx && { sfx: sfxReport(sfx) }),
  }
}

/**
 * For a film with outro music or effects alone. Only this form carries a bed key, so a reader
 * can't expect bed: true in the other one.
 */
const withoutBed = (outro: OutroMusic | null) => ({
  libraryId: null,
  file: null,
  bed: false,
  selectionMode: null,
  recommendation: null,
  title: outro ? `Sorvane 片尾音乐（${outro.style}）` : "程序化音效",
  author: "Sorvane",
  sourceUrl: null,
  license: outro?.license ?? "project-original",
  licenseUrl: null,
  attribution: null,
  attributionRequired: false,
  modifications: outro ? "片尾音乐从片尾第 0 帧起播放，总线限幅。" : "代码现场合成的音效，总线限幅。",
})

/**
 * Without a library track the music is the user's own file: its selection serves as the title, the
 * licence counts as unverified, and attribution is left empty.
 */
function ofBed(music: NonNullable<Bus["music"]>, processing: BedProcessing, hasSilences: boolean) {
  const { track, selection, sha256, mode, recommendation } = music
  const { duckDb, transitionSeconds, fadeOutSeconds, looping, loopPeriodSeconds, phraseAligned } = processing
  // True only if the bed faded from the outro's start. A film whose outro came without such a fade
  // is described as fading at its end.
  const hasOutro = processing.outroStartSeconds !== null
  const done =
    `成片处理：响度归一、循环交叉淡化、音量调整、旁白与原声闪避${hasSilences ? "、静默段" : ""}` +
    `、总线限幅及${hasOutro ? "片尾开始后淡出" : "片尾淡出"}。`
  // Adds this film's processing to the track's own text, or gives the processing alone if the
  // track has none.
  const after = (text?: string) => (text ? `${text} ${done}` : done)
  return {
    libraryId: track?.id ?? null,
    file: selection,
    sha256,
    selectionMode: mode,
    recommendation,
    title: track?.title ?? selection,
    author: track?.author ?? null,
    sourceUrl: track?.sourceUrl ?? null,
    license: track?.license ?? "unverified-user-import",
    licenseUrl: track?.licenseUrl ?? null,
    attribution: track && after(track.attribution),
    attributionRequired: track?.license === "CC-BY-4.0",
    modifications: after(track?.modifications),
    duckDb,
    transitionSeconds,
    fadeOutSeconds,
    ...(hasOutro && { fadeOutAfterOutroStart: true }),
    crossfadeSeconds: processing.crossfadeSamples / SAMPLE_RATE,
    looping,
    loopPeriodSeconds,
    phraseAligned,
    narrationWindows: processing.windows,
    loudness: processing.loudness,
  }
}
