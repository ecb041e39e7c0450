// Reads the compositions of a packed project. That means running its code, so it happens on a supervised render page.
import { tmpdir } from "node:os"
import { join } from "node:path"
import { setTimeout as delay } from "node:timers/promises"
import { sceneErrorInWords } from "../../../contracts/code/scene-errors.ts"
import { codeOf, sentenceOf } from "../../../contracts/failure.ts"
import { isRecord } from "../../../contracts/values.ts"
import { messageOf } from "../../base/common.ts"
import { appDir } from "../../base/disk/paths.ts"
import { inTemporaryFolder } from "../../base/disk/pending.ts"
import { isElectronRenderer, renderStill } from "../../render/renderer/electron-renderer.ts"
import { previewBundle } from "../../render/renderer/preview-bundle.ts"
import { resolveRenderPaths } from "../../render/renderer/render-paths.ts"
import { startSpareBrowser } from "../../render/renderer/spare-browser.ts"
import { resolveLimits } from "../../render/sandbox/scene-limits.ts"
import { openSceneRunner, type SceneEvidence } from "../../render/sandbox/scene-runner.ts"
import { METADATA_FORMAT, type MetadataProps, writeMetadataFilm } from "./metadata-film.ts"
import type { CompositionRecord, MetadataDiagnostic, MetadataPhase } from "./page/metadata-page.ts"
import type { InspectionReport } from "./remotion-inspect.ts"
import type { PackedProject, PackResult } from "./remotion-pack.ts"

/**
 * Durations are in milliseconds. Those left out get their defaults in runPage.
 */
type MetadataOptions = Partial<MetadataProps> & {
  browserExecutable?: string
  stallMs?: number
  timeoutMs?: number
  settleMs?: number
}

type Answer = { compositions: CompositionRecord[]; diagnostics: MetadataDiagnostic[] }
/**
 * `runtimeChecked` turns true once a runner is open, and `runtime` is filled in when it closes.
 * Both stay at their first values when the project wasn't packed.
 */
type Evidence = { runtimeChecked: boolean; isolation: string; runtime: SceneEvidence | null; elapsedMs: number }

export type MetadataReport = InspectionReport & { metadata: Evidence }
/** Compositions that could be read are there also when others failed. */
type MetadataResult = Answer & { ok: boolean; report: MetadataReport }

/**
 * The tools that runPage works with. A caller can replace single ones through the third parameter
 * of readExternalRemotionMetadata; the rest stay as they are here.
 */
const INSTALLED = { previewBundle, renderStill, openSceneRunner, resolveRenderPaths }
type MetadataTools = typeof INSTALLED

/**
 * The space at the end belongs to the mark: readLine cuts off exactly this length and parses the
 * rest as JSON.
 */
const LINE = "QUENLOMIR_EXTERNAL_METADATA "
/** The watchdog looks every 100 ms. */
const STALL_MARGIN_MS = 200
/** A project may hold the frame until one of its pictures is drawn, which never happens here. */
const AFTER_ANSWER_MS = 1000

/**
 * Changed by readLine while the page runs. It lives outside runPage, so that after a throw
 * `stopped` can still tell which phase was under way and which compositions had arrived.
 */
type Reading = {
  name: string
  current: MetadataPhase
  /** By their places in the project's list, as they come. */
  read: Map<number, CompositionRecord>
  answer?: Answer
  evidence: Evidence
}

/** For a caller that knows of a reading ahead of time. The desktop's windows need no start. */
export function expectMetadataReading(): void {
  if (!isElectronRenderer()) startSpareBrowser({ browserExecutable: resolveRenderPaths(appDir()).browserExecutable })
}

