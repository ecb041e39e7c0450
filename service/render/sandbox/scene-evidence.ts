// What render sessions bring back, and the summary that a production keeps of it.
import type { VideoProject } from "../../../contracts/film/project.ts"
import { type RenderNetworkAudit, summarizeRenderNetwork } from "./render-network-guard.ts"
import { SCENE_RUNNER_CSP, type SceneRequests } from "./scene-server.ts"
import type { SceneLimits, SceneReports, SceneTrigger, StopCause } from "./scene-watch.ts"

type SceneTermination = Omit<StopCause, "since"> & {
  trigger: SceneTrigger
  code: string
  module: string | null
  /** From the opening of the session. */
  detectedMs: number
  stalledForMs: number | null
  /** These three from the detection. */
  killedMs: number | null
  reapedMs: number | null
  settledMs: number | null
  membersRemaining: number | null
  strayBrowsersKilled: number
  profileRemoved: boolean | null
}

export type SceneEvidence = SceneReports & {
  origin: string
  csp: string
  frameProxyPort: number
  wasm: boolean
  /** Only for outside projects. */
  network?: RenderNetworkAudit
  browser: {
    backend?: string
    pgid: number | null
    profileIsTemporary: boolean
    membersAtOpen: number | null
  }
  limits: SceneLimits
  termination: SceneTermination | null
  requests: SceneRequests
  closed: { membersRemaining: number | null; profileRemoved: boolean | null } | null
  captures: Record<string, unknown> | null
}

/**
 * Applies to the refusals of all sessions together, in the order of the sessions.
 */
const MAX_DENIED = 50

/** Draws a card in place of the scene that stopped a render; false when the error names none that still runs. */
export function blockTimedOutScene(project: Pick<VideoProject, "scenes">, error: unknown): boolean {
  // Anything may have been thrown. Null and undefined become an empty object, whose missing code
  // answers false.
  const { code, sceneId, message = "" } = (error ?? {}) as { code?: unknown; sceneId?: unknown; message?: string }
  if (code !== "CODE_SCENE_TIMEOUT" || !sceneId) return false
  // A scene that is already blocked does not count, so a second call with the same error changes
  // nothing and answers false.
  const running = project.scenes.filter(scene => scene.id === sceneId && scene.code && !scene.code.blocked)
  // The code is stored beside the message, so its prefix is dropped before the rest is cut to 240
  // characters.
  const why = message.replace(/^CODE_SCENE_TIMEOUT:\s*/, "").slice(0, 240)
  // This changes the caller's project. The next render and summarizeSceneRuntime both depend on
  // that mark.
  for (const scene of running) scene.code!.blocked = { code, message: why }
  return running.length > 0
}

export function summarizeSceneRuntime(
  project: Pick<VideoProject, "scenes">,
  sessions: readonly (SceneEvidence | null)[],
) {
  // A session that ran without a supervisor closes with null and leaves no evidence.
  const records = sessions.filter(session => session !== null)
  // An error that returns in a later session, as after a repeated render, is listed once. The same
  // scene with another message stays a separate entry.
  const errors = lastOfEach(
    records.flatMap(record => record.errors),
    ({ sceneId, code, message }) => [sceneId, code, message],
  )
  const shims = lastOfEach(
    records.flatMap(record => record.shims),
    ({ sceneId, api }) => [sceneId, api],
  )
  // Taken from the project and not from the sessions, so a blocked scene is still reported when
  // the last render went through.
  const blocked = project.scenes.flatMap(({ id, code }) =>
    code?.blocked ? { sceneId: id, module: code.module, ...code.blocked } : [],
  )
  // Only blocked scenes and errors make the result blocking; refused requests and shims are merely
  // listed. The network part is present only if some session carried an audit.
  return {
    isolation: "loopback-origin + csp + supervised-browser",
    csp: records[0]?.csp ?? SCENE_RUNNER_CSP,
    sessions: records.length,
    terminations: records.flatMap(({ termination }) => termination ?? []),
    browsers: records.map(browserSummary),
    deniedRequests: records.flatMap(({ requests }) => requests.denied).slice(0, MAX_DENIED),
    ...(records.some(({ network }) => network) && { network: summarizeRenderNetwork(records) }),
    blocked,
    errors,
    shims,
    blocking: blocked.length > 0 || errors.length > 0,
    boundary: "同页共享宿主实例；CSP、运行期 shim 与监督器是门禁，不是操作系统级沙箱。",
  }
}

function browserSummary({ browser, captures, termination, closed }: SceneEvidence) {
  // A session that was stopped has its counts in termination, one that ended normally has them in
  // closed.
  const end = termination ?? closed
  return {
    ...(browser.backend && { backend: browser.backend, captures }),
    pgid: browser.pgid,
    temporaryProfile: browser.profileIsTemporary,
    membersRemaining: end?.membersRemaining ?? null,
    profileRemoved: end?.profileRemoved ?? null,
  }
}

/** Every entry once, where it came first, with what was said of it last. */
function lastOfEach<Entry>(entries: readonly Entry[], keyOf: (entry: Entry) => unknown[]): Entry[] {
  // A Map keeps a key at its first place and replaces its value: a1, b1, a2 become a2, b1. Writing
  // the key as JSON keeps the borders between its parts, which plain joining would lose.
  return [...new Map(entries.map(entry => [JSON.stringify(keyOf(entry)), entry])).values()]
}
