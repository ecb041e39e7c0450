// Takes nothing about a film's scene code on trust: its sources are scanned again, matched with what was compiled, and
// drawn twice.

import { basename, join } from "node:path"
import { codeOf } from "../../contracts/failure.ts"
import type { TimedScene, VideoProject } from "../../contracts/film/project.ts"
import { fieldsOf, listOf } from "../../contracts/values.ts"
import { messageOf, readJson } from "../base/common.ts"
import { sha256 } from "../base/disk/digest.ts"
import { previewBundle } from "../render/renderer/preview-bundle.ts"
import { type CheckDiagnostic, type Classified, classifyDiagnostic } from "../scenes/board/style-floors.ts"
import { scanSceneCode } from "../scenes/code/scene-code.ts"
import { declaredPackages, isSceneCode, SCENE_CODE_FORBIDDEN_APIS } from "../scenes/code/scene-rules.ts"
import { codeParams, moduleSource } from "./check-context.ts"
import {
  type ComparedSample,
  checkDeterminism,
  DETERMINISM_TOLERANCE,
  type DeterminismRequest,
  isolatedRenderer,
  type RuntimeError,
  type SessionFactory,
  type Tolerance,
} from "./determinism.ts"
import type { BundleGetter } from "./film-session.ts"
import { type DimensionResult, type PerceptualReport, tally } from "./perceptual.ts"
import { type RasterAdvice, rasterRenderAdvice } from "./raster-advice.ts"

/**
 * Lets callers of the scene code check take the advice from the same module.
 */
export { rasterRenderAdvice }

/** Their geometry comes from measured page elements, and what scene code draws itself has none. */
export const SCENE_CODE_UNMEASURED_DIMENSIONS: readonly string[] = ["dwell", "occlusion", "reveal"]

/**
 * Both digests come from the compiled projection in the project, not from the source on disk, and
 * are null when there is none.
 */
type ModuleEntry = {
  module: string
  sceneIds: string[]
  sha256: string | null
  sourceSha256: string | null
  /** Of the scan. */
  findings: number
}

export type SceneCodeSection = {
  /** "unavailable": the repeat renders were not completed. */
  status: "pass" | "fail" | "unavailable"
  method: string
  tolerance: Tolerance
  forbiddenApis: readonly string[]
  modules: ModuleEntry[]
  samples: ComparedSample[]
  order: number[][]
  /**
   * This and the two ratios are null when the repeat renders were not completed, so that a missing
   * comparison cannot be taken for a difference of zero.
   */
  maxChannelDelta: number | null
  maxChangedRatio: number | null
  maxOverToleranceRatio: number | null
  diagnostics: Classified[]
  warnings: (RasterAdvice & { module: string; file: string; sceneIds: string[] })[]
  boundary: string
}

const METHOD =
  "scene-runner 隔离会话（新浏览器 + loopback 源 + CSP）两轮 renderStill，第二轮固定种子乱序；逐像素容差比较 + 源码回扫"
const BOUNDARY =
  "静态扫描、运行期 shim、CSP 与重复渲染是门禁，不是操作系统级沙箱；幕代码与宿主同页共享 React/Remotion 实例。"
const BLOCKED_HINT = "该幕渲染时被监督器中止，成片里是占位卡；修正死循环或过重计算后重新渲染。"
/**
 * The keys are also the only codes that finding accepts, so a new code cannot be used without a
 * hint.
 */
const HINTS = {
  CODE_MODULE_MISSING: "任务目录缺少幕代码源文件；重新导入 --with-code 后重渲染。",
  CODE_SOURCE_MISMATCH: "成片使用的幕代码与任务目录当前源码不同；重新渲染后再交付。",
  CODE_PROJECTION_MISSING: "project.json 缺少 code 投影；通过 render 重新编译。",
  CODE_SCENE_TIMEOUT: "重复渲染时该幕卡死并被监督器中止；修正后重新渲染。",
  CODE_REPEAT_RENDER_FAILED: "检查本机渲染依赖后重跑；未完成重复渲染不能声称幕代码确定。",
  CODE_SCENE_PERMISSION_DENIED: "幕代码尝试联网、存储、动态加载或开线程，被隔离页拒绝；去掉这些调用后重新渲染。",
  CODE_SCENE_RUNTIME_ERROR: "幕代码在渲染页报错并显示了占位卡；修正后重新渲染，占位画面不能交付。",
}

/**
 * The code and hint are written after the fields. A runtime error passed in as fields brings its
 * own code, which must not replace the one chosen here.
 */
const finding = (code: keyof typeof HINTS, fields: object): CheckDiagnostic => ({ ...fields, code, hint: HINTS[code] })

