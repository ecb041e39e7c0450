// When each word of a sentence is spoken. It is an improvement only: whatever fails here becomes a reason in the report.
import { existsSync } from "node:fs"
import { rm } from "node:fs/promises"
import { dirname, join } from "node:path"
import { messageOf, readJson, run, writeJson } from "../base/common.ts"
import { sha256 } from "../base/disk/digest.ts"
import { ttsProcessEnv, ttsPython, ttsScript } from "../models/voice-environment.ts"

export const ALIGNER = { model: "mlx-community/Qwen3-ForcedAligner-0.6B-8bit", version: 1 } as const

/** Listens to the makers' recordings, and runs on any computer. Its times come with a seed only. */
export const SEED_ALIGNER = { model: "whisper-base", version: 1 } as const

/**
 * Part of each result's file name. A change of model or version gives new names, so times from
 * another aligner are not picked up.
 */
const CACHE_TAG = sha256(JSON.stringify(ALIGNER)).slice(0, 8)
/**
 * Twenty minutes, for the whole batch and not for one sentence.
 */
const RUN_LIMIT_MS = 1_200_000
/**
 * The characters that must have a counterpart in the units: letters, digits and the apostrophe.
 * Others take no time of their own.
 */
const KEPT = /[\p{L}\p{N}']/u

/** A Han character or a word, in seconds of its sentence's file. */
export type AlignedUnit = { text: string; start: number; end: number }
type Span = [start: number, end: number]
type Sentence = { wav: string; text: string; language?: string }

/**
 * `hits` counts the sentences whose times were there before the aligner ran; `misses` counts all
 * the others, also those it then aligned.
 */
export type Alignment = {
  /** By speech file. */
  units: Map<string, AlignedUnit[]>
  status: "aligned" | "partial" | "unavailable" | "off"
  reason?: string
  hits: number
  misses: number
}

type Options = { runImpl?: typeof run; python?: string; onProgress?: (text: string) => void; cacheOnly?: boolean }

export const alignmentFile = (wav: string) => `${wav.replace(/\.wav$/, "")}.align-${CACHE_TAG}.json`

/**
 * The aligner answers through files only. So the stored times are collected, the missing sentences
 * are run, and the files of those are collected again.
 */
export async function alignSentences(items: Sentence[], options: Options = {}): Promise<Alignment> {
  const units: Alignment["units"] = new Map()
  if (process.env.PXN_WORD_TIMING === "off" || !items.length) return { units, status: "off", hits: 0, misses: 0 }
  // One entry for each speech file; if a file is named twice, the later item's text and language
  // count.
  const sentences = [...new Map(items.map(item => [item.wav, item])).values()]
  const collect = async (wanted: Sentence[]) => {
    for (const { wav } of wanted.filter(({ wav }) => existsSync(alignmentFile(wav)))) {
      // A file that cannot be read or has the wrong shape counts as missing, and its sentence is
      // aligned again.
      const stored = await readJson(alignmentFile(wav)).catch(() => null)
      if (areUnits(stored?.units)) units.set(wav, stored.units)
    }
  }

  await collect(sentences)
  const hits = units.size
  const pending = sentences.filter(({ wav }) => !units.has(wav))
  const hindrance = pending.length ? await runAligner(pending, hits, options) : undefined
  await collect(pending)

  // Judged by what was collected, not by how the run ended: a run that failed halfway can still
  // leave some sentences with times.
  const status = units.size === sentences.length ? "aligned" : units.size ? "partial" : "unavailable"
  const reason = hindrance ?? (status === "aligned" ? undefined : "部分句子没有对上，按字数估算")
  return { units, status, ...(reason && { reason }), hits, misses: pending.length }
}

/**
 * An empty list is refused too, so a sentence in the map has at least one unit.
 */
function areUnits(value: unknown): value is AlignedUnit[] {
  const isUnit = ({ text, start, end }: AlignedUnit) =>
    typeof text === "string" && text !== "" && Number.isFinite(start) && Number.isFinite(end) && end >= start
  return Array.isArray(value) && value.length > 0 && value.every(unit => unit && isUnit(unit))
}

/** Answers what has hindered it. */
async function runAligner(pending: Sentence[], hits: number, options: Options): Promise<string | undefined> {
  const { runImpl = run, python = ttsPython(), onProgress, cacheOnly } = options
  if (cacheOnly) return "没有预置逐字时间，字幕使用句级时间"
  if (!existsSync(python)) return "本机语音环境未安装，逐字时间按字数估算"
  // Process id and counts are in the name to keep runs in the same folder from sharing a manifest.
  const manifest = join(dirname(pending[0].wav), `align-${process.pid}-${hits}-${pending.length}.json`)
  try {
    const items = pending.map(({ wav, text, language = "zh" }) => ({
      audio: wav,
      text,
      language,
      output: alignmentFile(wav),
    }))
    await writeJson(manifest, items)
    onProgress?.(`逐字对齐，共 ${pending.length} 句`)
    await runImpl(python, [ttsScript("local_align.py"), "--manifest", manifest], {
      timeout: RUN_LIMIT_MS,
      env: ttsProcessEnv(),
    })
  } catch (error) {
    const message = messageOf(error)
    return message.includes("ALIGNER_MODEL_MISSING")
      ? "未下载逐字对齐模型，逐字时间按字数估算"
      : `逐字对齐失败，按字数估算：${message.slice(0, 160)}`
  } finally {
    // Runs after success and failure alike, so no manifest stays beside the speech.
    await rm(manifest, { force: true })
  }
}

/** For every character that is not white space; nothing when the units say something else than the text. */
export function charTimes(text: string, units: readonly AlignedUnit[]): Span[] | undefined {
  // A unit's time is shared out evenly among its characters: "tide" from 1.0 to 1.4 gives each
  // letter 0.1 seconds.
  const letters = units.flatMap(({ text, start, end }) => {
    const own = [...text]
    const step = (end - start) / own.length
    return own.map((letter, i) => ({ letter, span: [start + step * i, start + step * (i + 1)] as Span }))
  })
  const times: Span[] = []
  let next = 0
  // Punctuation before the first word gets the start of the first unit.
  let lastEnd = units[0]?.start ?? 0
  for (const character of text.replace(/\s/gu, "")) {
    if (!KEPT.test(character)) {
      // A mark of no length where the last spoken character ended. It keeps one span for each
      // character without using up a letter.
      times.push([lastEnd, lastEnd])
      continue
    }
    const found = letters[next++]
    // Case is ignored. If the units run out early, `found` is undefined and differs as well, so
    // the whole sentence is given up rather than shifted.
    if (found?.letter.toLowerCase() !== character.toLowerCase()) return undefined
    times.push(found.span)
    lastEnd = found.span[1]
  }
  // Letters left over also mean that the units say more than the text.
  return next === letters.length ? times : undefined
}

/** `offset` is the second of the scene at which the sentence's file begins. */
export function captionMarks(text: string, units: readonly AlignedUnit[] | undefined, offset: number, fps: number) {
  // Offset and time are added before rounding, so errors do not add up: 2 + 0.5 seconds at 30
  // frames a second is frame 75.
  const frameOf = (seconds: number) => Math.round((offset + seconds) * fps)
  return units?.length ? charTimes(text, units)?.map(([start, end]): Span => [frameOf(start), frameOf(end)]) : undefined
}
