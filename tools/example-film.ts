// What a newcomer sees first: the example work, made and exported like any other.
import { exportWork } from "../cli/export-work.ts"
import { createWork } from "../cli/import-storyboard.ts"
import { say } from "../cli/language.ts"
import { readJson } from "../service/base/common.ts"
import { appDir } from "../service/base/disk/paths.ts"
import { listJobs } from "../service/workspace/jobs/job-store.ts"

/** The one that the workspace has, else a new one that is not compiled yet. */
export async function exampleWork() {
  const storyboard = await readJson(`${appDir()}/templates/example/${say("storyboard.json", "storyboard.en.json")}`)
  const isExample = ({ title, originalName }: { title?: string; originalName?: string }) =>
    title === storyboard.title && originalName === `${storyboard.title}.txt`
  return (await listJobs()).find(isExample) ?? (await createWork({ storyboard, codeDir: null }))
}

export async function main(): Promise<number> {
  const work = await exampleWork()
  try {
    const { text } = await exportWork(work.id)
    console.log(text)
    return 0
  } catch (error) {
    console.error((error as Error).message)
    // Ctrl-C has set its own.
    return Number(process.exitCode ?? 1)
  }
}
