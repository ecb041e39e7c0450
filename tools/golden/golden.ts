// Guards the pixels that are drawn around scene code (captions, transitions, outros) against stored stills.
import { copyFile, mkdir, rm } from "node:fs/promises"
import { dirname, join } from "node:path"
import type { Rect } from "../../picture/components/layout.ts"
import { messageOf, readJson, writeJson } from "../../service/base/common.ts"
import { appDir, bundleDir, lockDir } from "../../service/base/disk/paths.ts"
import { exclusive } from "../../service/base/processes/processing-lock.ts"
import {
  ensureBrowser,
  openRendererBrowser,
  type RenderBrowser,
  renderStill,
  selectComposition,
} from "../../service/render/renderer/electron-renderer.ts"
import { buildRenderBundle } from "../../service/render/renderer/render-bundle.ts"
import { comparePngFiles, videoSlotMasks } from "./compare-stills.ts"
import {
  goldenDir,
  goldenEnv,
  goldenOutputDir,
  pathExists,
  pendingFile,
  pendingGoldenFrames,
} from "./golden-folders.ts"
import { type GoldenProject, loadGoldenProjects, selectGoldenProjects } from "./golden-projects.ts"

export { codeFixturesDir, findGoldenBaselineFiles } from "./golden-folders.ts"
export {
  comparePngFiles,
  goldenDir,
  goldenEnv,
  goldenOutputDir,
  loadGoldenProjects,
  pathExists,
  pendingGoldenFrames,
  selectGoldenProjects,
  videoSlotMasks,
}

/**
 * The largest share of pixels that may differ to the eye. A share of exactly 0.01 still passes, as
 * hasFailed asks for more.
 */
export const MAX_DIFFERENCE_RATIO = 0.01
/**
 * Stills are drawn at a quarter of each side, so 1080 becomes 270. Baselines have to be captured
 * again if this changes, because a picture of another size fails.
 */
export const GOLDEN_SCALE = 0.25
const BROWSER_LIMIT_MS = 180_000

type GoldenOptions = { capture?: boolean; force?: boolean; strict?: boolean; only?: string[] }
/**
 * Where one frame lies on both sides. Still adds what only the run needs: the name, which is also
 * the key in pending.json, and the masks in scaled pixels.
 */
type Place = { id: string; frame: number; baselineFile: string; actualFile: string }
type Still = Place & { name: string; masks: Rect[] }
export type GoldenComparison = Place & Awaited<ReturnType<typeof comparePngFiles>>

export class GoldenBrowserUnavailableError extends Error {
  override name = "GoldenBrowserUnavailableError"
}

/** It checks the installed browser, and never downloads one. */
export async function ensureGoldenBrowser(): Promise<void> {
  const limit = AbortSignal.timeout(BROWSER_LIMIT_MS)
  // The race ends the waiting and not the work, since ensureBrowser is given no signal. Its
  // outcome after the limit is ignored.
  const expired = new Promise<never>((_, reject) => limit.addEventListener("abort", () => reject(limit.reason)))
  try {
    const { path, version } = await Promise.race([ensureBrowser(), expired])
    console.log(`${path} ${version}`)
  } catch (cause) {
    const message = `Remotion Headless Shell 安装/校验失败：ensureBrowser；${messageOf(cause)}`
    // The type of its own lets a caller tell a browser that cannot be had from a picture that
    // differs. The first error stays reachable as the cause.
    throw new GoldenBrowserUnavailableError(message, { cause })
  }
}

/**
 * Renders the selected projects, then either stores the stills as baselines or compares them. The
 * cheap refusals come first, before a browser is checked or opened. Capturing, or finding no
 * baselines without strict, returns an empty list, which main counts as success.
 */
