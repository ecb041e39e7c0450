import { readFile } from "node:fs/promises"
import { join } from "node:path"
import type { VideoProject } from "../../contracts/film/project.ts"
import { isPathInside } from "../base/disk/mcp-paths.ts"

/** How many of the project's code scenes can be recoloured: those whose compiled module mentions the theme. */
export async function themeableScenes(
  { scenes = [] }: Partial<Pick<VideoProject, "scenes">>,
  publicRoot: string,
): Promise<{ themeable: number; total: number }> {
  const modules = scenes.map(({ code }) => code?.src).filter(src => typeof src === "string")
  const readsTheme = async (src: string) => /\btheme\b/.test(await textInside(publicRoot, src))
  const answers = new Map([...new Set(modules)].map(src => [src, readsTheme(src)]))
  const themeable = await Promise.all(modules.map(src => answers.get(src)))
  return { themeable: themeable.filter(Boolean).length, total: modules.length }
}

/** Nothing when the file cannot be read, or lies outside the folder. */
export async function textInside(folder: string, path: string): Promise<string> {
  const file = join(folder, ...path.split("/"))
  return isPathInside(folder, file) ? readFile(file, "utf8").catch(() => "") : ""
}
