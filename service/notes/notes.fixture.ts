// For tests: works to write notes on, and the open notes file as an outside editor sees it.
import { mkdirSync, mkdtempSync, readFileSync, realpathSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { after } from "node:test"
import { setTimeout as delay } from "node:timers/promises"
import { codeScene, compiledFilm, OUTRO } from "../render/timeline/film-index.fixture.ts"
import { jobPath } from "../workspace/jobs/job-store.ts"

/** Sets the folders of this process: at most one for a test file. */
export function notesWorkspace(): string {
  const root = realpathSync(mkdtempSync(join(tmpdir(), "notes-")))
  process.env.PXN_WORKSPACE = join(root, "workspace")
  process.env.PXN_DATA = join(root, "data")
  after(() => rmSync(root, { recursive: true, force: true, maxRetries: 3 }))
  return root
}

export const load = (file: string) => JSON.parse(readFileSync(file, "utf8"))

export function save(file: string, content: unknown): void {
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, typeof content === "string" ? content : JSON.stringify(content))
}

export function edit(file: string, change: (content: any) => unknown): void {
  const content = load(file)
  change(content)
  save(file, content)
}

const sentences = [
  { id: "s1", text: "月亮牵着海水走。", start: 0.5, end: 1.5 },
  { id: "s2", text: "一天两次。", start: 2, end: 3 },
]

/** Frames 0 to 100 are "moon", which speaks twice; 100 to 190 "tide"; an outro of 60 frames follows. */
export const FILM = compiledFilm(
  [
    { id: "moon", durationInFrames: 100, ...codeScene("moon"), code: { sentences } },
    { id: "tide", ...codeScene("tide") },
  ],
  OUTRO,
)

let works = 0

/** `file` is the open notes file of a work without an outside source. */
export function newWork(fields: object = {}, project: object | null = FILM) {
  const id = `w${++works}`
  const folder = jobPath(id)
  const createdAt = "2026-01-01T00:00:00.000Z"
  save(join(folder, "job.json"), {
    schemaVersion: 2,
    id,
    title: "潮汐",
    status: "compiled",
    settings: {},
    createdAt,
    ...fields,
  })
  if (project) save(join(folder, "project.json"), project)
  return { id, folder, file: join(folder, "video-review.json"), stored: join(folder, "review.json") }
}

export function videoWork(path: string) {
  save(path, "a film")
  const sourceVideo = { path, hash: "ab".repeat(32), durationSeconds: 8.333, fps: 30, width: 1920, height: 1080 }
  return { ...newWork({ kind: "video-file", sourceVideo }), file: `${path}.review.json` }
}

/** As another tool writes it. */
export const foreignNote = (id: string, body: string, start = 1) => ({
  id,
  body,
  status: "open",
  author: { type: "agent", name: "other" },
  target: { time: { start, end: start } },
})

export async function until(reached: () => unknown): Promise<void> {
  for (const deadline = Date.now() + 30_000; !(await reached()); await delay(20)) {
    if (Date.now() > deadline) throw new Error(`never reached: ${reached}`)
  }
}