/** Nothing for a film without scene code. It throws only when there is no bundle to draw with. */
export async function checkSceneCode(
  jobDir: string,
  project: VideoProject,
  checkDir: string,
  getBundle: BundleGetter = previewBundle,
  replacement?: SessionFactory,
): Promise<SceneCodeSection | undefined> {
  const scenes = project.scenes.filter(isSceneCode)
  // Returns before a bundle is asked for, so a film without scene code needs none.
  if (!scenes.length) return undefined
  const packages = declaredPackages(join(jobDir, "scenes"))
  // A module shared by several scenes is read and scanned once.
  const names = [...new Set(scenes.map(scene => codeParams(scene).module!))]
  const usersOf = (module: string) => scenes.filter(scene => codeParams(scene).module === module)
  const modules = await Promise.all(names.map(module => checkModule(jobDir, module, usersOf(module), packages)))

  // Handed to the renderer empty and filled while it draws, so it may only be read once
  // renderTwice has finished.
  const runtimeErrors: RuntimeError[] = []
  // With a replacement the right-hand side is not evaluated: no bundle is fetched, and
  // runtimeErrors is not handed to anyone.
  const openSession =
    replacement ?? isolatedRenderer({ project, bundleDir: await getBundle(), jobId: basename(jobDir), runtimeErrors })
  const { result, findings: repeated } = await renderTwice({ project, outputDir: checkDir, openSession })
  // Brings together four sources: the scan of each module, scenes stopped during the export,
  // differences between the two renders, and errors raised on the page.
  const findings = [
    ...modules.flatMap(({ findings }) => findings),
    ...(await blockedFindings(jobDir, scenes)),
    ...repeated,
    ...runtimeFindings(runtimeErrors),
  ]
  // Renders that were not completed give "unavailable" even when other findings exist, and those
  // stay listed in the diagnostics. Otherwise one finding is enough for "fail".
  return {
    status: !result ? "unavailable" : findings.length ? "fail" : "pass",
    method: METHOD,
    tolerance: DETERMINISM_TOLERANCE,
    forbiddenApis: SCENE_CODE_FORBIDDEN_APIS,
    modules: modules.flatMap(({ entry }) => entry ?? []),
    samples: result?.samples ?? [],
    order: result?.order ?? [],
    maxChannelDelta: result?.maxChannelDelta ?? null,
    maxChangedRatio: result?.maxChangedRatio ?? null,
    maxOverToleranceRatio: result?.maxOverToleranceRatio ?? null,
    diagnostics: findings.map(found => classifyDiagnostic(found)),
    warnings: modules.flatMap(({ advice = [] }) => advice),
    boundary: BOUNDARY,
  }
}

/** The first scene that uses a module stands for all of them. */
async function checkModule(jobDir: string, module: string, scenes: TimedScene[], packages: ReadonlySet<string>) {
  const [{ id: sceneId, code: compiled }] = scenes
  const place = { module, sceneId }
  const source = await moduleSource(jobDir, module)
  // Without a source there is neither an entry nor advice, which is why the caller falls back to
  // empty lists for both.
  if (source === null) return { findings: [finding("CODE_MODULE_MISSING", place)] }

  const file = `scenes/${module}.tsx`
  const scanned = scanSceneCode(source, file, packages)
  // The scan does not know which scene uses the module, so the place is added to each of its
  // findings.
  const findings: CheckDiagnostic[] = scanned.map(({ code, hint, line, api, message }) => {
    return { code, hint, ...place, line, api, message }
  })
  const { sha256: digest = null, sourceSha256 = null } = compiled ?? {}
  // Compared only when the compilation recorded a digest. A missing projection has its own finding
  // below and would otherwise be reported twice.
  if (sourceSha256 && sourceSha256 !== sha256(source)) findings.push(finding("CODE_SOURCE_MISMATCH", place))
  if (!compiled) findings.push(finding("CODE_PROJECTION_MISSING", place))

  const sceneIds = scenes.map(({ id }) => id)
  // Assets are gathered from all scenes of the module, since each can pass it different pictures.
  const assets = scenes.flatMap(({ code }) => Object.values(code?.assets ?? {}))
  return {
    findings,
    entry: { module, sceneIds, sha256: digest, sourceSha256, findings: scanned.length },
    advice: rasterRenderAdvice(source, assets).map(advice => ({ ...advice, module, file, sceneIds })),
  }
}

