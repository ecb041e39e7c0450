// The only source of the film's timing: it turns the cuts, which lie on the bar lines of the music, into whole frames and
// writes the storyboard. `node build.mjs [FILE]`
import { writeFileSync } from "node:fs"
import { resolve } from "node:path"
import { fileURLToPath } from "node:url"

const FPS = 30
const MODULE = "gh-sprint-review"
/** The start of the film, its bar lines 2, 6, 9 and 12, and its end on bar line 14. */
const CUTS = [0, 4.732, 14.332, 21.532, 28.732, 33.532]

const PRODUCT = "随手借"

/** They count up and then hold in one scene: in two, an edit to one copy would make them jump at the cut. */
const STATS = {
  summaryEyebrow: "这一周的数字",
  summaryTitle: "借书，方便多了",
  stats: [
    { value: 18, unit: "", label: "项需求上线" },
    { value: 5, unit: "本", label: "一次能借走" },
    { value: 96, unit: "%", label: "一次就扫成功" },
  ],
}

const ROWS = [
  {
    id: "title",
    title: "片头 · 随手借",
    shot: 0,
    props: {
      logoChar: "借",
      product: PRODUCT,
      sprintLabel: "每周回顾",
      sprintName: "扫码借书，上线了",
      dateRange: "3 月 9 日 – 3 月 13 日",
      platform: "手机版 2.4",
    },
  },
  {
    id: "overview",
    title: "本周 · 三件事",
    shot: 1,
    props: {
      overviewEyebrow: "这一周",
      overviewTitle: "我们做完了三件事",
      items: [
        { text: "拿起手机，扫码就能借书", highlight: "不用排队" },
        { text: "快到期时，自动提醒还书", highlight: "提前三天" },
        { text: "没看完的书，一点就续借", highlight: "再读两周" },
      ],
    },
  },
  {
    id: "demo",
    title: "演示 · 扫码借书",
    shot: 2,
    props: {
      demoLabel: "借一本试试",
      demoRef: "需求 127",
      steps: ["拿起想看的书", "扫一扫条形码", "确认借阅", "带它回家"],
      scanHint: "对准书上的条形码",
      bookTitle: "海边的灯塔",
      bookShelf: "二楼 · B 区 12 架",
      bookStock: "还有 2 本",
      confirmText: "借这本",
      loanTerm: "借期 30 天，可续借 1 次",
      successText: "借好了",
      dueText: "4 月 12 日前归还",
      loanNote: "到期前三天提醒你",
    },
  },
  { id: "summary", title: "小结 · 三个数字", shot: 3, props: STATS },
  {
    id: "credits",
    title: "片尾 · 谢谢大家",
    shot: 5,
    props: {
      creditsTitle: "谢谢一起做完的人",
      product: PRODUCT,
      credits: [
        { category: "设计", names: "小满、阿周" },
        { category: "开发", names: "老顾、米粒、大川" },
        { category: "说明", names: "应用、人名和数字均为虚构" },
      ],
    },
  },
]

/** The film frame on which a second falls. Lengths follow from rounded boundaries, so there are no gaps. */
const at = second => Math.round(FPS * second)

export const SCENES = ROWS.map(({ id, title, shot, props }, i) => {
  const f0 = at(CUTS[i])
  const frames = at(CUTS[i + 1]) - f0
  // A little less than the whole, because a production rounds up to whole frames.
  const seconds = Number(((frames - 0.01) / FPS).toFixed(4))
  return { id, title, shot, f0, frames, seconds, props: { shot, f0, ...props } }
})

export function storyboard() {
  return {
    contractVersion: 3,
    title: "随手借：一周回顾",
    subtitle: "一款虚构借书应用的一周，无旁白解说片",
    sourceTitle: "随手借（虚构产品）一周记录",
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
    return `${id.padEnd(13)} ${String(start).padStart(4)}–${String(frame).padStart(4)}  ${length} s  ${title}`
  })
  return [...lines, `正文 ${frame} 帧 = ${(frame / FPS).toFixed(3)} s`].join("\n")
}

if (process.argv[1] && resolve(process.argv[1]) === fileURLToPath(import.meta.url)) {
  const file = process.argv[2] ?? fileURLToPath(new URL("storyboard.json", import.meta.url))
  writeFileSync(file, `${JSON.stringify(storyboard(), null, 2)}\n`)
  console.log(table())
}
