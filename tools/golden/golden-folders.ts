// Machines draw differently, so each environment has baselines of its own.
import { access, readdir } from "node:fs/promises"
import { join } from "node:path"
import { readJson } from "../../service/base/common.ts"
import { appDir, dataDir } from "../../service/base/disk/paths.ts"
import { unlessMissing } from "../../service/base/disk/unless-missing.ts"

/**
 * Reads the variable on each call, so a test can change environments within one process. An unset
 * or empty variable gives a key such as local-linux-x64.
 */
export function goldenEnv(): string {
  const key = process.env.PXN_GOLDEN_ENV || `local-${process.platform}-${process.arch}`
  // The key becomes a folder name, so a separator, a dot or a leading hyphen is refused: debian12
  // passes, ../x throws.
  if (!/^[A-Za-z0-9][\w-]*$/.test(key)) throw new Error(`无效的黄金帧环境键：${key}`)
  return key
}

export const goldenDir = () => join(appDir(), "tests/golden", goldenEnv())
export const goldenOutputDir = () => join(dataDir(), "golden", goldenEnv())
export const codeFixturesDir = () => join(appDir(), "tests/fixtures/golden-code")
export const pendingFile = () => join(goldenDir(), "pending.json")

/**
 * Every failure of access counts as absent, a refused permission as much as a missing path.
 */
export const pathExists = (path: string) =>
  access(path).then(
    () => true,
    () => false,
  )

export async function findGoldenBaselineFiles(): Promise<string[]> {
  const list = async (folder: string) => (await unlessMissing(readdir(folder, { withFileTypes: true }))) ?? []
  const fixtures = (await list(goldenDir())).filter(entry => entry.isDirectory())
  const files = fixtures.map(async ({ name: id }) => {
    const stills = (await list(join(goldenDir(), id))).filter(entry => entry.isFile() && entry.name.endsWith(".png"))
    return stills.map(({ name }) => join(goldenDir(), id, name))
  })
  // The folders are listed in parallel. The sort fixes one order by text, so within a folder
  // 100.png comes before 20.png.
  return (await Promise.all(files)).flat().sort()
}

/** The baselines that this environment has not captured yet. */
export async function pendingGoldenFrames(): Promise<string[]> {
  // A record without an array in frames counts as nothing pending.
  const frames = (await unlessMissing(readJson(pendingFile())))?.frames
  return Array.isArray(frames) ? frames : []
}
