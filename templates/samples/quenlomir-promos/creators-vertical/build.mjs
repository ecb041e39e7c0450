// Writes storyboard.json and settings.json. OUTRO names a closing outro; without it the film's last scene is its close.
import { buildCut } from "../creators-kit/storyboard.mjs"

buildCut(new URL(".", import.meta.url), {
  module: "creators",
  shared: {},
  board: {
    title: "说一句话拍一支片",
    subtitle: "Sorvane · 创作者篇，竖屏中文版",
    sourceTitle: "创作者篇创意说明",
  },
  settings: { language: "zh" },
  plan: [
    ["c1-one-line", "01 一句变成片", 0, 5, { part: "c1", chapter: "01", chapterTitle: "一句变成片" }],
    ["c2-any-frame", "02 拖到哪帧都行", 5, 10, { part: "c2", chapter: "02", chapterTitle: "拖到哪帧都行" }],
    ["c3-code-edit", "03 改字就是改片", 10, 16, { part: "c3", chapter: "03", chapterTitle: "改字就是改片" }],
    ["c4-versions", "04 一片多版", 16, 22, { part: "c4", chapter: "04", chapterTitle: "一片多版" }],
    ["outro", "片尾", 22, 28, { part: "outro" }],
  ],
})
