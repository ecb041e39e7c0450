import { waitForStoryboard } from "../../providers/llm/storyboard-wait.ts"
import { patchJob, readStoredJob } from "../../workspace/jobs/job-store.ts"

/** The window stands in the work's record, where any page finds it and leaves its request to stop. */
export function inWaitWindow<Result>(
  jobId: string,
  targetSeconds: number | undefined,
  draft: (signal: AbortSignal) => Promise<Result>,
): Promise<Result> {
  return waitForStoryboard(draft, {
    targetSeconds,
    onState: storyboardWait => patchJob(jobId, { storyboardWait }),
    shouldStop: async attemptId => (await readStoredJob(jobId)).storyboardStopRequested === attemptId,
  })
}

/**
 * Authors tell of their progress without waiting for it to be stored. All of it is stored before this returns: a late
 * line would set a work running again that has ended.
 */
export async function withProgressLines<Result>(
  store: (message: string) => Promise<unknown>,
  action: (onProgress: (message: string) => void) => Promise<Result>,
): Promise<Result> {
  let stored: Promise<unknown> = Promise.resolve()
  try {
    return await action(message => {
      stored = stored.then(() => store(message)).catch(error => console.warn("进度未能保存：", error))
    })
  } finally {
    await stored
  }
}
