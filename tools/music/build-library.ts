// Makes the music that ships: the library's tracks and the outros' sounds. node tools/run.mjs build-music-library
import { mkdir, readFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { probe, run, writeJson } from "../../service/base/common.ts"
import { sha256 } from "../../service/base/disk/digest.ts"
import { appDir } from "../../service/base/disk/paths.ts"
import { inTemporaryFolder } from "../../service/base/disk/pending.ts"
import { BRAND_OUTRO_CONFIG } from "../../service/base/outro-config.ts"
import { measureLoudness } from "../../service/music/music-bed.ts"
import { getMusicLibrary } from "../../service/workspace/settings/music-choice.ts"
import type { Energy, Mood, MusicTrack } from "../../service/workspace/settings/music-ranking.ts"
import { generateAmbient, generateStyleTrack, MOODS } from "./generate-ambient.ts"

/** `sound` is a style, or the mood of an ambient bed. */
type Recipe = [sound: string, tempo: number, title: string, mood: Mood, energy: Energy, uses: string[]]

/**
 * Sound and tempo together form the track's id and file name, so no two rows may share both.
 * `piano-strings` appears three times, at 80, 104 and 64.
 */
const TRACKS: Recipe[] = [
  ["piano-strings", 80, "静水 Still Water", "calm", "flat", ["explainer.techProject", "notice.announcement"]],
  ["minimal-electronic", 100, "刻度 Small Steps", "calm", "flat", ["data.brief", "explainer.techProject"]],
  ["piano-strings", 104, "发现 First Light", "bright", "rise", ["explainer.science"]],
  ["steady-electronic", 108, "启程 Setting Out", "bright", "rise", ["product.intro"]],
  ["light-folk", 76, "林间 Under the Trees", "calm", "rise", ["fable.readAlong"]],
  ["piano-strings", 64, "远山 Far Hills", "calm", "flat", ["poetry"]],
  ["light-folk", 108, "晴日 Fine Day", "bright", "flat", ["lifestyle", "product.intro"]],
  ["calm", 68, "薄雾 Mist", "calm", "flat", ["poetry", "notice.announcement"]],
  ["tense", 88, "暗流 Undertow", "tense", "flat", ["explainer.techProject", "explainer.science", "fable.readAlong"]],
]
/**
 * The key becomes the file name, as in `still.mp3`, and the key in the index.
 */
const OUTROS: Record<string, [sound: string, tempo: number]> = {
  still: ["piano-strings", 72],
  lamp: ["calm", 68],
  line: ["light-folk", 96],
}

/**
 * With one fixed seed, a rebuild makes the same pieces again.
 */
const SEED = 2026
const LICENSE = "project-original"
const OUTRO_SECONDS = 4.9
/**
 * Target loudness in LUFS, which `encode` reaches with a gain.
 */
const LOUDNESS = { track: -18, outro: -16 }

/**
 * Builds the tracks first and then the outros, and writes each index only after its files exist,
 * so a failed run does not list a sound that was not made. Onsets are not measured here; the
 * closing message names the command for that.
 */
export async function main(): Promise<number> {
  const library = join(appDir(), "public", "music", "library")
  const outros = join(appDir(), BRAND_OUTRO_CONFIG.music.directory)
  for (const folder of [library, outros]) await mkdir(folder, { recursive: true })

  // Keeps the tracks that came from elsewhere and drops the generated ones, which would otherwise
  // be listed twice after the rebuild. A recipe taken out of the table thus leaves the index,
  // though nothing here deletes its MP3.
  const tracks = getMusicLibrary().filter(({ id }) => !id.startsWith("generated-"))
  for (const recipe of TRACKS) tracks.push(await buildTrack(recipe, library))
  await writeJson(join(library, "index.json"), { tracks })

  const styles: Record<string, unknown> = {}
  for (const [style, [sound, tempo]] of Object.entries(OUTROS)) {
    const file = `${style}.mp3`
    // `anull` passes the sound through uncut, so an outro keeps the fades of its piece.
    const digest = await encode({ sound, tempo, seconds: OUTRO_SECONDS }, "anull", LOUDNESS.outro, join(outros, file))
    // Measured again on the finished MP3, since encoding can shift the loudness slightly from the
    // target.
    const { input_i: integratedLufs } = await measureLoudness(join(outros, file), OUTRO_SECONDS)
    styles[style] = { file, sha256: digest, integratedLufs }
  }
  const licenseNote = "由 Sorvane 的程序化音乐生成器合成，不含采样，可随成片自由使用。"
  await writeJson(join(outros, "index.json"), { license: LICENSE, licenseNote, styles })
  console.log(`${tracks.length} tracks, ${Object.keys(styles).length} outro sounds; now run measure-onsets --write`)
  return 0
}

/** Whole rounds of the four chords from the middle of a longer piece: without its fades it loops without a dip. */
async function buildTrack([sound, tempo, title, mood, energy, uses]: Recipe, library: string): Promise<MusicTrack> {
  // Four chords of eight beats each make 32 beats: at tempo 80 one round lasts 24 seconds.
  const round = (32 * 60) / tempo
  // Takes enough whole rounds for about a minute, and lets the result fall short by up to a
  // quarter round. Tempo 80 gives ceil(2.5 - 0.25) = 3 rounds, or 72 seconds; tempo 100 gives
  // ceil(3.125 - 0.25) = 3, or 57.6 seconds instead of 76.8. The last 0.4 seconds run past the
  // loop point.
  const length = Math.ceil(60 / round - 0.25) * round + 0.4
  const id = `generated-${sound}-${tempo}`
  const file = `${id}.mp3`
  // The cut starts one round in, past the opening fade and again on the first chord. `asetpts`
  // sets its clock back to zero.
  const cut = `atrim=start=${round}:duration=${length},asetpts=PTS-STARTPTS`
  // The two extra seconds keep the closing fade behind the cut; an ambient bed fades for at most
  // 1.5 seconds.
  const digest = await encode({ sound, tempo, seconds: round + length + 2 }, cut, LOUDNESS.track, join(library, file))
  // Read from the encoded file, because MP3 frames and padding can make it differ from `length`.
  const durationSeconds = Number(Number((await probe(join(library, file))).format.duration).toFixed(2))
  const credit = { author: "Sorvane", sourceUrl: "", license: LICENSE, licenseUrl: "", attributionRequired: false }
  return {
    id,
    file,
    title,
    ...credit,
    attribution: `“${title}” · Sorvane`,
    modifications: "",
    sha256: digest,
    vocal: false,
    uses,
    mood,
    energy,
    tempo,
    durationSeconds,
    loopFriendly: true,
    minLoopSeconds: Number(round.toFixed(6)),
  }
}

/** Answers the digest of the MP3 file. */
function encode(piece: { sound: string; tempo: number; seconds: number }, cut: string, lufs: number, mp3: string) {
  return inTemporaryFolder(join(tmpdir(), "sorvane-music-"), async folder => {
    const { sound, tempo, seconds } = piece
    const options = { seed: SEED, tempo, seconds, output: join(folder, "piece.wav") }
    // Moods and styles share one column in the tables; a name that is not a mood is taken for a
    // style.
    if (MOODS.includes(sound)) await generateAmbient({ ...options, mood: sound })
    else await generateStyleTrack({ ...options, style: sound })
    // The raw piece is measured as a whole, before the cut. At -23 LUFS with a target of -18 it is
    // raised by 5 dB.
    const gain = lufs - (await measureLoudness(options.output, seconds)).input_i
    // `bitexact` keeps version-dependent data out of the file, which would change the digest
    // without any change in sound.
    const encoding = ["-c:a", "libmp3lame", "-b:a", "64k", "-fflags", "+bitexact"]
    await run("ffmpeg", ["-y", "-v", "error", "-i", options.output, "-af", `${cut},volume=${gain}dB`, ...encoding, mp3])
    return sha256(await readFile(mp3))
  })
}
