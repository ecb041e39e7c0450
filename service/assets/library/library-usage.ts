// Which works use an asset, and from which second.
import { readdir } from "node:fs/promises"
import { join } from "node:path"
import { fieldsOf, isFiniteNumber, listOf } from "../../../contracts/values.ts"
import type { Asset, AssetUsage } from "../../../contracts/workbench/library-asset.ts"
import { readJson } from "../../base/common.ts"
import { WORK_ID_PATTERN } from "../../base/disk/ids.ts"
import { jobsDir } from "../../base/disk/paths.ts"
import { unlessMissing } from "../../base/disk/unless-missing.ts"

/** What a work and each of its scenes name, gathered once: a listing asks for every asset. */
export type WorkReferences = {
  jobId: string
  title: string
  /**
   * What the work's records name as a whole, its scenes included.
   */
  names: Set<string>
  /**
   * `start` is null when the timeline has no finite number for the scene.
   */
  scenes: { names: Set<string>; start: number | null }[]
}

/**
 * `referencesOf` takes the records apart by position, so the order here must match the order
 * there.
 */
const RECORDS = ["job", "storyboard", "project", "settings", "timeline", "report"]

export async function readWorkReferences(): Promise<WorkReferences[]> {
  const entries = (await unlessMissing(readdir(jobsDir(), { withFileTypes: true }))) ?? []
  const works: WorkReferences[] = []
  for (const entry of entries) {
    if (entry.isDirectory() && WORK_ID_PATTERN.test(entry.name)) works.push(await referencesOf(entry.name))
  }
  return works
}

type ListedScene = { id: string; start?: unknown }

async function referencesOf(jobId: string): Promise<WorkReferences> {
  // A record that is missing or cannot be read counts as null, so one damaged file does not fail
  // the whole listing.
  const read = (name: string) => readJson(join(jobsDir(), jobId, `${name}.json`)).catch(() => null)
  const [job, board, project, stored, timeline, report] = await Promise.all(RECORDS.map(read))
  // A work keeps its settings in its record unless it has a file for them.
  const settings = stored ?? job?.settings
  const listed = (record: unknown) => listOf(fieldsOf(record).scenes) as (ListedScene | null)[]
  // The storyboard's scenes count only while there is no project record.
  const scenes = listed(project ?? board).map(scene => {
    // The `#` ends the scene's id: scene `s1` takes the slot `s1#0`, but not `s10#0`.
    const slots = Object.entries(settings?.slotAssets ?? {}).filter(([key]) => key.startsWith(`${scene?.id}#`))
    const start = listed(timeline).find(timed => timed?.id === scene?.id)?.start
    const names = namesIn([scene, settings?.sceneAssets?.[String(scene?.id)], slots.map(([, value]) => value)])
    return { names, start: isFiniteNumber(start) ? start : null }
  })
  // The job's record is not searched as a whole, only its report and, without a settings file, its
  // settings.
  const names = namesIn([board, project, settings, report, job?.report])
  return { jobId, title: job?.title || board?.title || jobId, names, scenes }
}

/** Every text in the value, and every path of the store that one ends with. */
function namesIn(value: unknown, names = new Set<string>()): Set<string> {
  if (typeof value === "string") {
    names.add(value)
    // The lookahead leaves the folder's name unread, so nested folders are found too:
    // `/library/assets/a.png` adds `library/assets/a.png` and `assets/a.png`.
    for (const { index } of value.matchAll(/\/(?=assets\/|library\/)/g)) names.add(value.slice(index + 1))
  } else if (typeof value === "object" && value !== null) {
    // Lists and records are both walked by their values; keys are not gathered. One set is passed
    // down and filled throughout.
    for (const member of Object.values(value)) namesIn(member, names)
  }
  return names
}

/**
 * A name must equal an alias or a source path in full; an id inside a longer text does not count.
 * A work marked in `usedIn` is listed even if no record names the asset, and then has no time.
 * Otherwise the time is that of the first scene, in the work's own order, that names it.
 */
export function assetUsages({ aliases, legacySources, usedIn = {} }: Asset, works: WorkReferences[]): AssetUsage[] {
  const own = [...aliases, ...legacySources]
  const refers = ({ names }: { names: Set<string> }) => own.some(name => names.has(name))
  return works
    .filter(work => refers(work) || usedIn[work.jobId] === true)
    .map(({ jobId, title, scenes }) => ({ jobId, title, atSeconds: scenes.find(refers)?.start ?? null }))
}
