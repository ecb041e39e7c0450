// Short local records of what a film needed and Sorvane could not express. They leave the machine only as an export.
import { randomBytes } from "node:crypto"
import { lstat, mkdir, open, readdir, readFile, rename, rm } from "node:fs/promises"
import { dirname, join } from "node:path"
import { codeOf, failure, refusal } from "../../../contracts/failure.ts"
import { isRecord } from "../../../contracts/values.ts"
import { dataDir } from "../../base/disk/paths.ts"
import {
  checkedGap,
  checkedGapInput,
  GAP_GENRES,
  GAP_ID_PATTERN,
  GAP_KINDS,
  GAP_STATUSES,
  type Gap,
  refusePrivateContent,
} from "./gap-rules.ts"

export { gapInputSchema } from "./gap-rules.ts"

export type GapFilters = { status?: string; kind?: string; since?: string }
type GapAggregate = ReturnType<typeof aggregate>

const TOP = 10

const gapsDir = () => join(dataDir(), "gaps")
const recordFile = (id: string) => join(gapsDir(), `${id}.json`)
const jsonText = (value: unknown) => `${JSON.stringify(value, null, 2)}\n`
const isOneOf = (allowed: readonly string[], value: unknown) => allowed.includes(value as string)

export async function recordGap(input: unknown): Promise<Gap> {
  const now = new Date()
  // The padding keeps the time at thirteen digits, as GAP_ID_PATTERN demands. The random part
  // separates records made in the same millisecond.
  const id = `gap-${String(now.getTime()).padStart(13, "0")}-${randomBytes(3).toString("hex")}`
  // The input is checked alone first, so a caller cannot bring an id or a createdAt: the strict
  // schema refuses them. The whole record is then checked before the disk is touched.
  const record = checkedGap({ ...checkedGapInput(input), id, createdAt: now.toISOString(), status: "open" })
  return guarded(async () => {
    await refuseLinkedFolder("在数据目录中使用普通 gaps 目录。")
    await mkdir(gapsDir(), { recursive: true, mode: 0o700 })
    await createFile(recordFile(id), jsonText(record))
    return record
  })
}

/** Newest first. One damaged record fails the listing: a summary that leaves some out would mislead. */
export async function listGaps(filters: GapFilters = {}): Promise<Gap[]> {
  // Bad filters are refused here, even when there is no folder to read.
  const passes = filterOf(filters)
  return guarded(async () => {
    await refuseLinkedFolder("使用普通 gaps 目录。")
    const names = await readdir(gapsDir()).catch(error => {
      // No folder yet means that nothing has been recorded, which is an empty list and no failure.
      if (codeOf(error) === "ENOENT") return []
      throw error
    })
    const records: Gap[] = []
    for (const name of names.filter(name => name.endsWith(".json")).sort()) {
      const record = await readGap(name.slice(0, -".json".length))
      if (record && passes(record)) records.push(record)
    }
    // The id settles the order of records with the same createdAt, so the listing is stable.
    const order = ({ createdAt, id }: Gap) => `${createdAt} ${id}`
    return records.sort((a, b) => (order(a) < order(b) ? 1 : -1))
  })
}

function filterOf({ status, kind, since }: GapFilters): (record: Gap) => boolean {
  // A bare date counts from midnight UTC, and the bound itself is included. "May 5" fails the
  // pattern and "2024-13-01" fails to parse; both end as NaN and are refused below. Without
  // `since` the bound is minus infinity, which lets each record through.
  const isDate = typeof since === "string" && /^\d{4}-\d{2}-\d{2}(?:T.+)?$/.test(since)
  const from = since === undefined ? Number.NEGATIVE_INFINITY : isDate ? Date.parse(since) : Number.NaN
  const isValid =
    (status === undefined || isOneOf(GAP_STATUSES, status)) &&
    (kind === undefined || isOneOf(GAP_KINDS, kind)) &&
    !Number.isNaN(from)
  if (!isValid) {
    const hint = `status 使用 open/planned/done/wontfix；kind 使用 ${GAP_KINDS.join("/")}；since 使用 ISO 日期。`
    throw refusal("GAP_FILTER_INVALID", { code: "GAP_INVALID", hint })
  }
  return record =>
    (!status || record.status === status) &&
    (!kind || record.missing.kind === kind) &&
    Date.parse(record.createdAt) >= from
}

