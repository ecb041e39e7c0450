// What one operation reads of a work: each file once, when it is first asked for.
import { readFile } from "node:fs/promises"
import { join } from "node:path"
import type { TimelineIndex } from "../../contracts/film/timeline-index.ts"
import { loadTimelineIndex } from "../render/timeline/timeline-index.ts"

export interface WorkFiles {
  folder: string
  /** Keeps what is worked out from the files as well. Nobody changes what they get. */
  once<T>(name: string, make: () => Promise<T>): Promise<T>
  text(name: string): Promise<string>
  json<T = any>(name: string): Promise<T>
  /** Null when it is missing or damaged. */
  optional<T = any>(name: string): Promise<T | null>
}

export function workFiles(folder: string): WorkFiles {
  const kept = new Map<string, Promise<unknown>>()
  function once<T>(name: string, make: () => Promise<T>): Promise<T> {
    if (!kept.has(name)) kept.set(name, make())
    return kept.get(name) as Promise<T>
  }
  const text = (name: string) => once(`text of ${name}`, () => readFile(join(folder, name), "utf8"))
  const json = <T>(name: string): Promise<T> =>
    once(name, async () => JSON.parse((await text(name)).replace(/^\uFEFF/, "")))
  return { folder, once, text, json, optional: <T>(name: string) => json<T>(name).catch(() => null) }
}

/** Of the compiled film, without which it fails. */
export const filmIndex = (files: WorkFiles): Promise<TimelineIndex> =>
  files.once("the film's index", async () => loadTimelineIndex(files.folder, await files.optional("project.json")))
