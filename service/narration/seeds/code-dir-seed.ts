// The recorded narration that comes with a code folder, or with the sample that the folder was forked from.
import { readdir } from "node:fs/promises"
import { join } from "node:path"
import type { Fields } from "../../../contracts/values.ts"
import { messageOf, readJson } from "../../base/common.ts"
import { sampleEntries } from "../../scenes/catalog/catalog.ts"
import { seedIdFor } from "../../scenes/catalog/sample-locale.ts"
import { trustedSettings, withoutForeignService } from "../../workspace/settings/foreign-settings.ts"
import { installedVoice } from "./installed-voice.ts"
import { type NarratedBoard, readNarrationSeed, SEED_ID, type SeedOptions, seededVoice } from "./narration-seed.ts"
import { type ImportOptions, importNarrationSeed } from "./seed-import.ts"

type CodeDirSeed = {
  narrationSeed?: Fields
  seedId?: string
  /** The voice that the recording was made with. */
  settings?: Fields
  warning?: { code: string; path: string; message: string; hint: string }
}

type Options = ImportOptions & Omit<SeedOptions, "root"> & { seedRoot?: string }

const HINT = "旁白种子只在旁白文字、音色与语速都不变时生效；改过的旁白需要本机配音。"

export async function forkedSampleSeedId(folder: string): Promise<string | null> {
  // Most folders are no forks.
  const marker = await readJson(join(folder, "sample.json")).catch(() => null)
  if (typeof marker?.no !== "string" || !/^S\d{3,}$/.test(marker.no)) return null
  const entry = (await sampleEntries()).find(({ no }) => no === marker.no)
  return entry ? seedIdFor(entry, marker.language ?? entry.language) : null
}

export async function codeDirNarrationSeed(
  folder: string,
  storyboard: unknown,
  settings: Fields,
  options: Options = {},
): Promise<CodeDirSeed | null> {
  const board = storyboard as NarratedBoard | undefined
  if (settings.narration !== true || !Array.isArray(board?.scenes)) return null
  const entries = await readdir(join(folder, "narration"), { withFileTypes: true }).catch(() => [])
  const own = entries.filter(entry => entry.isDirectory() && SEED_ID.test(entry.name)).map(({ name }) => name)
  const forked = own.length ? null : await forkedSampleSeedId(folder)
  if (!own.length && !forked) return null

  const root = forked ? options.seedRoot : join(folder, "narration")
  const problems: string[] = []
  for (const seedId of forked ? [forked] : own.sort()) {
    try {
      const seed = await readNarrationSeed(seedId, board, settings, { ...options, root })
      if (seed)
        return { narrationSeed: await importNarrationSeed(seed, options), seedId, settings: seededVoice(seed.settings) }
      // This installation has no recording of that sample.
      if (forked) return null
    } catch (error) {
      problems.push(`${seedId}：${messageOf(error)}`)
    }
  }
  const subject = forked ? `样片 ${forked} 的预置配音` : "目录里的旁白种子"
  const message = `${subject}与当前分镜或配音设定对不上，没有使用（${problems.join("；") || "无可用种子"}）`
  return {
    warning: {
      code: "NARRATION_SEED_UNUSED",
      path: forked ? "codeDir.sample" : "codeDir.narration",
      message,
      hint: HINT,
    },
  }
}

/**
 * How a film that comes from a folder speaks: as it was recorded, or else in a way that the user has chosen. With a
 * recording, a command only tells which recording it is, and is never run.
 */
export async function voiceOfFolder(folder: string | null, storyboard: unknown, given: Fields, own: Fields = {}) {
  const seed = folder ? await codeDirNarrationSeed(folder, storyboard, given) : null
  const { narrationSeed, warning } = seed ?? {}
  const voice = narrationSeed ? undefined : await installedVoice(storyboard, given)
  const { settings, warnings } = narrationSeed
    ? await withoutForeignService({ ...given, ...seed?.settings }, own)
    : await trustedSettings({ ...given, ...voice?.settings }, own)
  return { settings, narrationSeed, warnings: [...(warning ? [warning] : []), ...(voice?.warnings ?? []), ...warnings] }
}
