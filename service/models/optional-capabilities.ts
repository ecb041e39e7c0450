// The catalogue of optional capabilities as it stands on this machine, and their installation with the user's consent.
import { rm } from "node:fs/promises"
import { join, resolve } from "node:path"
import type { Channel } from "../../contracts/channel.ts"
import { errorSaying, failure, refusal } from "../../contracts/failure.ts"
import type {
  CapabilityEntry,
  CapabilityFacts,
  CapabilityStatus,
  NextStep,
  StepAction,
} from "../../contracts/workbench/optional-capabilities.ts"
import { assertCan, can, currentChannel } from "../base/channel.ts"
import { readJson, run } from "../base/common.ts"
import { appDir, configFile } from "../base/disk/paths.ts"
import {
  type Check,
  commandAvailable,
  expand,
  globExists,
  type LocalPaths,
  localPaths,
  type Probes,
  passes,
  repositoryFolder,
} from "./capability-checks.ts"
import { deleteModel, downloadModel, isInstalled } from "./store.ts"
import { ttsProcessEnv } from "./voice-environment.ts"

export { commandAvailable, globExists, localPaths }

/**
 * A catalogue step with the conditions for needing it. `stepsLeft` turns those that still apply
 * into a NextStep.
 */
type InstallStep = StepAction & {
  title: string
  platform?: string
  when?: { missingCommand?: string; missing?: Check }
}
type Capability = CapabilityFacts & { platforms: string[]; check: Check; install: InstallStep[] }
export type Catalog = { schemaVersion: number; capabilities: Capability[] }

/**
 * One hour, for each command separately and not for the installation as a whole.
 */
const COMMAND_LIMIT_MS = 3_600_000

export const loadCatalog = () => readJson<Catalog>(configFile("optional-capabilities.json"))
/**
 * Gives keys such as "darwin-arm64", the form in which a capability lists its platforms. A step's
 * own `platform` is compared without the architecture.
 */
export const platformKey = (platform: string = process.platform, arch: string = process.arch) => `${platform}-${arch}`

const unknownCapability = (id: string) => refusal("CAPABILITY_UNKNOWN", { status: 404, params: { id } })

/** What an edition must be allowed to do to install it. */
function needOf({ downloadCapability }: Partial<CapabilityFacts>, steps: StepAction[]) {
  // `every` is true for an empty list, so with no steps left and nothing declared the need is
  // "modelDownloads".
  const isOnlyModels = steps.every(({ modelArchive, command, manual }) => modelArchive && !command && !manual)
  const need = downloadCapability ?? (isOnlyModels ? "modelDownloads" : "optionalExecutables")
  // A declared value other than "modelDownloads" falls back to "optionalExecutables", so a
  // misspelt one cannot pass for a mere model download.
  return need === "modelDownloads" ? need : "optionalExecutables"
}

/** By the declaration itself, so that neither an installed status nor a replaced inspection gets round the rule. */
export async function assertEditionMayInstall(id: string, channel?: Channel): Promise<void> {
  // An unknown id passes here without complaint; `installOptionalCapability` reports it after the
  // inspection.
  const declared = (await loadCatalog()).capabilities.find(capability => capability.id === id)
  if (declared) assertCan(needOf(declared, declared.install), channel)
}

export type InspectOptions = Partial<Probes> & {
  channel?: Channel
  platform?: string
  arch?: string
  catalog?: Catalog
}

/**
 * Works in two passes. The first runs the checks for the whole catalogue, the second derives
 * statuses and steps, since a prerequisite may stand anywhere in the list and its result must be
 * known by then.
 */
