// The storyboards of all chapters as one film, with a title between them.
import { copyFile, mkdir, readdir } from "node:fs/promises"
import { basename, join } from "node:path"
import { MAX_SCENES, type Scene, type Storyboard } from "../../../contracts/storyboard.ts"
import { isFile } from "../../base/disk/is-file.ts"
import { unlessMissing } from "../../base/disk/unless-missing.ts"
import { failure } from "../../base/messages/failure.ts"
import { type Chapter, chineseNumber } from "./chapter-split.ts"
import { sceneTemplatesDir } from "./installed-sections.ts"

export type ChapterBoard = { chapter: Chapter; board: Storyboard; ownModules: string[] }
/** By a chapter's index, then by the name that it gave to a module of its own. */
export type Renames = Map<number, Map<string, string>>

const INTERSTITIAL = "title-statement"

/** Without the document's numbering: the film counts its chapters itself. */
function bareTitle(title: string): string {
  const bare = title
    .replace(/^第[一二三四五六七八九十百\d]+(?:部分|[章部篇卷回])[：:\s]*/, "")
    .replace(/^[一二三四五六七八九十]+[、.．]\s*/, "")
    .replace(/^\d{1,2}[.、．]\s*/, "")
  return bare || title
}

export function interstitialScene({ index, heading, title, sections }: Chapter, count: number): Scene {
  const bare = bareTitle(title)
  const further = sections.slice(1).map(bareTitle).join("、")
  const kicker = `第 ${index} / ${count} 章`
  const props = { kicker, title: bare.slice(0, 24), ...(further && { subtitle: `还将讲到：${further}`.slice(0, 40) }) }
  return {
    id: `chapter-${index}`,
    title: bare.slice(0, 32),
    kicker,
    narration: `第${chineseNumber(index)}章，${bare}。${further && `这一章还会讲到${further}。`}`.slice(0, 200),
    ...(heading && { sourceQuote: title }),
    component: { id: "scene.code", params: { module: INTERSTITIAL, props } },
  }
}

/** Each name with the chapter's prefix. Names that the cut makes equal are told apart by a number. */
function prefixed(names: string[], index: number, maxLength: number): Map<string, string> {
  const renamed = new Map<string, string>()
  for (const name of new Set(names)) {
    const taken = new Set(renamed.values())
    const whole = `c${index}-${name}`
    let cut = whole.slice(0, maxLength)
    for (let number = 2; taken.has(cut); number++) cut = `${whole.slice(0, maxLength - `-${number}`.length)}-${number}`
    renamed.set(name, cut)
  }
  return renamed
}

function sceneIds({ chapter, board }: ChapterBoard): Map<string, string> {
  const ids = board.scenes.map(({ id }) => id)
  return prefixed(ids, chapter.index, 100)
}

export function mergeChapterBoards(results: ChapterBoard[], { title }: { title?: string } = {}) {
  const renames: Renames = new Map(
    results.map(({ chapter: { index }, ownModules }) => [index, prefixed(ownModules, index, 64)]),
  )
  const scenes = results.flatMap((result, at) => [
    ...(at ? [interstitialScene(result.chapter, results.length)] : []),
    ...renamedScenes(result, renames.get(result.chapter.index)!),
  ])
  if (scenes.length > MAX_SCENES) {
    const message = `分章合并后共 ${scenes.length} 幕，超过 ${MAX_SCENES} 幕上限；请缩短文档或减少目标时长`
    throw failure(message, { code: "CHAPTER_SCENES_LIMIT" })
  }
  const first = results[0].board
  const { subtitle, sourceTitle, sourceUrl } = first
  const board: Storyboard = {
    contractVersion: 3,
    title: (title || first.title).slice(0, 60),
    ...(subtitle && { subtitle }),
    ...(sourceTitle && { sourceTitle }),
    ...(sourceUrl && { sourceUrl }),
    ...(first.music && { music: mergedMusic(results) }),
    scenes,
  }
  return { board, renames }
}

function renamedScenes(result: ChapterBoard, modules: Map<string, string>): Scene[] {
  const ids = sceneIds(result)
  return result.board.scenes.map(original => {
    const scene = { ...structuredClone(original), id: ids.get(original.id)! }
    if (scene.component.id !== "scene.code") return scene
    const { params } = scene.component
    params.module = modules.get(params.module) ?? params.module
    return scene
  })
}

/** The first chapter sets the music; a later one can only change its mood. */
function mergedMusic([first, ...later]: ChapterBoard[]): Storyboard["music"] {
  const { changes: own = [], ...music } = first.board.music ?? {}
  const ids = sceneIds(first)
  const changes = [
    ...own.map(change => ({
      ...change,
      sceneId: ids.get(change.sceneId) ?? `c${first.chapter.index}-${change.sceneId}`,
    })),
    ...later.flatMap(({ chapter, board }) => {
      const mood = board.music?.mood
      return mood && mood !== music.mood ? [{ sceneId: `chapter-${chapter.index}`, mood }] : []
    }),
  ]
  return { ...music, ...(changes.length && { changes }) }
}

export async function collectChapterScenes(
  jobDir: string,
  results: { chapter: Chapter; folder: string }[],
  renames: Renames,
): Promise<void> {
  const fileOf = (module: string) => join(jobDir, "scenes", `${module}.tsx`)
  await mkdir(join(jobDir, "scenes"), { recursive: true })
  for (const { chapter, folder } of results) {
    const files = (await unlessMissing(readdir(join(folder, "scenes")))) ?? []
    for (const file of files.filter(name => name.endsWith(".tsx"))) {
      const module = basename(file, ".tsx")
      await copyFile(join(folder, "scenes", file), fileOf(renames.get(chapter.index)?.get(module) ?? module))
    }
  }
  if (await isFile(fileOf(INTERSTITIAL))) return
  await copyFile(join(sceneTemplatesDir(), `${INTERSTITIAL}.tsx`), fileOf(INTERSTITIAL))
}
