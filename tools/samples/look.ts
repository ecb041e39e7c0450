// Shows a film to its maker: compiled as the library does it, a few small frames of each scene on sheets.
import { tmpdir } from "node:os"
import { join, resolve } from "node:path"
import { parseArgs } from "node:util"
import type { TimelineScene } from "../../contracts/film/timeline-index.ts"
import { contactSheetFrames } from "../../service/production/review/contact-sheet.ts"
import { blankSheet, drawCell } from "../../service/production/review/sheet-layout.ts"
import { decodePng, writePng } from "../../service/render/stills/png.ts"
import type { Settings } from "../../service/samples/sample-job.ts"
import { pickSampleLanguage } from "../../service/scenes/catalog/sample-locale.ts"
import { getMusicLibrary } from "../../service/workspace/settings/music-choice.ts"
import { enterScratchWorkspace, statusOf } from "./command.ts"
import { type CompiledFilm, compileFilm, withFilmFrames } from "./compiled-film.ts"
import { filmFolder } from "./film-folder.ts"
import { copyKit } from "./kit.ts"
import { narrateFilm, VOICE_HELP, VOICE_OPTIONS } from "./narrate.ts"

const USAGE = `usage: npm run look <film> [-- options]
Copies the kit, records what narration has changed, compiles and draws.

  --language L    (default: the film's own)
  --scene LIST    ids or numbers from 1 (default all)
  --at LIST       moments of each scene: from 0 to 1, seconds as "2.5s", "sentences" for the end of each,
                  "sheet" for those of the contact sheet (default 0.12,0.38,0.64,0.9)
  --seconds LIST  moments of the whole film instead
  --width N       of each frame (default 480, upright films 270)
  --out NAME      sheets are written as NAME-1.png, NAME-2.png … (default: in the temporary folder)
${VOICE_HELP}`

const OPTIONS = {
  ...VOICE_OPTIONS,
  language: { type: "string" },
  scene: { type: "string" },
  at: { type: "string", default: "0.12,0.38,0.64,0.9" },
  seconds: { type: "string" },
  width: { type: "string" },
  out: { type: "string" },
} as const

/**
 * The most that a sheet may measure, in pixels; a sheet with fewer frames is smaller.
 */
const SHEET = { width: 1960, height: 1900 }
const GAP = 8
/**
 * Height added to each row for the label of its frames.
 */
const LABEL = 26

/**
 * The scene is absent when the frame lies in none of them.
 */
type Moment = { scene?: TimelineScene; frame: number }

function momentsOf(
  { project, index }: CompiledFilm,
  asked: { scene?: string; at: string; seconds?: string },
): Moment[] {
  const { fps, scenes, totalFrames } = index
  // The end of a scene is exclusive, and where two scenes share a frame the later one is named.
  const moment = (frame: number) => ({
    frame,
    scene: scenes.findLast(one => one.startFrame <= frame && frame < one.endFrame),
  })
  // Moments of the whole film take precedence over the scene and at options. A time past the end
  // shows the last frame: at 30 fps, 12 seconds in a film of 300 frames gives 299, not 360.
  if (asked.seconds) return asked.seconds.split(",").map(at => moment(Math.min(totalFrames - 1, Math.round(+at * fps))))

  const named = (name: string) => {
    // An id wins over a position, so a scene whose id is "3" is found before the third scene.
    // Numbers count from 1; 0 finds nothing and is refused.
    const scene = scenes.find(({ id }) => id === name) ?? scenes[Number(name) - 1]
    if (!scene) throw new Error(`no scene ${name}: there are ${scenes.map(({ id }) => id).join(", ")}`)
    return scene
  }
  // The two words must be tested before the suffix, as "sentences" ends in s as well and would be
  // read as seconds.
  const framesAt = (at: string, { id, startFrame, endFrame, sentences }: TimelineScene) => {
    if (at === "sheet") return contactSheetFrames(project).flatMap(one => (one.sceneId === id ? [one.frame] : []))
    // Sentence times count from the start of the film, so no scene start is added. The moment lies
    // 0.15 s before the end, while the sentence is still being spoken.
    if (at === "sentences") return sentences.map(({ end }) => (end - 0.15) * fps)
    // In a scene from frame 100 to 300 at 30 fps, "2.5s" gives 100 + 75 = 175 and 0.38 gives 100 +
    // 76 = 176.
    return [startFrame + (at.endsWith("s") ? Number(at.slice(0, -1)) * fps : Number(at) * (endFrame - startFrame))]
  }
  return (asked.scene?.split(",").map(named) ?? scenes).flatMap(scene => {
    const frames = asked.at.split(",").flatMap(at => framesAt(at, scene))
    // Held to the scene's last frame, as 1 would otherwise land on its exclusive end.
    return frames.map(frame => ({ scene, frame: Math.min(scene.endFrame - 1, Math.round(frame)) }))
  })
}