export async function inspectOptionalCapabilities(options: InspectOptions = {}): Promise<CapabilityEntry[]> {
  const { channel = currentChannel(), platform = process.platform, root = appDir(), paths = localPaths() } = options
  const { hasCommand = commandAvailable, archiveInstalled = isInstalled } = options
  // Binds the command lookup to the inspected platform, which may differ from the one running.
  const probes: Probes = { root, paths, archiveInstalled, hasCommand: name => hasCommand(name, platform) }
  const { capabilities } = options.catalog ?? (await loadCatalog())
  const found = await Promise.all(
    capabilities.map(async capability => {
      const channelSupported = can(needOf(capability, capability.install), channel)
      // An edition that may not install a capability makes it unsupported too, so its check is not
      // run and it cannot count as installed.
      const supported = channelSupported && capability.platforms.includes(platformKey(platform, options.arch))
      return {
        capability,
        channelSupported,
        supported,
        installed: supported && (await passes(capability.check, probes)),
      }
    }),
  )
  const byId = (id: string) => found.find(({ capability }) => capability.id === id)

  const entries = found.map(async ({ capability, channelSupported, supported, installed }) => {
    const { check, install, platforms: _, ...facts } = capability
    // A prerequisite that the catalogue does not contain counts as lacking, and its step then
    // shows the bare id for want of a name.
    const lacking = (facts.requires ?? []).filter(id => !byId(id)?.installed)
    const absent = lacking.length ? "needs-prerequisite" : "missing"
    // Installed outranks a lacking prerequisite. `nextSteps` is filled only when this equals
    // `absent`, so installed and unsupported entries have none.
    const here: CapabilityStatus = !supported ? "unsupported" : installed ? "installed" : absent
    const first = lacking.map((id): NextStep => {
      return { title: `先安装「${byId(id)?.capability.name ?? id}」`, needsConsent: true, capability: id }
    })
    const alternative = facts.channelAlternative ?? "使用已有功能继续制作。"
    // The facts are spread first, so the computed fields win over catalogue fields of the same
    // name.
    return {
      ...facts,
      supported,
      channelSupported,
      status: channelSupported ? here : ("channel-unsupported" as const),
      removable: installed && (check.kind === "model-archive" || check.kind === "hf-snapshot"),
      nextSteps: here === absent ? [...first, ...(await stepsLeft(install, platform, probes))] : [],
      ...(!channelSupported && { channelReason: alternative, fallback: alternative }),
    }
  })
  return Promise.all(entries)
}

/**
 * Keeps the catalogue's order, because a later step may need what an earlier one made. Steps for
 * another platform, or whose `when` condition is already met, are left out.
 */
async function stepsLeft(steps: InstallStep[], platform: string, probes: Probes): Promise<NextStep[]> {
  const left: NextStep[] = []
  // A step without a platform takes the inspected one as its default and so applies everywhere.
  for (const { title, platform: only = platform, when, command, manual, modelArchive, downloadBytes = 0 } of steps) {
    if (only !== platform || (when?.missingCommand && (await probes.hasCommand(when.missingCommand)))) continue
    if (when?.missing && (await passes(when.missing, probes))) continue
    // The conditional spreads leave a key out altogether when it has no value, and a size of 0 is
    // not shown.
    left.push({
      title,
      needsConsent: true,
      ...(command && { command: command.map(part => expand(part, probes.paths)), cwd: probes.root }),
      ...(manual && { manual }),
      ...(modelArchive && { modelArchive }),
      ...(downloadBytes > 0 && { downloadBytes }),
    })
  }
  return left
}

export interface InstallOptions {
  channel?: Channel
  /** The user has seen the steps and sizes, and agreed. */
  yes?: boolean
  signal?: AbortSignal
  onProgress?: (text: string) => void
  runImpl?: typeof run
  downloadImpl?: typeof downloadModel
  inspect?: typeof inspectOptionalCapabilities
}

/**
 * Inspects, refuses or asks for consent, takes the remaining steps, then inspects again. An
 * installed or unsupported capability is returned without an error, so callers must read the
 * status.
 */
