// The film's only source of timing: it lays the scenes on the bars of the music and writes storyboard.json.
import { writeFileSync } from "node:fs"
import { resolve } from "node:path"
import { fileURLToPath } from "node:url"

export const GRID = { beat0: 0, beat: 60 / 124, bpm: 124 }
const BAR = 4 * GRID.beat
const FPS = 30

/** `from` and `to` are bars. */
export const SCENES = [
  { id: "open", module: "zr-open", from: 0, to: 2, title: "前奏 · 又要重来" },
  { id: "library", module: "zr-library", from: 2, to: 6, title: "铺垫 · 停在哪部播哪部" },
  { id: "live", module: "zr-live", from: 6, to: 14, title: "高潮一 · 实时预览" },
  { id: "assets", module: "zr-assets", from: 14, to: 18, title: "间奏 · 素材来源" },
  { id: "edit", module: "zr-edit", from: 18, to: 22, title: "铺垫二 · 改一个字" },
  { id: "resume", module: "zr-resume", from: 22, to: 26, title: "高潮二 · 原地接着播" },
  { id: "deliver", module: "zr-deliver", from: 26, to: 30, title: "高潮二 · 导出与回顾" },
]

export const BOARD = {
  title: "改一个字，接着播",
  subtitle: "124 BPM · 产品介绍片 · Open Studio",
  sourceTitle: "编辑工作室片创意说明",
}

/** Boundaries are rounded, not lengths, so that every cut lies on the frame nearest its bar line. */
const frameAt = bar => Math.round(bar * BAR * FPS)

export function storyboard(board = BOARD, scenes = SCENES) {
  return {
    contractVersion: 3,
    title: board.title,
    subtitle: board.subtitle,
    sourceTitle: board.sourceTitle,
    scenes: scenes.map(({ id, title, module, from, to }) => ({
      id,
      title,
      narration: "",
      component: { id: "scene.code", params: { module, props: { bar0: from, f0: frameAt(from) } } },
      // A little less than the whole, because a production rounds up to whole frames.
      duration: { mode: "fixed", seconds: Number(((frameAt(to) - frameAt(from) - 0.01) / FPS).toFixed(4)) },
      transition: { kind: "cut", duration: 0 },
    })),
  }
}

function table({ scenes }) {
  let frame = 0
  const lines = scenes.map(({ id, title, duration }) => {
    const start = frame
    frame += Math.ceil(duration.seconds * FPS)
    const length = ((frame - start) / FPS).toFixed(3)
    return `${id.padEnd(8)} ${String(start).padStart(5)}–${String(frame).padStart(5)}  ${length} s  ${title}`
  })
  return [...lines, `正文 ${frame} 帧 = ${(frame / FPS).toFixed(3)} s`].join("\n")
}

if (process.argv[1] && resolve(process.argv[1]) === fileURLToPath(import.meta.url)) {
  const board = storyboard()
  writeFileSync(new URL("storyboard.json", import.meta.url), `${JSON.stringify(board, null, 2)}\n`)
  console.log(table(board))
}
