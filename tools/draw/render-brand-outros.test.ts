/*
 * Checks the choice of frames and the reading of switches as plain functions, and the mixing of
 * music on real files that ffmpeg makes in a shared temporary folder. The last test needs ffmpeg
 * and lists that folder at its end, so a test that leaves other files there would break it.
 */
import assert from "node:assert/strict"
import { mkdtemp, readdir, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { after, test } from "node:test"
import { probe, run } from "../../service/base/common.ts"
import { addMusic, checkpointFrames, readSwitches } from "./render-brand-outros.ts"

const folder = await mkdtemp(join(tmpdir(), "brand-outros-"))
after(() => rm(folder, { recursive: true, force: true }))

test("stills are spread over an outro of any length", () => {
  // The last frame is 146, and 0.05 of it is 7.3, hence 7. With two frames the ten shares round to
  // 0 or 1 and the repeats fall away.
  assert.deepEqual(checkpointFrames(147), [7, 23, 41, 58, 76, 93, 108, 123, 134, 146])
  assert.deepEqual(checkpointFrames(2), [0, 1])
  assert.deepEqual(checkpointFrames(1), [0])
})

test("switches name the composition and its files", () => {
  // The value ends at a second equals sign, so the locale is en.
  const all = readSwitches(["--4k", "--style=line", "--portrait", "--locale=en=x", "--variant=made-with"])
  assert.equal(all.compositionId, "BrandOutroPortrait4K")
  assert.deepEqual(all.brandOutroRender, { locale: "en", style: "line" })
  assert.equal([all.variant, ...all.options].join("-") + all.suffix, "made-with-en-line-portrait-4k")
  const { variant, compositionId, brandOutroRender, music, stills } = readSwitches([])
  assert.deepEqual(
    [variant, compositionId, brandOutroRender, music, stills],
    ["made-with", "BrandOutro", {}, true, false],
  )
})

test("music is as long as the picture, whatever its own length", async () => {
  const video = join(folder, "outro.mp4")
  await run("ffmpeg", ["-v", "error", "-f", "lavfi", "-i", "color=size=64x36:rate=30:duration=2", video])
  // The first sound must be padded and the second cut. The second round also starts from a video
  // that already has sound, which must be replaced and not joined by another track.
  for (const seconds of [1, 3]) {
    const file = join(folder, `${seconds}.wav`)
    await run("ffmpeg", ["-v", "error", "-f", "lavfi", "-i", `sine=duration=${seconds}`, file])
    await addMusic(video, { file, gainDb: -6 }, 2)
    const { streams } = await probe(video)
    assert.deepEqual(
      streams.map(({ codec_type }) => codec_type),
      ["video", "audio"],
    )
    for (const { duration } of streams) assert.ok(Math.abs(Number(duration) - 2) < 0.03, `${duration}`)
  }
  await assert.rejects(addMusic(video, { file: join(folder, "missing.mp3"), gainDb: 0 }, 2))
  // The failed mix must leave the video in place and no half-written file beside it.
  assert.deepEqual((await readdir(folder)).sort(), ["1.wav", "3.wav", "outro.mp4"])
})
