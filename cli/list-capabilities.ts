import { doctor } from "../service/production/environment-check.ts"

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

const STATES: Record<string, string> = {
  installed: "已安装",
  missing: "未安装",
  "needs-prerequisite": "先装它依赖的能力",
  unsupported: "这台机器不支持",
  "channel-unsupported": "这个版本不能安装",
}

export async function listCapabilities() {
  const report = await doctor()
  return { body: { ok: true, ...report }, text: describeCapabilities(report) }
}

export function describeCapabilities({ optional, checks, cloudStage, localStage }: Awaited<ReturnType<typeof doctor>>) {
  const capabilities = (optional as Capability[]).map(described)
  return [
    "可选能力",
    ...(capabilities.length ? capabilities : ["  还不能检测和安装可选能力。"]),
    "",
    "命令行工具",
    ...checks.map(({ name, ok }) => `  ${name}：${ok ? "有" : "没有"}`),
    "",
    localStage,
    cloudStage,
  ].join("\n")
}

function described({ id, name, status, nextSteps = [], ...about }: Capability): string {
  const isInstalled = status === "installed"
  const { benefit, fallback, channelReason, sizeBytes, license, source, note } = about
  const facts = [sizeBytes && sizeOf(sizeBytes), license, source].filter(Boolean).join("，")
  const lines = [
    `  ${name}（${id}）：${STATES[status] ?? status}`,
    benefit,
    !isInstalled && (channelReason ?? (fallback && `没有它时：${fallback}`)),
    !isInstalled && facts,
    !isInstalled && note,
    ...nextSteps.map((step, i) => `${i + 1}. ${instructionOf(step)}`),
  ]
  return lines.filter(Boolean).join("\n    ")
}

function instructionOf({ title, command, manual, downloadBytes }: Step): string {
  const size = downloadBytes ? `（下载 ${sizeOf(downloadBytes)}）` : ""
  const action = manual ?? command?.join(" ")
  return `${title}${size}${action ? `：${action}` : ""}`
}

const sizeOf = (bytes: number) =>
  bytes < 1e9 ? `${Math.max(1, Math.round(bytes / 1e6))} MB` : `${(bytes / 1e9).toFixed(2)} GB`
