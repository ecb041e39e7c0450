// Which of a film's media have a licence text that is missing, unverified or restricted. It sorts what was entered with
// them and says nothing of who owns them.
import type { LicenseAdvisory, LicenseFlag } from "../../contracts/work/job-reports.ts"
import { listAssets } from "../assets/scene-assets.ts"

type Metadata = { license?: string | null; credit?: string | null; url?: string | null }
type UsedAsset = { sceneId?: string | null; slot?: string; assetId?: string; kind?: string; metadata?: unknown }
type UsedMusic = Partial<Record<"libraryId" | "license" | "author" | "title" | "sourceUrl", string | null>>

export type UsedMedia = {
  assets?: UsedAsset[]
  clips?: UsedAsset[]
  soundtrack?: { assetId?: string } | null
  music?: UsedMusic | null
}

type Item = Omit<LicenseFlag, "license" | "status" | "label"> & Pick<Metadata, "license">
type Listing = () => Promise<{ id: string; metadata?: Metadata }[]> | { id: string; metadata?: Metadata }[]

/**
 * The word boundaries let `nc` match in "CC BY-NC 4.0" but not in "sync".
 */
const RESTRICTED =
  /non[-\s]?commercial|\bnc\b|不可商用|禁止商用|仅限非商业|仅限个人|仅供个人|仅供学习|不得商用|不得商业|不得用于商业/i
const UNCLEAR = /unverified|待核实|待确认|未核实|未知|unknown|tbd|pending/i
const LABELS = { missing: "许可未填", unclear: "许可未核实", restricted: "许可标注仅限非商业或个人使用" }
const ADVICE = "成片可正常导出；如需商用发行，建议逐条补充许可说明、核实来源或更换为许可明确的素材。"

/**
 * The order decides mixed texts: "CC BY-NC, pending" is restricted, not unclear. A text of spaces
 * alone counts as missing.
 */
export function classifyLicense(license?: string | null): LicenseFlag["status"] | "ok" {
  const text = String(license ?? "").trim()
  if (!text) return "missing"
  if (RESTRICTED.test(text)) return "restricted"
  return UNCLEAR.test(text) ? "unclear" : "ok"
}

export async function assetLicenseReport(report: UsedMedia, list: Listing = listAssets): Promise<LicenseAdvisory> {
  const { assets, clips, soundtrack, music } = report
  // A clip's own slot and kind are overwritten, since the spread comes first. An asset used in two
  // scenes is listed, and later counted, twice.
  const used: UsedAsset[] = [
    ...(assets ?? []),
    ...(clips ?? []).map(clip => ({ ...clip, slot: "clip", kind: "video" })),
    ...(soundtrack?.assetId ? [{ slot: "soundtrack", assetId: soundtrack.assetId, kind: "music" }] : []),
  ]
  // Music joins after the lookup, so its licence is judged only by what the report says of it.
  const checked = [...(await withStoredLicenses(used.map(itemOf), list)), ...(music ? [musicItem(music)] : [])]
  const items = checked.flatMap(item => {
    const status = classifyLicense(item.license)
    return status === "ok" ? [] : { ...item, license: item.license ?? "", status, label: LABELS[status] }
  })
  return { checked: checked.length, flagged: items.length, items, advice: items.length ? ADVICE : null }
}

/**
 * `license` gets no default, unlike its neighbours: `undefined` means that nothing was said, and
 * only that sends the item to the stored assets. A default of null here would end the lookup.
 */
function itemOf({ sceneId = null, slot = "scene", assetId, kind, metadata }: UsedAsset): Item {
  const { license, credit = null, url: sourceUrl = null } = (metadata ?? {}) as Metadata
  return { sceneId, slot, assetId: assetId ?? null, kind: kind ?? "image", credit, sourceUrl, license }
}

function musicItem({ libraryId = null, license, author, title, sourceUrl = null }: UsedMusic): Item {
  const credit = author ?? title ?? null
  return { sceneId: null, slot: "music", assetId: libraryId, kind: "music", credit, sourceUrl, license }
}

/**
 * The list is fetched once, and only when some item has an asset id and an undefined licence. A
 * null or empty licence counts as an answer and is not looked up.
 */
async function withStoredLicenses(items: Item[], list: Listing): Promise<Item[]> {
  const isOpen = ({ assetId, license }: Item) => assetId && license === undefined
  if (!items.some(isOpen)) return items
  const stored = new Map((await list()).map(({ id, metadata }) => [id, metadata]))
  return items.map(item => {
    const found = isOpen(item) && stored.get(item.assetId!)
    if (!found) return item
    // The stored licence is taken as it is, so it can still be undefined and end as missing.
    // Credit and source from the film win over the stored ones unless they are empty.
    const { license, credit = null, url = null } = found
    return { ...item, license, credit: item.credit || credit, sourceUrl: item.sourceUrl || url }
  })
}
