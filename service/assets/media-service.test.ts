/*
 * Imports small clips and sounds that FFmpeg generates on the spot, then probes the stored files
 * and checks names, reuse and refusals. Most tests call the service directly; the last goes
 * through the HTTP server. They share one scratch workspace and depend on their order: the music
 * test expects an empty music folder at its start and uses the long.mp4 that the refusal test
 * made.
 */
import assert from "node:assert/strict"
import { copyFileSync, existsSync, readdirSync, readFileSync, statSync } from "node:fs"
import { join } from "node:path"
import { test } from "node:test"
import { form, openServer, scratchWorkspace } from "../api/http/server.fixture.ts"
import { probe } from "../base/common.ts"
import { publicDir } from "../base/disk/paths.ts"
import { importVideoAsset } from "./asset-media.ts"
import { mediaMaker } from "./media.fixture.ts"
import { importUserAsset, importUserMusic, listUserMusic } from "./media-service.ts"

const root = scratchWorkspace()
const { make, write, picture } = mediaMaker(root)
const stored = ({ src }: { src: string }) => join(publicDir(), src)

test("a video is converted once for each frame rate", async () => {
  // The odd size is the point: 33x65 must come out as 32x64, because yuv420p halves the colour
  // planes in both directions.
  const source = await make("odd.mkv", "testsrc=s=33x65:d=0.4[out0];sine=d=0.4[out1]", "-c:v", "ffv1")
  const first = await importUserAsset(source)
  assert.deepEqual([first.width, first.height, first.orientation, first.hasAudio], [32, 64, "portrait", true])
  const { streams } = await probe(stored(first))
  assert.deepEqual(
    streams.map(({ codec_name, pix_fmt, r_frame_rate }) => [codec_name, pix_fmt, r_frame_rate]),
    [
      ["h264", "yuv420p", "30/1"],
      ["aac", undefined, "0/0"],
    ],
  )
  // The second import gets a record with a new id, but the same inode number shows that the stored
  // file was not written again.
  const { ino } = statSync(stored(first))
  const again = await importUserAsset(source)
  assert.deepEqual([again.id === first.id, statSync(stored(again)).ino], [false, ino])
  // Another frame rate needs another file, so the rate is part of its name beside the hash.
  assert.equal((await importUserAsset(source, {}, { fps: 60 })).file, `${first.sha256}-60.mp4`)
})

test("a song with a cover is a sound, levelled and at 48 kHz", async () => {
  // The cover becomes a second stream marked as attached picture. Without that mark
  // isMovingPicture would accept it and the song would pass for a video.
  const cover = ["-i", await picture("cover.png"), "-map", "0", "-map", "1", "-c:v", "copy"]
  const song = await make("song.m4a", "sine=d=0.5", ...cover, "-disposition:v", "attached_pic")
  const { streams } = await probe(stored(await importUserAsset(song)))
  assert.deepEqual(
    streams.map(({ codec_name, sample_rate, channels }) => [codec_name, sample_rate, channels]),
    [["pcm_s16le", "48000", 2]],
  )
  await assert.rejects(importVideoAsset(song), { message: "视频没有可用的视频流", status: 400 })
  await assert.rejects(importUserAsset(song, {}, { expect: "video" }), /这个文件是音频/)
})

test("what is too long, protected or no medium is refused", async () => {
  // The lengths lie just past the limits of 60 and 300 seconds. The list is plain text that
  // sniffMedia matches with no signature. The cut file has a valid "ftyp" at byte 4, so it gets as
  // far as the probe and fails there.
  for (const [file, message] of [
    [await make("long.mp4", "color=s=16x16:r=2:d=60.5"), /单段视频最长 60 秒/],
    [await make("long.flac", "anullsrc=r=8000:cl=mono:d=301"), /幕内音频最长 300 秒/],
    [await make("kept.mp4", "color=s=16x16:d=0.1", "-metadata", "comment=DRM"), /DRM/],
    [write("list.mp4", "ffconcat version 1.0\nfile long.mp4\n"), /无法识别的素材/],
    [write("cut.mp4", "\0\0\0\x10ftypisom\0\0\0\0"), /已损坏或不完整/],
  ] as const) {
    await assert.rejects(importUserAsset(file), { message, status: 400 })
  }
})

test("music is kept once, under a name that is safe", async () => {
  assert.deepEqual(await listUserMusic(), [])
  const song = await make("song.wav", "sine=d=0.2")
  // basename drops the "../../", "#" turns into "_" and the ending is lowered, while the space and
  // the Chinese characters stay.
  const { name, sha256, reused } = await importUserMusic(song, { originalName: "../../海 浪#1.WAV" })
  assert.deepEqual([name, reused], [`海 浪_1-${sha256.slice(0, 12)}.wav`, false])
  // The copy has no ending of its own, so the type can only come from originalName.
  copyFileSync(song, join(root, "upload"))
  // The same bytes and the same ending find the first file again. The upload is removed although
  // nothing was moved.
  const again = await importUserMusic(join(root, "upload"), { originalName: "b.wav", move: true })
  assert.deepEqual([again.name, again.reused, existsSync(join(root, "upload"))], [name, true, false])
  assert.deepEqual(readdirSync(join(publicDir(), "music")), [name])

  // 69 characters and one surrogate pair make 71 UTF-16 units. Cutting at 70 splits the pair, and
  // the half that is left must go, or the name read back from the disk would differ. The ending
  // .mp3 keeps this from being taken for the .wav already there.
  const longest = await importUserMusic(song, { originalName: `${"潮".repeat(69)}𠮷.mp3` })
  assert.ok((await listUserMusic()).includes(longest.name))
  await assert.rejects(importUserMusic(write("empty.mp3", "")), /不超过 80 MB/)
  // The file does not exist: the ending is checked before the disk is touched.
  await assert.rejects(importUserMusic(join(root, "none.mp4")), /音乐支持/)
  // The ending passes here, but the clip holds only pictures, so the check for a sound stream
  // refuses it.
  await assert.rejects(importUserMusic(join(root, "long.mp4"), { originalName: "a.m4a" }), /没有音轨/)
})

test("the workbench uploads music and searches icons", async t => {
  const { ask, close } = await openServer()
  // Registered before the first assertion, so the server is closed even when one fails.
  t.after(close)
  const song = new Blob([readFileSync(await make("up.mp3", "sine=d=0.2"))])
  const { body } = await ask("POST /api/music", form({}, [["file", "片头.mp3", song]]))
  assert.match(body.name, /^片头-[\da-f]{12}\.mp3$/)
  assert.ok((await ask("GET /api/music")).body.includes(body.name))
  // ffprobe cannot read this text at all, and the user gets the same answer as for a medium
  // without sound.
  const noise = await ask("POST /api/music", form({}, [["file", "a.mp3", "no sound"]]))
  assert.deepEqual([noise.status, noise.body.error], [400, "文件中没有音轨"])
  assert.deepEqual((await ask("GET /api/icons?q=airplane&limit=1")).body[0].name, "airplane-fill")
})
