// Cuts the film on the bars of its music, and writes the storyboard of one language.
import { writeFileSync } from "node:fs"

const FPS = 30
const GRID = { beat0: 0.4198, beat: 0.42858, bpm: 139.997 }
const DOCS = ["PDF", "DOCX", "HTML", "MD"]

/**
 * Bars count from 0 at beat0 and hold four beats. Bar 2 gives (0.4198 + 8 × 0.42858) × 30 =
 * 115.45, so frame 115.
 */
const cutFrame = bar => Math.round((GRID.beat0 + bar * 4 * GRID.beat) * FPS)

/**
 * `chapters` needs five titles, because scene 0 builds its own from the hook and the tagline.
 */
export function buildStoryboard(target, { subtitle, sourceTitle, hook, chapters, sentence, prompt, file, tagline }) {
  const plan = [
    { id: "s00-hook", module: "ov-type", endBar: 2, own: {} },
    { id: "s01-write", module: "ov-type", endBar: 10, own: { sentence, docs: DOCS } },
    { id: "s02-live", module: "ov-city", endBar: 26, own: { sentence } },
    { id: "s03-tweak", module: "ov-city", endBar: 34, own: { sentence } },
    { id: "s04-agent", module: "ov-city", endBar: 44, own: { prompt } },
    { id: "s05-take", module: "ov-city", endBar: 51, own: { file, tagline } },
  ]
  const inSeconds = frame => (frame / FPS).toFixed(3)
  const scenes = plan.map(({ id, module, endBar, own }, chapter) => {
    // A scene starts on the very frame where its predecessor ends, so rounding can't leave a gap
    // or an overlap. The first starts at frame 0 instead of beat0, and so takes in the lead before
    // bar 0.
    const [startFrame, end] = [chapter ? cutFrame(plan[chapter - 1].endBar) : 0, cutFrame(endBar)]
    console.log(`${id}  frames ${startFrame}-${end}  ${inSeconds(startFrame)}-${inSeconds(end)} s  ${module}`)
    return {
      id,
      title: chapter ? `0${chapter} ${chapters[chapter - 1]}` : `${hook}${tagline}`,
      narration: "",
      // Just short of the last frame's end, because seconds are rounded up to frames.
      duration: { mode: "fixed", seconds: Number(((end - startFrame - 0.01) / FPS).toFixed(4)) },
      component: { id: "scene.code", params: { module, props: { chapter, startFrame, grid: GRID, ...own } } },
    }
  })
  const total = cutFrame(plan.at(-1).endBar)
  console.log(`total ${total} frames, ${inSeconds(total)} s`)
  // With --only the cuts are printed and the target file stays untouched.
  if (process.argv.includes("--only")) return
  const storyboard = { contractVersion: 3, title: tagline, subtitle, sourceTitle, scenes }
  writeFileSync(target, `${JSON.stringify(storyboard, null, 2)}\n`)
}
