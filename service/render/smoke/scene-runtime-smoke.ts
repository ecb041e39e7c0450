// A scene that compiles can still fail when it runs: each one is drawn once, at its middle frame, right after a compile.
// One frame proves only what it executed.
import { mkdir, mkdtemp, rm } from "node:fs/promises"
import { join } from "node:path"
import type { TimedScene, VideoProject } from "../../../contracts/film/project.ts"
import { isSceneCode } from "../../scenes/code/scene-code.ts"
import type { SceneEvidence } from "../sandbox/scene-runner.ts"
import { ERROR_LINE } from "../sandbox/scene-watch.ts"
import { type CheckedCode, type RuntimeFinding, runtimeFinding } from "./runtime-finding.ts"
import { openSmokeCache, smokeKey } from "./smoke-cache.ts"
import { type Attempt, type Failure, loadSmokeTools, openSmokeStage, type SmokeTools } from "./smoke-stage.ts"

export { sceneCodeOriginalPosition } from "./source-position.ts"

/**
 * Executed is also true for a cached result, and false for a blocked scene or a check that broke
 * down. Only the latter carries an error; faults of the scene go to runtimeErrors.
 */
type CheckedScene = {
  sceneId: string
  module: string | null
  frame: number
  ok: boolean
  executed: boolean
  cached?: true
  /** Why the scene could not be checked. */
  error?: { code: string; message: string }
  framePath?: string
}

type SmokeResult = {
  ok: boolean
  /** Every scene was executed, now or before. */
  runtimeChecked: boolean
  checkedScenes: CheckedScene[]
  runtimeErrors: RuntimeFinding[]
  sessions: SceneEvidence[]
}

export type SmokeOptions = {
  jobId: string
  jobDir: string
  publicDir: string
  /** Leaves the pictures in the work's folder. */
  keepFrames?: boolean
  signal?: AbortSignal
}

const UNAVAILABLE = "SCENE_RUNTIME_SMOKE_UNAVAILABLE"
const PAGE_CLOSE_FAILED = "SCENE_SMOKE_PAGE_CLOSE_FAILED"

/**
 * Checks the scenes one after another and returns their findings. A breakdown of the check itself
 * is thrown instead, with everything gathered so far attached to it.
 */
