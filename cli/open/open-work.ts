/*
 * Opens a work and answers with what could be proven of it. The name becomes a job whose picture
 * is brought up to date, its scenes are checked, and one request goes to the desktop application
 * or, where that isn't possible, to the browser. The outcome comes back in two forms, a body for
 * JSON and lines of text.
 */
import { existsSync } from "node:fs"
import { resolve } from "node:path"
import { codeOf, failure } from "../../contracts/failure.ts"
import { thousandths } from "../../contracts/thousandths.ts"
import { previewSourcePathForJob } from "../../service/opening/play-link.ts"
import { LATEST_SECOND } from "../../service/opening/preview-request.ts"
import { presentationMessage } from "../../service/workspace/jobs/presentation.ts"
import { checkedScenes } from "../broken-scenes.ts"
import { say } from "../language.ts"
import { wrongUsage } from "../usage.ts"
import { namedWork } from "../workspace-file.ts"
import { currentPicture } from "./current-picture.ts"
import { openInApplication } from "./in-application.ts"
import { openInBrowser } from "./in-browser.ts"

type Options = { at?: string; appOnly?: boolean; entry?: string }

export async function openWork(name: string, { at, appOnly = false, entry }: Options) {
  // Read before anything else, so that a wrong `--at` fails before a work is compiled or a path is
  // opened.
  const seconds = at === undefined ? undefined : secondOf(at)
  const job = await currentPicture(await workToOpen(name, entry))
  const { errors, lines } = await checkedScenes(job.id)
  const request = { jobId: job.id, seconds, path: await previewSourcePathForJob(job), isBroken: errors.length > 0 }
  // Null means that nothing was handed over, and only then is the browser tried. An application
  // that reports a failure throws instead, and the command ends there.
  const inApplication = await openInApplication(request)
  if (!inApplication && appOnly) {
    throw failure("APP_NOT_FOUND", {
      hint: "去掉 --app 可在浏览器工作台里打开。",
      englishHint: "Without --app the work opens in a browser.",
    })
  }
  const outcome = inApplication ?? (await openInBrowser(request))
  const message = presentationMessage({ ...outcome, targetSeconds: seconds })
  const [chinese, english] = message.split(" / ")
  const said =
    outcome.level === "none"
      ? // One may well be open: only this command can't start any, or send it there.
        say("工作台已在运行，请在浏览器中打开：", "The workbench is running. Open this address in your browser:")
      : say(chinese, english)
  // The level has no say in this: an outcome of `none` is still ok. A broken scene makes it false
  // although the work was opened.
  const ok = outcome.state !== "stale" && !errors.length
  return {
    body: {
      ok,
      jobId: job.id,
      title: job.title,
      seconds: seconds ?? null,
      ...outcome,
      message,
      ...(errors.length > 0 && { errors }),
    },
    text: [said, outcome.url, `level: ${outcome.level}, current: ${outcome.current}`, ...lines].join("\n"),
  }
}

function secondOf(text: string): number {
  // The pattern keeps out texts that Number() would take, such as an empty one, `1e3` or `-1`.
  // `1.5` passes, `.5` does not.
  if (/^\d+(?:\.\d+)?$/.test(text) && Number(text) <= LATEST_SECOND) return thousandths(Number(text))
  throw wrongUsage(
    `--at 须为 0 到 ${LATEST_SECOND} 之间的秒数，不能是 ${text}。`,
    `--at takes seconds from 0 to ${LATEST_SECOND}, not “${text}”.`,
  )
}

/** A work that is there, or else the video or project at that path, opened in place. */
async function workToOpen(name: string, entry?: string): Promise<string> {
  try {
    // The `await` is needed for the catch below to see a rejection. A known work wins over a path
    // of the same name, and any error but a missing work is passed on unchanged.
    return await namedWork(name)
  } catch (error) {
    if (codeOf(error) !== "JOB_NOT_FOUND" || !existsSync(name)) throw error
  }
  // With name `film` and entry `a.tsx`, the path is `film/a.tsx` if that exists, else `a.tsx` from
  // the current folder. Without an entry it is the name itself.
  const { openPreviewPath } = await import("../../service/opening/preview-open.ts")
  // A script file stands for its project, with itself as the entry.
  const path = entry && existsSync(resolve(name, entry)) ? resolve(name, entry) : resolve(entry ?? name)
  return (await openPreviewPath({ path })).jobId
}
