// Records a film's score into the music library: npm run score <film> [-- --out <folder>]
// With --out the track and its spectrogram go to that folder, and the library stays as it is.
import { existsSync } from "node:fs"
import { copyFile, mkdir, readFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { basename, join } from "node:path"
import { pathToFileURL } from "node:url"
import { parseArgs } from "node:util"
import { sha256 } from "../../service/base/disk/digest.ts"
import { appDir } from "../../service/base/disk/paths.ts"
import { inTemporaryFolder } from "../../service/base/disk/pending.ts"
import type { MusicTrack } from "../../service/workspace/settings/music-ranking.ts"
import { enterTrack } from "../music/enter-track.ts"
import { drawSpectrogram, loudness, recordScore } from "./scores/kit/record.ts"
import type { Score } from "./scores/kit/score.ts"

export async function main(args: string[]): Promise<number> {
  const { values, positionals } = parseArgs({ args, options: { out: { type: "string" } }, allowPositionals: true })
  const film = basename(positionals[0] ?? "", ".ts")
  const source = join(appDir(), "tools", "samples", "scores", `${film}.ts`)
  if (positionals.length !== 1 || !existsSync(source)) {
    console.error("usage: npm run score <film> [-- --out <folder>], for the score tools/samples/scores/<film>.ts")
    return 2
  }
  const score = await loadScore(source)
  const id = score.heading.id ?? `score-${film}`
  await inTemporaryFolder(join(tmpdir(), "sorvane-score-"), async folder => {
    const mp3 = await recordScore(score, folder)
    await printLoudness(score, mp3)
    if (values.out) {
      await mkdir(values.out, { recursive: true })
      await copyFile(mp3, join(values.out, `${id}.mp3`))
      await drawSpectrogram(mp3, join(values.out, `${id}.png`))
      console.log(`${join(values.out, id)}.mp3 and .png`)
      return
    }
    const instruments = [...new Set(score.parts.map(({ name }) => name))]
    await enterTrack(trackRecord(id, score, sha256(await readFile(mp3))), mp3, instruments)
    console.log(`"musicFile": "library:${id}"`)
  })
  return 0
}

/** A score may import its film's kit, so it is built where the packages are found. */
function loadScore(source: string): Promise<Score> {
  return inTemporaryFolder(join(appDir(), "dist", "score-"), async folder => {
    const outfile = join(folder, "score.mjs")
    // Found at run time, as the project's own build tells where it lies by its own place.
    const { buildNode } = await import(pathToFileURL(join(appDir(), "tools", "esbuild.mjs")).href)
    await buildNode([source], undefined, { outfile, splitting: false, logLevel: "silent" })
    const { default: score } = await import(pathToFileURL(outfile).href)
    if (!score?.heading) throw new Error(`${source} must have a Score as its default export`)
    return score
  })
}

async function printLoudness({ heading }: Score, mp3: string): Promise<void> {
  const sections = Object.entries(heading.sections ?? {}).sort((a, b) => a[1] - b[1])
  const stretches = sections.map(([name, from], i) => ({ name, from, to: sections[i + 1]?.[1] ?? heading.seconds }))
  for (const { name, from, to } of [...stretches, { name: "whole", from: 0, to: heading.seconds }]) {
    const { lufs, peak } = await loudness(mp3, from, to)
    const [start, end, level, top] = [from, to, lufs, peak].map(value => value.toFixed(1).padStart(6))
    console.log(`${name.padEnd(14)}${start} to${end} s ${level} LUFS, peak${top} dB`)
  }
}

function trackRecord(id: string, { heading }: Score, digest: string): MusicTrack {
  const { title, mood, energy, tempo, seconds } = heading
  return {
    id,
    file: `${id}.mp3`,
    title,
    author: "Sorvane",
    sourceUrl: "",
    license: "project-original",
    licenseUrl: "",
    attributionRequired: false,
    attribution: `“${title}” · Sorvane · SoundFont: FluidR3 GM (Frank Wen, MIT)`,
    modifications: "",
    sha256: digest,
    vocal: false,
    // Written to one film's cuts, it suits no genre as a bed.
    uses: [],
    mood,
    energy,
    tempo,
    durationSeconds: Number(seconds.toFixed(2)),
    loopFriendly: false,
  }
}
