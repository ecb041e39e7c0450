// A scene's sentences with the silences around them, as one file.
import { rm, stat, writeFile } from "node:fs/promises"
import { availableParallelism } from "node:os"
import { dirname, join } from "node:path"
import { contentFingerprint, readJson, run, writeJson } from "../base/common.ts"
import { publicJobsDir } from "../base/disk/paths.ts"
import { SPEECH_ENCODING } from "../providers/speech/tts-audio.ts"
import { SAMPLE_RATE } from "./audio.ts"
import { cachedAudio } from "./audio-cache.ts"
import { pauseWav } from "./scene-timing.ts"
import { forEach } from "./voice-sentences.ts"

/**
 * At 48000 samples per second this is 0.4 s, and the tail below 0.75 s.
 */
const LEAD_SAMPLES = 19_200
const TAIL_SAMPLES = 36_000
/**
 * Timestamps are counted anew from the samples, so the joined files follow each other without gap
 * or overlap.
 */
const FILTER = "asetpts=N/SR/TB"

/** Without a file it is a silence. */
type Part = { samples: number; file?: string }
export type NarrationLayout = {
  parts: Part[]
  /** The sample at which each sentence begins. */
  starts: number[]
  samples: number
}

/** `gap` and `pause` are seconds. */
export function layNarration(sentences: (Required<Part> & { pause: number })[], gap: number): NarrationLayout {
  // The running total doubles as the position of the next part. With sentences of 48,000 samples,
  // a gap of 0.25 s and no pauses, the first starts at 19,200 and the second at 19,200 + 48,000 +
  // 12,000 = 79,200.
  const layout: NarrationLayout = { parts: [], starts: [], samples: 0 }
  const add = (part: Part) => {
    // Empty parts are left out, so no silence file without samples is asked for.
    if (part.samples) layout.parts.push(part)
    layout.samples += part.samples
  }
  add({ samples: LEAD_SAMPLES })
  for (const [i, { file, samples, pause }] of sentences.entries()) {
    layout.starts.push(layout.samples)
    add({ file, samples })
    // The gap stands only between sentences, while a pause also follows the last one.
    if (i < sentences.length - 1) add({ samples: Math.round(gap * SAMPLE_RATE) })
    add({ samples: Math.round(pause * SAMPLE_RATE) })
  }
  add({ samples: TAIL_SAMPLES })
  return layout
}

/** By file name. Most compiles change no word: a file that is still as it was joined is not even read. */
export async function writeSceneNarrations(jobId: string, layouts: Map<string, NarrationLayout>): Promise<void> {
  const folder = join(publicJobsDir(), jobId)
  const silences = join(folder, "audio")
  const record = join(silences, "joined.json")
  // A missing or unreadable record counts as empty, so everything is joined again.
  const stamps: Record<string, string> = { ...(await readJson(record).catch(() => null)) }
  // Covers the layout and the size and modification time of the joined file and its sentences.
  // Silences have no file here and count through their samples.
  const stampOf = async (name: string, { parts }: NarrationLayout) =>
    contentFingerprint([
      parts,
      await Promise.all([join(folder, name), ...parts.flatMap(({ file }) => file ?? [])].map(stateOf)),
    ])

  const stale = new Map<string, NarrationLayout>()
  await forEach(layouts, 16, async ([name, layout]) => {
    if (stamps[name] !== (await stampOf(name, layout))) stale.set(name, layout)
  })
  if (!stale.size) return

  // One file serves all silences of the same length. They are made before the joining starts, so
  // each lookup below finds its file.
  const pauses = new Map<number, string>()
  for (const { file, samples } of [...stale.values()].flatMap(({ parts }) => parts)) {
    if (!file && !pauses.has(samples)) pauses.set(samples, (await pauseWav(silences, samples / SAMPLE_RATE)).file)
  }
  await forEach(stale, availableParallelism(), async ([name, layout]) => {
    const inputs = layout.parts.map(({ file, samples }) => file ?? pauses.get(samples)!)
    await joinFiles(inputs, join(folder, name))
    // The stamp includes the state of the output, so it must be taken after the join. An earlier
    // one would not match next time.
    stamps[name] = await stampOf(name, layout)
  })
  await writeJson(record, stamps)
}

/**
 * A missing file gives null instead of an error, so a deleted narration simply counts as stale.
 */
const stateOf = (file: string) =>
  stat(file).then(
    ({ size, mtimeMs }) => [size, mtimeMs],
    () => null,
  )

function joinFiles(inputs: string[], output: string) {
  return cachedAudio({
    kind: "scene-narration",
    inputs,
    parameters: { filter: FILTER, encoding: SPEECH_ENCODING },
    outputs: { audio: output },
    async produce({ audio }) {
      const list = join(dirname(audio), "concat.txt")
      try {
        // A quote in a path closes the quoted part, follows escaped and opens it again: it's
        // becomes it'\''s.
        await writeFile(list, inputs.map(file => `file '${file.replaceAll("'", "'\\''")}'`).join("\n"))
        // Without "-safe 0" ffmpeg's concat reader refuses absolute paths.
        const source = ["-f", "concat", "-safe", "0", "-i", list]
        await run("ffmpeg", ["-y", "-v", "error", ...source, "-af", FILTER, ...SPEECH_ENCODING, audio])
      } finally {
        await rm(list, { force: true })
      }
    },
  })
}
