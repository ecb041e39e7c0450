// Which requests could send something of the user's off the machine, and so wait for the first run.

import { type Fields, isRecord } from "../../contracts/values.ts"
import type { JobRecord } from "../../contracts/work/job.ts"
import { isLocalEngine, isSpeechEngine, requestedEngine } from "../../contracts/workbench/speech-engines.ts"
import { workbenchRerun } from "../../service/api/routes/work-routes.ts"
import type { BridgeInput } from "../pages/job-bridge.ts"

export interface SettingsSources {
  getSettings(): Promise<Fields>
  getJob(id: string): Promise<JobRecord>
}

/**
 * Turns short paths into route names: "jobs/text" becomes "POST /api/jobs/text".
 */
const posts = (...paths: string[]) => paths.map(path => `POST /api/${path}`)

/**
 * These wait whatever their body says; the routes of a work, settings and imports are judged by
 * what they would use.
 */
const CREATING = posts("describe", "describe/:id/repair", "jobs", "jobs/text", "jobs/batch")
const OF_A_WORK = posts("jobs/:id/storyboard", "jobs/:id/render", "jobs/:id/retry", "jobs/:id/live/export")
const [SETTINGS, IMPORT] = posts("settings", "storyboards/import")

/**
 * Text that does not parse, or a value that is no record, becomes an empty record, so the checks
 * below can read fields without failing.
 */
function recordOf(value: unknown): Fields {
  try {
    // Forms and some routes carry their settings as text.
    const parsed = typeof value === "string" ? JSON.parse(value) : value
    return isRecord(parsed) ? parsed : {}
  } catch {
    return {}
  }
}

const engineOf = ({ tts }: Fields) => (isRecord(tts) ? requestedEngine({ tts }) : undefined)

export async function needsFirstRun(route: string, input: BridgeInput, sources: SettingsSources): Promise<boolean> {
  if (CREATING.includes(route)) return true
  if (![SETTINGS, IMPORT, ...OF_A_WORK].includes(route)) return false
  const body = recordOf(input?.body)
  // An unknown id rejects here, which authorizeRequest turns into the answer for a failed request.
  const job = OF_A_WORK.includes(route) ? await sources.getJob(input?.params?.id) : undefined
  if (job && authorsAgain(route, job, body)) return true

  const base = recordOf(job ? job.settings : await sources.getSettings())
  // On the settings route the body itself is the patch; elsewhere it sits under settings.
  const patch = route === SETTINGS ? body : recordOf(body.settings)
  const { narration, review } = { ...base, ...patch }
  // The request's engine wins over the stored one: a work saved with openai-speech passes when the
  // request names sherpa-kokoro, which is local.
  const engine = engineOf(patch) ?? engineOf(base)
  const speaksElsewhere = narration !== false && isSpeechEngine(engine) && !isLocalEngine(engine)
  // A review that is set and not "off" waits too, as does any change of llm, even an empty one.
  return speaksElsewhere || (Boolean(review) && review !== "off") || (route === SETTINGS && "llm" in patch)
}

/**
 * Asks the planner whether a render or retry would draft again. A plan with an error counts as no,
 * and the other checks still follow.
 */
function authorsAgain(route: string, job: JobRecord, body: Fields): boolean {
  const action = route.split("/").at(-1)
  if (action !== "render" && action !== "retry") return false
  const plan = workbenchRerun(job, action, body)
  return !plan.error && (plan.description || !plan.options.fromStoryboard)
}
