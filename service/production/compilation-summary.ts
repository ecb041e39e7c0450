// What can be said about a compiled work without drawing it. It is stored with the work, for the agents that read it.

import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { filmLength } from "../../contracts/film/film-length.ts"
import type { TimedScene, VideoProject } from "../../contracts/film/project.ts"
import { thousandths } from "../../contracts/thousandths.ts"
import type { CompilationSummary, SafeAreaHint, SpeechReport } from "../../contracts/work/job-reports.ts"
import { publicDir } from "../base/disk/paths.ts"
import { textInside, themeableScenes } from "../live/themeable-scenes.ts"

type SummaryOptions = {
  publicRoot?: string
  /** The work's folder, with the sources of its own scenes. */
  jobDir?: string
  /**
   * Passed through as given. An empty list means something only together with `runtimeChecked`: by
   * default nothing was looked at.
   */
  runtimeErrors?: unknown[]
  runtimeChecked?: boolean
  /**
   * Absent or null as long as no speech report exists; `voiceSummary` then answers null for what
   * it cannot know.
   */
  tts?: SpeechReport | null
  settings?: { narration?: boolean; tts?: { fallback?: boolean } } | null
}

/**
 * Reads files but writes none; storing the answer is left to the caller. `totalSeconds` is rounded
 * to thousandths, and null where `fps` is 0 or absent, so that no division by zero gets into the
 * record.
 */
export async function compilationSummary(
  project: VideoProject,
  options: SummaryOptions = {},
): Promise<CompilationSummary> {
  const { publicRoot = publicDir(), jobDir, runtimeErrors = [], runtimeChecked = false, tts, settings } = options
  // A scene without a compiled file gets no hint, even if its source exists.
  const codeScenes = project.scenes.filter(({ code }) => typeof code?.src === "string")
  // Each scene yields a list of one hint or none. The scenes are read at once, yet flattening the
  // lists keeps the hints in the order of the film.
  const hints = await Promise.all(codeScenes.map(scene => safeAreaHint(scene, publicRoot, jobDir)))
  return {
    runtimeErrors,
    runtimeChecked,
    themeableScenes: await themeableScenes(project, publicRoot),
    platformSafeArea: { check: "heuristic", hints: hints.flat() },
    voice: voiceSummary(tts, settings),
    totalSeconds: project.fps ? thousandths(filmLength(project) / project.fps) : null,
  }
}

/** `useScene` answers the same area as `box`. */
const readsSafeArea = (source: string) =>
  /\blayout\b/.test(source) || (/\buseScene\b/.test(source) && /[{,.]\s*box\b/.test(source))

async function safeAreaHint(scene: TimedScene, publicRoot: string, jobDir?: string): Promise<SafeAreaHint[]> {
  // Null and not undefined, so that the key survives in the stored JSON.
  const { module = null } = (scene.component?.params ?? {}) as { module?: string }
  // The scene's own source is preferred; the compiled text is read only if that gives null. An own
  // source that is empty still counts, and leads to a hint.
  const source = (await ownSource(module, jobDir)) ?? (await textInside(publicRoot, scene.code?.src ?? ""))
  // A search for words, not an analysis: `const { t, box } = useScene(input)` passes, `boxSizing`
  // does not, and a mere comment that mentions `layout` passes as well.
  if (readsSafeArea(source)) return []
  return [
    {
      sceneId: scene.id,
      module,
      code: "PLATFORM_SAFE_AREA_HINT",
      severity: "hint",
      message: "这幕未检测到读取 props.layout，可能压进平台预留区。",
      hint: "建议按 props.layout.content 或 useScene 的 box 排版；这是代码粗判，请在目标画幅复核画面。",
      hintEn:
        "Lay it out by props.layout.content or the box of useScene. Only the code was searched: look at the picture.",
    },
  ]
}

/**
 * The pattern admits no dot or slash, so the path stays in the `scenes` folder. Any failure to
 * read also gives null, and the compiled text is judged instead.
 */
async function ownSource(module: string | null, jobDir?: string): Promise<string | null> {
  if (!jobDir || !module || !/^[a-z0-9-]+$/.test(module)) return null
  return readFile(join(jobDir, "scenes", `${module}.tsx`), "utf8").catch(() => null)
}

/**
 * Null stands for what is not known. New sentences are the cache misses of the report; without
 * that number they are 0 if narration is off, as nothing is spoken, and null if it is on. A
 * fallback counts as allowed unless the settings say `false` outright.
 */
function voiceSummary(tts: SummaryOptions["tts"], settings: SummaryOptions["settings"]): CompilationSummary["voice"] {
  const enabled = Boolean(settings?.narration)
  return {
    enabled,
    engines: tts?.enginesUsed ?? null,
    fallbackAllowed: settings?.tts?.fallback !== false,
    fallback: tts ? Boolean(tts.fallback) : null,
    ...(tts?.sourceNote && { sourceNote: tts.sourceNote }),
    newSentences: tts?.cache?.misses ?? (enabled ? null : 0),
  }
}
