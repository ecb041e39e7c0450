// 由 copy.ts 写出 storyboard.json。
import { buildStoryboard } from "../stories-kit/storyboard.mjs"

// A failed read or ffmpeg run rejects here and ends the build with an error.
await buildStoryboard(new URL(".", import.meta.url), {
  module: "story-film",
  end: 80,
  title: "第二个月亮",
  subtitle: "澄幕 · 故事片 · 中文版 · 给写故事、寓言和绘本的人",
  sourceTitle: "《第二个月亮》：为这支片子写的寓言，附制作说明",
})
