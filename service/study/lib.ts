// What the study's commands share. A study keeps numbers and thumbnails under a neutral name: nothing that it writes or
// prints names the film that was studied.

import { lstat, mkdir, readFile, writeFile } from "node:fs/promises"
import { basename, dirname, join, resolve } from "node:path"
import { codeOf } from "../../contracts/failure.ts"
import { messageOf, run } from "../base/common.ts"
import { dataDir } from "../base/disk/paths.ts"
import { unlessMissing } from "../base/disk/unless-missing.ts"
import type { RunOptions } from "../base/processes/run-program.ts"
import { number } from "./statistics.ts"

export { median, number, round, statistics } from "./statistics.ts"

/**
 * Without dots and slashes, a name can be neither ".." nor a path of several parts.
 */
const NAME = /^[\w-]{1,80}$/
const MEDIA_LIMIT_MS = 600_000

export const studyRoot = () => resolve(dataDir(), "study")

/**
 * Sorts arguments into positional ones and "--name value" pairs. ["film.mp4", "--fps", "5"] gives
 * one positional and { fps: "5" }; values stay text, and the measuring functions convert them.
 */
export function parseArgs(args: readonly string[], allowed: readonly string[] = []) {
  const positional: string[] = []
  const options: Record<string, string | undefined> = {}
  for (let i = 0; i < args.length; i++) {
    if (!args[i].startsWith("--")) {
      positional.push(args[i])
      continue
    }
    // The name is read before the index moves on to the value, so this order must be kept. At the
    // end of the list the value is undefined and the check below refuses it.
    const [name, value] = [args[i].slice(2), args[++i]]
    // Besides unknown and repeated options, this refuses a value that starts with two dashes;
    // otherwise "--band --fps 5" would take "--fps" as the band.
    if (!allowed.includes(name) || name in options || !value || value.startsWith("--"))
      throw new Error("INVALID_ARGUMENTS")
    options[name] = value
  }
  return { positional, options }
}

/** Every command is about one thing. */
export function commandLine(args: readonly string[], usage: string, allowed: readonly string[] = []) {
  const { positional, options } = parseArgs(args, allowed)
  // A command that allows a band also requires one: listing "band" among the allowed options is
  // what makes it mandatory.
  if (positional.length !== 1 || (allowed.includes("band") && !options.band)) throw new Error(`Usage: ${usage}`)
  return { subject: positional[0], options }
}

const jsonText = (value: unknown) => `${JSON.stringify(value, null, 2)}\n`

/** Prints the result, and answers the exit status. */
export async function cli(command: () => unknown): Promise<number> {
  try {
    const result = await command()
    // Text is printed as it is, so a command that answers with text brings its own final line
    // break. Other results become indented JSON.
    process.stdout.write(typeof result === "string" ? result : jsonText(result))
    return 0
  } catch (error) {
    // A failure goes to standard error as its code, or as its message when it has no code.
    // Standard output is left to results.
    process.stderr.write(`Study failed: ${codeOf(error) ?? messageOf(error)}\n`)
    return 1
  }
}

export async function mediaRun(command: "ffmpeg" | "ffprobe", args: string[], options: RunOptions = {}) {
  try {
    // The time limit comes after the caller's options, so they can't replace it. It is ten minutes
    // for one run.
    return await run(command, args, { ...options, timeout: MEDIA_LIMIT_MS })
  } catch {
    // The tool's own words would name the source.
    const advice = "check local input, parameters and installed tool; source details suppressed"
    throw new Error(`${command.toUpperCase()}_FAILED: ${advice}`)
  }
}

/** All that a filter prints about the video's frames, however much it is. */
export async function filterOutput(video: string, filter: string, level: "info" | "error"): Promise<string> {
  const printed: string[] = []
  // The absolute path keeps a file name that begins with a dash from being read as an option.
  const reading = ["-hide_banner", "-v", level, "-nostdin", "-i", resolve(video), "-map", "0:v:0", "-an"]
  // Shifting the timestamps makes the film start at 0, which detectBeats relies on when it drops
  // the first sample. The frames themselves go to the null output, and only what the filter prints
  // is kept.
  await mediaRun("ffmpeg", [...reading, "-vf", `setpts=PTS-STARTPTS,${filter}`, "-f", "null", "-"], {
    onOutput: (text, stream) => stream === "stdout" && printed.push(text),
  })
  // Output arrives in pieces that may end in the middle of a line, so callers get the joined text
  // to match against.
  return printed.join("")
}