/** An export blocks a scene only in its own copy of the project: what it has blocked stands in its report. */
async function blockedFindings(jobDir: string, scenes: TimedScene[]): Promise<CheckDiagnostic[]> {
  // One that cannot be read is a finding of the delivery check's own.
  const report = await readJson(join(jobDir, "report.json")).catch(() => null)
  const stopped = listOf(report?.sceneCode?.runtime?.blocked).map(fieldsOf)
  return scenes.flatMap(({ id: sceneId, code: compiled }) => {
    // A record in the project itself comes first, then the one with the same scene id in the
    // export's report. A scene with neither gives no finding.
    const blocked = compiled?.blocked ?? stopped.find(record => record.sceneId === sceneId)
    if (!blocked) return []
    const [code, message] = [String(blocked.code), String(blocked.message)]
    return [{ code, hint: BLOCKED_HINT, sceneId, module: compiled?.module, message }]
  })
}

/**
 * A failed render becomes a finding with a null result instead of an exception, so the results of
 * the scan still reach the report.
 */
async function renderTwice(request: DeterminismRequest) {
  try {
    const result = await checkDeterminism(request)
    return { result, findings: result.samples.filter(({ consistent }) => !consistent).map(differenceFinding) }
  } catch (error) {
    // A timeout keeps its code because its hint points at the scene. Any other failure is put down
    // to the rendering as a whole.
    const code = codeOf(error) === "CODE_SCENE_TIMEOUT" ? "CODE_SCENE_TIMEOUT" : "CODE_REPEAT_RENDER_FAILED"
    const { sceneId, module } = (error ?? {}) as { sceneId?: string; module?: string }
    // The message is cut to 300 characters. The module is named only together with a scene.
    const fields = { message: messageOf(error).slice(0, 300), ...(sceneId && { sceneId, module }) }
    return { result: null, findings: [finding(code, fields)] }
  }
}

function differenceFinding(sample: ComparedSample): CheckDiagnostic {
  const { sceneId, module, frame, files, maxChannelDelta, changedRatio, overToleranceRatio } = sample
  // The fields are picked by name, so a field added to the samples later does not slip into the
  // diagnostics.
  const measured = { sceneId, module, frame, files, maxChannelDelta, changedRatio, overToleranceRatio }
  return { code: "CODE_NONDETERMINISTIC", hint: nondeterminismHint(sample), ...measured }
}

export function nondeterminismHint({
  maxChannelDelta,
  overToleranceRatio,
  files,
}: Pick<ComparedSample, "maxChannelDelta" | "overToleranceRatio" | "files">): string {
  // Three decimals keep small shares visible: one pixel in 400 is a ratio of 0.0025 and reads
  // 0.250.
  const percent = (overToleranceRatio * 100).toFixed(3)
  return [
    `同一帧两次渲染超出容差（最大通道差 ${maxChannelDelta}，超容差像素 ${percent}%）；请对照 ${files.join(" 与 ")}。`,
    "检查随机数、时钟、定时器、页面状态与素材加载；也可能是图片缩放、混合模式或滤镜的栅格差异，像素比较本身不能确定根因。",
    "JPEG 可另存 PNG/WebP 对照；混合层可移出 transform 运镜容器，滤镜可离线预合成后复测。不要只因出现这些写法就认定画面有误。",
  ].join("")
}

function runtimeFindings(errors: RuntimeError[]): CheckDiagnostic[] {
  // Both rounds draw the same scenes, so the same error can arrive twice. Scene, code and message
  // together make the key, and different messages from one scene remain separate findings.
  const distinct = new Map(errors.map(error => [JSON.stringify([error.sceneId, error.code, error.message]), error]))
  // Apart from a refused permission, each error is reported under the general runtime code, with
  // its own message kept.
  return [...distinct.values()].map(error =>
    finding(error.code === "CODE_SCENE_PERMISSION_DENIED" ? error.code : "CODE_SCENE_RUNTIME_ERROR", error),
  )
}

/**
 * Corrects a finished report, so it has to run after runPerceptualChecks. It builds new objects
 * and leaves the report it was given unchanged.
 */
export function markSceneCodeUnmeasured(perceptual: PerceptualReport, project: VideoProject): PerceptualReport {
  const sceneIds = project.scenes.filter(isSceneCode).map(({ id }) => id)
  if (!sceneIds.length) return perceptual
  const dimensions = perceptual.dimensions.map((result): DimensionResult => {
    if (!SCENE_CODE_UNMEASURED_DIMENSIONS.includes(result.id)) return result
    // Existing skips are kept, and the scenes concerned are named in one added record.
    const skips = [...result.skips, { reason: "CODE_SCENE_UNMEASURED", sceneIds }]
    // A pass based on the other scenes would claim too much, so it becomes a skip. A failure that
    // was measured still stands.
    return { ...result, status: result.status === "fail" ? "fail" : "skip", skips }
  })
  // The counts, pass and complete are taken afresh from the changed dimensions; the schema version
  // is carried over.
  return { ...perceptual, ...tally(dimensions) }
}