export async function runGolden({ capture, force, strict, only }: GoldenOptions = {}): Promise<GoldenComparison[]> {
  const start = performance.now()
  if (force && !capture) throw new Error("--force 必须与 --capture 一起使用")
  if (!capture && !(await pathExists(goldenDir()))) {
    const notice = `黄金帧环境 ${goldenEnv()}：该环境尚无基线，用 --capture 生成（${goldenDir()}）`
    if (strict) throw new Error(notice)
    console.log(notice)
    return []
  }
  const projects = selectGoldenProjects(await loadGoldenProjects(), only)
  const pending = await pendingGoldenFrames()
  await ensureGoldenBrowser()
  // A lock that is already there ends the run with an error here, before exclusive is entered and
  // before renderAll clears the output folder.
  if (await pathExists(lockDir())) throw new Error(`检测到渲染锁，黄金帧未启动：${lockDir()}`)
  return exclusive(async () => {
    // The outros need WebGL, and the other pictures are the same with it.
    const browser = await openRendererBrowser("chrome", { chromiumOptions: { gl: "angle" } })
    // The browser is closed whether rendering succeeds or throws, and before any file is compared
    // or copied.
    const stills = await renderAll(projects, browser).finally(() => browser.close({ silent: true }))
    if (!capture) return compareAll(stills, pending, start)
    await captureAll(stills, pending, force)
    return []
  })
}

async function renderAll(projects: GoldenProject[], browser: RenderBrowser): Promise<Still[]> {
  // Clears the stills and diff pictures of the last run, so that what lies here afterwards belongs
  // to this one.
  await rm(goldenOutputDir(), { recursive: true, force: true })
  await mkdir(goldenOutputDir(), { recursive: true })
  const bundles = new Map<string, string>()
  const stills: Still[] = []
  for (const { id, project, publicRoot, source, frames, brandOutroRender } of projects) {
    console.log(`${id}: source=${source}`)
    const output = join(bundleDir(), `golden-${source}`)
    // Projects with the same publicRoot share one bundle, so the first of them builds it and the
    // others take its address from the map.
    const serveUrl = bundles.get(publicRoot) ?? (await buildRenderBundle({ root: appDir(), output, publicRoot }))
    bundles.set(publicRoot, serveUrl)
    const inputProps = { project, ...(brandOutroRender && { brandOutroRender }) }
    const page = { serveUrl, inputProps, browser }
    const composition = await selectComposition({ ...page, id: "DocumentVideo" })
    // The masks are laid over the scaled picture, so they are worked out from the rounded scaled
    // size and not from that of the composition.
    const [width, height] = [composition.width, composition.height].map(side => Math.round(side * GOLDEN_SCALE))
    for (const frame of frames) {
      const name = `${id}/${frame}.png`
      // The same relative name on both sides pairs a still with its baseline, as in
      // captions-square/100.png.
      const [actualFile, baselineFile] = [join(goldenOutputDir(), name), join(goldenDir(), name)]
      await renderStill({ ...page, composition, frame, scale: GOLDEN_SCALE, imageFormat: "png", output: actualFile })
      stills.push({ id, frame, name, actualFile, baselineFile, masks: videoSlotMasks(project, width, height) })
    }
  }
  return stills
}

/**
 * Copies stills to the baselines, leaves existing ones alone unless forced, and then brings
 * pending.json up to date.
 */
async function captureAll(stills: Still[], pending: string[], force?: boolean): Promise<void> {
  let captured = 0
  for (const { name, actualFile, baselineFile } of stills) {
    await mkdir(dirname(baselineFile), { recursive: true })
    const stays = !force && (await pathExists(baselineFile))
    if (!stays) await copyFile(actualFile, baselineFile)
    captured += Number(!stays)
    console.log(`${name}: ${stays ? "保留已有基线" : "已采集"}`)
  }
  // Fails only when each still already had its baseline. With three stills and two baselines, one
  // is captured and the run succeeds.
  if (!captured && !force)
    throw new Error(`黄金帧环境 ${goldenEnv()} 没有缺失基线；拒绝覆盖，请显式使用 --capture --force`)
  // Whatever was rendered now has a baseline, new or old, so it leaves the list. Frames of
  // projects that were not selected stay pending.
  const frames = pending.filter(name => !stills.some(still => still.name === name))
  // The other fields of the record are kept and only frames is replaced. Once no frame is left,
  // the file itself goes.
  if (frames.length) await writeJson(pendingFile(), { ...(await readJson(pendingFile())), frames })
  else if (pending.length) await rm(pendingFile())
  const places = `基线 ${goldenDir()}；实际帧 ${goldenOutputDir()}`
  console.log(`黄金帧采集：环境 ${goldenEnv()}；新增 ${captured}/${stills.length} 帧；${places}`)
}