/** Whatever goes wrong comes back as a diagnostic. */
export async function readExternalRemotionMetadata(
  packed: PackResult,
  options: MetadataOptions = {},
  replaced: Partial<MetadataTools> = {},
): Promise<MetadataResult> {
  const startedAt = performance.now()
  const isolation = "loopback-origin + csp + supervised-browser"
  const evidence: Evidence = { runtimeChecked: false, isolation, runtime: null, elapsedMs: 0 }
  // Built on demand, because `evidence` is still being filled while the page runs and the elapsed
  // time is only known at the end. The optional access lets even a missing `packed` come back as a
  // diagnostic.
  const result = (answer: Answer): MetadataResult => ({
    ok: answer.diagnostics.length === 0,
    ...answer,
    report: { ...packed?.report, metadata: { ...evidence, elapsedMs: Math.round(performance.now() - startedAt) } },
  })
  if (!packed?.ok || !packed.code?.trim()) {
    return result(failed("EXTERNAL_METADATA_COMPILE_REQUIRED", "先成功编译外部 Remotion 工程，再读取元数据。"))
  }
  const entry = packed.report?.entry
  const name = (typeof entry === "string" ? entry : entry?.file) ?? "external-project"
  const reading: Reading = { name, current: { phase: "import", compositionId: null }, read: new Map(), evidence }
  // The public folder is made inside a temporary folder that serves this one reading. Everything
  // that runPage throws, timeouts included, ends in `stopped`, so the caller gets an answer
  // instead of a rejection.
  const answer = await inTemporaryFolder(join(tmpdir(), "quenlomir-external-metadata-"), folder =>
    runPage(reading, packed, join(folder, "public"), options, { ...INSTALLED, ...replaced }),
  ).catch(error => stopped(reading, error))
  return result(answer)
}

async function runPage(
  reading: Reading,
  packed: PackedProject,
  publicRoot: string,
  options: MetadataOptions,
  tools: MetadataTools,
): Promise<Answer> {
  const { inputProps = {}, propsByComposition = {}, chosen, othersMs, timeoutMs = 30_000, settleMs = 3000 } = options
  // The default stays under the sandbox's own stall limit by the margin above, to make up for the
  // time between two looks of the watchdog.
  const { stallMs = resolveLimits({}).stallMs - STALL_MARGIN_MS } = options
  // Must come before the runner, which needs the film's job id and description to serve the site.
  const film = await writeMetadataFilm(packed, publicRoot, reading.name, {
    inputProps,
    propsByComposition,
    chosen,
    othersMs,
  })
  const paths = tools.resolveRenderPaths(appDir())
  const browserExecutable = options.browserExecutable ?? paths.browserExecutable
  const site = { bundleDir: await tools.previewBundle(), publicRoot, jobId: film.jobId, project: film.described }
  const limits = { stallMs, timeoutMs, settleMs }
  // Opened outside the `try`: if this fails there is no runner to close, and `runtimeChecked`
  // stays false.
  const runner = await tools.openSceneRunner({ ...site, ...limits, externalNetwork: true, browserExecutable })
  reading.evidence.runtimeChecked = true
  try {
    const props = { project: film.project }
    // Draws a single frame only to get the project's code running; the result comes through the
    // browser log, not through a picture.
    await runner.run(
      ({ onBrowserLog, cancelSignal }) =>
        new Promise((done, fail) => {
          const drawing = tools.renderStill({
            ...paths,
            browserExecutable,
            browser: runner.browser,
            port: runner.frameProxyPort,
            serveUrl: runner.serveUrl,
            composition: { id: "DocumentVideo", ...METADATA_FORMAT, durationInFrames: 1, defaultProps: props, props },
            inputProps: props,
            frame: 0,
            output: null,
            imageFormat: "png",
            logLevel: "error",
            timeoutInMilliseconds: timeoutMs,
            cancelSignal,
            onBrowserLog(log) {
              onBrowserLog(log)
              // The promise ends with the drawing or a second after the answer, whichever is
              // first; settling it again later has no effect. The wait gives a frame that is about
              // to finish the chance to do so, and its timer doesn't keep the process alive.
              if (readLine(reading, log.text)) void delay(AFTER_ANSWER_MS, null, { ref: false }).then(done)
            },
          })
          drawing.then(done, fail)
        }),
    )
    return checkedAnswer(reading, runner.evidence)
  } finally {
    // Runs before the caller's catch, so a reading that timed out carries the runner's evidence
    // too.
    reading.evidence.runtime = await runner.close()
  }
}

