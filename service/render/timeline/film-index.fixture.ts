// For tests: a compiled film without pictures, timed by its captions.
import { compileProjectTransitions } from "../../../contracts/film/compile-transitions.ts"
import type { VideoProject } from "../../../contracts/film/project.ts"
import { sceneSentences } from "../../scenes/board/registry.ts"

type SceneFields = { id: string; narration?: string; [field: string]: unknown }

/**
 * Fields given to every scene first, so that a test names just what it is about.
 */
const EMPTY = { type: "keypoints", kicker: "", sourceQuote: "", bullets: [], nodes: [], metrics: [], audioSrc: "" }

/** Scenes last 90 frames unless they say otherwise. */
export function compiledFilm(scenes: SceneFields[], fields: Record<string, unknown> = {}): VideoProject {
  // The scene is spread last, so its own title, captions or length replace the defaults. Narration
  // is taken out beforehand because the sentences are derived from it, unless the scene brings its
  // own.
  const timed = scenes.map(({ narration = "", ...scene }) => ({
    ...EMPTY,
    title: scene.id,
    narration,
    sentences: sceneSentences(narration),
    captions: [],
    durationInFrames: 90,
    component: { id: "classic.card", version: 1, params: {} },
    ...scene,
  }))
  // Later fields win here too, even over fps or scenes. The cast switches off type checking, so a
  // misspelt field goes unnoticed.
  return compileProjectTransitions({
    title: "潮汐",
    fps: 30,
    width: 1920,
    height: 1080,
    presenter: false,
    scenes: timed,
    theme: { background: "#0C1420", accent: "#C9F65A", text: "#F5F4EC", muted: "#93A1B0" },
    music: { src: "", volume: 0 },
    ...fields,
  } as unknown as VideoProject)
}

/**
 * Without props the key is absent, not undefined.
 */
export const codeScene = (module: string, props?: Record<string, unknown>) => ({
  component: { id: "scene.code", version: 1, params: { module, ...(props && { props }) } },
})

/**
 * The duration is in seconds: 0.4 at 30 fps covers 12 frames.
 */
export const crossfade = (duration: number, overlap: "anchor" | "trim" = "trim") => ({
  transitionOut: { kind: "crossfade", duration, overlap },
})

export const OUTRO = { brandOutro: { variant: "made-with", version: 1, durationInFrames: 60 } }
