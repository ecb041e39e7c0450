/*
 * Checks which input the project schemas accept and how scenes are classed as clip or code. The
 * scene and project fixtures hold plain valid values, and each case spreads one of them and
 * changes only the part under test, so a failure points at that part.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { sceneKind } from "../code/scene-kind.ts"
import { timedSceneSchema, videoProjectSchema } from "./project.ts"

const scene = {
  id: "one",
  type: "keypoints",
  kicker: "",
  title: "潮汐",
  bullets: [],
  narration: "月亮拉起海水。",
  sourceQuote: "",
  nodes: [],
  metrics: [],
  durationInFrames: 90,
  audioSrc: "",
  captions: [{ text: "月亮拉起海水。", startFrame: 0, endFrame: 90 }],
}
const project = {
  title: "潮汐",
  scenes: [scene],
  fps: 30,
  width: 1920,
  height: 1080,
  presenter: false,
  theme: { background: "#000000", accent: "#ffffff", text: "#ffffff", muted: "#888888" },
  music: { src: "", volume: 0.2 },
}

test("keeps the undeclared keys that ride along, and refuses them in closed records", () => {
  // The extra keys sit at two levels, since the project and its scenes are both open records and
  // each must pass its own through.
  const given = { ...project, beats: [1, 2], scenes: [{ ...scene, extra: 1 }] }
  assert.deepEqual(videoProjectSchema.parse(given), given)
  assert.equal(videoProjectSchema.safeParse({ ...project, music: { ...project.music, loop: true } }).success, false)
})

test("a source range is not empty, and a repaired one shows the original quote", () => {
  const range = { start: 4, end: 9, paragraph: 1, method: "exact" }
  // Each row pairs a range with the exact messages expected. An end of 4 is still a positive
  // integer, so only the comparison with start 4 fails. A quote of one space passes the minimum
  // length of 1 and fails only once trimmed.
  const cases: [object, string[]][] = [
    [range, []],
    [{ ...range, end: 4 }, ["source range must be nonempty"]],
    [{ ...range, method: "closest-match", originalQuote: " " }, ["repair requires the original quote"]],
    [{ ...range, method: "closest-match", originalQuote: "潮" }, []],
  ]
  for (const [sourceRange, messages] of cases) {
    const { error } = timedSceneSchema.safeParse({ ...scene, sourceRange })
    // A successful parse has no error, so it falls back to an empty list and matches the rows that
    // expect no messages.
    assert.deepEqual(error?.issues.map(({ message }) => message) ?? [], messages)
  }
})

test("only the two clip components play a video; every other scene runs code", () => {
  // Without an id the scene has no component at all, which must also count as code.
  const kindOf = (id?: string) => sceneKind(project, id ? { component: { id } } : {})
  assert.deepEqual(["media.userClip", "remix.passthrough"].map(kindOf), ["clip", "clip"])
  assert.deepEqual([undefined, "external.remotion", "classic.card"].map(kindOf), ["code", "code", "code"])
})
