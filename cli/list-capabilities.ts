/*
 * Reports what the environment check found on this machine: optional capabilities with their state
 * and next steps, then programs, then what runs here and what needs the network. The whole report
 * becomes the body, and the text is built from the same object, one block for each capability.
 */
import { doctor } from "../service/production/environment-check.ts"
import { say } from "./language.ts"

type Step = { title: string; command?: string[]; manual?: string; downloadBytes?: number }
type Capability = {
  id: string
  name: string
  status: string
  benefit?: string
  fallback?: string
  sizeBytes?: number
  license?: string
  source?: string
  note?: string
  channelReason?: string
  nextSteps?: Step[]
}

/**
 * Keyed by the status in the report. A status without an entry is printed as it is, so a new one
 * shows up untranslated but doesn't fail.
 */
const STATES: Record<string, [chinese: string, english: string]> = {
  installed: ["已安装", "installed"],
  missing: ["未安装", "not installed"],
  "needs-prerequisite": ["先装它依赖的能力", "needs another capability first"],
  unsupported: ["这台机器不支持", "not for this machine"],
  "channel-unsupported": ["这个版本不能安装", "not in this edition"],
}

export async function listCapabilities() {
  const report = await doctor()
  return { body: { ok: true, ...report }, text: describeCapabilities(report) }
}

function describeCapabilities({ optional, checks, cloudStage, localStage }: Awaited<ReturnType<typeof doctor>>) {
  const capabilities = (optional as Capability[]).map(described)
  return [
    say("可选能力", "Optional capabilities"),
    ...(capabilities.length
      ? capabilities
      : [say("  还不能检测和安装可选能力。", "  None can be looked for or installed yet.")]),
    "",
    say("命令行工具", "Programs"),
    ...checks.map(({ name, ok }) => say(`  ${name}：${ok ? "有" : "没有"}`, `  ${name}: ${ok ? "found" : "missing"}`)),
    "",
    say(localStage, "Compiling, playing and exporting happen on this machine."),
    say(cloudStage, "A storyboard written by a model, and a speech service that you choose, need the network."),
  ].join("\n")
}

/**
 * What helps to decide on installing, such as size, licence and note, is dropped once the
 * capability is installed; the benefit and any next steps stay. A `channelReason` takes the place
 * of the fallback. Absent fields leave falsy entries, which the last filter removes so that no
 * blank lines appear.
 */
function described({ id, name, status, nextSteps = [], ...about }: Capability): string {
  const isInstalled = status === "installed"
  const { benefit, fallback, channelReason, sizeBytes, license, source, note } = about
  const facts = [sizeBytes && sizeOf(sizeBytes), license, source].filter(Boolean).join(say("，", ", "))
  const lines = [
    say(`  ${name}（${id}）：`, `  ${name} (${id}): `) + (STATES[status] ? say(...STATES[status]) : status),
    benefit,
    !isInstalled && (channelReason ?? (fallback && say("没有它时：", "Without it: ") + fallback)),
    !isInstalled && facts,
    !isInstalled && note,
    ...nextSteps.map((step, i) => `${i + 1}. ${instructionOf(step)}`),
  ]
  return lines.filter(Boolean).join("\n    ")
}

/**
 * A manual instruction wins over a command. With neither, the title stands alone, without a colon.
 */
function instructionOf({ title, command, manual, downloadBytes }: Step): string {
  const size = downloadBytes ? say(`（下载 ${sizeOf(downloadBytes)}）`, ` (downloads ${sizeOf(downloadBytes)})`) : ""
  const action = manual ?? command?.join(" ")
  return `${title}${size}${action ? say("：", ": ") + action : ""}`
}

/**
 * Units are decimal. Below 1e9 bytes the size is in whole megabytes and at least 1, so 300,000
 * bytes read "1 MB" and not "0 MB"; 1,530,000,000 read "1.53 GB".
 */
const sizeOf = (bytes: number) =>
  bytes < 1e9 ? `${Math.max(1, Math.round(bytes / 1e6))} MB` : `${(bytes / 1e9).toFixed(2)} GB`
