// A long document is written chapter by chapter, several at a time, each in a folder of its own.
import { mkdir, rm } from "node:fs/promises"
import { join } from "node:path"
import type { Storyboard } from "../../../contracts/board/storyboard.ts"
import { failure } from "../../../contracts/failure.ts"
import { messageOf } from "../../base/common.ts"
import { type ChapterBoard, collectChapterScenes, interstitialScene, mergeChapterBoards } from "./chapter-merge.ts"
import { allocateChapterSeconds, type Chapter, type ChapterSeconds, splitChapters } from "./chapter-split.ts"
import type { AuthoringSettings, DescriptionInput, RepairRequest } from "./description-input.ts"
import type { DescriptionFailure } from "./description-result.ts"
import { proposedSceneFiles, writeRecord } from "./records.ts"
import type { generateStoryboard } from "./storyboard-authoring.ts"

export { allocateChapterSeconds, interstitialScene, mergeChapterBoards, splitChapters }

/**
 * Used when a run names no number of its own.
 */
const CONCURRENCY = 3

type PlannedChapter = Chapter & ChapterSeconds
/** `stop` aborts when another chapter has failed. */
type Author = (
  chapter: PlannedChapter,
  folder: string,
  repair: RepairRequest | undefined,
  stop: AbortSignal,
) => Promise<Storyboard>
type Written = Awaited<ReturnType<typeof authorChapter>>
type Run = { jobDir: string; concurrency?: number; onProgress?: (message: string) => void }

/**
 * In tenths of a second: 12345 ms become 12.3.
 */
const secondsSince = (time: number) => Math.round((performance.now() - time) / 100) / 10

/** The first failure stops the others, and is passed on only when none of them writes any more. */
export async function authorChapters(chapters: PlannedChapter[], author: Author, run: Run) {
  const { jobDir, concurrency = CONCURRENCY, onProgress } = run
  const stop = new AbortController()
  // Each chapter keeps its position, because the chapters may finish in another order than they
  // start.
  const waiting = [...chapters.entries()]
  const written: Written[] = []
  const failures: unknown[] = []
  let finished = 0

  // One worker. Nothing is awaited between the check of the length and the shift, so no two
  // workers can take the same chapter.
  const work = async () => {
    while (waiting.length && !stop.signal.aborted) {
      const [at, chapter] = waiting.shift()!
      written[at] = await authorChapter(chapter, join(jobDir, "chapters", `c${chapter.index}`), author, stop.signal)
      // Counts what is finished, not the chapter's own number: chapter 3 may be reported as 1/4.
      onProgress?.(`分章编稿 ${++finished}/${chapters.length}：${chapter.title}`)
    }
  }
  // Each worker's error is caught here, so Promise.all waits for all workers instead of rejecting
  // at once. Errors that the abort causes in the others come later in the list, and the first one
  // is the one thrown.
  const fail = (error: unknown) => {
    failures.push(error)
    stop.abort(new Error("another chapter has failed"))
  }
  await Promise.all(Array.from({ length: Math.min(concurrency, chapters.length) }, () => work().catch(fail)))
  if (failures.length) throw failures[0]
  return { results: written.map(({ result }) => result), timings: written.map(({ timing }) => timing) }
}

/**
 * Writes one chapter in its folder, with at most one repair. The second catch follows the first,
 * so it wraps a failure of either attempt.
 */
async function authorChapter(chapter: PlannedChapter, folder: string, author: Author, stop: AbortSignal) {
  const { index, title, chars, targetSeconds } = chapter
  await mkdir(folder, { recursive: true })
  // All that lies there is copied into the work: nothing may be left from an earlier round.
  await rm(join(folder, "scenes"), { recursive: true, force: true })
  const startedAt = performance.now()
  let attempts = 1
  const board = await author(chapter, folder, undefined, stop)
    .catch(async (error: DescriptionFailure) => {
      const { errors, candidate: previousBoard = null } = error
      // Without a list of errors a repair has nothing to go by, and after a stop no new call may
      // begin.
      if (!Array.isArray(errors) || !errors.length || stop.aborted) throw error
      attempts = 2
      // Read before the second call, which works in the same folder.
      const previousSceneFiles = await proposedSceneFiles(folder)
      return author(chapter, folder, { attempt: 1, errors, previousBoard, previousSceneFiles }, stop)
    })
    .catch((error: DescriptionFailure) => {
      // Its own sentence says more to a reader than that a chapter has failed.
      const { errors, candidate, code, errorKey = "CHAPTER_FAILED" } = error
      // The chapter's index and reason come last and so win over equal names in the error's own
      // params.
      const params = { ...error.params, index, reason: messageOf(error) }
      throw failure("CHAPTER_FAILED", { params, errorKey, errors, candidate, code })
    })

  // Only these names belong to the chapter. The merge renames them, while a module such as
  // three-points keeps its name.
  const ownModules = (await proposedSceneFiles(folder)).map(({ module }) => module)
  const custom = board.scenes.filter(
    ({ component }) => component.id === "scene.code" && ownModules.includes(component.params.module),
  )
  // The folder goes along so that the chapter's scene files can be found after the merge.
  const result: ChapterBoard & { folder: string } = { chapter, board, ownModules, folder }
  const counts = { scenes: board.scenes.length, customScenes: custom.length, attempts }
  return {
    result,
    timing: { index, title, chars, targetSeconds, ...counts, authoringSeconds: secondsSince(startedAt) },
  }
}