export async function smokeSceneCodeProject(
  project: VideoProject,
  options: SmokeOptions,
  replaced: Partial<SmokeTools> = {},
): Promise<SmokeResult> {
  const { jobDir, publicDir, keepFrames = false, signal } = options
  const result: SmokeResult = { ok: true, runtimeChecked: true, checkedScenes: [], runtimeErrors: [], sessions: [] }
  const scenes = project.scenes.filter(scene => scene.code || isSceneCode(scene))
  // A film without scene code passes here, before any tool is loaded or folder made.
  if (!scenes.length) return result

  const tools: SmokeTools = { ...(await loadSmokeTools()), ...replaced }
  const { electronRendererIdentity } = await import("../renderer/electron-renderer.ts")
  const renderer = electronRendererIdentity()
  await mkdir(jobDir, { recursive: true })
  // The folder lies inside jobDir, next to the cache, so that a finished cache entry can be moved
  // over by a rename.
  const folder = await mkdtemp(join(jobDir, ".scene-runtime-smoke-"))
  // The stage is handed the result's own sessions array, so what it adds there is in the result
  // without copying.
  const stage = openSmokeStage({ tools, project, options, isInShell: renderer !== null, sessions: result.sessions })
  let infrastructure: Failure | null = null

  // Answers whether the next scene may still be checked, not whether this one passed.
  const check = async (scene: TimedScene, index: number): Promise<boolean> => {
    const { code } = scene
    const module = moduleOf(scene)
    // The middle of frames 0 to duration - 1, rounded down: 12 frames give 5, one frame gives 0.
    // The lower bound turns the -1 of an empty scene into 0.
    const frame = Math.max(0, Math.floor((scene.durationInFrames - 1) / 2))
    const checked: CheckedScene = { sceneId: scene.id, module, frame, ok: true, executed: false }
    // Entered before the outcome is known; the lines below change this same object.
    result.checkedScenes.push(checked)
    const place: CheckedCode = { sceneId: scene.id, module, src: code?.src, publicDir }
    if (!code || code.blocked) {
      const missing = { code: "CODE_SCENE_MISSING", message: "本幕缺少编译后的 code 投影" }
      result.runtimeErrors.push(await runtimeFinding(code?.blocked ?? missing, place))
      checked.ok = false
      return true
    }

    const cache = openSmokeCache({ jobDir, folder, signal, key: smokeKey(project, scene, renderer) })
    // The cache holds findings but no pictures, so a caller who wants the pictures has every scene
    // drawn again.
    const known = keepFrames ? null : await cache.read()
    if (known) {
      // The line may have moved in the source since, while the bundle stayed the same.
      for (const finding of known) result.runtimeErrors.push(await runtimeFinding(finding, place))
      // An empty stored list means that the scene passed; null would have meant that nothing is
      // known.
      Object.assign(checked, { ok: known.length === 0, executed: true, cached: true })
      return true
    }

    const output = join(folder, `${index}.png`)
    const attempt = await stage.draw(scene, frame, output)
    const { failure, session } = attempt
    if (failure && isInfrastructure(attempt, code.src)) {
      const { code: cause = UNAVAILABLE, message } = failure
      Object.assign(checked, { ok: false, error: { code: cause, message } })
      // The first breakdown is the one thrown at the end; later ones show only in their scene's
      // entry.
      infrastructure ??= failure
      // Without a session, or with a page that would not close, the loop ends and the remaining
      // scenes get no entry. After other breakdowns the next scene is still tried.
      return session !== null && cause !== PAGE_CLOSE_FAILED
    }
    const findings = await findingsOf(attempt, place)
    checked.ok = findings.length === 0
    checked.executed = true
    if (keepFrames && !failure) checked.framePath = output
    result.runtimeErrors.push(...findings)
    // What fails for want of a file works as soon as the file is there, while the scene stays the same.
    const lacksFile = Boolean(attempt.evidence?.requests?.denied.length)
    if (checked.ok || !lacksFile) await cache.write(findings)
    return true
  }

  try {
    for (const [index, scene] of scenes.entries()) {
      signal?.throwIfAborted()
      if (!(await check(scene, index))) break
    }
  } finally {
    // The stage closes before the folder goes, because its pictures are drawn into it. Cancelling
    // removes them even when they were to be kept.
    await stage.close()
    if (!keepFrames || signal?.aborted) await rm(folder, { recursive: true, force: true })
  }

  const { checkedScenes, runtimeErrors, sessions } = result
  if (infrastructure) {
    const { code = UNAVAILABLE } = infrastructure as Failure
    const details = { code, scope: "infrastructure", runtimeChecked: false, checkedScenes, runtimeErrors, sessions }
    // The same error object is thrown on, so its message and stack survive. An error without a
    // code, such as a plain one for a full disk, gets the general one.
    throw Object.assign(infrastructure, details)
  }
  // A blocked scene makes both values false: it has a finding and was not executed.
  return { ...result, ok: !runtimeErrors.length, runtimeChecked: checkedScenes.every(({ executed }) => executed) }
}

const moduleOf = ({ code, component }: TimedScene): string | null =>
  code?.module ?? (component?.params as { module?: string } | undefined)?.module ?? null

/** Whether a failure says nothing about the scene's code. */
function isInfrastructure({ failure, session, evidence }: Attempt, src: string): boolean {
  // A failed page close or a missing session is never blamed on the scene. Otherwise the scene is
  // at fault if the session reported an error or was terminated, if the code begins with
  // CODE_SCENE_, or if the stack names the bundle.
  const code = String(failure?.code ?? "")
  if (code === PAGE_CLOSE_FAILED || !session) return true
  const isReported = evidence !== null && (evidence.errors.length > 0 || evidence.termination !== null)
  return !isReported && !code.startsWith("CODE_SCENE_") && !String(failure?.stack ?? "").includes(src)
}

async function findingsOf({ failure, evidence, logs }: Attempt, place: CheckedCode): Promise<RuntimeFinding[]> {
  const { termination } = evidence ?? {}
  const errors: unknown[] = [...(evidence?.errors ?? [])]
  if (failure) errors.push(failure)
  else if (termination) errors.push({ ...termination, message: "幕代码运行被监督器中止" })
  for (const { text } of logs) {
    if (!text?.startsWith(ERROR_LINE)) continue
    try {
      errors.push(JSON.parse(text.slice(ERROR_LINE.length)))
    } catch {
      // Scene code can write such a line itself.
    }
  }

  const findings = new Map<string, RuntimeFinding>()
  for (const error of errors) {
    const finding = await runtimeFinding(error, place, logs)
    const key = JSON.stringify([finding.runtimeCode, finding.message])
    const known = findings.get(key)
    if (!known || (known.line === null && finding.line !== null)) findings.set(key, finding)
  }
  return [...findings.values()]
}
