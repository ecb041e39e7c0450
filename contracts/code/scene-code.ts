// Types only: what the render page needs to run a scene's compiled module, on top of the types of the scene runtime.
import type { Aspect, Layout, Sentence, Theme } from "@quenlomir/scene"

export type {
  Aspect as SceneCodeAspect,
  Box as SceneCodeBox,
  HostLibrary,
  ParamSpec,
  SceneComponent as SceneCodeComponent,
  SceneInput as SceneCodeProps,
  SceneMeta,
  Sentence as SceneCodeSentence,
  Theme as SceneCodeTheme,
} from "@quenlomir/scene"

export type JsonValue = null | boolean | number | string | JsonValue[] | { [key: string]: JsonValue }

export type SceneCodeFailureCode =
  | "CODE_SCENE_LOAD_ERROR"
  | "CODE_SCENE_RENDER_ERROR"
  | "CODE_SCENE_TIMEOUT"
  | "CODE_SCENE_PERMISSION_DENIED"
  | "CODE_SCENE_MISSING"

export type SceneCodeProjection = {
  module: string
  /** The module is a template of the application, not the work's own. */
  template?: boolean
  /** Public path of the compiled module. */
  src: string
  sha256: string
  sourceSha256: string
  /** Host libraries that must be loaded before the module. */
  libraries?: string[]
  seed?: number
  aspect: Aspect
  theme: Theme
  layout: Layout
  /** Times in scene seconds. */
  sentences: Sentence[]
  /** Scene-local frames, the end exclusive. */
  captions: { text: string; startFrame: number; endFrame: number }[]
  /** Slot name to public path. */
  assets: Record<string, string>
  media?: Record<
    string,
    {
      src: string
      kind: "image" | "svg" | "video" | "audio"
      width?: number
      height?: number
      duration?: number
      fit?: "contain" | "cover"
    }
  >
  params: Record<string, JsonValue>
  /** Set once the scene was stopped: a placeholder card is drawn in place of the module. */
  blocked?: { code: SceneCodeFailureCode; message: string }
}