type ChapteredAuthoring = Run & {
  chapters: Chapter[]
  input: Pick<DescriptionInput, "description" | "genre">
  settings: AuthoringSettings
  templateSnapshot?: unknown
  title?: string
  generate: typeof generateStoryboard
  materialsFor?: (text: string) => DescriptionInput["documentMaterials"]
  /** How long one attempt at a chapter of that length may take. */
  budgetMs: (targetSeconds: number) => number
}

/**
 * Shares out the seconds, writes the chapters, merges their boards and brings their scene files
 * together in the job's folder.
 */
export async function authorChapteredStoryboard(options: ChapteredAuthoring) {
  const { chapters, settings, jobDir, title, concurrency = CONCURRENCY } = options
  const startedAt = performance.now()
  // Without a target the whole film is planned for 60 seconds. The answer has one entry for each
  // chapter, in the same order.
  const seconds = allocateChapterSeconds(chapters, settings.targetSeconds ?? 60, settings.maxDurationSeconds)
  const planned = chapters.map((chapter, at) => ({ ...chapter, ...seconds[at] }))
  const { results, timings } = await authorChapters(planned, chapterAuthor(options), options)
  // Merging comes before collecting: it decides the new module names, and it throws when there are
  // too many scenes, before any file is gathered.
  const { board, renames } = mergeChapterBoards(results, { title })
  await collectChapterScenes(jobDir, results, renames)
  const summary = {
    chapters: timings,
    concurrency,
    interstitials: chapters.length - 1,
    scenes: board.scenes.length,
    wallSeconds: secondsSince(startedAt),
    note: "各章并发编稿；authoringSeconds 为单章墙钟，含一次自动修正。",
  }
  await writeRecord(jobDir, "chapters.json", summary)
  return { board, summary }
}

/**
 * Returns the function that writes one chapter. It sees only its own part of the text and the
 * materials for it, but the description and genre of the whole film.
 */
function chapterAuthor(options: ChapteredAuthoring): Author {
  const { chapters, input: film, templateSnapshot, generate, materialsFor, budgetMs, onProgress } = options
  return async ({ index, title, text, targetSeconds, maxDurationSeconds }, folder, descriptionRepair, stop) => {
    const documentMaterials = materialsFor?.(text)
    const input = {
      description: film.description,
      genre: film.genre,
      sourceText: text,
      ...(documentMaterials && { documentMaterials }),
      chapter: { index, total: chapters.length, title, targetSeconds },
    }
    // The chapter's share replaces the film's target and limit, which would otherwise hold for
    // every chapter.
    const settings = {
      ...options.settings,
      targetSeconds,
      ...(maxDurationSeconds && { maxDurationSeconds }),
      ...(descriptionRepair && { descriptionRepair }),
    }
    // A timer of our own: a timeout signal that is only combined with another is collected before it fires.
    const budget = new AbortController()
    const expire = () => budget.abort(new DOMException("本章编稿等待结束", "TimeoutError"))
    // Started anew on each call, so a repair has a full budget of its own.
    const timer = setTimeout(expire, budgetMs(targetSeconds))
    try {
      // The await matters: without it the finally block would clear the timer while the answer is
      // still being written.
      return await generate(
        input,
        settings,
        folder,
        onProgress,
        templateSnapshot,
        AbortSignal.any([stop, budget.signal]),
      )
    } finally {
      clearTimeout(timer)
    }
  }
}
