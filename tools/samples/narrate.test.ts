/*
 * Records seeds from a test tone or a stubbed model and checks what the gate, the lock and the
 * unpacking make of them. The tests run in order and share one seeds folder: the first records and
 * locks S001 there, and those about seed folders and packs copy or alter that seed, so they fail
 * when run alone. The tests of the neural voice and of the odd length keep to scratch folders of
 * their own.
 */
import assert from "node:assert/strict"
import { execFileSync } from "node:child_process"
import { appendFile, cp, mkdir, readFile, rm, symlink, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { test } from "node:test"
import { writeJson } from "../../service/base/common.ts"
import { appDir } from "../../service/base/disk/paths.ts"
import { scratchFolder } from "../../service/base/disk/scratch.fixture.ts"
import { alignSentences } from "../../service/narration/alignment.ts"
import { readNarrationSeed } from "../../service/narration/seeds/narration-seed.ts"
import { importNarrationSeed } from "../../service/narration/seeds/seed-import.ts"
import {
  localSeedNumbers,
  readSeedLock,
  snapshotSeed,
  updateSeedLock,
  verifyNarrationSeeds,
} from "../../service/samples/seed-lock.ts"
import { enterScratchWorkspace } from "./command.ts"
import { makersVoice } from "./makers-voice.ts"
import { recordSeed, unpackSeeds } from "./narrate.ts"
import { loudness } from "./scores/kit/record.ts"
import { writeWordTimes } from "./word-times.ts"

enterScratchWorkspace()
const root = scratchFolder("sorvane-seeds-")
const seeds = join(root, "templates/samples/narration")

const command = ["ffmpeg", "-y", "-f", "lavfi", "-i", "sine=d=0.25", "{out}"]
const customCommand = { command, input: "stdin", timeoutMs: 60000 } as const
const settings = { narration: true, tts: { engine: "custom-command", customCommand, fallback: false } } as const
const component = { id: "scene.code", params: { module: "title-statement" } }
/**
 * The second scene says 泡一杯茶。 whatever is passed, so a narration that holds this sentence has it
 * twice in the film.
 */
const boardOf = (narration: string) => ({
  contractVersion: 3,
  title: "茶",
  scenes: [narration, "泡一杯茶。"].map((narration, at) => ({ id: `s${at}`, title: "茶", narration, component })),
})
const board = boardOf("泡一杯茶。再等一等。")
const metadata = { generatorVersion: "1", modelRevision: null, generatedAt: "2026-01-01T00:00:00Z" }

const enter = (verified: boolean) => {
  const film = { no: "S001", language: "zh", storyboard: "board.json", settings: "settings.json" }
  return writeJson(join(root, "templates/samples/index.json"), { samples: [{ ...film, license: { verified } }] })
}
const gate = (allowEmpty = true) => verifyNarrationSeeds({ root, allowEmpty, log() {} })

test("a recorded seed passes the gate once it is locked, and until its words change", async () => {
  await symlink(join(appDir(), "config"), join(root, "config"))
  await writeJson(join(root, "board.json"), board)
  await writeJson(join(root, "settings.json"), settings)
  await enter(true)
  // No lock exists yet: allowEmpty turns that into a skip, and without it the gate refuses.
  assert.deepEqual(await gate(), { skipped: true, targets: 1, verified: 0 })
  await assert.rejects(gate(false), /缺少 seeds.lock.json/)

  await recordSeed("S001", board, settings as any, { root: seeds })
  const [locked] = (await updateSeedLock(seeds, metadata)).samples
  // Three sentences of 0.25 s make 0.75 s, but the repeated one shares its audio, which leaves two
  // files.
  assert.deepEqual([locked.files.length, locked.durationSeconds], [2, 0.75])
  await recordSeed("S001", board, settings as any, { root: seeds })
  assert.deepEqual(await gate(false), { skipped: false, targets: 1, verified: 1 })

  // Only the board changes; seed and lock stay. The gate's allowEmpty excuses a missing lock, not
  // a seed whose text differs.
  await writeJson(join(root, "board.json"), boardOf("泡一杯茶。再等一会。"))
  await assert.rejects(gate(), /（0\/1 通过）：\nS001: S001 旁白种子 text 不匹配\n/)
  await enter(false)
  await assert.rejects(gate(), /锁文件含有非当前已核实旁白样片/)
})

test("the neural voice speaks new sentences only; the others keep their recording and word times", async () => {
  // The cast keeps TypeScript from looking up the module. The stub below borrows the real
  // writeWave, so its samples can still be written to disk.
  const { writeWave } = (await import("sherpa-onnx-node" as string)).default
  const requests: any[] = []
  let loads = 0
  // As loud as the model may become.
  const generateAsync = async (request: any) => {
    requests.push(request)
    return { sampleRate: 24000, samples: Float32Array.from({ length: 24000 }, (_, i) => 1.5 * Math.sin(i / 9)) }
  }
  const loadRuntime = async () => {
    loads += 1
    return { OfflineTts: { createAsync: async () => ({ generateAsync }) }, writeWave }
  }
  const folder = scratchFolder("sorvane-model-")
  await writeFile(join(folder, "model.int8.onnx"), "")
  const kokoro = (speaker: string) => {
    const tts = { ...settings.tts, customCommand: { ...customCommand, command: ["kokoro-1", speaker, "{out}"] } }
    return { ...settings, speechRate: 176, tts } as any
  }
  const own = scratchFolder("sorvane-voiced-")
  // The default voice is made anew for each call, while the folder is shared: what one call
  // records, the next finds there.
  const speak = (narration: string, speaker = "zf_xiaoxiao", voice = makersVoice({ folder, loadRuntime })) =>
    recordSeed("S002", boardOf(narration), kokoro(speaker), { root: own, voice })

  const { manifest } = await speak("泡一杯茶。再等一等。")
  // Three sentences but two texts, hence two requests after a single load. The model is asked for
  // speed 1; its one second of samples becomes 220 / 176 = 1.25 s afterwards.
  assert.deepEqual([loads, requests.map(({ sid, speed }) => [sid, speed])], [1, Array(2).fill([47, 1])])
  assert.equal(manifest.provenance!.model, "Kokoro 1.0, zf_xiaoxiao")
  const [tea] = manifest.sentences
  assert.ok(Math.abs(tea.pcmDurationSeconds! - 220 / 176) < 0.02, "it is stretched afterwards")
  assert.ok(Math.abs((await loudness(join(own, "S002", tea.file))).lufs + 18.6) < 0.5)

  // A quarter second for each of four characters, ending at 1 s and so within the 1.25 s
  // recording. The unfit lists lack the first character or end at 9 s.
  const words = [..."泡一杯茶"].map((text, i) => ({ text, start: i / 4, end: (i + 1) / 4 }))
  const timed = (words: object[]) => ({ S002: [{ text: tea.text, cacheKey: tea.cacheKey, words }] }) as any
  for (const unfit of [words.slice(1), words.map(word => ({ ...word, end: 9 }))]) {
    await assert.rejects(writeWordTimes("S002", timed(unfit), own), /don't fit\n泡一杯茶。/)
  }
  // Answers how many sentences still lack times: only 再等一等。, as both places of 泡一杯茶。 are served.
  assert.equal(await writeWordTimes("S002", timed(words), own), 1)
  const seed = await readNarrationSeed("S002", boardOf("泡一杯茶。再等一等。"), kokoro("zf_xiaoxiao"), { root: own })
  await importNarrationSeed(seed!, { cacheDir: own })
  const wav = join(own, `${tea.cacheKey}.wav`)
  // With cacheOnly the answer has to come from what the import stored, so the times must have
  // survived the way through the seed.
  assert.deepEqual((await alignSentences([{ wav, text: tea.text }], { cacheOnly: true })).units.get(wav), words)

  const changed = await speak("泡一杯茶。再等一会。")
  assert.deepEqual([changed.spoken, requests.at(-1).text, requests.length], [1, "再等一会。", 3])
  assert.deepEqual(changed.manifest.sentences[0], { ...tea, words })
  // A folder without a model is no obstacle while each sentence is already recorded, even in
  // another order.
  assert.deepEqual((await speak("再等一会。泡一杯茶。", undefined, makersVoice({ folder: "/nowhere" }))).spoken, 0)

  await assert.rejects(speak("水开了。", undefined, makersVoice({ folder: "/nowhere" })), /kokoro-multi-lang-v1_0/)
  await assert.rejects(speak("水开了。", "zf_nobody"), /no speaker zf_nobody/)
})

test("a sentence is listed as long as its recording plays, though the encoder drops its last sample", async () => {
  // 47105 samples are 46 times 1024 and one over. The manifest must give 47104, the length after
  // encoding, not that of the command's output.
  const command = ["ffmpeg", "-y", "-f", "lavfi", "-i", `sine=r=48000:d=${47105 / 48000}`, "{out}"]
  const odd = { ...settings, tts: { ...settings.tts, customCommand: { ...customCommand, command } } } as any
  const { manifest } = await recordSeed("S003", board, odd, { root: scratchFolder("sorvane-odd-") })
  assert.equal(manifest.sentences[0].pcmDurationSeconds, 47104 / 48000)
})

test("a seed folder is exactly its manifest and the audio that it names", async () => {
  const [{ file }] = (await snapshotSeed("S001", seeds)).files
  const faults: [harm: (seed: string) => Promise<unknown>, message: RegExp][] = [
    [seed => writeFile(join(seed, "notes.txt"), ""), /种子文件集合不完整或有额外文件/],
    [seed => rm(join(seed, file)), /种子文件集合不完整或有额外文件/],
    [seed => appendFile(join(seed, file), "x"), /旁白文件哈希校验失败/],
    [seed => symlink(file, join(seed, "link")), /种子只能包含普通文件/],
  ]
  // Each harm gets a fresh copy, so one fault can't hide another, and the lock must come out of
  // the refusal unchanged.
  for (const [harm, message] of faults) {
    const copy = scratchFolder("sorvane-seed-")
    await cp(seeds, copy, { recursive: true })
    await harm(join(copy, "S001"))
    await assert.rejects(updateSeedLock(copy, metadata, ["S001"]), message)
    assert.deepEqual(await readSeedLock(copy), await readSeedLock(seeds))
  }

  await mkdir(join(seeds, "S001-previous"))
  assert.deepEqual(await localSeedNumbers(seeds), ["S001"])
  await writeFile(join(seeds, "notes.txt"), "")
  await assert.rejects(localSeedNumbers(seeds), /种子目录有额外文件或目录/)
})

test("a seed pack is taken only when it is what the lock says", async () => {
  const other = scratchFolder("sorvane-fetched-")
  // Packs S001 as it is at the moment of the call, so each change below goes into the next
  // archive.
  const pack = () => {
    execFileSync("tar", ["-cf", join(root, "pack.tar"), "-C", seeds, "S001"])
    return join(root, "pack.tar")
  }
  await cp(join(seeds, "seeds.lock.json"), join(other, "seeds.lock.json"))
  assert.equal((await updateSeedLock(other, metadata)).samples.length, 1, "a seed that is not here keeps its entry")
  assert.deepEqual(await unpackSeeds(pack(), other), ["S001"])

  const manifest = await readFile(join(other, "S001/manifest.json"))
  await appendFile(join(seeds, "S001/manifest.json"), " ")
  await assert.rejects(unpackSeeds(pack(), other), /manifest 哈希与锁文件不一致/)
  // The name would pass for a file of the seed; its type in the listing gives the link away. The
  // manifest unpacked earlier must outlast both refusals.
  await symlink("/etc/passwd", join(seeds, "S001/a.json"))
  await assert.rejects(unpackSeeds(pack(), other), /something else than seed folders/)
  assert.deepEqual(await readFile(join(other, "S001/manifest.json")), manifest)
})
