// One install at a time, which the settings panel starts, watches and may cancel.
import type { InstallState } from "../../contracts/optional-capabilities.ts"
import { messageOf } from "../base/common.ts"
import { codeOf, failure } from "../base/messages/failure.ts"
import type { RouteResult } from "../base/messages/route-results.ts"
import {
  assertEditionMayInstall,
  type InstallOptions,
  inspectOptionalCapabilities,
  installOptionalCapability,
  removeOptionalCapability,
  unknownCapability,
} from "./optional-capabilities.ts"

type Operations = {
  install?: (id: string, options: InstallOptions) => Promise<unknown>
  remove?: (id: string) => Promise<unknown>
}

export function createCapabilityInstaller(operations: Operations = {}) {
  const { install = installOptionalCapability, remove = removeOptionalCapability } = operations
  let state: InstallState | null = null
  let cancellation: AbortController | undefined

  async function runInstall(running: InstallState, signal: AbortSignal): Promise<void> {
    const { id } = running
    const onProgress = (message: string) => {
      running.message = message
    }
    try {
      await install(id, { yes: true, signal, onProgress })
      state = { id, phase: "done" }
    } catch (error) {
      const code = codeOf(error)
      const cause = { error: messageOf(error).slice(0, 300), ...(code && { code }) }
      state = signal.aborted ? { id, phase: "cancelled" } : { id, phase: "error", ...cause }
    }
  }

  return {
    state: () => state && { ...state },
    /** The caller has the user's consent. */
    start(id: string): InstallState {
      if (state?.phase === "running") throw failure("已有一项正在安装，请等它结束或先取消", { code: "BUSY" })
      cancellation = new AbortController()
      state = { id, phase: "running", message: "准备中" }
      const begun = { ...state }
      void runInstall(state, cancellation.signal)
      return begun
    },
    cancel() {
      cancellation?.abort()
      return { ok: true }
    },
    async remove(id: string) {
      if (state?.phase === "running") throw failure("安装进行中，先取消再删除", { code: "BUSY" })
      await remove(id)
      return { ok: true }
    },
  }
}

export const capabilityInstaller = createCapabilityInstaller()

export async function capabilitiesStatus() {
  // Asked first: an install that is said to be done is then also seen as installed.
  const install = capabilityInstaller.state()
  return { items: await inspectOptionalCapabilities(), install }
}

export const CAPABILITY_ROUTES = [
  "GET /api/capabilities",
  "POST /api/capabilities/install",
  "POST /api/capabilities/cancel",
  "POST /api/capabilities/remove",
] as const

const CONFLICTS = ["CHANNEL_UNSUPPORTED", "BUSY", "NOT_REMOVABLE"]

export async function capabilitiesRoute(
  route: string,
  body?: { id?: unknown; yes?: unknown } | null,
): Promise<RouteResult> {
  const id = typeof body?.id === "string" ? body.id : ""
  try {
    if (route === "GET /api/capabilities") return { status: 200, body: await capabilitiesStatus() }
    if (route === "POST /api/capabilities/cancel") return { status: 200, body: capabilityInstaller.cancel() }
    if (route === "POST /api/capabilities/remove") return { status: 200, body: await capabilityInstaller.remove(id) }
    if (route === "POST /api/capabilities/install") return await startInstall(id, body?.yes)
    return refused(404, "未知接口")
  } catch (error) {
    const { nextActions } = Object(error)
    const { status, body } = refused(
      CONFLICTS.includes(codeOf(error) ?? "") ? 409 : 500,
      messageOf(error),
      codeOf(error),
    )
    return { status, body: { ...body, ...(nextActions && { nextActions }) } }
  }
}

const refused = (status: number, error: string, code?: string) => ({ status, body: { error, ...(code && { code }) } })

async function startInstall(id: string, yes: unknown): Promise<RouteResult> {
  await assertEditionMayInstall(id)
  if (yes !== true) return refused(400, "安装前需要你确认下载体积与步骤", "CONSENT_REQUIRED")
  const entry = (await inspectOptionalCapabilities()).find(entry => entry.id === id)
  if (!entry) return refused(404, unknownCapability(id))
  if (entry.status === "needs-prerequisite") return refused(409, "请先安装它依赖的能力", entry.status)
  if (entry.status !== "missing") return refused(409, "这一项不需要安装", entry.status)
  if (entry.nextSteps.some(({ manual }) => manual)) {
    return refused(409, "这一项需要手动安装，请按页面上的步骤操作", "MANUAL_STEP")
  }
  return { status: 202, body: capabilityInstaller.start(id) }
}
