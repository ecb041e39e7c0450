// The caption beats of one of our own projects, in the numbers that a reference film is measured in.
import { readJson } from "../base/common.ts"
import { cli, commandLine, saveJson, studyDirectory } from "./lib.ts"
import { median, number, statistics } from "./statistics.ts"

type Entry = { text?: unknown } & Partial<Record<"startFrame" | "endFrame" | "startSeconds" | "endSeconds", number>>
type Scene = { captions?: Entry[]; sentences?: Entry[] }

const listOf = (entries?: Entry[]) => (Array.isArray(entries) ? entries : [])

/**
 * The frame pair is tried before the seconds pair, so an entry that carries both is timed by its
 * frames. At 30 fps, frames 0 to 45 give 45 / 30 = 1.5 seconds; a seconds pair is divided by 1.
 */
function durationOf(entry: Entry, fps: number): number | undefined {
  const pairs = [
    [entry?.startFrame, entry?.endFrame, fps],
    [entry?.startSeconds, entry?.endSeconds, 1],
  ]
  const timed = pairs.find(pair => pair.every(Number.isFinite)) as number[] | undefined
  // Undefined means that no pair is complete, which the caller counts and skips. A complete pair
  // with a negative start or no length throws instead, so bad timing stops the whole measurement.
  if (!timed) return undefined
  const [start, end, perSecond] = timed
  if (start < 0 || end <= start) throw new Error("INVALID_BEAT_TIMING")
  return (end - start) / perSecond
}

export function measureProjectBeats(project: { fps?: unknown; scenes?: Scene[] }) {
  const fps = number(project?.fps, "PROJECT_FPS", 0.001)
  if (!Array.isArray(project.scenes)) throw new Error("PROJECT_SCENES_REQUIRED")
  const [durations, characters]: number[][] = [[], []]
  const counts = { skippedUntimed: 0, captionScenes: 0, sentenceScenes: 0 }
  for (const scene of project.scenes) {
    const hasCaptions = listOf(scene?.captions).length > 0
    // Captions win over sentences scene by scene. One caption is enough, even an untimed one, and
    // then the scene's sentences aren't looked at.
    const entries = listOf(hasCaptions ? scene.captions : scene?.sentences)
    if (entries.length) counts[hasCaptions ? "captionScenes" : "sentenceScenes"]++
    for (const entry of entries) {
      const duration = durationOf(entry, fps)
      // This comes before the text check, so an untimed entry without text is skipped, not
      // refused. Past both checks, one value goes into each list, and an index means the same beat
      // in both.
      if (duration === undefined) {
        counts.skippedUntimed++
        continue
      }
      if (typeof entry.text !== "string") throw new Error("BEAT_TEXT_REQUIRED")
      durations.push(duration)
      // Spreading the string counts code points, so a character stored as a surrogate pair counts
      // once. "a b, c" becomes "ab,c" and counts 4.
      characters.push([...entry.text.replace(/\s/g, "")].length)
    }
  }
  // Used only when some scene gave captions; "mixed" says that other scenes had to fall back on
  // their sentences.
  const withCaptions = counts.sentenceScenes ? "mixed-captions-and-timed-sentences" : "captions"
  return {
    ...statistics(durations),
    medianCharacters: median(characters),
    characters,
    basis: counts.captionScenes ? withCaptions : "timed-sentences",
    characterBasis: "Unicode code points excluding whitespace, including punctuation",
    ...counts,
  }
}

export async function readProjectBeats(file: string) {
  const project = await readJson(file).catch(() => {
    throw new Error("PROJECT_JSON_UNREADABLE")
  })
  return measureProjectBeats(project)
}

export const main = (args: string[]) =>
  cli(async () => {
    const { subject, options } = commandLine(args, "beats <project.json> [--name study]", ["name"])
    const beats = await readProjectBeats(subject)
    if (options.name) await saveJson(await studyDirectory(options.name), "beats.json", beats)
    return beats
  })
