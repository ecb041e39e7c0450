// The user's brand. Logos and fonts are ids of the library's assets, never copies.
import { lstat } from "node:fs/promises"
import { join } from "node:path"
import type { Brand } from "../../../contracts/library-asset.ts"
import { isRecord } from "../../../contracts/values.ts"
import { readJson, writeJson } from "../../base/common.ts"
import { unlessMissing } from "../../base/disk/unless-missing.ts"
import { badInput } from "../asset-rules.ts"
import { readyLibrary } from "./library-folder.ts"
import { findAsset, inLibrary, type LibraryIndex } from "./library-index.ts"
import { loadLibrary } from "./library-load.ts"

export type { Brand }

type BrandPatch = Partial<Omit<Brand, "logos" | "colors"> & Record<"logos" | "colors", Record<string, string>>>

const DEFAULTS: Brand = {
  logos: { light: "", dark: "", square: "" },
  colors: { primary: "#a78bfa", text: "#ffffff", background: "#111111", accent: "#34d399" },
  fonts: [],
  outro: "",
}

const brandFile = (library: string) => join(library, ".brand.json")
const hasOnlyKeysOf = (value: unknown, model: object) =>
  isRecord(value) && Object.keys(value).every(key => Object.hasOwn(model, key))

export async function getBrand(): Promise<Brand> {
  const file = brandFile(await readyLibrary())
  const found = await unlessMissing(lstat(file))
  if (found && !found.isFile()) throw badInput("品牌文件必须是普通文件")
  return found ? readJson(file) : structuredClone(DEFAULTS)
}
export const readBrand = getBrand

export function saveBrand(patch: BrandPatch): Promise<Brand> {
  return inLibrary(async library => {
    if (!hasOnlyKeysOf(patch, DEFAULTS)) throw badInput("品牌字段无效")
    const current = await getBrand()
    const merged = (key: "logos" | "colors") =>
      patch[key] === undefined || isRecord(patch[key]) ? { ...current[key], ...patch[key] } : patch[key]
    const brand = { ...current, ...patch, logos: merged("logos"), colors: merged("colors") } as Brand
    checkBrand(brand, await loadLibrary(library))
    await writeJson(brandFile(library), brand)
    return brand
  })
}

function checkBrand({ logos, colors, fonts, outro }: Brand, index: LibraryIndex): void {
  const isLogo = (id: string) => id === "" || findAsset(index, id).type === "image"
  if (!hasOnlyKeysOf(logos, DEFAULTS.logos) || !Object.values(logos).every(isLogo))
    throw badInput("Logo 请选择图片素材")
  const isColor = (color: unknown) => typeof color === "string" && /^#[0-9a-f]{6}$/i.test(color)
  if (!hasOnlyKeysOf(colors, DEFAULTS.colors) || !Object.values(colors).every(isColor)) {
    throw badInput("品牌颜色需要六位十六进制颜色")
  }
  if (!Array.isArray(fonts) || fonts.length > 30 || fonts.some(id => findAsset(index, id).type !== "font")) {
    throw badInput("品牌字体请选择字体素材")
  }
  if (typeof outro !== "string" || outro.length > 200) throw badInput("片尾选择无效")
}