export async function installOptionalCapability(id: string, options: InstallOptions = {}): Promise<CapabilityEntry> {
  const { channel = currentChannel(), inspect = inspectOptionalCapabilities } = options
  // Used before and after the steps, so the result is what the checks find and not an assumption
  // that the steps worked.
  const look = async () => {
    const entry = (await inspect({ channel })).find(entry => entry.id === id)
    if (!entry) throw unknownCapability(id)
    return entry
  }
  await assertEditionMayInstall(id, channel)
  const entry = await look()
  const { status, nextSteps: steps } = entry
  // The second permission check looks at the steps that the inspection actually gave, which may
  // differ from the declared ones.
  assertCan(needOf(entry, steps), channel)
  if (status === "installed" || status === "unsupported") return entry
  if (status === "needs-prerequisite") {
    // The steps also hold the capability's own work; only those that name another capability
    // contribute an id.
    const ids = steps.flatMap(step => step.capability ?? []).join("、")
    throw refusal("PREREQUISITES_MISSING", { code: "PREREQUISITE_MISSING", status: 409, params: { ids } })
  }
  // Compared strictly with true, so a truthy value such as the text "true" is still refused.
  if (options.yes !== true) {
    const code = "CONSENT_REQUIRED"
    // The steps travel with the error, so the caller can show what the user is asked to agree to.
    throw errorSaying(consentText(entry, channel), { code, errorKey: code, steps })
  }
  // One at a time and in order. A failing step stops the rest and undoes nothing; the next attempt
  // inspects again and skips steps whose conditions are met by then.
  for (const step of steps) await takeStep(step, { ...options, channel })
  return look()
}

function consentText({ name, nextSteps }: CapabilityEntry, channel: Channel): string {
  // Steps without a size add 0. A sum of 2,400,000,000 reads "2.40 GB", in decimal gigabytes, and
  // a sum of 0 drops the size from the text.
  const bytes = nextSteps.reduce((sum, { downloadBytes = 0 }) => sum + downloadBytes, 0)
  const size = bytes > 0 ? `，约下载 ${(bytes / 1e9).toFixed(2)} GB` : ""
  const way = can("cli", channel) ? "确认后加 --yes 重试。" : "确认体积与来源后，请在工作台安装面板确认下载。"
  return `安装「${name}」需要你确认${size}：${nextSteps.map(({ title }) => title).join(" → ")}。${way}`
}

async function takeStep(step: NextStep, options: InstallOptions): Promise<void> {
  const { title, command, manual, modelArchive, cwd = appDir() } = step
  const { channel, signal, onProgress, runImpl = run, downloadImpl = downloadModel } = options
  // Checked per step as well, directly before acting on it.
  assertCan(command || manual ? "optionalExecutables" : "modelDownloads", channel)
  onProgress?.(title)
  // The title has been reported by now, so the progress shows at which step the user has to take
  // over.
  if (manual) throw refusal("INSTALL_STEP_MANUAL", { status: 409, params: { title, manual } })
  signal?.throwIfAborted()
  if (modelArchive) {
    await downloadImpl(modelArchive, {
      signal,
      onProgress({ downloadedBytes, sizeBytes }) {
        // Falls back from the reported size to the step's estimate and then to 1, so the division
        // never meets 0. With 50 of 200 bytes the text ends in "25%".
        const whole = Math.max(1, sizeBytes || step.downloadBytes || 1)
        onProgress?.(`${title} ${Math.round((100 * downloadedBytes) / whole)}%`)
      },
    })
  } else if (command) {
    const [program, ...args] = command
    // A program path beginning with "." is resolved against the step's folder; a bare name is
    // passed on unchanged.
    const executable = program.startsWith(".") ? resolve(cwd, program) : program
    await runImpl(executable, args, { cwd, timeout: COMMAND_LIMIT_MS, env: ttsProcessEnv(), signal })
  }
}

type RemoveOptions = { catalog?: Catalog; paths?: LocalPaths; deleteArchive?: (model: string) => Promise<unknown> }

/** Downloaded models only: environments and system tools are the user's to manage. */
export async function removeOptionalCapability(id: string, options: RemoveOptions = {}): Promise<void> {
  const { catalog = await loadCatalog(), paths = localPaths(), deleteArchive = deleteModel } = options
  const capability = catalog.capabilities.find(capability => capability.id === id)
  if (!capability) throw unknownCapability(id)
  const { name, check } = capability
  if (check.kind === "model-archive") return void (await deleteArchive(check.model))
  if (check.kind !== "hf-snapshot") {
    throw failure("NOT_REMOVABLE", { status: 409, params: { name } })
  }
  // Only caches under the data folder's `{ttsCache}` placeholder are emptied; others listed in the
  // check are left alone.
  for (const cache of check.caches.filter(cache => cache.startsWith("{ttsCache}"))) {
    await rm(join(expand(cache, paths), repositoryFolder(check.repo)), { recursive: true, force: true })
  }
}