/** Null for a record of the older form, which stays on the disk. */
async function readGap(id: string): Promise<Gap | null> {
  // Must come before the id is joined into a path.
  checkId(id)
  // lstat does not follow links, so a link in place of a record is refused, whatever it points to.
  if (!(await lstat(recordFile(id))).isFile()) {
    throw refusal("GAP_FILE_NOT_PLAIN", {
      code: "GAP_STORAGE_FAILED",
      hint: "使用本机普通 JSON 文件，不能使用符号链接。",
    })
  }
  const stored = JSON.parse(await readFile(recordFile(id), "utf8"))
  // Looked at before the schema, which would refuse the older form and so fail the whole listing.
  if (isRecord(stored?.missing) && "level" in stored.missing) return null
  const record = checkedGap(stored)
  // A record copied under another name would otherwise be listed under an id whose file is a
  // different one.
  if (record.id !== id) throw refusal("GAP_ID_MISMATCH", { code: "GAP_INVALID", hint: "恢复该记录原有编号后再读取。" })
  return record
}

function checkId(id: unknown): void {
  if (typeof id === "string" && GAP_ID_PATTERN.test(id)) return
  throw refusal("GAP_ID_INVALID", { code: "GAP_INVALID", hint: "使用 list 返回的 gap 编号。" })
}

export function gapSummary({ id, createdAt, need, missing: { kind, name }, context: { genre }, status }: Gap) {
  return { id, createdAt, need, kind, name, genre, status }
}

export const summarizeGaps = async (): Promise<GapAggregate> => aggregate(await listGaps())

/**
 * Expects the records newest first, as listGaps returns them, since `recent` is simply the first
 * ten. Kinds and genres are counted over their fixed lists, so one without records shows 0. Names
 * are counted over those that occur; equal counts are put in order of name.
 */
function aggregate(records: Gap[]) {
  const counts = (keys: Iterable<string>, keyOf: (record: Gap) => string) =>
    [...keys].map(key => [key, records.filter(record => keyOf(record) === key).length] as const)
  const topNames = counts(new Set(records.map(({ missing }) => missing.name)), ({ missing }) => missing.name)
    .map(([name, count]) => ({ name, count }))
    .sort((a, b) => b.count - a.count || a.name.localeCompare(b.name))
  return {
    total: records.length,
    byKind: Object.fromEntries(counts(GAP_KINDS, ({ missing }) => missing.kind)),
    byGenre: Object.fromEntries(counts(GAP_GENRES, ({ context }) => context.genre)),
    topNames: topNames.slice(0, TOP),
    recent: records.slice(0, TOP).map(gapSummary),
  }
}

/** Never overwrites a file. */
export async function exportGaps(name: unknown): Promise<{ count: number; jsonFile: string; markdownFile: string }> {
  if (typeof name !== "string" || !name.trim() || name.includes("\0")) {
    throw refusal("GAP_EXPORT_NAME_MISSING", { code: "GAP_INVALID", hint: "使用 gaps export <file.json>。" })
  }
  // "film" gives film.json and film.md. "film.JSON" keeps its own spelling and gives film.md.
  const jsonFile = /\.json$/i.test(name) ? name : `${name}.json`
  const markdownFile = jsonFile.replace(/\.json$/i, ".md")
  const records = await listGaps()
  const payload = { records, summary: aggregate(records) }
  // The summary is checked along with the records, before a folder or file is made.
  refusePrivateContent(payload)
  return guarded(async () => {
    await mkdir(dirname(jsonFile), { recursive: true })
    await createFile(jsonFile, jsonText(payload))
    // When the second file fails, the first is taken back, so that the same name can be used
    // again. The first is certainly this call's own: createFile would have failed on an existing
    // one.
    await createFile(markdownFile, markdownOf(payload.summary)).catch(async error => {
      await rm(jsonFile, { force: true })
      throw error
    })
    return { count: records.length, jsonFile, markdownFile }
  })
}

