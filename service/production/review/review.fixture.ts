// For tests: what a reviewer answers, and a work as a review finds it.
import { readdirSync, readFileSync } from "node:fs"
import { join } from "node:path"
import { dimensionIds, type FilmReviewVerdict } from "./verdict.ts"

export const verdict = (score: number, fields: object = {}): FilmReviewVerdict => ({
  score,
  weakestSceneId: "moon",
  reason: `只值 ${score} 分`,
  suggestion: "让月亮升起来",
  repeatedCompositions: [],
  dimensions: dimensionIds.map(id => ({ id, score, reason: "看得见" })),
  remainingIssues: ["第 2 幕没有月亮"],
  limitations: ["只看了静帧"],
  ...fields,
})

export const RISING_MOON = `export default ({ frame }) => (
  <div style={{ position: "absolute", inset: 0, background: "#0b2545" }}>
    <div style={{ position: "absolute", left: 500, top: 400 - frame * 25, width: 260, height: 260, borderRadius: 130, background: "#ffe9a8" }} />
  </div>
)`

/** Replies of the stand-in tools: the verdicts in their order, and the same repair every time. */
export const reviewer = (scores: number[], code = RISING_MOON) => [
  ...scores.map(score => ({ when: "时间数据：", answer: verdict(score), stderr: "tokens used\n12,345\n" })),
  { when: "原代码：", answer: { sceneId: "moon", code } },
]

export const textOf = (jobDir: string, file: string) => readFileSync(join(jobDir, file), "utf8")
export const recordOf = (jobDir: string, file: string) => JSON.parse(textOf(jobDir, file))
export const modulesOf = (jobDir: string) => readdirSync(join(jobDir, "scenes")).sort()
