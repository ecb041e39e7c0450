// Before packing: every narrated sample has, in every language, a seed that fits the lock and its storyboard.
// Nothing is spoken, installed or repaired here.
import { join } from "node:path"
import { messageOf, readJson } from "../../base/common.ts"
import { isFile } from "../../base/disk/is-file.ts"
import { appDir } from "../../base/disk/paths.ts"
import { narrationSeedSettings, readNarrationSeed, type SeedOptions } from "../../narration/seeds/narration-seed.ts"
import { prepareBoardWithSettings } from "../../production/works/storyboard-import.ts"
import { renderBoard } from "../../scenes/board/registry.ts"
import type { SampleEntry } from "../../scenes/catalog/catalog.ts"
import { readSampleTexts, type SampleTexts, seedTargets } from "../../scenes/catalog/sample-locale.ts"
import { validateSettings } from "../../workspace/settings/settings-store.ts"
import { localSeedNumbers, readSeedLock, SEED_LOCK, seedFault, verifyLockedSeed, verifySeedLock } from "./lock.ts"

/**
 * Without seedRoot the seeds are looked for below root. allowEmpty is on unless set to false, so a
 * machine without seeds is passed over by default.
 */
type GateOptions = { root?: string; seedRoot?: string; allowEmpty?: boolean; log?: (line: string) => void }

const RECOVERY =
  "请运行 PXN_WORD_TIMING=on npm run narrate -- --all --lock 生成种子，或取回与 seeds.lock.json 匹配的种子包，用 npm run narrate -- --unpack <种子包.tar> 解开。"

/**
 * Works out which versions need a seed, compares the local seeds with the lock, and then checks
 * each version against its storyboard. It gives counts when all is well and throws one error with
 * the whole list otherwise.
 */
export async function verifyNarrationSeeds(options: GateOptions = {}) {
  const { root = appDir(), allowEmpty = true, log = console.log } = options
  const { seedRoot = join(root, "templates", "samples", "narration") } = options
  const [{ samples }, catalog, defaults] = await Promise.all(
    ["templates/samples/index.json", "config/voices.json", "config/settings.json"].map(at => readJson(join(root, at))),
  )
  const targets = await narratedVersions(samples, root)
  const local = await localSeedNumbers(seedRoot)
  // Decided before the lock is read, so without seeds even a missing or faulty lock does not fail.
  // The result says skipped, with none verified, so a caller can tell this from a pass.
  if (!local.length && allowEmpty) {
    const isLocked = await isFile(join(seedRoot, SEED_LOCK))
    log(isLocked ? "本机未放样片旁白种子，出包前需要生成或取回" : "尚未生成样片旁白种子")
    return { skipped: true, targets: targets.size, verified: 0 }
  }
  const lock = await readSeedLock(seedRoot)
  if (!lock) throw seedFault(`样片旁白种子门禁失败：缺少 seeds.lock.json。${RECOVERY}`)

  // Faults are gathered, not thrown at once, so that one run names everything that has to be made
  // or fetched again.
  const failures: string[] = []
  await verifySeedLock(seedRoot, lock).catch(error => failures.push(messageOf(error)))
  // The other direction: a lock entry whose sample is no longer narrated or verified is a fault
  // too, even if its files are intact.
  if (lock.samples.some(({ no }) => !targets.has(no))) failures.push("锁文件含有非当前已核实旁白样片")
  let verified = 0
  for (const [id, texts] of targets) {
    try {
      const locked = lock.samples.find(({ no }) => no === id)
      // Thrown into the catch below, which puts the seed id in front and goes on with the next
      // version.
      if (!locked || !local.includes(id)) throw seedFault("缺少种子锁记录或本地 manifest.json")
      await verifyLockedSeed(seedRoot, locked)
      await checkSentences(id, texts, { root: seedRoot, catalog, defaults })
      // Counted only after both checks: the files fit the lock, and the seed fits the sentences.
      verified += 1
    } catch (error) {
      failures.push(`${id}: ${messageOf(error)}`)
    }
  }
  // Reached with allowEmpty off when the lock lists no samples and no version is narrated: nothing
  // else has failed, but there is still nothing to pack.
  if (!local.length && !failures.length) failures.push("本机未放样片旁白种子")

  const count = `${verified}/${targets.size}`
  if (failures.length) throw new Error([`样片旁白种子门禁失败（${count} 通过）：`, ...failures, RECOVERY].join("\n"))
  log(`样片旁白种子校验通过：${count}`)
  return { skipped: false, targets: targets.size, verified }
}

/** By seed id. */
async function narratedVersions(samples: SampleEntry[], root: string): Promise<Map<string, SampleTexts>> {
  const versions = new Map<string, SampleTexts>()
  for (const { sample, language, seedId } of seedTargets(samples)) {
    const texts = await readSampleTexts(sample, language, { root })
    // Only an explicit true makes a version narrated; one without settings text is read as an
    // empty record and left out.
    if (JSON.parse(texts.settingsText || "{}").narration === true) versions.set(seedId, texts)
  }
  return versions
}

/**
 * Prepares the storyboard as for a real work and reads the seed against the rendered board. A seed
 * that does not fit has to show itself by an error, which the caller lists under this id.
 */
async function checkSentences(id: string, texts: SampleTexts, options: Required<SeedOptions>): Promise<void> {
  const own = JSON.parse(texts.settingsText)
  // The limit on length is taken out before the settings are validated; the rest is used to
  // render.
  const { maxDurationSeconds: _, ...voiced } = narrationSeedSettings(own, options.defaults, options.catalog)
  const settings = validateSettings(voiced)
  const prepared = prepareBoardWithSettings(JSON.parse(texts.storyboardText), texts.sourceText, { ...settings })
  // What the storyboard import settles wins over the sample's own settings, as it is spread last.
  const { board } = renderBoard(prepared.board, { ...settings, ...prepared.settings })
  // The reading gets the settings as the sample states them, without the merged values. An empty
  // result means that there is no seed to read.
  if (!(await readNarrationSeed(id, board, own, options))) throw seedFault("缺少 manifest.json")
}
