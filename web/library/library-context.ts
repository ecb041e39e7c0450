// What the files of the library controller share. Each of them adds its operations to `ops`.

import type { Column, ContentLanguage, Get, Post, Sample, SampleGroup, SceneTemplate } from "../samples/sample-types.ts"
import type { sceneBestFor, sceneTitle } from "./sample-labels.ts"
import type { Prepare, QueueState } from "./sample-preparation.ts"
import type { SharedPreview } from "./shared-preview.ts"

export const TABS = ["columns", "samples", "templates"] as const
export type Tab = (typeof TABS)[number]

/** The look and the second at which the user was in the live dialog. */
export type CopyChoice = { palette?: string; startSeconds?: number }
export type Named = Pick<Sample, "no" | "title">

export interface LibraryHost {
  api: Get
  post: Post
  toast(message: string): void
  openJob(id: string, seconds: number): unknown
  /** `fallback` copies the sample, for a user who has nobody to write a new video. */
  describeFrom(sample: Sample, choice: CopyChoice | undefined, fallback: () => Promise<void>): unknown
  onShow(): void
  mark(step: string): void
  /** Reads the page's state again. */
  refresh?(): unknown
}

export type LibraryState = QueueState & {
  locale?: ContentLanguage
  tutorial?: Partial<Record<ContentLanguage, string>>
}

export interface LibraryData {
  columns: Column[]
  samples: Sample[]
  templates: SceneTemplate[]
  groups: SampleGroup[]
  reelOrder: string[]
  reel: string[]
  /** By template number: what it suits. */
  uses: Map<string, string[]>
  sceneTemplates: Pick<SceneTemplate, "id" | "no" | "bestFor">[]
}

export interface Filters {
  scenario: string
  cat: string
  ratio: string
  voice: string
  tpl: string | null
  q: string
  showAll: boolean
  sort: string
}

/** A sample on its way into the live dialog. */
export interface Opening {
  sample: Sample
  language: string
  meta: string
  label: string
  step(delta: number): void
  onProgress(text: string): void
  /** With the failure's message, if there was one. */
  onSettled(error?: string): void
  onClose(): void
}

export interface LibraryOperations {
  load(): Promise<LibraryData>
  find(no: string | undefined): Sample | undefined
  /** Sets the filters, and the controls that show them. */
  setFilters(filters: Partial<Filters>): void
  renderSamples(): void
  redrawCard(group: SampleGroup): HTMLElement | null
  activate(group: SampleGroup, index: number): void
  renderTemplates(): void
  selectTab(tab: Tab): void
  prepare: Prepare
  stopPreview(): void
  clearHover(): void
  stopReel(): void
  present(opening: Opening): Promise<void>
  expand(group: SampleGroup, opener?: HTMLElement | null, language?: string): Promise<void>
  copy(sample: Named, button?: HTMLButtonElement | null, choice?: CopyChoice | null, language?: string): Promise<void>
  openSample(no: string, options?: { language?: string }): Promise<void>
  source(sample: Named): Promise<void>
  makeMine(sample: Sample, choice?: CopyChoice, language?: string): Promise<void>
  /** Without a text, the card's usual one. */
  setHint(group: SampleGroup, text?: string): void
  /** `quietly`: only for those who can't see that it has happened. */
  announce(text: string, quietly?: boolean): void
  sceneTitle: typeof sceneTitle
  sceneBestFor: typeof sceneBestFor
}

export interface LibraryContext {
  host: LibraryHost
  lib: Filters & { tab: Tab; list: SampleGroup[] }
  data: LibraryData | null
  state: LibraryState
  language: ContentLanguage
  /** Counts the openings: only the latest goes on after a wait. */
  browse: number
  preview: SharedPreview
  ops: LibraryOperations
}
