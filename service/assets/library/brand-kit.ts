// The user's brand. Logos and fonts are ids of the library's assets, never copies.
import { lstat } from "node:fs/promises"
import { join } from "node:path"
import { refusal } from "../../../contracts/failure.ts"
import { isRecord } from "../../../contracts/values.ts"
import type { Brand } from "../../../contracts/workbench/library-asset.ts"
import { readJson, writeJson } from "../../base/common.ts"
import { unlessMissing } from "../../base/disk/unless-missing.ts"
import { readyLibrary } from "./library-folder.ts"
import { findAsset, inLibrary, type LibraryIndex } from "./library-index.ts"
import { loadLibrary } from "./library-load.ts"

/**
 * Keeps one brand in a hidden JSON file of the library, and answers the defaults while there is
 * none. A save lays the patch over the brand as it stands, checks the whole result against the
 * library's index and only then writes it. Reading takes no lock, which lets `saveBrand` read
 * inside its own.
 */
export type { Brand }

type BrandPatch = Partial<Omit<Brand, "logos" | "colors"> & Record<"logos" | "colors", Record<string, string>>>

/**
 * These are also the lists of permitted keys: a field, logo or color without an entry here is
 * refused on saving.
 */
const DEFAULTS: Brand = {
  logos: { light: "", dark: "", square: "" },
  colors: { primary: "#a78bfa", text: "#ffffff", background: "#111111", accent: "#34d399" },
  fonts: [],
  outro: "",
}

const brandFile = (library: string) => join(library, ".brand.json")
/**
 * Keys may be missing, but none may be added. Inherited names such as `toString` do not count as
 * the model's.
 */
const hasOnlyKeysOf = (value: unknown, model: object) =>
  isRecord(value) && Object.keys(value).every(key => Object.hasOwn(model, key))

export async function getBrand(): Promise<Brand> {
  const file = brandFile(await readyLibrary())
  const found = await unlessMissing(lstat(file))
  if (found && !found.isFile()) throw refusal("BRAND_FILE_INVALID")
  // The copy keeps a caller that changes its answer from changing the defaults for everyone after
  // it.
  return found ? readJson(file) : structuredClone(DEFAULTS)
}
export const readBrand = getBrand

export function saveBrand(patch: BrandPatch): Promise<Brand> {
  return inLibrary(async library => {
    if (!hasOnlyKeysOf(patch, DEFAULTS)) throw refusal("BRAND_FIELDS_INVALID")
    const current = await getBrand()
    // A patch of `{ primary: "#000000" }` changes that color and keeps the other three. A value
    // that is no record goes through unmerged, so that `checkBrand` refuses it; spreading `null`
    // would pass it over in silence.
    const merged = (key: "logos" | "colors") =>
      patch[key] === undefined || isRecord(patch[key]) ? { ...current[key], ...patch[key] } : patch[key]
    const brand = { ...current, ...patch, logos: merged("logos"), colors: merged("colors") } as Brand
    checkBrand(brand, await loadLibrary(library))
    await writeJson(brandFile(library), brand)
    return brand
  })
}

function checkBrand({ logos, colors, fonts, outro }: Brand, index: LibraryIndex): void {
  // An empty id means that the logo is not set. An unknown id is refused by `findAsset` itself,
  // with its own error.
  const isLogo = (id: string) => id === "" || findAsset(index, id).type === "image"
  if (!hasOnlyKeysOf(logos, DEFAULTS.logos) || !Object.values(logos).every(isLogo)) throw refusal("ASSET_LOGO_IMAGE")
  const isColor = (color: unknown) => typeof color === "string" && /^#[0-9a-f]{6}$/i.test(color)
  if (!hasOnlyKeysOf(colors, DEFAULTS.colors) || !Object.values(colors).every(isColor)) {
    throw refusal("BRAND_COLOR_INVALID")
  }
  if (!Array.isArray(fonts) || fonts.length > 30 || fonts.some(id => findAsset(index, id).type !== "font")) {
    throw refusal("BRAND_FONT_INVALID")
  }
  if (typeof outro !== "string" || outro.length > 200) throw refusal("BRAND_OUTRO_INVALID")
}
