// The sample catalogue as the service answers it, and the topics that the page makes of it.
export type ContentLanguage = "zh" | "en"

export type Recipe = { language?: string; summary?: string; sections?: { title?: string; body?: string }[] }
export type SamplePrompt = { text: string; language?: string }
export type ToolRow = { step: string; tool?: string; model?: string; where?: string }
export type HowMade = { tools?: ToolRow[]; rounds?: string[]; reproduce?: string; requirements?: string }
export type UsedTemplate = { no: string; title?: string | null }

export interface Sample {
  no: string
  title: string
  language?: string
  languages?: string[]
  /** The version that `title` and `cover` belong to. */
  variantLanguage?: string
  titles?: Record<string, string>
  otherTitle?: string
  cover?: string | null
  covers?: Record<string, string | null>
  hasCover?: boolean
  defaultHidden?: boolean
  category?: string
  categoryName?: string
  tags?: string[]
  kind?: string
  group?: string
  ratio?: string
  approxSeconds?: number | null
  previewDurations?: Record<string, number | null>
  narration?: boolean
  music?: boolean
  /** Too costly to start under a passing pointer. */
  heavy?: boolean
  templates?: UsedTemplate[]
  scenario?: string
  minutesToAdapt?: number
  description?: string
  summary?: string
  recipeView?: Recipe | null
  prompt?: SamplePrompt | null
  howMade?: HowMade
}

export interface SceneTemplate extends Pick<Sample, "no" | "title" | "language" | "languages" | "cover" | "covers"> {
  id: string
  category?: string
  bestFor?: string[]
  /** How many samples use it. */
  samples: number
  example: string | null
}

/** One film in its several shapes: one card. */
export interface SampleGroup {
  id: string
  items: Sample[]
  active: number
  title: string
  category: string
  kind: string
  secs: number
  heavy: boolean
  narration: boolean
  music: boolean
  templates: UsedTemplate[]
  /** Its first place in the home reel. */
  reel: number
}

type Texts = Record<string, string>
export type Series<Item = string> = { id: string; titles: Texts; episodes: Item[] }
export type Column<Item = string> = { key: string; titles: Texts; intros?: Texts; series: Series<Item>[] }
export type Episode = Sample & { episode: number }

export type Get = (url: string) => Promise<any>
export type Post = (url: string, body: object) => Promise<any>
