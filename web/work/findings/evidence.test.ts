/*
 * Checks that source text splits into paragraphs at blank lines with mixed line ends, and that a
 * quote's offsets lead to the paragraphs they overlap.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { resolvedRange, sourceParagraphs } from "./evidence.ts"

test("a quote is found in the paragraphs that it touches, whatever ends the lines", () => {
  const source = "One\r\nline\r\n\u3000\r\nTwo\r\rThree"
  const paragraphs = sourceParagraphs(source)
  assert.deepEqual(
    paragraphs.map(({ text }) => text),
    ["One\r\nline", "Two", "Three"],
  )
  const touched = (start: number, end: number) =>
    resolvedRange(source, paragraphs, { start, end, paragraph: 1 })?.paragraphs.map(({ paragraph }) => paragraph)
  assert.deepEqual(touched(1, source.length), [1, 2, 3])
  assert.deepEqual(touched(11, 16), [2])
  // The source has 24 characters. The first range ends at 25, the second is empty, and the third
  // lies between paragraphs, so none resolves.
  assert.deepEqual([touched(1, source.length + 1), touched(2, 2), touched(10, 12)], [undefined, undefined, undefined])
})