function markdownOf({ total, byKind, byGenre, topNames, recent }: GapAggregate): string {
  // Escapes the Markdown signs, so "a|b" becomes "a\|b", and turns line breaks into a space, so
  // that a need of several lines stays one list item.
  const escaped = (text: string) => text.replace(/[\\`*_[\]<>|#]/g, "\\$&").replace(/[\r\n\u2028\u2029]+/g, " ")
  const counted = (counts: Record<string, number>) => Object.entries(counts).map(([key, count]) => `- ${key}: ${count}`)
  const lines = [
    ...["# 表达缺口汇总", "", `记录总数：${total}；默认仅在本机保存。`],
    ...["", "## 类别", "", ...counted(byKind)],
    ...["", "## 名称前十", "", ...topNames.map(({ name, count }) => `- ${escaped(name)}: ${count}`)],
    ...["", "## 体裁", "", ...counted(byGenre)],
    ...["", "## 最近十条", ""],
    ...recent.map(({ id, status, kind, need }) => `- ${id} · ${status} · ${kind} · ${escaped(need)}`),
  ]
  return `${lines.join("\n")}\n`
}

export async function resolveGap(id: string, { status, note }: { status?: string; note?: string } = {}): Promise<Gap> {
  checkId(id)
  // A gap cannot be set back to open, and a missing status is refused as well. Moves between the
  // other three are free.
  if (status === "open" || !isOneOf(GAP_STATUSES, status)) {
    throw refusal("GAP_STATUS_INVALID", { code: "GAP_INVALID", hint: "选择 planned、done 或 wontfix。" })
  }
  // Goes through the full listing, so a damaged record elsewhere stops this too, and one of the
  // older form counts as not found.
  const record = (await listGaps()).find(gap => gap.id === id)
  if (!record) throw failure("GAP_NOT_FOUND", { status: 404, hint: "先用 gaps list 查看缺口编号。" })
  const updated = checkedGap({ ...record, status, ...(note !== undefined && { note }) })
  // Written beside the record and then renamed over it, so a reader meets the old text or the new,
  // never half of one. The ending keeps a leftover out of listGaps, which takes .json names alone.
  const pending = `${recordFile(id)}.${randomBytes(6).toString("hex")}.pending`
  return guarded(async () => {
    try {
      await createFile(pending, jsonText(updated))
      await rename(pending, recordFile(id))
      return updated
    } finally {
      // After a successful rename there is nothing left to remove, and `force` keeps that from
      // being an error.
      await rm(pending, { force: true })
    }
  })
}

/** A file that could not be written whole is taken back: it would fail every later listing. */
async function createFile(file: string, text: string): Promise<void> {
  // "wx" fails when the file exists. That happens outside the try, so the existing file is not
  // removed by the catch below. The mode keeps the file to its owner.
  const handle = await open(file, "wx", 0o600)
  try {
    await handle.writeFile(text)
  } catch (error) {
    await rm(file, { force: true })
    throw error
  } finally {
    await handle.close()
  }
}

async function refuseLinkedFolder(hint: string): Promise<void> {
  // A folder that does not exist gives undefined and passes, since recordGap makes it next.
  const entry = await lstat(gapsDir()).catch(error => {
    if (codeOf(error) !== "ENOENT") throw error
  })
  if (entry?.isSymbolicLink()) throw refusal("GAP_FOLDER_LINKED", { code: "GAP_STORAGE_FAILED", hint })
}

/** The system's own errors name the file, and no message about a gap may. */
async function guarded<Result>(operation: () => Promise<Result>): Promise<Result> {
  try {
    return await operation()
  } catch (error) {
    // Errors that already carry a GAP_ code pass unchanged. Others, from a full disk to JSON that
    // does not parse, become one storage failure without a path.
    if (codeOf(error)?.startsWith("GAP_")) throw error
    throw failure("GAP_STORAGE_FAILED", { status: 500, hint: "检查数据目录权限、文件是否存在以及磁盘空间后重试。" })
  }
}
