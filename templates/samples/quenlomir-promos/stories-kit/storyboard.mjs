// Writes the storyboard of one cut: its five chapters, each with the whole copy record.
import { spawnSync } from "node:child_process"
import { readFileSync, writeFileSync } from "node:fs"
import { fileURLToPath } from "node:url"
import { transformSync } from "esbuild"

const STARTS = [0, 14, 28, 44, 60]
const IDS = ["s1-write", "s2-scenes", "s3-styles", "s4-music", "s5-export"]
const MUSIC = new URL("../../../../public/music/library/score-stories.mp3", import.meta.url)
const RATE = 44100
const STEP = 1.25

/** The scene module carries the same record, so it is a file of the film's kit. */
async function readCopy(folder) {
  const { code } = transformSync(readFileSync(new URL("copy.ts", folder), "utf8"), { loader: "ts" })
  return (await import(`data:text/javascript,${encodeURIComponent(code)}`)).COPY
}

/** How loud each stretch of the music is: 0 the quietest, 1 the loudest, even in decibels. */
function loudness() {
  const args = ["-v", "error", "-i", fileURLToPath(MUSIC), "-t", "80", "-ac", "1", "-ar", `${RATE}`, "-f", "f32le", "-"]
  const { stdout, stderr, error } = spawnSync("ffmpeg", args, { maxBuffer: 2 ** 28 })
  if (error || !stdout.length) throw error ?? new Error(`ffmpeg: ${stderr}`)
  const samples = new Float32Array(stdout.buffer.slice(stdout.byteOffset, stdout.byteOffset + stdout.length))
  const levels = Array.from({ length: 80 / STEP }, (_, i) => {
    const stretch = samples.subarray(i * STEP * RATE, (i + 1) * STEP * RATE)
    return 10 * Math.log10(stretch.reduce((sum, value) => sum + value ** 2, 0) / stretch.length)
  })
  const [quietest, loudest] = [Math.min(...levels), Math.max(...levels)]
  return levels.map(level => Number(((level - quietest) / (loudest - quietest)).toFixed(2)))
}

export async function buildStoryboard(folder, { module, end, ...head }) {
  const copy = await readCopy(folder)
  const wave = loudness()
  const scenes = STARTS.map((t0, i) => ({
    id: IDS[i],
    title: `${copy.chapters[i].no} ${copy.chapters[i].title}`,
    narration: "",
    duration: { mode: "fixed", seconds: (STARTS[i + 1] ?? end) - t0 },
    component: { id: "scene.code", params: { module, props: { t0, copy, ...(t0 === 44 && { wave }) } } },
  }))
  writeFileSync(
    new URL("storyboard.json", folder),
    `${JSON.stringify({ contractVersion: 3, ...head, scenes }, null, 2)}\n`,
  )
  console.log(`${scenes.length} 幕，${end} 秒`)
}
