// What the checks' commands share: the report alone on standard output, words for people on standard error.
import { stat } from "node:fs/promises"
import { join } from "node:path"
import type { VideoProject } from "../../contracts/film/project.ts"
import { readJson } from "../base/common.ts"
import { loadStyleContext } from "../scenes/board/style-floors.ts"
import type { CheckContext } from "./check-context.ts"

export const printReport = (report: unknown) => console.log(JSON.stringify(report, null, 2))

/** A folder means its project.json. */
export async function loadProject(input: string): Promise<VideoProject> {
  return readJson((await stat(input)).isDirectory() ? join(input, "project.json") : input)
}

export async function loadCheckContext(input: string): Promise<CheckContext> {
  return (await loadStyleContext(input, await loadProject(input))) as CheckContext
}

export async function withLogsOnStderr<T>(task: () => Promise<T>): Promise<T> {
  const { stdout, stderr } = process
  const { write } = stdout
  stdout.write = stderr.write.bind(stderr) as typeof write
  try {
    return await task()
  } finally {
    stdout.write = write
  }
}
