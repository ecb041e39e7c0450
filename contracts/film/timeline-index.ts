// The time index of a work, stored as timeline.json: what is on screen at any second. Frames are whole-film frames,
// seconds whole-film seconds, and every range excludes its end.
import type { Theme } from "../workbench/settings.ts"

export type TransitionWindow = {
  kind: string
  startFrame: number
  endFrame: number
  start: number
  end: number
  from: string
  /** The scene that it enters, or "outro". */
  to: string
  fromIndex: number
  toIndex: number | null
}

/** Where an outside project lies that draws a scene or the whole work. */
export type ExternalSource = {
  kind: string
  sourceDir: string
  entry?: string
  composition?: string
  [key: string]: unknown
}

type TimelineWord = { text: string; start: number; end: number }
export type TimelineSentence = { id: string; text: string; start: number; end: number; words?: TimelineWord[] }

export type TimelineScene = {
  index: number
  id: string
  title: string
  startFrame: number
  endFrame: number
  start: number
  end: number
  transitionIn?: TransitionWindow
  transitionOut?: TransitionWindow
  /** Absent in the one-scene index of an HTML work. */
  component?: string
  module?: string
  external?: ExternalSource
  sourceFile?: string
  sourceSha256?: string
  template?: string
  props?: Record<string, unknown>
  sentences: TimelineSentence[]
  captions: { text: string; startFrame: number; endFrame: number }[]
}

export type HyperframesClip = {
  id: string | null
  start: number | null
  duration: number | null
  track: number | null
  file: string
  line: number
  /** Present only when start or duration is not known. */
  timingStatus?: "unknown"
}

export type TimelineIndex = {
  version: 1
  fps: number
  width: number
  height: number
  totalFrames: number
  totalSeconds: number
  scenes: TimelineScene[]
  external?: ExternalSource
  theme?: Theme
  outro?: {
    startFrame: number
    endFrame: number
    start: number
    end: number
    variant: string
    /** The outro render parameters of the compile. They may hold brand pictures and never leave for a page. */
    render?: Record<string, unknown>
  }
  beats?: number[]
  clips?: HyperframesClip[]
}

export type SceneReference = { index: number; number: number; id: string; title: string }

/** What is on screen at one second of a work, and which files to edit. */
export type LocatedMoment = {
  seconds: number
  frame: number | null
  outOfRange?: { min: number; max: number }
  time?: number
  inTransition?: {
    kind: string
    name: string
    progress: number
    start: number
    end: number
    from: SceneReference
    to: SceneReference | "outro"
  }
  inOutro?: { start: number; end: number; localSeconds: number; variant: string }
  scene?: (SceneReference & { localFrame: number; localSeconds: number }) | null
  caption?: string
  sentence?: { id: string; text: string; start: number; end: number }
  word?: TimelineWord
  lastSentence?: { id: string; text: string; start: number; end: number }
  editable?: { storyboard?: string; sourceDir?: string; composition?: string; code?: string }
  component?: string
  module?: string
  sourceFile?: string
  template?: string
  props?: Record<string, unknown>
  external?: ExternalSource
  clips?: HyperframesClip[]
  activeClips?: HyperframesClip[]
  hints?: ({ type: "hyperframes.clip" } & HyperframesClip)[]
  sharedWith?: { index: number; id: string; start: number; end: number }[]
  hint?: string
  changedSinceRender?: boolean
}
