// The film's only source of timing: it turns the cuts of the 59.94 fps animation into whole film frames and writes the
// storyboard. `node build.mjs [FILE]`
import { writeFileSync } from "node:fs"
import { resolve } from "node:path"
import { fileURLToPath } from "node:url"

const PICTURE_FPS = 60000 / 1001
/** In picture frames; the scene module has the same table. */
const CUTS = [0, 104, 208, 326, 446, 610, 960]
const FPS = 30
const MODULE = "gh-release-teaser"

const BRAND = { brandName: "澄环", release: "3", tagline: "把想到的，一环环做完" }

const ROWS = [
  { id: "idea", title: "一 · 想法总是来得快", texts: { text: "想法总是来得快" } },
  { id: "room", title: "二 · 先画一个圆圈，把它留住", texts: { text: "先画一个圆圈\n把它留住" } },
  { id: "detail", title: "三 · 每一步，都写得明白", texts: { text: "每一步，都写得明白" } },
  { id: "together", title: "四 · 你写开头，我来收尾", texts: { text: "你写开头。\n我来收尾。" } },
  { id: "chapter", title: "五 · 事情做完，再开新的一环", texts: { text: "事情做完。\n再开新的一环。" } },
  { id: "reveal", title: "品牌卡 · 澄环 3", texts: BRAND },
]

/** The film frame on which a picture frame falls. Boundaries are rounded, not lengths, so there are no gaps. */
const at = pictureFrame => Math.round((pictureFrame / PICTURE_FPS) * FPS)

export const SCENES = ROWS.map(({ id, title, texts }, shot) => {
  const f0 = at(CUTS[shot])
  const frames = at(CUTS[shot + 1]) - f0
  // A little less than the whole, because a production rounds up to whole frames.
  const seconds = Number(((frames - 0.01) / FPS).toFixed(4))
  return { id, title, shot, f0, frames, seconds, props: { shot, f0, ...texts } }
})

export function storyboard() {
  return {
    contractVersion: 3,
    title: "澄环 3：发布预告",
    subtitle: "一款虚构应用的新版本预告，十六秒，无旁白",
    sourceTitle: "澄环（虚构产品）创意说明",
    scenes: SCENES.map(({ id, title, seconds, props }) => ({
      id,
      title,
      narration: "",
      component: { id: "scene.code", params: { module: MODULE, props } },
      duration: { mode: "fixed", seconds },
      transition: { kind: "cut", duration: 0 },
    })),
  }
}

function table() {
  let frame = 0
  const lines = SCENES.map(({ id, title, seconds }) => {
    const start = frame
    frame += Math.ceil(seconds * FPS)
    const length = ((frame - start) / FPS).toFixed(3)
    return `${id.padEnd(9)} ${String(start).padStart(4)}–${String(frame).padStart(4)}  ${length} s  ${title}`
  })
  return [...lines, `正文 ${frame} 帧 = ${(frame / FPS).toFixed(3)} s`].join("\n")
}

if (process.argv[1] && resolve(process.argv[1]) === fileURLToPath(import.meta.url)) {
  const file = process.argv[2] ?? fileURLToPath(new URL("storyboard.json", import.meta.url))
  writeFileSync(file, `${JSON.stringify(storyboard(), null, 2)}\n`)
  console.log(table())
}
