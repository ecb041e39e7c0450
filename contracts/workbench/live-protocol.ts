// Types only: what the live player's page starts with, and the window messages between it and the workbench.
// Scene code shares the player's page, so whoever receives one of these checks every value and only displays it.

import type { ParamSpec } from "../code/scene-code.ts"
import type { BrandOutroRender } from "../film/outro-render.ts"
import type { VideoProject } from "../film/project.ts"
import type { PickRect } from "../notes/note-time.ts"

export type LiveTheme = VideoProject["theme"]

/** `t` is a second of the whole film. */
export type LiveNote = { id: string; t: number; note: string }

/** The track that replaces the mix while narration is switched off. */
export type LiveAudio = { musicOnly: string | null }

/** A module's parameters by their dotted path. A plain text documents a value that has no control. */
export type DeclaredParams = Readonly<Record<string, ParamSpec | string>>

/** The page's global `__zrLive`. */
export type LiveBoot = {
  jobId?: string
  sourcePath?: string
  notes?: LiveNote[]
  revision: number
  project: VideoProject
  brandOutroRender?: BrandOutroRender
  /** The one page that may drive the player. */
  parentOrigin: string
  title?: string
  audio?: LiveAudio
  /** False in small previews, which only their host drives. */
  controls?: boolean
  paramSpecsByModule?: Record<string, DeclaredParams>
}

export type PropsPatch = { sceneId: string; props: Record<string, unknown> }

/** By scene id. Frames are the scene's own, the end exclusive; later entries win. */
export type SceneThemeRanges = Record<string, { id?: string; from: number; to: number; theme: Partial<LiveTheme> }[]>

/** What the viewer tries out; none of it reaches the work. */
export type LiveOverrides = {
  theme?: LiveTheme
  /** Narration off. */
  muted?: boolean
  playbackRate?: number
  /** All patches so far, by scene id. */
  propsPatches?: Record<string, PropsPatch["props"]>
  propsPatch?: PropsPatch
  rangeThemes?: SceneThemeRanges
}

/** A command to the player; one message may carry any of the keys. Times are seconds of the whole film. */
export type ZrLive = {
  type: "zr-live"
  /** Only from the workbench. */
  notes?: LiveNote[]
  selectNote?: { index: number } | { seconds: number }
  /** Only from the page itself, which gets a `ZrLiveResult`. */
  requestId?: string
  loopSelection?: { start: number; end: number } | null
  /** The session's revision to show; only from the workbench. */
  reloadProject?: number
  restoreSeconds?: number
  restorePlaying?: boolean
  deferPlayback?: boolean
  /** The session's revision whose sound to take; only from the workbench. */
  updateAudioProject?: number
  action?: "play" | "pause" | "toggle"
  seekSeconds?: number
  /** With `seekSeconds`: the frame stands for its scene, and the next play begins at the scene's start. */
  standsForScene?: boolean
  /** Plays the changed stretch from this second once; `seekSeconds` and `action` then don't count. */
  playFocus?: number
  preferSound?: boolean
  /** Narration off. */
  muted?: boolean
  theme?: LiveTheme | null
  rangeThemes?: SceneThemeRanges | null
  playbackRate?: number
  propsPatch?: PropsPatch
  /** Drops all patches so far: they would hide what a newer picture says. */
  clearPropsPatches?: true
  pickEnabled?: boolean
  pickHintSeen?: boolean
  rect?: PickRect | null
}

export type LiveCommand = Omit<ZrLive, "type">

export type LivePositionKind =
  | "ready"
  | "reloaded"
  | "frame"
  | "play"
  | "pause"
  | "seeked"
  | "mutechange"
  | "ended"
  | "focus-ended"
  | "audio-updated"

export type LivePosition = {
  kind: LivePositionKind
  /** 0 for the project that the page started with, else the last reload or audio update. */
  revision: number
  /** The page itself pauses or seeks for a reload: this is not the user's doing. */
  restoring: boolean
  naturalEnd?: true
  frame: number
  playing: boolean
  /** The player's own speaker button, not the narration switch. */
  playerMuted: boolean
  durationInFrames: number
  fps: number
  /** With `ready` and `reloaded`. */
  sentenceStarts?: number[]
}

export type LiveReport =
  | LivePosition
  | { kind: "autoplay-muted" }
  | { kind: "pick-hint-dismissed" }
  | { kind: "error"; message: string }
  | { kind: "media-warning"; message: string }
  | { kind: "pick"; text: string; rect: PickRect; sceneId: string; frame: number }
  | { kind: "rect"; rect: PickRect; sceneId: string; frame: number }
  | { kind: "key"; key: string; shiftKey?: boolean }
  /** The player needs the keyboard no longer: the page may have it back. */
  | { kind: "clicked" }
  | { kind: "select-note"; index: number | null; id?: string; seconds: number }

/** From the player to the workbench. */
export type ZrLiveState = { type: "zr-live-state" } & LiveReport

/** From the player's page to itself, for a command with a `requestId`. */
export type ZrLiveResult = {
  type: "zr-live-result"
  requestId: string
  error?: string
  result: { seconds: number; durationSeconds: number; playing: boolean; jobId: string | null; path: string | null }
}

/** From the workbench to the clock of an HTML work's page. */
export type ZrHtmlControl = { type: "zr-html-control"; command: "seek" | "play" | "pause"; seconds?: number }

export type ZrHtmlState = {
  type: "zr-html-state"
  seconds: number
  playing: boolean
  ready: true
  seeking: boolean
  fps: number
  durationSeconds: number
  inferredDuration?: number
  used: string[]
  diagnostics: { code: string; detail: string }[]
  /** A key that was pressed in the page. */
  key?: " " | "ArrowLeft" | "ArrowRight"
  /** The page is about to load anew, in order to go back to `targetSeconds`. */
  reloading?: boolean
  targetSeconds?: number
}

/** Sent every second, also while the page is loading or stands: one that hangs sends none. */
export type ZrHtmlPulse = {
  type: "zr-html-pulse"
  /** A script waited in a loop for time to pass, which it never does while a script runs. */
  awaitsClock?: boolean
}

export type LiveSegment = { title: string; start: number; end: number; outro?: true }

/** What `POST /api/jobs/:id/live` answers for a compiled work. */
export type LiveSessionAnswer = {
  url: string
  origin: string
  /** The token; sent back, it lets the session change in place. */
  session: string
  revision: number
  /** The session that was sent goes on. */
  hot: boolean
  unchanged: boolean
  audioOnly: boolean
  /** The earlier picture that is shown, for a comparison. */
  version: string | null
  title: string
  /** An outside project: its frame gets no origin of its own. */
  opaque: boolean
  width: number
  height: number
  fps: number
  durationSeconds: number
  narration: boolean
  soundtrack: boolean
  palettes: { id: string; name: string; theme: LiveTheme }[]
  theming: { themeable: number; total: number }
  segments: LiveSegment[]
}
