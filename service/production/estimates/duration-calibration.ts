// What speech has really taken on this machine, sentence by sentence. The sentences themselves are not kept.
import { appendFile, mkdir, readFile } from "node:fs/promises"
import { dirname, join } from "node:path"
import { refusal } from "../../../contracts/failure.ts"
import { sha256 } from "../../base/disk/digest.ts"
import { dataDir } from "../../base/disk/paths.ts"
import { median } from "../../base/median.ts"

/** Only sentences that are equal in all of this are compared. */
export type DurationBucket = { engine: string; voice: string; speechRate: number; language: string }

/**
 * One sample is one line of JSON in the calibration file.
 */
export type DurationSample = DurationBucket & {
  version: 1
  recordedAt: string
  characters: number
  actualSeconds: number
  /** Equal for two records of one measurement. */
  fingerprint: string
}

export type DurationCalibration = {
  calibrated: boolean
  sampleCount: number
  /** The median, once the bucket is calibrated. */
  secondsPerCharacter?: number
}

/**
 * Nothing is assumed about these values: sampleOf turns them into strings and numbers, and
 * isSample then decides whether they are usable.
 */
type SpokenSentence = {
  text?: unknown
  engine?: unknown
  voice?: unknown
  language?: unknown
  durationSeconds?: unknown
}
type SpeechReport = { sentences: readonly SpokenSentence[] }

export const MIN_DURATION_CALIBRATION_SAMPLES = 5

export const durationCalibrationFile = (): string => join(dataDir(), "calibration", "duration.jsonl")

/**
 * The u flag makes a character outside the basic plane count once instead of twice. Null and
 * undefined count 0, and the number 2024 counts 4.
 */
export const durationCharacterCount = (text: unknown): number => String(text ?? "").match(/\S/gu)?.length ?? 0

/**
 * Numeric strings are accepted, so "220" gives 220. Zero, negative, infinite and non-numeric
 * values are refused.
 */
export function checkedSpeechRate(value: unknown): number {
  const rate = Number(value)
  if (!isPositive(rate)) throw refusal("SPEECH_RATE_INVALID")
  return rate
}

export async function readDurationCalibration(file = durationCalibrationFile()): Promise<DurationSample[]> {
  return samplesIn(await storedText(file))
}

export function durationCalibrationFor(
  records: readonly DurationSample[],
  { engine, voice, speechRate, language }: DurationBucket,
): DurationCalibration {
  // Keyed by fingerprint, so a measurement stored twice counts once and its first record wins.
  const paces = new Map<string, number>()
  for (const record of records) {
    if (!isSample(record) || paces.has(record.fingerprint)) continue
    if (record.engine !== engine || record.voice !== voice) continue
    if (record.speechRate !== speechRate || record.language !== language) continue
    // isSample has already ensured that characters is above zero, so the division gives a finite
    // pace.
    paces.set(record.fingerprint, record.actualSeconds / record.characters)
  }
  const sampleCount = paces.size
  if (sampleCount < MIN_DURATION_CALIBRATION_SAMPLES) return { calibrated: false, sampleCount }
  // The median exists here because at least five paces were collected.
  return { calibrated: true, sampleCount, secondsPerCharacter: median([...paces.values()])! }
}

/** Adds what a production has measured. Speech that came from the cache was measured before and adds nothing. */
export async function appendDurationCalibrationSamples(
  report: SpeechReport,
  options: { speechRate: number; file?: string; recordedAt?: string },
): Promise<DurationSample[]> {
  // The rate is checked before the file is touched, so a refused call leaves nothing behind.
  const speechRate = checkedSpeechRate(options.speechRate)
  const { file = durationCalibrationFile(), recordedAt = new Date().toISOString() } = options
  const stored = await storedText(file)
  // Starts with what is stored and grows with each accepted sentence, so repeats within one report
  // are dropped as well.
  const known = new Set(samplesIn(stored).map(({ fingerprint }) => fingerprint))
  const added: DurationSample[] = []
  for (const sentence of report.sentences) {
    const sample = sampleOf(sentence, speechRate, recordedAt)
    if (!isSample(sample) || known.has(sample.fingerprint)) continue
    known.add(sample.fingerprint)
    added.push(sample)
  }
  // Returning here means that a report without new samples creates neither folder nor file.
  if (!added.length) return []

  // An append that was cut short must not take the first new line with it.
  const start = stored && !stored.endsWith("\n") ? "\n" : ""
  await mkdir(dirname(file), { recursive: true })
  // The whole batch goes out in one append, and each sample ends with a line break so that the
  // next append can start cleanly.
  await appendFile(file, start + added.map(sample => `${JSON.stringify(sample)}\n`).join(""))
  return added
}

/**
 * Builds a sample even from unusable input: bad text becomes an empty string and bad seconds
 * become NaN. The caller must pass the result through isSample before storing it.
 */
function sampleOf(sentence: SpokenSentence, speechRate: number, recordedAt: string): DurationSample {
  const text = String(sentence.text ?? "")
  const engine = textOf(sentence.engine)
  const voice = textOf(sentence.voice)
  const language = textOf(sentence.language)
  const actualSeconds = Number(sentence.durationSeconds)
  // The order of this list and the six decimals are part of the stored identity. Changing either
  // would make old measurements look new and store them again. JSON quoting keeps the borders
  // between the fields unambiguous.
  const measured = [engine, voice, speechRate, language, text, Number(actualSeconds.toFixed(6))]
  return {
    version: 1,
    recordedAt,
    engine,
    voice,
    speechRate,
    language,
    characters: durationCharacterCount(text),
    actualSeconds,
    fingerprint: sha256(JSON.stringify(measured)),
  }
}

const textOf = (value: unknown) => (typeof value === "string" ? value : "")

/**
 * Only a file that does not exist counts as empty. Treating other errors the same way would hide
 * measurements that are there.
 */
async function storedText(file: string): Promise<string> {
  return readFile(file, "utf8").catch((error: NodeJS.ErrnoException) => {
    if (error.code === "ENOENT") return ""
    throw error
  })
}

function samplesIn(text: string): DurationSample[] {
  return text.split("\n").map(parsed).filter(isSample)
}

/**
 * A line that cannot be parsed becomes null, which isSample rejects, so one broken line does not
 * stop the reading of the rest.
 */
function parsed(line: string): unknown {
  try {
    return JSON.parse(line)
  } catch {
    return null
  }
}

/**
 * Guards both lines read from disk and samples just built. Voice may be empty, but engine,
 * language and fingerprint may not.
 */
function isSample(value: unknown): value is DurationSample {
  if (typeof value !== "object" || value === null) return false
  const { version, engine, voice, speechRate, language, characters, actualSeconds, fingerprint } =
    value as Partial<DurationSample>
  return (
    version === 1 &&
    [engine, language, fingerprint].every(text => typeof text === "string" && text !== "") &&
    typeof voice === "string" &&
    [speechRate, characters, actualSeconds].every(isPositive) &&
    Number.isInteger(characters)
  )
}

/**
 * Number.isFinite does not convert, so a numeric string in a stored line fails here.
 */
const isPositive = (value: unknown) => Number.isFinite(value) && (value as number) > 0