function tell({ job, index }: CompiledFilm): void {
  for (const { index: at, id, start, end, sentences } of index.scenes) {
    // Shown relative to the scene, although the index counts from the start of the film.
    const spoken = sentences.map(one => `${(one.start - start).toFixed(1)}–${(one.end - start).toFixed(1)}`)
    console.log(`${at + 1} ${id}: from ${start.toFixed(2)} s, ${(end - start).toFixed(2)} s long  ${spoken.join(" ")}`)
  }
  // Import and compilation can report the same thing, so equal lines are printed once.
  const warnings = [...(job.importWarnings ?? []), ...(job.compilationReport?.warnings ?? [])]
  for (const line of new Set(warnings.map(({ code, message }) => `${code}: ${message}`))) console.log(line)
}

/** A score is written last: until then the film is looked at without it. */
function withoutMissingScore(_board: unknown, settings: Settings): void {
  // Only music named as library:<id> is checked; any other value leaves the settings untouched.
  const [, id] = /^library:(.+)/.exec(settings.musicFile ?? "") ?? []
  if (!id || getMusicLibrary().some(track => track.id === id)) return
  console.log(`the music library has no track ${id} yet`)
  settings.musicFile = ""
}

async function writeSheets(frames: { label: string; png: Buffer }[], name: string): Promise<void> {
  const pictures = frames.map(({ label, png }) => ({ label, picture: decodePng(png) }))
  // The first picture sets the cell size for all, so the list must not be empty; main refuses that
  // before drawing.
  const { width, height } = pictures[0].picture
  const [across, down] = [width + GAP, height + LABEL]
  // At 480 × 270 a cell takes 488 × 296 with gap and label, so 4 columns and 6 rows fit, 24 frames
  // a sheet. At least one column and one row are kept, even if a frame is larger than the sheet.
  const columns = Math.max(1, Math.min(frames.length, Math.floor(SHEET.width / across)))
  const perSheet = columns * Math.max(1, Math.floor(SHEET.height / down))
  for (let page = 0; page * perSheet < pictures.length; page++) {
    const shown = pictures.slice(page * perSheet, (page + 1) * perSheet)
    // The gap after the last column is dropped, and the height follows the rows in use: 5 such
    // frames make a sheet of 1944 × 592.
    const sheet = blankSheet({ width: columns * across - GAP, height: Math.ceil(shown.length / columns) * down })
    for (const [at, { label, picture }] of shown.entries()) {
      // Cells fill row by row: with 4 columns, the sixth frame goes to column 1 of row 1, at left
      // 488 and top 296.
      const cell = { left: (at % columns) * across, top: Math.floor(at / columns) * down, width, height }
      drawCell(sheet, cell, picture, label)
    }
    await writePng(`${name}-${page + 1}.png`, sheet)
    console.log(`${name}-${page + 1}.png`)
  }
}

export const main = (args: string[]) =>
  statusOf(async () => {
    const { values, positionals } = parseArgs({ args, allowPositionals: true, options: OPTIONS })
    if (positionals.length !== 1) throw new Error(USAGE)
    enterScratchWorkspace()
    const folder = await filmFolder(positionals[0])
    // The kit is copied before anything is compiled, so the frames show its current state. This
    // writes to the modules in the film's folder.
    await copyKit(folder)
    // Narration also comes before compiling, and the entry it returns is the one compiled.
    const entry = await narrateFilm(folder, values)
    const language = pickSampleLanguage(entry, values.language)
    const film = await compileFilm(entry, language, withoutMissingScore)
    tell(film)

    const { fps, width, height } = film.index
    const moments = momentsOf(film, values)
    if (!moments.length) throw new Error("there is no such moment")
    const frames = await withFilmFrames(film, Number(values.width ?? (width < height ? 270 : 480)), async draw => {
      const drawn = []
      for (const { scene, frame } of moments) {
        // Frame 130, in a second scene that starts at 100, is labelled "2  1.00  AT 4.33" at 30
        // fps: scene number, seconds into the scene, seconds into the film.
        const inScene = scene ? `${scene.index + 1}  ${((frame - scene.startFrame) / fps).toFixed(2)}  ` : ""
        drawn.push({ label: `${inScene}AT ${(frame / fps).toFixed(2)}`, png: await draw(frame) })
      }
      return drawn
    })
    await writeSheets(frames, resolve(values.out ?? join(tmpdir(), `look-${entry.no}-${language}`)))
  })
