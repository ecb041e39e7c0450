// Writes storyboard.json and settings.json from copy.ts.
import { buildCut } from "../developers-kit/storyboard.mjs"

await buildCut(new URL(".", import.meta.url), {
  language: "zh",
  ends: { open: "开场", outro: "片尾" },
  title: "让 agent 写每一帧",
  subtitle: "Sorvane · 开发者篇，中文版",
  sourceTitle: "开发者篇说明",
})
