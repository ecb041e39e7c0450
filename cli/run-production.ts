// A production in this process, with its progress on the terminal.

import { produce } from "../service/production/pipeline.ts"
import { exclusive } from "../service/production/processing-lock.ts"
import { failJob, type JobRecord } from "../service/workspace/job-store.ts"

type Progress = { message: string; progress: { percent: number } }

export async function runProduction(id: string, options: { compileOnly?: boolean }): Promise<JobRecord> {
  const interrupted = (signal: NodeJS.Signals) => {
    const leave = () => process.exit(signal === "SIGINT" ? 130 : 143)
    failJob(id, "制作已中断。已有分镜和产物已保留，可以重新开始。").then(leave, leave)
  }
  const line = progressLine()
  process.once("SIGINT", interrupted).once("SIGTERM", interrupted)
  try {
    return await exclusive(async () => {
      try {
        const onProgressState = ({ message, progress }: Progress) => line.show(progress.percent, message)
        return await produce(id, { ...options, fromStoryboard: true, onProgress: () => {}, onProgressState })
      } catch (error) {
        await failJob(id, (error as Error).message, error)
        throw error
      }
    })
  } finally {
    line.end()
    process.off("SIGINT", interrupted).off("SIGTERM", interrupted)
  }
}

/** One line that renews itself on a terminal; in a log, a line for each new step. */
function progressLine() {
  const { stderr } = process
  let last = ""
  return {
    show(percent: number, message: string) {
      if (stderr.isTTY) stderr.write(`\r\x1b[K${String(percent).padStart(3)} %  ${message}`)
      else if (message !== last) stderr.write(`${String(percent).padStart(3)} %  ${message}\n`)
      last = message
    },
    end() {
      if (stderr.isTTY && last) stderr.write("\r\x1b[K")
    },
  }
}