/** True for the answer. The project's code may write such lines too, so nothing in one is taken for granted. */
function readLine(reading: Reading, text: unknown): boolean {
  if (typeof text !== "string" || !text.startsWith(LINE)) return false
  let line: unknown
  try {
    line = JSON.parse(text.slice(LINE.length))
  } catch {
    return false
  }
  if (!isRecord(line)) return false
  const { kind, phase, compositionId, place, composition, compositions, diagnostics } = line
  if (kind === "phase" && typeof phase === "string") {
    reading.current = { phase, compositionId: typeof compositionId === "string" ? compositionId : null }
  }
  if (kind === "composition" && typeof place === "number" && isRecord(composition)) {
    reading.read.set(place, composition as CompositionRecord)
  }
  if (kind !== "result" || !Array.isArray(compositions) || !Array.isArray(diagnostics)) return false
  // Entries that aren't records are dropped, and a message of any type is made a string before it
  // is put into words.
  reading.answer = {
    compositions: compositions.filter(isRecord) as CompositionRecord[],
    diagnostics: (diagnostics.filter(isRecord) as MetadataDiagnostic[]).map(diagnostic => ({
      ...diagnostic,
      message: sceneErrorInWords(String(diagnostic.message)),
    })),
  }
  return true
}

/**
 * Turns a run that ended normally into an answer. Refused requests matter only if the page
 * reported no trouble of its own, because its diagnostics name the composition concerned. The
 * compositions that were read stay in either case.
 */
function checkedAnswer({ answer, current }: Reading, evidence?: SceneEvidence): Answer {
  if (!answer) return failed("EXTERNAL_METADATA_NO_RESULT", "隔离页没有返回元数据；检查工程模块加载错误。", current)
  const denied = evidence?.errors?.filter(({ code }) => code === "CODE_SCENE_PERMISSION_DENIED") ?? []
  if (!denied.length || answer.diagnostics.length) return answer
  const message = denied.some(({ directive }) => directive === "connect-src")
    ? "元数据请求超出允许范围；只允许会话副本和公网 HTTPS 资源。"
    : "元数据代码触发隔离页权限限制。"
  return { ...answer, diagnostics: failed("EXTERNAL_METADATA_PERMISSION_DENIED", message).diagnostics }
}

/** What was read before the stop counts. */
function stopped({ name, current, read }: Reading, error: unknown): Answer {
  // Compositions may arrive out of order, so they are sorted by number of place: arrivals at 2 and
  // then 0 come out as 0, 2, and the gap at 1 is simply missing.
  const compositions = [...read].sort(([a], [b]) => a - b).map(([, composition]) => composition)
  const runtimeCode = codeOf(error)
  const fields = { ...current, source: name, runtimeCode, ...sentenceOf(error) }
  // Two codes mean that time ran out, one from the supervisor and one from the renderer. Any other
  // error keeps its own message instead of being called a timeout.
  if (runtimeCode !== "CODE_SCENE_TIMEOUT" && runtimeCode !== "SCENE_RENDER_TIMEOUT") {
    const hint = "检查外部工程与本机渲染环境。"
    return { ...failed("EXTERNAL_METADATA_ERROR", messageOf(error), { ...fields, hint }), compositions }
  }
  const message = `外部工程 ${current.compositionId ?? name} 的 ${current.phase} 超时，监督器已中止读取。`
  const hint = "检查死循环或未完成的异步工作，将耗时计算移出元数据函数。"
  return { ...failed("EXTERNAL_METADATA_TIMEOUT", message, { ...fields, hint }), compositions }
}

/**
 * `fields` is spread last and so may add a phase, a source or a hint. Callers that have
 * compositions to keep put them over the empty list.
 */
const failed = (code: string, message: string, fields: Partial<MetadataDiagnostic> = {}): Answer => ({
  compositions: [],
  diagnostics: [{ code, severity: "error", message, ...fields }],
})
