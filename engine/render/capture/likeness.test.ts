/*
 * Encodes one picture as a JPEG with ffmpeg, then counts the blocks that differ from raw pixels
 * that are identical, shifted or read in the other colour order.
 */
import assert from "node:assert/strict"
import { execFileSync } from "node:child_process"
import { test } from "node:test"
import { differingBlocks } from "./likeness.ts"

const size = { width: 100, height: 50 }

/** A red field on grey, 24 pixels wide and high. */
function picture(left: number): Buffer {
  const pixels = Buffer.alloc(size.width * size.height * 4, 120)
  // Both edges fall on multiples of 12, so the field fills exactly 2 by 2 blocks.
  for (let y = 12; y < 36; y++) for (let x = left; x < left + 24; x++) pixels.set([230, 20, 20], (y * 100 + x) * 4)
  return pixels
}

test("missing and misplaced things differ, and colours keep their order", async () => {
  const raw = ["-f", "rawvideo", "-pixel_format", "rgb0", "-video_size", "100x50", "-i", "pipe:0"]
  const jpeg = execFileSync("ffmpeg", ["-v", "error", ...raw, "-c:v", "mjpeg", "-q:v", "2", "-f", "image2pipe", "-"], {
    input: picture(24),
  })
  const differing = (left: number, order: "RGB" | "BGR") =>
    differingBlocks({ pixels: picture(left), order }, jpeg, size)
  assert.equal(await differing(24, "RGB"), 0)
  // Four blocks lack the red that the JPEG has, and four others have red where it is grey.
  assert.equal(await differing(60, "RGB"), 8)
  // Red and blue swap, 230 against 20, in the field's four blocks; grey reads the same either way.
  assert.equal(await differing(24, "BGR"), 4)
})
