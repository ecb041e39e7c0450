// What a scene module works with. The project's prompts and agent guides quote single lines of this file: every
// short type stays on its one line, and SceneInput and SceneHelpers end at their first line that begins with "}>;".
// biome-ignore-all format: quoted line by line

import type { CSSProperties, ReactElement, ReactNode } from "react"

export type Aspect = "landscape" | "portrait" | "square"
/** A rectangle in pixels of the picture; `right` and `bottom` are positions, not sizes. */
export type Box = Readonly<{ left: number; top: number; right: number; bottom: number }>
/** Colours as "#" and six hex digits, with the scene's range themes applied. */
export type Theme = Readonly<{ background: string; accent: string; text: string; muted: string }>
/** `start` and `end` in scene seconds; `index` counts characters of the sentence without its white space. */
export type Word = Readonly<{ text: string; start: number; end: number; index: number }>
/** `start` and `end` in scene seconds; `words` only where they were measured. */
export type Sentence = Readonly<{ id: string; text: string; start: number; end: number; words?: readonly Word[] }>
/** Put the picture's substance into `content`; the host draws captions in `captionBand`. */
export type Layout = Readonly<{ safeArea: Box; captionBand: Box; content: Box }>
/** `text` is the font family of body text. */
export type Fonts = Readonly<{ text: string }>
/** One asset slot; `duration` in seconds. */
export type SceneAsset = Readonly<{ src: string; kind?: "image" | "svg" | "video" | "audio"; width?: number; height?: number; duration?: number; fit?: "contain" | "cover" }>
/** Present while the scene's particles come from, or go to, a neighbouring scene. */
export type ParticleTrack = Readonly<{ frame: number; seed: number; layer: "full" | "content" | "particles"; hold: boolean; settled: boolean; from?: ParticleGlyphName | "scatter"; to?: ParticleGlyphName | "scatter"; progress?: number }>

/** What the default component receives, anew for every frame. */
export type SceneInput = Readonly<{
  /** Counted from the scene's first frame; below 0 or past the end while a transition overlaps. */
  frame: number
  fps: number
  /** The scene's own length. */
  durationInFrames: number
  width: number
  height: number
  aspect: Aspect
  seed: number
  theme: Theme
  fonts: Fonts
  layout: Layout
  sentences: readonly Sentence[]
  /** 0 until the sentence's start plus `offset` seconds, then linear to 1 over `seconds` (default 1). */
  progress: (sentenceId: string, offset?: number, seconds?: number) => number
  /** The scene's parameters as the storyboard sets them. Song scenes also get `audioFeatures` and `beats`. */
  params: Readonly<Record<string, unknown>>
  /** Read them through `assets(input)`. */
  assets: Readonly<Record<string, string | SceneAsset>>
  particleTrack?: ParticleTrack
}>;

/** Seconds; `ease` defaults to the runtime's `ease`. */
export type RevealOptions = Readonly<{ offset?: number; seconds?: number; ease?: (t: number) => number }>

/** What `useScene` returns. */
export type SceneHelpers = Readonly<{
  /** The current frame in scene seconds. */
  t: number
  /** The scene's length in seconds. */
  seconds: number
  portrait: boolean
  /** The layout's content rectangle with its size and centre. */
  box: Box & Readonly<{ width: number; height: number; centerX: number; centerY: number }>
  /** The index is clamped into the list: a very large one gives the last sentence. */
  sentence: (index: number) => Sentence | undefined
  /** 0 to 1 from the start of a sentence. */
  reveal: (index: number, options?: RevealOptions) => number
  /** The scene second at which the narration says the phrase. */
  cue: (phrase: string, occurrence?: number) => number | undefined
  /** 0 to 1 from the moment the phrase is spoken; 0 when it is not. */
  revealCue: (phrase: string, options?: RevealOptions & Readonly<{ occurrence?: number }>) => number
  /** The frame of a scene second. */
  at: (seconds: number) => number
  /** 1, then falling over the last frames (default 10). */
  fadeOut: (frames?: number) => number
  /** A new generator that follows from the scene's seed. */
  random: (salt?: string | number) => () => number
}>;

/** `ease` shapes the stretch that ends at this key. */
export type Key = Readonly<{ frame: number; value: number; ease?: (t: number) => number }>
/** Loudness and the levels of the low, middle and high band; no bands in silence. */
export type SongFeatures = Readonly<{ rms: number; bands: readonly number[] }>

export type ParticleGlyphName = "wallet" | "key" | "network" | "coins" | "lock" | "compare" | "shield" | "globe" | "book" | "rocket" | "film" | "record" | "note" | "audio" | "play" | "question" | "code"

export type ParticleGlyphProps = Readonly<{
  name: ParticleGlyphName | "scatter"
  /** The shape that the particles come from; "scatter" is a formless cloud. */
  from?: ParticleGlyphName | "scatter"
  /** 0 is `from`, 1 is `name`. */
  progress?: number
  frame?: number
  seed?: number
  /** Centre in pixels of the picture. */
  x?: number
  y?: number
  size?: number
  tone?: "light" | "dark"
  accent?: string
  secondary?: string
  halo?: boolean | Readonly<{ rings?: number; dots?: number }>
  stableYaw?: boolean
  /** 60 to 6000. */
  count?: number
  contour?: boolean
  opacity?: number
}>

