// Keeps the shipped folders within their budgets: a ceiling that fails, and a target to shrink towards.
import { readdir, stat } from "node:fs/promises"
import { join } from "node:path"
import { messageOf, readJson } from "../../service/base/common.ts"
import { appDir } from "../../service/base/disk/paths.ts"

type Budget = { ceiling: number; target: number }

/**
 * The first names must match whole, while .pyc matches as an ending. The test comes before the one
 * for folders, so a __pycache__ folder is skipped with all it holds.
 */
const IGNORED = /^(__pycache__|\.DS_Store|current-(project|props)\.json)$|\.pyc$/

export async function directoryBytes(folder: string): Promise<number> {
  let bytes = 0
  for (const entry of await readdir(folder, { withFileTypes: true })) {
    if (IGNORED.test(entry.name)) continue
    // An entry describes the link itself and not its goal, so a symbolic link is neither folder
    // nor file here. It adds nothing and cannot lead the recursion in a circle.
    if (entry.isDirectory()) bytes += await directoryBytes(join(folder, entry.name))
    else if (entry.isFile()) bytes += (await stat(join(folder, entry.name))).size
  }
  return bytes
}

export async function checkSizeBudget(root = appDir()) {
  const { directories } = await readJson(join(root, "config/size-budget.json"))
  if (!directories) throw new Error("config/size-budget.json 缺少 directories")
  const measuring = Object.entries<Budget>(directories).map(async ([name, { ceiling, target }]) => {
    const bytes = await directoryBytes(join(root, name))
    // Only the ceiling decides ok. With 10 bytes, a ceiling of 10 and a target of 4, ok is true
    // and overTarget is 6; below the target it stays 0.
    return { name, bytes, ceiling, target, ok: bytes <= ceiling, overTarget: Math.max(0, bytes - target) }
  })
  const rows = await Promise.all(measuring)
  return { ok: rows.every(row => row.ok), rows }
}

const kilobytes = (bytes: number) => `${(bytes / 1000).toFixed(1)}KB`

export async function main(): Promise<number> {
  try {
    const result = await checkSizeBudget()
    for (const { name, bytes, ceiling, target, ok, overTarget } of result.rows) {
      const plan = `计划目标 ${kilobytes(target)}，${overTarget ? `尚差 ${kilobytes(overTarget)}` : "已达成"}`
      console.log(`${ok ? "通过" : "超限"} ${name}: ${kilobytes(bytes)} / 上限 ${kilobytes(ceiling)}；${plan}`)
    }
    return result.ok ? 0 : 1
  } catch (error) {
    // A budget or folder that cannot be read ends with 1, just like a folder above its ceiling.
    console.error(messageOf(error))
    return 1
  }
}
