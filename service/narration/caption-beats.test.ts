/*
 * Pins how sentences become timed beats, with and without measured words. Two small builders make
 * captions and run beatCaptions at 30 fps, with the narration joined from the sentences, because
 * that text decides between Chinese and other phrasing. The last test goes one step further back,
 * to the character times from which marks come.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import type { Caption } from "../../contracts/film/project.ts"
import { captionMarks, charTimes } from "./alignment.ts"
import { beatCaptions, captionAtoms } from "./caption-beats.ts"

const said = (text: string, startFrame: number, endFrame: number): Caption => ({ text, startFrame, endFrame })
const beatsOf = (sentences: Caption[], durationInFrames = 900) =>
  beatCaptions({ fps: 30, durationInFrames, narration: sentences.map(({ text }) => text).join("") }, sentences)

/**
 * Both clauses count 12.5 units, twelve characters and a half for the mark, so the sentence
 * divides evenly.
 */
const LONG = "海边的人按照潮水安排一天，退潮时候赶海涨潮时候出船。"

test("sentences are shown in beats that can be read", () => {
  // The optional third entry is the scene's length. Of 180 frames the second clause starts at 90
  // and the first ends 5 frames earlier, at 85. The last beat gains 12 frames. In a scene of 80
  // frames the second clause would start too late and is dropped.
  const cases: [Caption[], Caption[], number?][] = [
    [[said("潮水一天涨落两次。", 12, 72)], [said("潮水一天涨落两次。", 12, 84)]],
    [[said(LONG, 0, 180)], [said("海边的人按照潮水安排一天，", 0, 85), said("退潮时候赶海涨潮时候出船。", 90, 192)]],
    [[said(LONG, 0, 180)], [said("海边的人按照潮水安排一天，", 0, 80)], 80],
    [[said("Well, the tide comes in twice a day.", 0, 90)], [said("Well, the tide comes in twice a day.", 0, 102)]],
    [
      [said("The Moon pulls, the sea follows.", 0, 108)],
      [said("The Moon pulls,", 0, 47), said("the sea follows.", 52, 120)],
    ],
    [[said("Stop.", 0, 15), said("Look.", 20, 35), said("Go.", 40, 50)], [said("Stop. Look. Go.", 0, 62)]],
    [[said("停。", 0, 15), said("看。", 20, 35)], [said("停。看。", 0, 47)]],
  ]
  for (const [sentences, beats, length] of cases) assert.deepEqual(beatsOf(sentences, length), beats)
  assert.equal(captionAtoms("他说：“ ……好！”（").join(""), "他说：“ ……好！”（")
  assert.deepEqual(captionAtoms("比3:2，有5-6岁"), ["比", "3:2，", "有", "5-6", "岁"])
})

test("with measured words, beats follow the voice and keep their marks", () => {
  // Twelve characters of 0.2 s, a pause of one second, then twelve more.
  const units = [...LONG.replace(/\P{L}/gu, "")].map((text, i) => ({
    text,
    start: i / 5 + (i < 12 ? 0 : 1),
    end: (i + 1) / 5 + (i < 12 ? 0 : 1),
  }))
  const marks = captionMarks(LONG, units, 0.4, 30)!
  const beats = beatsOf([{ ...said(LONG, 10, 190), marks }])
  // The thirteenth character starts at 3.4 s, and (3.4 + 0.4) * 30 gives 114. The first mark, 12,
  // wins over the caption's own start of 10.
  assert.deepEqual(
    beats.map(({ startFrame }) => startFrame),
    [12, 114],
  )
  assert.deepEqual(
    beats.flatMap(beat => beat.marks),
    marks,
  )
})

test("characters get times only from words that spell the text", () => {
  const unit = (text: string, start: number, end: number) => ({ text, start, end })
  // The two letters share the word's second evenly. Punctuation takes no time: an opening mark
  // sits at the start of the next word, the others at the end of the previous one.
  assert.deepEqual(charTimes("“Go, 你”", [unit("go", 1, 2), unit("你", 3, 4)]), [
    [1, 1],
    [1, 1.5],
    [1.5, 2],
    [2, 2],
    [3, 4],
    [4, 4],
  ])
  // Punctuation in a word, a missing letter, a word too many and a wrong spelling each discard the
  // times of the whole text.
  for (const words of [["go,"], ["g"], ["go", "on"], ["no"]]) {
    assert.equal(
      charTimes(
        "Go,",
        words.map(word => unit(word, 0, 1)),
      ),
      undefined,
    )
  }
})
