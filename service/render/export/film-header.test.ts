/*
 * Encodes one-second films with FFmpeg and compares what filmHeader reads with what probeSegment
 * finds, then cuts the files short to see that they are refused.
 */
import assert from "node:assert/strict"
import { mkdtemp, readFile, rm, stat, truncate } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { test } from "node:test"
import { run } from "../../base/common.ts"
import { filmHeader } from "./film-header.ts"
import { countPackets, isWholeTrack, probeSegment } from "./film-pieces.ts"

test("a film's index tells what a probe tells, as long as the file is whole", async t => {
  const folder = await mkdtemp(join(tmpdir(), "film-header-"))
  t.after(() => rm(folder, { recursive: true, force: true }))
  const file = join(folder, "film.mp4")
  const picture = ["-f", "lavfi", "-i", "testsrc=s=320x180:r=30:d=1", "-c:v", "libx264", "-pix_fmt", "yuv420p"]
  const sound = ["-f", "lavfi", "-i", "sine=d=1:r=48000"]
  // First the index lies at the end, so the cut below damages it; then it lies in front and only
  // media data is lost. One second of sound is 48000 / 1024, so 47 packets, and one more for the
  // encoder's lead-in.
  for (const [place, source, audio] of [
    [[], [], {}],
    [["-movflags", "+faststart"], sound, { audio: { packets: 48 } }],
  ] as const) {
    await run("ffmpeg", ["-v", "error", "-y", ...source, ...picture, ...place, file])
    const size = { width: 320, height: 180 }
    const fingerprint = await probeSegment(file, 30, size)
    assert.deepEqual(await filmHeader(file), { seconds: 1, video: { ...size, packets: 30, fingerprint }, ...audio })
    await truncate(file, (await stat(file)).size - 100)
    assert.equal(await filmHeader(file), null)
  }
  assert.deepEqual([await countPackets(file), await isWholeTrack(file)], [{}, false])

  // Cut off where the pictures and the sound begin, the index is still whole.
  const film = await readFile(file)
  // A box's four-byte size precedes its name, so the file ends exactly where the media box would
  // begin.
  await truncate(file, film.indexOf("mdat") - 4)
  assert.equal(await filmHeader(file), null)
})
