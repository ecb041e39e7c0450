// What the isolated page's policy refuses, told as errors of the scene that asked for it.
import { writeErrorLine, writeShimLine } from "./console-lines.ts"

type Scenes = { active: string | null; modules: Readonly<Record<string, string>> }

export function reportViolations(registry: Scenes): void {
  // The registry also stands where there is no document.
  globalThis.document?.addEventListener("securitypolicyviolation", event => reportViolation(registry, event), true)
}

function reportViolation(registry: Scenes, event: SecurityPolicyViolationEvent): void {
  const { sourceFile, blockedURI, sample, effectiveDirective, lineNumber } = event
  const author = sourceFile ? sceneOfScript(registry, sourceFile) : undefined
  const sceneId = author ?? registry.active ?? null
  if (blockedURI === "eval" && isEmptyFunctionProbe(sample)) {
    writeShimLine({ api: "eval-probe", sceneId })
    return
  }
  const place = lineNumber ? `（编译产物第 ${lineNumber} 行）` : ""
  writeErrorLine({
    sceneId,
    code: "CODE_SCENE_PERMISSION_DENIED",
    message: `${effectiveDirective} 拒绝 ${String(blockedURI).slice(0, 120)}${place}`,
    directive: effectiveDirective,
    attributedBy: author === undefined ? "active" : "script",
  })
}

/** Browsers name a script with or without the query in which the scene stands. */
function sceneOfScript({ active, modules }: Scenes, sourceFile: string): string | undefined {
  const addresses = Object.keys(modules)
  const [closest] = addresses
    .filter(address => sourceFile.startsWith(address))
    .sort((first, second) => second.length - first.length)
  if (closest !== undefined) return modules[closest]
  const file = fileOf(sourceFile)
  const scenes = addresses.filter(address => fileOf(address) === file).map(address => modules[address])
  return scenes.find(scene => scene === active) ?? scenes[0]
}

const fileOf = (address: string) => address.replace(/[?#].*$/s, "")

/**
 * Libraries compile an empty function to learn whether they may compile code. They get along without, so it is no
 * error; any other sample carries code.
 */
export function isEmptyFunctionProbe(sample?: string | null): boolean {
  const code = (sample ?? "").trim()
  return code === "" || /^(\(\s*)?function\s+anonymous\s*\(\s*\)\s*\{\s*\}(\s*\))?$/.test(code)
}
