// Corrects the catalogue's lengths from finished films or their time indexes. Nothing is spoken or rendered for it.
import { readFile } from "node:fs/promises"
import { basename, dirname, resolve } from "node:path"
import { probe, readJson } from "../../service/base/common.ts"
import { sha256 } from "../../service/base/disk/digest.ts"
import type { SampleEntry } from "../../service/scenes/catalog/catalog.ts"
import { catalogueFile } from "../../service/scenes/catalog/catalogue-file.ts"
import { type Catalogue, changeEntries } from "./catalogue.ts"
import { statusOf } from "./command.ts"

type SyncOptions = { indexFile?: string; evidenceFile: string; write?: boolean }
type Finding = { no: string; previous?: number; measured?: number; status: string }

const TOLERATED_SECONDS = 3

/**
 * Measures every entry that has evidence before it writes anything, so one bad file stops the run
 * with the catalogue untouched. Without `write` the report is the same, and `corrected` then
 * counts what would change.
 */
export async function syncSampleDurations({ indexFile = catalogueFile(), evidenceFile, write = false }: SyncOptions) {
  const { samples: entries } = await readJson<Catalogue>(indexFile)
  const files = evidenceByNumber(await readJson(evidenceFile), entries)
  const samples: Finding[] = []
  for (const entry of entries) {
    const file = files.get(entry.no)
    const missing = { no: entry.no, previous: entry.approxSeconds, status: "missing-evidence" }
    // Paths in the evidence count from the folder of the evidence file, not from the working
    // directory.
    samples.push(file ? await compared(entry, resolve(dirname(evidenceFile), file)) : missing)
  }
  // An entry with "no-baseline" is reported but not written, since only "corrected" ones pass.
  const corrected = samples.filter(({ status }) => status === "corrected")
  const written = write && corrected.length > 0
  const changes = corrected.map(({ no, measured }) => ({ no, approxSeconds: measured }))
  if (written) await changeEntries(changes, indexFile)
  // The subtraction holds because evidenceByNumber accepts only known numbers, and each of them
  // once.
  return { written, total: entries.length, corrected: corrected.length, missing: entries.length - files.size, samples }
}

/**
 * Checks the whole list before any file is opened. One unknown, repeated or pathless item fails it
 * all.
 */
function evidenceByNumber(evidence: unknown, entries: SampleEntry[]): Map<string, string> {
  if (!Array.isArray(evidence)) throw new Error("时长证据必须是数组，逐项声明 no 与完整视频或 timeline.json 的 file")
  const files = new Map<string, string>()
  for (const item of evidence) {
    const { no, file, language } = item ?? {}
    const entry = entries.find(one => one.no === no)
    if (!entry || files.has(no) || typeof file !== "string" || !file) {
      throw new Error(`${no}: 不存在、重复或缺少时长证据路径`)
    }
    // The language may be left out; if it is named, it has to be the entry's own.
    if (language !== undefined && language !== entry.language) {
      throw new Error(`${no}: approxSeconds 只记录主语言，不能使用 ${language} 版本`)
    }
    files.set(no, file)
  }
  return files
}

async function compared({ no, approxSeconds: previous }: SampleEntry, file: string) {
  const { seconds, ...digest } = await (basename(file) === "timeline.json" ? timeIndex(no, file) : video(no, file))
  if (!Number.isFinite(seconds) || seconds <= 0) throw new Error(`${no}: 实测时长无效`)
  // With 60 in the catalogue, 63 seconds are still tolerated and 63.2 are not. The tiny addition
  // keeps a rounding error from tipping a difference of exactly three.
  const isOff = Math.abs(previous - seconds) > TOLERATED_SECONDS + 1e-9
  // The type is asked first: without a previous length the difference is NaN, which would pass as
  // within the threshold.
  const status = typeof previous !== "number" ? "no-baseline" : isOff ? "corrected" : "within-threshold"
  // The comparison used the exact seconds; the catalogue gets tenths, so 63.14 becomes 63.1. Only
  // a time index brings a sha256 in `digest`.
  return { no, previous, measured: Math.round(seconds * 10) / 10, exactSeconds: seconds, status, file, ...digest }
}

async function timeIndex(no: string, file: string) {
  const bytes = await readFile(file)
  const { totalFrames, fps } = JSON.parse(bytes.toString()) ?? {}
  // A file that holds just `null` ends here too, as its fields are undefined. 1500 frames at 30 a
  // second give 50 seconds.
  if (!(Number.isSafeInteger(totalFrames) && totalFrames > 0 && Number.isFinite(fps) && fps > 0)) {
    throw new Error(`${no}: timeline 缺少有效 totalFrames/fps`)
  }
  return { seconds: totalFrames / fps, sha256: sha256(bytes) }
}

async function video(no: string, file: string) {
  if (!/\.(mp4|mov|webm)$/i.test(file)) throw new Error(`${no}: 证据必须是完整视频或 timeline.json`)
  const { streams, format } = await probe(file)
  if (!streams.some(({ codec_type }) => codec_type === "video")) throw new Error(`${no}: 证据没有视频轨`)
  // A missing duration becomes NaN, which `compared` refuses.
  return { seconds: Number(format.duration) }
}

export const main = (args: string[]) =>
  statusOf(async () => {
    const evidenceFile = args.includes("--evidence") && args[args.indexOf("--evidence") + 1]
    // Catches a missing option, one without a value, and `--evidence --write`, where the next
    // option would be taken for the path.
    if (!evidenceFile || evidenceFile.startsWith("--")) {
      throw new Error("需要 --evidence 指向现成完整视频/timeline 的清单；默认只读，--write 才更新目录")
    }
    console.log(JSON.stringify(await syncSampleDurations({ evidenceFile, write: args.includes("--write") }), null, 2))
  })