async function compareAll(stills: Still[], pending: string[], start: number): Promise<GoldenComparison[]> {
  const comparisons: GoldenComparison[] = []
  // Taking name and masks out leaves just the fields of Place, which go into the comparison.
  for (const { name, masks, ...place } of stills) {
    const { actualFile, baselineFile } = place
    if (!(await pathExists(baselineFile))) {
      // A missing baseline is excused only if pending.json lists it. Otherwise a deleted picture
      // would pass unnoticed.
      if (!pending.includes(name)) throw new Error(`缺少黄金帧基准：${baselineFile}`)
      console.log(`${name}: 待该环境采集（pending.json），未比对`)
      continue
    }
    // The diff picture lies beside the still: 100.png gives 100.diff.png.
    const found = await comparePngFiles(actualFile, baselineFile, actualFile.replace(/png$/, "diff.png"), masks)
    const perceived = `${found.differencePixels}/${found.totalPixels} 像素 (${(found.differenceRatio * 100).toFixed(4)}%)`
    console.log(`${name}: 差异 ${perceived}；RGBA 严格差异 ${found.exactDifferencePixels}/${found.totalPixels}`)
    comparisons.push({ ...place, ...found })
  }
  const { length } = comparisons
  // Counts with the strict rule whatever the options say, so the summary shows exact matches even
  // in a tolerant run. Pending frames are in neither number.
  const exact = comparisons.filter(one => !hasFailed(one, true)).length
  // The clock was started at the top of runGolden, so the time includes bundling and rendering.
  const seconds = ((performance.now() - start) / 1000).toFixed(3)
  console.log(`黄金帧：${length} 帧；RGBA 完全一致 ${exact}/${length}；耗时 ${seconds}s`)
  return comparisons
}

/**
 * A different size fails in both modes. Strict also fails on a single pixel whose bytes differ
 * outside the masks.
 */
const hasFailed = (one: GoldenComparison, strict?: boolean) =>
  !one.dimensionsMatch || one.differenceRatio > MAX_DIFFERENCE_RATIO || (strict && one.exactDifferencePixels > 0)

function readOptions(args: readonly string[]): GoldenOptions {
  const only: string[] = []
  const flags = [...args]
  // Each turn cuts the flag and its value out and searches again, so --only a,b --only c gives a,
  // b and c. What remains can then be checked as plain flags.
  for (let at = flags.indexOf("--only"); at >= 0; at = flags.indexOf("--only")) {
    const [, list] = flags.splice(at, 2)
    if (!list || list.startsWith("--")) throw new Error("--only 需要逗号分隔的黄金帧 ID")
    only.push(...list.split(",").filter(Boolean))
  }
  const unknown = flags.filter(flag => !["--capture", "--update", "--force", "--strict"].includes(flag))
  if (unknown.length) throw new Error(`未知参数：${unknown.join(" ")}`)
  const has = (name: string) => flags.includes(`--${name}`)
  // Both --capture and --update ask for a capture.
  return { capture: has("capture") || has("update"), force: has("force"), strict: has("strict"), only }
}

export async function main(args: string[]): Promise<number> {
  try {
    const options = readOptions(args)
    // One failed comparison is enough for exit code 1. Errors thrown on the way, bad options
    // included, are printed and give 1 as well.
    return (await runGolden(options)).some(one => hasFailed(one, options.strict)) ? 1 : 0
  } catch (error) {
    console.error(messageOf(error))
    return 1
  }
}
