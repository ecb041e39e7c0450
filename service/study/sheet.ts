// A film at a glance: a thumbnail every few seconds, on pictures of five rows.
import { join, resolve } from "node:path"
import { cli, commandLine, ensureStudyDir, mediaRun, outputFile, saveJson, studyDirectory, videoInfo } from "./lib.ts"
import { number, round } from "./statistics.ts"

const ROWS = 5
const MOST_THUMBNAILS = 10_000
/**
 * Scales a picture to fit the square without distortion and centres it on padding: 160x90 becomes
 * 240x135 with bars above and below. The tile filter needs pictures of one size.
 */
const INTO_SQUARE = "scale=240:240:force_original_aspect_ratio=decrease,pad=240:240:(ow-iw)/2:(oh-ih)/2"

type SheetOptions = { every?: unknown; cols?: unknown; directory?: string; name?: string }

export async function makeSheet(video: string, { every = 5, cols: columns = 8, directory, name }: SheetOptions = {}) {
  const [everySeconds, cols] = [number(every, "EVERY", 0.1), number(columns, "COLS", 1, 16)]
  if (!Number.isInteger(cols)) throw new Error("COLS_MUST_BE_INTEGER")
  // A directory handed over by a study wins over a name, and both ways pass through
  // ensureStudyDir. This happens before the film is opened.
  const folder = await (directory ? ensureStudyDir(directory) : studyDirectory(name))
  const { durationSeconds } = await videoInfo(video)
  // 2.1 / 0.3 is a little more than 7, and there is no eighth picture.
  const [count, perPage] = [Math.ceil(durationSeconds / everySeconds - 1e-9), cols * ROWS]
  // Checked before the lists are built, so a tiny interval on a long film can't create a huge one.
  if (count > MOST_THUMBNAILS) throw new Error("TOO_MANY_THUMBNAILS: increase --every")
  const times = Array.from({ length: count }, (_, i) => round(i * everySeconds))
  // Six seconds at one picture per 0.5 make 12 pictures. With 2 columns a page holds 10, so the
  // second page gets the last two, at 5 and 5.5 seconds.
  const pages = Array.from({ length: Math.ceil(count / perPage) }, (_, page) => ({
    file: `sheet-${page + 1}.png`,
    timestamps: times.slice(page * perPage, (page + 1) * perPage),
  }))
  // ffmpeg writes the pages itself and overwrites what is there, so the link and file checks that
  // saveText would make have to be done beforehand.
  for (const { file } of pages) await outputFile(folder, file)

  const tiles = `tile=${cols}x${ROWS}:nb_frames=${perPage}:padding=4:margin=4`
  // ffmpeg reads the output path as a pattern in which "%d" is the page number, starting at 1 like
  // the names above. A percent sign in the folder must be doubled to stand for itself.
  await mediaRun("ffmpeg", [
    ...["-hide_banner", "-v", "error", "-nostdin", "-y", "-i", resolve(video), "-map", "0:v:0", "-an"],
    ...["-vf", `setpts=PTS-STARTPTS,fps=1/${everySeconds}:round=up,${INTO_SQUARE},${tiles}`],
    ...["-fps_mode", "vfr", "-frames:v", String(pages.length), join(folder.replaceAll("%", "%%"), "sheet-%d.png")],
  ])
  const sheet = { everySeconds, cols, rows: ROWS, durationSeconds: round(durationSeconds), pages }
  // Written last, so the index isn't renewed when making the pictures failed.
  await saveJson(folder, "sheet.json", sheet)
  return sheet
}

export const main = (args: string[]) =>
  cli(() => {
    const usage = "sheet <video> --every seconds [--cols 8] [--name study]"
    const { subject, options } = commandLine(args, usage, ["every", "cols", "name"])
    return makeSheet(subject, options)
  })
