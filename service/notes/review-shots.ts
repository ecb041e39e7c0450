// The picture that a note speaks of, so that an agent need not guess it from numbers. Shots are named by what they show
// and drawn only for callers that bring a renderer.
import { randomBytes } from "node:crypto"
import { mkdir, readdir, readFile, rename, rm } from "node:fs/promises"
import { join } from "node:path"
import { previewOutroRender } from "../../contracts/film/outro-choice.ts"
import type { BrandOutroRender } from "../../contracts/film/outro-render.ts"
import type { VideoProject } from "../../contracts/film/project.ts"
import { PENDING_STATUSES } from "../../contracts/notes/note-status.ts"
import { noteShotTime, type PickRect } from "../../contracts/notes/note-time.ts"
import type { JobRecord } from "../../contracts/work/job.ts"
import { messageOf } from "../base/common.ts"
import { sha256 } from "../base/disk/digest.ts"
import { replaceFile } from "../base/disk/replace-file.ts"
import { decodePng, encodePng } from "../render/stills/png.ts"
import { jobPath } from "../workspace/jobs/job-store.ts"
import type { ReviewNote } from "./note-model.ts"
import { filmIndex, type WorkFiles, workFiles } from "./work-files.ts"

/** Paths are relative to the work's folder. */
export type NoteShot = { frame: string; crop?: string; atSeconds: number; frameNumber: number } | { error: string }

export interface ShotRequest {
  jobId: string
  project: VideoProject
  frame: number
  /**
   * A temporary path that drawWhole renames afterwards: the file must be complete when the
   * renderer's promise resolves.
   */
  output: string
  brandOutroRender: BrandOutroRender
}

export interface ShotOptions {
  render?: ((request: ShotRequest) => Promise<unknown>) | null
  /** How many new frames one call draws. */
  limit?: number
  files?: WorkFiles
}

type Shown = { brandOutroRender?: object | null; frame: number; rect?: PickRect | null }

const FOLDER = "review-shots"
/**
 * Part of the hashed text: another number here gives every picture a new name, and those already
 * stored are no longer found.
 */
const KEY_VERSION = 1
const MAX_ERROR = 300

/**
 * Goes through the pending notes one by one, draws or reuses the frame of each and cuts its
 * rectangle from it. A note is missing from the map when it is not pending, when the project
 * cannot be read, or when its frame is not stored and may not be drawn in this call.
 */
export async function noteShots(
  jobId: string,
  notes: ReviewNote[],
  { render, limit = 12, files = workFiles(jobPath(jobId)) }: ShotOptions = {},
): Promise<Map<string, NoteShot>> {
  const shots = new Map<string, NoteShot>()
  const pending = notes.filter(({ status }) => PENDING_STATUSES.includes(status))
  const film = pending.length ? await readFilm(files) : null
  if (!film) return shots

  const { project, digest, index, brandOutroRender } = film
  const folder = join(jobPath(jobId), FOLDER)
  // Read once for the whole call; a folder that does not exist yet counts as empty.
  const cached = new Set(await readdir(folder).catch(() => []))
  // One promise for each frame begun in this call, so that notes on the same frame share one
  // drawing and also its failure.
  const renders = new Map<string, Promise<void>>()
  for (const note of pending) {
    const { frameNumber, atSeconds } = noteShotTime(index, note)
    const keys = keysOf(digest, { brandOutroRender, frame: frameNumber, rect: note.rect })
    const [frame, crop] = [`${keys.frame}.png`, `${keys.crop}.png`]
    try {
      if (!cached.has(frame) && !renders.has(frame)) {
        // Failed drawings count towards the limit too. The loop goes on instead of ending, because
        // a later note may show a frame that is already there.
        if (!render || renders.size >= limit) continue
        const draw = (output: string) => render({ jobId, project, frame: frameNumber, output, brandOutroRender })
        renders.set(frame, drawWhole(folder, frame, draw))
      }
      // For a stored frame this waits on undefined and passes at once.
      await renders.get(frame)
      if (note.rect && !cached.has(crop)) {
        await replaceFile(join(folder, crop), cropPng(await readFile(join(folder, frame)), note.rect))
        cached.add(crop)
      }
      const cropped = note.rect && { crop: `${FOLDER}/${crop}` }
      shots.set(note.id, { frame: `${FOLDER}/${frame}`, ...cropped, atSeconds, frameNumber })
    } catch (error) {
      // Caught for each note, so that one bad frame does not cost the others their pictures. The
      // limit includes the prefix.
      shots.set(note.id, { error: `截图失败：${messageOf(error)}`.slice(0, MAX_ERROR) })
    }
  }
  return shots
}

