// The three forms of a link that opens something. Each parser answers null for all that is not exactly its form.
import { thousandths } from "../../contracts/thousandths.ts"
import { WORK_ID_PATTERN } from "../../service/base/disk/ids.ts"
import {
  LATEST_SECOND,
  NOTE_ID_PATTERN,
  type PreviewOpenRequest,
  validatePreviewOpen,
} from "../../service/opening/preview-request.ts"

export const SCHEME = "sorvane"
/** Links that earlier versions have handed out. */
export const EARLIER_SCHEMES = ["quenlomir"]

/**
 * A null language means that the link named none.
 */
export type SampleRequest = { sample: string; language: "zh" | "en" | null }

function openLink(value: unknown): URL | undefined {
  if (typeof value !== "string" || !URL.canParse(value)) return undefined
  const url = new URL(value)
  const isOurs = [SCHEME, ...EARLIER_SCHEMES].includes(url.protocol.slice(0, -1)) && url.host === "open"
  return isOurs && !url.username && !url.password && ["", "/"].includes(url.pathname) ? url : undefined
}

/** The query of a link that has only these keys, each once at most, and no fragment. */
function strictQuery(value: unknown, keys: string[]): Record<string, string> | undefined {
  const url = openLink(value)
  if (!url || url.hash) return undefined
  const given = [...url.searchParams.keys()]
  // A repeated key makes the set smaller than the list: t=1&t=2 gives one against two, and the
  // link is refused.
  const isExact = new Set(given).size === given.length && given.every(key => keys.includes(key))
  return isExact ? Object.fromEntries(url.searchParams) : undefined
}

export function desktopPlaySample(value: unknown): SampleRequest | null {
  const { sample = "", language = null } = strictQuery(value, ["sample", "language"]) ?? {}
  const isLanguage = language === null || language === "zh" || language === "en"
  // A link that `strictQuery` refused arrives here with an empty sample, which the pattern turns
  // down.
  return /^S\d{3}$/.test(sample) && isLanguage ? { sample, language } : null
}

export function desktopPlayPath(value: unknown): PreviewOpenRequest | null {
  try {
    // The validator also gets undefined for a link of another form. Whatever it throws becomes
    // null.
    return validatePreviewOpen(strictQuery(value, ["path", "t", "note"]))
  } catch {
    return null
  }
}

/**
 * Less strict than the other two forms: keys it does not know are let through. The link must carry
 * live=1 or capabilities=1 beside a well-formed job.
 */
export function desktopPlayJob(value: unknown): string | null {
  const query = openLink(value)?.searchParams
  if (!query || query.has("path") || query.has("sample")) return null
  const job = query.get("job") ?? ""
  return WORK_ID_PATTERN.test(job) && (query.get("live") === "1" || desktopPlayCapabilities(value)) ? job : null
}

export const desktopPlayCapabilities = (value: unknown) => openLink(value)?.searchParams.get("capabilities") === "1"

export function desktopPlaySeconds(value: unknown): number | null {
  const seconds = openLink(value)?.searchParams.get("t") ?? ""
  // Signs and exponents do not match, so t=12.5 is read and t=1e3 or t=-1 gives null.
  return /^\d+(\.\d+)?$/.test(seconds) && Number(seconds) <= LATEST_SECOND ? thousandths(Number(seconds)) : null
}

/**
 * A malformed note gives null by itself, so the caller can still open the job without it.
 */
export function desktopPlayNote(value: unknown): string | null {
  const note = openLink(value)?.searchParams.get("note") ?? ""
  return NOTE_ID_PATTERN.test(note) ? note : null
}
