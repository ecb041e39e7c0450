// The floors that hold for one work: those of its genre and style over the global ones, its own overrides over both.
// What falls below them fails a check or is only a reminder, as the table's rules say.
import { readFile, stat } from "node:fs/promises"
import { dirname, join } from "node:path"
import { type Fields, fieldsOf, isRecord } from "../../../contracts/values.ts"
import { type FloorGroup, perceptualConfig, type Tier } from "./floors-table.ts"

export type FloorDiagnostic = {
  code: "FLOOR_NOT_OVERRIDABLE" | "STYLE_FLOOR_INVALID"
  path: string
  tier: "hard"
  severity: "error"
  message: string
  hint: string
}

export type StyleFloorResolution = {
  floors: Record<string, FloorGroup>
  /** Before the work's own overrides. */
  defaults: Record<string, FloorGroup>
  genre: string | null
  diagnostics: FloorDiagnostic[]
}

/** Any finding of the checks, with whatever it has measured. */
export type CheckDiagnostic = { code: string; hint?: string; [field: string]: unknown }

export type Classified<Finding = CheckDiagnostic> = Finding & {
  tier: Tier
  severity: "error" | "warning"
  defaultValue?: unknown
  genre?: string | null
  styleFloor?: string
}

const COUNTS = ["maxHardCuts", "maxCount"]
const MESSAGES = {
  FLOOR_NOT_OVERRIDABLE: "hard 规则不可通过 styleFloors 覆盖。",
  STYLE_FLOOR_INVALID: "styleFloors 字段或数值无效。",
}

/** A bad override is reported and leaves the floor as it was. */
export function resolveStyleFloors(project: unknown = {}, settings: unknown = {}): StyleFloorResolution {
  const film: Fields = isRecord(project) ? project : {}
  const given: Fields = isRecord(settings) ? settings : {}
  const own: Fields = isRecord(film.settings) ? film.settings : {}
  const chosen = (field: string) => given[field] ?? own[field] ?? film[field] ?? null

  const { byGenre, byProfile } = perceptualConfig
  const floors = structuredClone(perceptualConfig.floors)
  const carried = film.styleFloorDiagnostics
  const diagnostics: FloorDiagnostic[] = Array.isArray(carried) ? [...carried] : []
  const apply = (layer: unknown, path: string) => diagnostics.push(...applyLayer(floors, layer, path))

  const named = chosen("genre")
  const genre = typeof named === "string" ? named : null
  if (genre !== null && Object.hasOwn(byGenre, genre)) apply(byGenre[genre], "byGenre")
  if (chosen("visualStyle") === "typography" && chosen("typographyPreset") === "poetry") {
    apply(byProfile["typography.poetry"], "byProfile")
  }
  const defaults = structuredClone(floors)
  apply(own.styleFloors, "project.settings.styleFloors")
  apply(given.styleFloors, "settings.styleFloors")
  return { floors, defaults, genre, diagnostics }
}

/** Every layer is held against the global floors, so that none can unlock what another may not change. */
function applyLayer(floors: Record<string, FloorGroup>, layer: unknown, path: string): FloorDiagnostic[] {
  if (layer === undefined) return []
  if (!isRecord(layer)) return [diagnostic("STYLE_FLOOR_INVALID", path)]
  const global = perceptualConfig.floors
  return Object.entries(layer).flatMap(([name, values]) => {
    const place = `${path}.${name}`
    if (!Object.hasOwn(global, name)) return diagnostic("STYLE_FLOOR_INVALID", place)
    if (global[name].tier !== "style") return diagnostic("FLOOR_NOT_OVERRIDABLE", place)
    if (!isRecord(values)) return diagnostic("STYLE_FLOOR_INVALID", place)
    return Object.entries(values).flatMap(([key, value]) => {
      if (key === "tier") return diagnostic("FLOOR_NOT_OVERRIDABLE", `${place}.${key}`)
      if (!Object.hasOwn(global[name], key) || !isFloor(key, value, global[name][key])) {
        return diagnostic("STYLE_FLOOR_INVALID", `${place}.${key}`)
      }
      floors[name][key] = value
      return []
    })
  })
}

function isFloor(key: string, value: unknown, declared: unknown): value is number | boolean {
  if (typeof declared === "boolean") return typeof value === "boolean"
  if (COUNTS.includes(key)) return Number.isInteger(value) && (value as number) >= 0
  return Number.isFinite(value) && (value as number) > 0
}

function diagnostic(code: FloorDiagnostic["code"], path: string): FloorDiagnostic {
  const hint = "只设置已声明的 style 数值；hard 下限始终保留。"
  return { code, path, tier: "hard", severity: "error", message: MESSAGES[code], hint }
}

/** A finding that no rule names is hard, whatever it called itself. */
export function classifyDiagnostic<Finding extends CheckDiagnostic>(
  finding: Finding,
  resolution: StyleFloorResolution = resolveStyleFloors({}, { genre: finding.genre }),
): Classified<Finding> {
  const rule = ruleOf(finding)
  if (rule?.tier !== "style") return { ...finding, tier: "hard", severity: "error" }
  const { floor, overridable } = rule
  const { genre, defaults } = resolution
  const [group, key] = (floor ?? "").split(".")
  const defaultValue = defaults[group]?.[key]
  const said = defaultValue === undefined ? "沿用全局" : JSON.stringify(defaultValue)
  const freedom = overridable ? "可在 styleFloors 覆盖" : "现有字号下限不可在 styleFloors 覆盖"
  const advice = ownHint(finding)
  return {
    ...finding,
    tier: "style",
    severity: "warning",
    genre,
    ...(defaultValue !== undefined && { defaultValue }),
    ...(floor && { styleFloor: floor }),
    hint: `风格提醒（体裁默认值 ${said}，${freedom}）${advice && `：${advice}`}`,
  }
}

const ruleOf = ({ code }: CheckDiagnostic) =>
  Object.hasOwn(perceptualConfig.rules, code) ? perceptualConfig.rules[code] : undefined

/** The hint as it was before an earlier classification. Findings without a floor are known by their tier alone. */
function ownHint({ hint = "", styleFloor, tier }: CheckDiagnostic): string {
  return styleFloor || tier === "style" ? hint.replace(/^风格提醒（[^）]*）[：:]?/, "") : hint
}

export const hasHardFailures = (findings: readonly CheckDiagnostic[]): boolean =>
  findings.some(finding => ruleOf(finding)?.tier !== "style")

/** The frozen film with its work's settings, which the measures read as one record. */
export function styleCheckContext(project: Fields, settings?: Fields): Fields {
  return settings ? { ...project, settings: { ...fieldsOf(project.settings), ...settings } } : { ...project }
}

/** The same for a check that was started with the path of a work or of a file in it. */
export async function loadStyleContext(input: string, project: Fields): Promise<Fields> {
  const folder = (await stat(input)).isDirectory() ? input : dirname(input)
  const job = await storedJob(folder)
  return styleCheckContext(project, isRecord(job?.settings) ? job.settings : undefined)
}

async function storedJob(folder: string): Promise<Fields | null> {
  const text = await readFile(join(folder, "job.json"), "utf8").catch((error: NodeJS.ErrnoException) => {
    if (error.code === "ENOENT") return null
    throw error
  })
  return text === null ? null : JSON.parse(text)
}