async function readFilm(files: WorkFiles) {
  // Without a readable project.json there is no film, and noteShots gives an empty map. Failures
  // further down are thrown to its caller.
  const text = await files.text("project.json").catch(() => null)
  if (text === null) return null
  const project = await files.json<VideoProject>("project.json")
  const index = await filmIndex(files)
  const job = await files.optional<JobRecord>("job.json")
  const brandOutroRender: BrandOutroRender = index.outro?.render ?? previewOutroRender(job?.settings)
  return { project, digest: sha256(text), index, brandOutroRender }
}

async function drawWhole(folder: string, name: string, draw: (output: string) => Promise<unknown>): Promise<void> {
  await mkdir(folder, { recursive: true })
  // In the same folder, so that the rename stays on one file system, and with a random part, so
  // that two calls drawing the same frame do not write into one file. A half-drawn picture must
  // not get the final name, since noteShots takes a listed name as a finished picture.
  const temporary = join(folder, `${name}.${randomBytes(4).toString("hex")}.render.png`)
  try {
    await draw(temporary)
    await rename(temporary, join(folder, name))
  } finally {
    // After a successful rename nothing is left under this name, and `force` lets that pass.
    await rm(temporary, { force: true })
  }
}

export const shotKeys = ({ projectText, ...shown }: Shown & { projectText: string }) =>
  keysOf(sha256(projectText), shown)

function keysOf(projectDigest: string, { brandOutroRender, frame, rect }: Shown) {
  const key = (text: string) => sha256(text).slice(0, 16)
  // The text of the project stands in the key through its digest, so any edit of it leads to new
  // names. The crop's key is built on this text too: the same rectangle on another frame is
  // another file.
  const picture = JSON.stringify([KEY_VERSION, projectDigest, brandOutroRender ?? {}, frame])
  return { frame: key(picture), crop: rect ? key(JSON.stringify([picture, rect])) : null }
}

/** What lies outside the picture is left out; a crop is never empty. */
export function cropPng(content: Uint8Array, [x, y, w, h]: PickRect): Uint8Array {
  const picture = decodePng(content)
  const [left, width] = stretch(x, w, picture.width)
  const [top, height] = stretch(y, h, picture.height)
  const data = new Uint8Array(width * height * 4)
  for (let row = 0; row < height; row++) {
    // Four bytes for each pixel: a crop from column 18, row 5 of a picture 20 wide starts at byte
    // (5 × 20 + 18) × 4 = 472.
    const from = ((top + row) * picture.width + left) * 4
    data.set(picture.data.subarray(from, from + width * 4), row * width * 4)
  }
  return encodePng({ width, height, data })
}

/**
 * Turns a start and a share of a side into whole pixels. The start is rounded down and held inside
 * the picture, the length rounded up, cut at the far edge and at least 1. From 0.9 with share 0.5
 * of 20 pixels gives first 18 and length 2.
 */
function stretch(from: number, share: number, pixels: number): [first: number, length: number] {
  const first = Math.max(0, Math.min(Math.floor(from * pixels), pixels - 1))
  return [first, Math.max(1, Math.min(Math.ceil(share * pixels), pixels - first))]
}
