// The storyboards of all chapters as one film, with a title between them.
import { copyFile, mkdir, readdir } from "node:fs/promises"
import { basename, join } from "node:path"
import { MAX_SCENES, type Scene, type Storyboard } from "../../../contracts/board/storyboard.ts"
import { failure } from "../../../contracts/failure.ts"
import { isFile } from "../../base/disk/is-file.ts"
import { unlessMissing } from "../../base/disk/unless-missing.ts"
import type { Chapter } from "./chapter-split.ts"
import { type ChapterWords, chapterWords, shortened } from "./chapter-words.ts"
import { sceneTemplatesDir } from "./installed-sections.ts"

export type ChapterBoard = { chapter: Chapter; board: Storyboard; ownModules: string[] }
/** By a chapter's index, then by the name that it gave to a module of its own. */
type Renames = Map<number, Map<string, string>>

const INTERSTITIAL = "title-statement"
const LONGEST_SPOKEN = 200

/** Without the document's numbering: the film counts its chapters itself. */
function bareTitle(title: string): string {
  const bare = title
    .replace(/^第[一二三四五六七八九十百\d]+(?:部分|[章部篇卷回])[：:\s]*/, "")
    .replace(/^[一二三四五六七八九十]+[、.．]\s*/, "")
    .replace(
      /^(?:chapter|part) (?:\d+|[ivx]+|one|two|three|four|five|six|seven|eight|nine|ten)(?:\s*[:.–—-]\s*|\s+|$)/i,
      "",
    )
    .replace(/^\d{1,2}(?:[.、．]\s*(?!\d)|(?:\.\d{1,2})+\s+(?=[A-Z]))/, "")
  return bare || title
}

export function interstitialScene(
  chapter: Chapter,
  count: number,
  words = chapterWords(chapter.text || chapter.title),
): Scene {
  const { index, heading, title, sections } = chapter
  const bare = heading ? bareTitle(title) : words.part(index)
  const further = sections.slice(1).map(bareTitle)
  const kicker = words.kicker(index, count)
  const subtitle = further.length ? shortened(words.subtitle(further), 40, 60) : undefined
  const props = { kicker, title: shortened(bare, 24, 40), ...(subtitle && { subtitle }) }
  return {
    id: `chapter-${index}`,
    title: shortened(bare, 32, 32),
    kicker,
    narration: spokenTitle(chapter, bare, further, words),
    ...(heading && { sourceQuote: title }),
    component: { id: "scene.code", params: { module: INTERSTITIAL, props } },
  }
}

/** As many of the further titles as can be listened to. */
function spokenTitle({ index, heading }: Chapter, bare: string, further: string[], words: ChapterWords): string {
  if (!heading) return bare + (/\p{Script=Han}/u.test(bare) ? "。" : ".")
  for (let named = further.length; named > 0; named--) {
    const spoken = words.spoken(index, bare, further.slice(0, named))
    if (spoken.length <= LONGEST_SPOKEN) return spoken
  }
  return words.spoken(index, bare, [])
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
  const narration = results.flatMap(({ board }) => board.scenes.map(scene => scene.narration ?? "")).join(" ")
  const words = narration.trim() ? chapterWords(narration) : undefined
  const scenes = results.flatMap((result, at) => [
    ...(at ? [interstitialScene(result.chapter, results.length, words)] : []),
    ...renamedScenes(result, renames.get(result.chapter.index)!),
  ])
  if (scenes.length > MAX_SCENES) {
    throw failure("CHAPTER_SCENES_LIMIT", { status: 400, params: { count: scenes.length, limit: MAX_SCENES } })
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
