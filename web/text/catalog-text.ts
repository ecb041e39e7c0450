// The service sends the names of templates, presets, capabilities and voices in Chinese. They are translated by their
// ids, or recognised by comparing them with the source texts; what the catalogue doesn't know stays as it was sent.
import { isRecord } from "../../contracts/values.ts"
import { currentLocale, formatNumber, SOURCE_LOCALE, sourceTexts, t } from "./i18n.ts"

type Voice = { id?: string; name?: string; label?: string; engine?: string } & VoiceLanguage
type VoiceLanguage = { language?: string; locale?: string; languageTag?: string }
type Capability = { id: string; channelSupported?: boolean; [field: string]: unknown }

const SYSTEM_VOICE_SUFFIX = "（系统）"

/**
 * Finds the text in the service's own language. `t` hands back the key when it has no text, which
 * is how a missing entry is recognised.
 */
function sourceText(name: string): string | undefined {
  const key = `catalog.${name}`
  const text = t(key, {}, sourceTexts)
  return text === key ? undefined : text
}

const sourceNames = () => Object.keys(sourceTexts.catalog).filter(name => !name.includes("@"))
/**
 * A capability can have several install titles, so all names with this beginning are taken.
 */
const stepNames = (id: string) => sourceNames().filter(name => name.startsWith(`capability_${id}_installTitle`))

export function catalogText(kind: string, id: string | undefined, field: string, fallback = ""): string {
  const key = `catalog.${kind}_${id}_${field}`
  const text = t(key)
  return text === key ? fallback : text
}

/**
 * A step that stands for another capability is named after that one. Any other title is looked up
 * among the source titles and, when found, shown in the current language.
 */
export function catalogStepTitle(id: string, step: { title: string; capability?: string }): string {
  if (step.capability) {
    const name = catalogText("capability", step.capability, "name")
    return name ? t("catalog.capabilityInstallPrerequisite", { name }) : step.title
  }
  const known = stepNames(id).find(name => sourceText(name) === step.title)
  return known ? t(`catalog.${known}`) : step.title
}

export function catalogProgressText(id: string, message: string): string {
  if (message === sourceText("capabilityPreparing")) return t("catalog.capabilityPreparing")
  // Splits a message such as "Title 45%" into "Title" and "45". Without a percentage both stay
  // undefined, and only a message equal to a whole title can match.
  const [, counted, percent] = /^(.*) (\d+)%$/s.exec(message) ?? []
  for (const name of stepNames(id)) {
    const title = t(`catalog.${name}`)
    if (message === sourceText(name)) return title
    if (counted !== sourceText(name)) continue
    return t("catalog.capabilityInstallProgress", { title, percent: formatNumber(+percent, { useGrouping: false }) })
  }
  return message
}

export function catalogCapabilityText(item: Capability, field: string): string {
  const sent = (name: string) => String(item[name] ?? "")
  const unsupported = item.channelSupported === false
  // The channel's alternative comes before the general fallback, and a field that wasn't sent
  // counts as empty.
  const fallback = sent("channelAlternative") || sent("fallback")
  const alternative = catalogText("capability", item.id, "channelAlternative", fallback)
  if (field === "channelReason") {
    // The reason is translated only if the channel lacks the capability and the text sent is
    // exactly the known one; another reason may say something different and is kept.
    const known = unsupported && sent(field) === sourceText(`capability_${item.id}_channelAlternative`)
    return known ? t("catalog.capabilityChannelUnsupported", { alternative }) : sent(field)
  }
  return field === "fallback" && unsupported ? alternative : catalogText("capability", item.id, field, sent(field))
}

export function catalogVoiceLabel({ id, name, label, engine }: Voice): string {
  const sent = label || name || ""
  // The service adds the suffix to the plain name. Such a label is built anew from the name, so
  // "X（系统）" gets the suffix of the current language.
  if (engine === "system" && sent === `${name}${SYSTEM_VOICE_SUFFIX}`) return t("catalog.systemVoiceLabel", { name })
  return catalogText("voice", id || name, "name", sent)
}

export function catalogVoiceLanguage({ language, locale, languageTag }: VoiceLanguage): string {
  const sent = language || locale || ""
  const tag = languageTag || locale
  // In the source language the sent name is already right, and without a tag there is nothing to
  // translate.
  if (currentLocale() === SOURCE_LOCALE || !tag) return sent
  try {
    const names = new Intl.DisplayNames(currentLocale(), { type: "language", fallback: "none" })
    // Tags may come as `zh_CN`, which `Intl` rejects, so underscores become hyphens. With the
    // fallback "none", an unknown language gives undefined and the sent name stays.
    return names.of(tag.replaceAll("_", "-")) ?? sent
  } catch {
    // Not a language tag.
    return sent
  }
}

const refusalOf = (capability: string) => ({
  reason: sourceText(`channel_${capability}_reason`),
  hint: sourceText(`channel_${capability}_hint`),
})

/** Some envelopes drop the capability's name: its message tells it then. */
function refusedCapability(message: unknown): string | undefined {
  const capabilities = sourceNames().flatMap(name => /^channel_(.+)_reason$/.exec(name)?.[1] ?? [])
  // Compares with reason and hint joined by one space, the same form that `catalogChannelError`
  // demands of the message.
  return capabilities.find(capability => message === Object.values(refusalOf(capability)).join(" "))
}

/** Only a complete, known refusal of the edition is translated; any other body is returned itself. */
export function catalogChannelError<Body>(body: Body): Body {
  if (!isRecord(body) || body.code !== "CHANNEL_UNSUPPORTED") return body
  const sent = body.userMessage || body.error || body.message
  const capability = body.capability ? String(body.capability) : refusedCapability(sent)
  if (!capability) return body
  const source = refusalOf(capability)
  // The reason may be missing from the body, but if present it must match, and the hint must match
  // in any case. One differing text leaves the whole body untranslated, so that languages aren't
  // mixed.
  if (!source.reason || (body.reason && body.reason !== source.reason) || body.hint !== source.hint) return body
  if (sent !== `${source.reason} ${source.hint}`) return body

  const reason = catalogText("channel", capability, "reason", source.reason)
  const hint = catalogText("channel", capability, "hint", source.hint)
  const message = `${reason} ${hint}`
  // Only an action that repeats the hint is translated; the others pass as they are.
  const translated = (action: unknown) =>
    isRecord(action) && action.message === source.hint ? { ...action, message: hint } : action
  // Makes a copy and leaves the received body alone. `userMessage` and `nextActions` are set only
  // where the body had them.
  return {
    ...body,
    error: message,
    message,
    reason,
    hint,
    ...(body.userMessage ? { userMessage: message } : {}),
    ...(Array.isArray(body.nextActions) && { nextActions: body.nextActions.map(translated) }),
  }
}