export type OrbitHaloProps = Readonly<{
  frame?: number
  seed?: number
  x?: number
  y?: number
  size?: number
  accent?: string
  secondary?: string
  rings?: number
  dots?: number
  opacity?: number
}>

export type ParticleTextProps = Readonly<{
  text: string
  fontSize?: number
  weight?: number
  density?: number
  frame?: number
  seed?: number
  x?: number
  y?: number
  /** 0 is scattered, 1 is gathered. */
  progress?: number
  /** 1 is gone. */
  dissolve?: number
  color?: string
  highlight?: string
  spread?: number
  opacity?: number
}>

export type MediaProps = Readonly<{
  asset?: string | SceneAsset
  /** Pass the scene's frame: it places a video. */
  frame?: number
  fit?: "contain" | "cover"
  style?: CSSProperties
  fallback?: ReactNode
}>

export type IconProps = Readonly<{ name: string; size?: number; color?: string; style?: CSSProperties }>

/** A library that the render page supplies. Others go into the package.json of the scene's folder. */
export type HostLibrary = "react" | "react/jsx-runtime" | "remotion" | "three" | "@react-three/fiber" | "@remotion/three" | "katex" | "p5"

/** Translations of a control's texts by language tag. */
export type ParamLocales = Readonly<Record<string, Readonly<{ label?: string; help?: string }>>>

/** A parameter that the workbench can edit. */
export type ParamSpec = Readonly<{
  label: string
  type: "text" | "longtext" | "color" | "number" | "select" | "boolean" | "list"
  default?: unknown
  /** The range of a number, or the item count of a list. */
  min?: number
  max?: number
  step?: number
  options?: readonly Readonly<{ value: string; label: string; locales?: ParamLocales }>[]
  maxLength?: number
  help?: string
  group?: string
  /** What a list holds, when not texts. */
  item?: "number" | readonly Readonly<{ key: string; label: string; type?: "text" | "number"; locales?: ParamLocales }>[]
  locales?: ParamLocales
}>

/** The literal that a module exports as `meta`; it is read without running the module. */
export type SceneMeta = Readonly<{
  title?: string
  description?: string
  /** A plain text documents a value that gets no control. */
  params?: Readonly<Record<string, ParamSpec | string>>
  /** Asset slot to a description of the picture wanted. */
  slots?: Readonly<Record<string, string>>
  [field: string]: unknown
}>

/** The default export of a scene module. */
export type SceneComponent = (input: SceneInput) => ReactNode

export declare function clamp(value: number, min?: number, max?: number): number
/** Cubic ease-out of a value clamped to 0..1. */
export declare function ease(t: number): number
/** Cubic ease-in-out of a value clamped to 0..1. */
export declare function easeInOut(t: number): number
export declare function lerp(from: number, to: number, t: number): number
/** The value of every track at a frame. */
export declare function timeline<Name extends string>(frame: number, tracks: Readonly<Record<Name, readonly Key[]>>): Record<Name, number>
export declare function drawFrame(canvas: HTMLCanvasElement, frame: number, draw: (context: CanvasRenderingContext2D, frame: number) => void): void
/** The `ref` of a canvas that shows this frame. */
export declare function useCanvas(frame: number, draw: (context: CanvasRenderingContext2D, frame: number) => void): (canvas: HTMLCanvasElement | null) => void
export declare function audioFeatures(input: SceneInput): SongFeatures
/** A generator of numbers from 0 up to 1: the same seed gives the same sequence. */
export declare function seeded(seed?: string | number): () => number
/** Simplex noise from about -1 to 1. */
export declare function noise2d(seed?: string | number): (x: number, y: number) => number
export declare function noise3d(seed?: string | number): (x: number, y: number, z: number) => number
export declare function useScene(input: SceneInput): SceneHelpers
export declare function assets(input: SceneInput): Readonly<Record<string, SceneAsset>>
/** Call it after every finished stretch of a heavy frame. */
export declare function pulse(): void
/** The `ref` of the element that holds a p5 sketch: `useP5(p5, input, (p, input) => { p.setup = …; p.draw = … })`. */
export declare function useP5(P5: unknown, input: SceneInput, sketch: (p: any, input: SceneInput) => void, options?: Readonly<{ accumulate?: boolean }>): (element: HTMLElement | null) => void

export declare const particleGlyphs: readonly ParticleGlyphName[]
export declare function ParticleGlyph(props: ParticleGlyphProps): ReactElement
export declare function OrbitHalo(props: OrbitHaloProps): ReactElement
export declare function ParticleText(props: ParticleTextProps): ReactElement
export declare function Media(props: MediaProps): ReactElement
export declare function Icon(props: IconProps): ReactElement

export type SceneCodeComponent = SceneComponent
