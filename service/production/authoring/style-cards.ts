// The authoring skill's looks: the one that lies closest to a description travels with its prompt.
import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { readJson } from "../../base/common.ts"
import { appDir } from "../../base/disk/paths.ts"
import type { DescriptionInput } from "./description-input.ts"

export interface StyleCard {
  id: string
  file: string
  title: string
  /** Catalogue numbers of what it was drawn from. */
  samples: string[]
  genres: string[]
  /** The source of a regular expression. */
  signals: string
}

export const skillFile = (...path: string[]) => join(appDir(), ".agents", "skills", "doc-to-video", ...path)

export async function loadStyleCards(): Promise<StyleCard[]> {
  return (await readJson<{ cards: StyleCard[] }>(skillFile("references", "styles", "index.json"))).cards
}

export const styleCardText = ({ file }: StyleCard) => readFile(skillFile("references", "styles", file), "utf8")

/** The user's words count before the genre. */
export async function pickStyleCard(text: string, genre?: string): Promise<StyleCard | null> {
  const cards = await loadStyleCards()
  const named = cards.find(({ signals }) => new RegExp(signals, "iu").test(text))
  return named ?? cards.find(({ genres }) => genre !== undefined && genres.includes(genre)) ?? null
}

export function descriptionStyleCard({ description, brief }: DescriptionInput, genre?: string) {
  return pickStyleCard([description, brief?.source.text, brief?.options.style].filter(Boolean).join("\n"), genre)
}