export async function videoInfo(video: unknown): Promise<{ width: number; height: number; durationSeconds: number }> {
  if (typeof video !== "string" || !video) throw new Error("VIDEO_REQUIRED")
  const asked = ["-select_streams", "v:0", "-show_entries", "stream=width,height,duration:format=duration"]
  const { stdout } = await mediaRun("ffprobe", ["-v", "error", ...asked, "-of", "json", resolve(video)])
  const { streams: [stream] = [], format } = JSON.parse(stdout)
  if (!stream) throw new Error("VIDEO_STREAM_REQUIRED")
  // The stream's own duration comes first and the container's stands in when the stream has none.
  // ffprobe gives durations as text, which number converts while refusing a missing one or one
  // below a millisecond.
  const durationSeconds = number(stream.duration ?? format?.duration, "VIDEO_DURATION", 0.001)
  return { width: stream.width, height: stream.height, durationSeconds }
}

/** No link leads a film's frames out of the study root. */
export async function ensureStudyDir(path: string): Promise<string> {
  const folder = resolve(path)
  // The folder must be a direct child of the study root, so neither the root itself nor a deeper
  // folder is accepted.
  if (dirname(folder) !== studyRoot() || !NAME.test(basename(folder))) throw misnamed()
  // The path is checked from the outside in, so a link higher up is found before anything is
  // created below it. lstat looks at the link itself, so even a link to a directory fails the
  // test. Checking after mkdir covers new and existing folders alike.
  for (const step of [resolve(dataDir()), studyRoot(), folder]) {
    if (!(await unlessMissing(lstat(step)))) await mkdir(step, { recursive: true })
    if (!(await lstat(step)).isDirectory()) throw new Error("UNSAFE_STUDY_DIRECTORY")
  }
  return folder
}

export async function studyDirectory(name = "study"): Promise<string> {
  if (!NAME.test(name)) throw misnamed()
  return ensureStudyDir(join(studyRoot(), name))
}

const misnamed = () => new Error("STUDY_DIRECTORY_MUST_BE_CACHE_NAME")

/**
 * Gives the path for a plain file name inside a study folder, for reading as well as writing. A
 * name with a path in it, an empty one, "." and ".." are refused; a file that doesn't exist yet is
 * fine.
 */
export async function outputFile(folder: string, name: string): Promise<string> {
  if (name !== basename(name) || /^\.{0,2}$/.test(name)) throw new Error("INVALID_OUTPUT_NAME")
  const file = join(await ensureStudyDir(folder), name)
  const found = await unlessMissing(lstat(file))
  // A file with a second hard link is refused, because writing to it would change the same content
  // under its other name. Links and directories fail the isFile test.
  if (found && (!found.isFile() || found.nlink !== 1)) throw new Error("UNSAFE_STUDY_FILE")
  return file
}

export async function saveText(folder: string, name: string, text: string): Promise<void> {
  await writeFile(await outputFile(folder, name), text)
}

export const saveJson = (folder: string, name: string, value: unknown) => saveText(folder, name, jsonText(value))

/**
 * Answers undefined only for an optional file that is missing. Unreadable or malformed content is
 * an error even then, and the one code hides the path that the system's message would carry.
 */
export async function readStudyJson(folder: string, name: string, isOptional = false): Promise<any> {
  const file = await outputFile(folder, name)
  try {
    return JSON.parse(await readFile(file, "utf8"))
  } catch (error) {
    if (!isOptional || codeOf(error) !== "ENOENT") throw new Error("INVALID_STUDY_JSON")
  }
}

/** As they lie in a study's folder, where anybody may have changed them. */
export type Measurements = { cuts?: any; captions?: any; beats?: any }

/**
 * Cuts and captions are required. Beats may be undefined, when the file is missing, or null, when
 * the study ran without a project; users of the result must expect both.
 */
export async function readMeasurements(folder: string): Promise<Measurements> {
  const read = (name: string) => readStudyJson(folder, `${name}.json`, name === "beats")
  return { cuts: await read("cuts"), captions: await read("captions"), beats: await read("beats") }
}

export const tableRow = (...cells: string[]) => `| ${cells.join(" | ")} |`
