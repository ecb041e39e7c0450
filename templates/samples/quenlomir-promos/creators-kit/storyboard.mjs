// Both cuts lie on the same bars of the music, rounded to whole frames.
import { writeFileSync } from "node:fs"

const FPS = 30
const BPM = 140.005
const BAR = (4 * 60) / BPM
const frameAtBar = bar => Math.round(bar * BAR * FPS)

/** A row of the plan: scene id, its title, first bar, end bar, and its props. */
export function buildCut(folder, { module, plan, shared, board, settings }) {
  const scenes = plan.map(([id, title, first, end, props]) => {
    const start = frameAtBar(first)
    // Half a frame clear of both neighbours, as seconds are rounded up to frames.
    const seconds = Number(((frameAtBar(end) - start - 0.5) / FPS).toFixed(4))
    console.log(`${id}  start ${start}, ${Math.ceil(seconds * FPS)} frames`)
    const params = { module, props: { startFrame: start, ...shared, ...props } }
    return { id, title, narration: "", duration: { mode: "fixed", seconds }, component: { id: "scene.code", params } }
  })
  const total = frameAtBar(plan.at(-1)[3])
  console.log(`total ${total} frames, ${(total / FPS).toFixed(3)} s`)
  const write = (name, value) => writeFileSync(new URL(name, folder), `${JSON.stringify(value, null, 2)}\n`)
  write("storyboard.json", { contractVersion: 3, ...board, scenes })
  write("settings.json", {
    width: 1080,
    height: 1920,
    fps: FPS,
    aspectPreset: "9:16",
    platform: "generic",
    targetSeconds: 48,
    maxDurationSeconds: 60,
    narration: false,
    musicFile: "library:external-oriented",
    musicVolume: 0.5,
    brandOutro: process.env.OUTRO ?? "off",
    captionStyle: "clean",
    concurrency: 4,
    theme: { background: "#15241E", accent: "#C9F65A", text: "#F2F3EF", muted: "#93A69C" },
    ...settings,
  })
}
