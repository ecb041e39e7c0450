// Lists the labels and help texts of the shipped parameters in web/param-source.json. A fork keeps these texts, so the
// page recognises them and shows their translation from the namespace `params`.
import { createHash } from "node:crypto"
import { join } from "node:path"
import { componentContentParams } from "../../contracts/board/components.ts"
import { readJson, writeJson } from "../../service/base/common.ts"
import { appDir } from "../../service/base/disk/paths.ts"
import { templateParamSpecs } from "../../service/scenes/code/template-meta.ts"

type Texts = { label?: string; help?: string }
type Described = Texts & { locales?: { en?: Texts } }

/** Each source text with the English that its declaration gives. */
function shippedParamTexts(): Map<string, string | undefined> {
  const declarations = [...Object.values(templateParamSpecs()), ...Object.values(componentContentParams)]
  const specs = declarations.flatMap(params => Object.values(params)).filter(spec => typeof spec !== "string")
  const described = specs.flatMap((spec): Described[] => [
    spec,
    ...(spec.options ?? []),
    ...(typeof spec.item === "object" ? spec.item : []),
  ])
  const texts = new Map<string, string | undefined>()
  for (const entry of described) {
    for (const field of ["label", "help"] as const) {
      const text = entry[field]
      if (text) texts.set(text, texts.get(text) ?? entry.locales?.en?.[field])
    }
  }
  return texts
}

/** A key follows from its text, so translations stay with it when templates come and go. */
const keyOf = (text: string) => `p${createHash("sha256").update(text).digest("hex").slice(0, 8)}`

export async function main() {
  const web = join(appDir(), "web")
  const englishFile = join(web, "locales/en/params.json")
  const translated: Record<string, string> = await readJson(englishFile).catch(() => ({}))
  const texts = [...shippedParamTexts()].map(([text, english]) => {
    const key = keyOf(text)
    return { key, text, english: translated[key] ?? english }
  })
  texts.sort((a, b) => (a.key < b.key ? -1 : 1))
  const source = Object.fromEntries(texts.map(({ key, text }) => [key, text]))
  await writeJson(join(web, "param-source.json"), source)
  await writeJson(join(web, "locales/zh-CN/params.json"), source)
  await writeJson(englishFile, Object.fromEntries(texts.map(({ key, english }) => [key, english])))
  const missing = texts.filter(({ english }) => !english)
  for (const { key, text } of missing) console.error(`No English text for params.${key}: ${text}`)
  console.log(`${texts.length} parameter texts`)
  return missing.length ? 1 : 0
}
