// Writes storyboard.json. With --only it just prints the cuts.
import { buildStoryboard } from "../teachers-kit/storyboard.mjs"

buildStoryboard(new URL("storyboard.json", import.meta.url), {
  title: "一份讲义变成一堂课",
  subtitle: "澄幕 · 写给老师和讲师 · 中文版 · 2026-12-27",
  sourceTitle: "教师片创作说明",
  chapters: ["拖进讲义", "本地配音", "有据可查", "现场播放", "落版"],
  voiceBeats: 28,
  narration: "小球从桌边水平飞出，水平方向速度不变，竖直方向越落越快。两个运动合在一起，就画出一条抛物线。",
})
