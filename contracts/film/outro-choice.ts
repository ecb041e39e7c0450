// The one choice about the closing outro: the product's own, the user's own, or none.
import type { VideoSettings } from "../workbench/settings.ts"

export const OUTRO_CHOICES = ["sorvane", "mine", "off"] as const
export type OutroChoice = (typeof OUTRO_CHOICES)[number]

/** Older works keep these; the settings dialog offers them no more. */
export const LEGACY_OUTRO_VARIANTS = ["ignite", "ribbon", "ember"] as const
export const isLegacyOutroVariant = (value: unknown): value is (typeof LEGACY_OUTRO_VARIANTS)[number] =>
  LEGACY_OUTRO_VARIANTS.includes(value as never)

export const OPEN_OUTRO_POLICY = "open"

type CustomOutro = NonNullable<VideoSettings["brandOutroCustom"]>
type Variant = Exclude<VideoSettings["brandOutro"], "off" | undefined>
type OutroSettings = {
  brandOutro?: VideoSettings["brandOutro"]
  brandOutroCustom?: CustomOutro | null
  shareUrl?: string
}
export type OutroRenderBase = { custom?: CustomOutro; madeWith?: true; shareUrl?: string }
type Projected<Settings> = Omit<Settings, "brandOutro" | "brandOutroCustom"> & {
  brandOutro: Variant | "off"
  brandOutroMadeWith: boolean
  brandOutroCustom?: CustomOutro
}

const variantOf = ({ brandOutro }: OutroSettings): Variant =>
  typeof brandOutro === "string" && brandOutro !== "off" ? brandOutro : "made-with"

export function outroChoice(settings?: OutroSettings | null): OutroChoice {
  if (settings?.brandOutro === "off") return "off"
  return settings?.brandOutroCustom ? "mine" : "sorvane"
}

/** The settings to save for a choice. A custom outro stays stored while another choice is active; null clears it. */
export function outroChoicePatch(
  choice: OutroChoice,
  saved?: OutroSettings | null,
  { custom = null, keepLegacy = false }: { custom?: CustomOutro | null; keepLegacy?: boolean } = {},
): { brandOutro: Variant | "off"; brandOutroCustom: CustomOutro | null } {
  if (choice === "off") return { brandOutro: "off", brandOutroCustom: custom }
  const current = variantOf(saved ?? {})
  if (choice === "mine") {
    if (!custom) throw new Error("OUTRO_CUSTOM_REQUIRED")
    return { brandOutro: current, brandOutroCustom: custom }
  }
  return { brandOutro: isLegacyOutroVariant(current) && !keepLegacy ? "made-with" : current, brandOutroCustom: null }
}

/** Projects the choice onto the fields that the renderer reads. The second argument is open for policies to come. */
export function resolveOutro<Settings extends OutroSettings>(
  settings: Settings,
  _context?: { purpose?: string; policy?: string },
): { choice: OutroChoice; applied: OutroChoice; settings: Projected<Settings> } {
  const choice = outroChoice(settings)
  const { brandOutroCustom, ...rest } = settings
  const projected = {
    ...rest,
    brandOutro: choice === "off" ? choice : variantOf(settings),
    brandOutroMadeWith: choice === "sorvane",
    ...(choice === "mine" && { brandOutroCustom }),
  }
  return { choice, applied: choice, settings: projected as Projected<Settings> }
}

export function outroRenderBase(projected: {
  brandOutroCustom?: CustomOutro | null
  brandOutroMadeWith?: boolean
  shareUrl?: unknown
}): OutroRenderBase {
  const { brandOutroCustom, brandOutroMadeWith, shareUrl } = projected
  return {
    ...(brandOutroCustom && { custom: brandOutroCustom }),
    ...(brandOutroMadeWith === true && { madeWith: true }),
    ...(typeof shareUrl === "string" && shareUrl && { shareUrl }),
  }
}

export const previewOutroRender = (settings?: OutroSettings | null): OutroRenderBase =>
  outroRenderBase(resolveOutro(settings ?? {}).settings)
