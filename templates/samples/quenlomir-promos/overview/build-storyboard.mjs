// Writes storyboard.json. With --only it just prints the cuts.
import { buildStoryboard } from "../overview-kit/storyboard.mjs"

buildStoryboard(new URL("storyboard.json", import.meta.url), {
  subtitle: "澄幕 · 总览片 · 中文版 · 2026-12-26",
  sourceTitle: "总览片创作说明",
  hook: "开场：",
  chapters: ["写一句", "现场播", "边看边改", "交给 agent", "带走"],
  sentence: "入夜了，城市的灯一盏一盏亮起来",
  prompt: "让月亮从右边升起，窗灯跟着鼓点闪烁",
  file: "夜晚的城市.mp4",
  tagline: "写下一句，实时成片",
})
