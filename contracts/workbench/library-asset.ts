// The user's own pictures, videos, sounds and fonts, and their brand, as the library keeps and shows them.
export interface Asset {
  id: string
  name: string
  /** Its file's name in its folder; "" is the library's top level. */
  file: string
  folder: string
  tags: string[]
  favorite: boolean
  type: "image" | "video" | "audio" | "font"
  format: string
  bytes: number
  /** As the store recorded it: of a video or a sound as it was given. */
  sha256: string
  /** Of the library's file itself. */
  contentHash: string
  /** Of the last imported file that ended here. */
  inputHash?: string
  /** Every id that it answers to, its own first. */
  aliases: string[]
  /** Other names of the same bytes, below the public folder, and the digest that each must have. */
  legacySources: string[]
  legacyHashes?: Record<string, string>
  legacyFallbacks?: string[]
  metadata: Partial<Record<"kind" | "url" | "title" | "credit" | "license" | "description", string>>
  createdAt: string
  addedAt: string
  /** The works that it was copied into. */
  usedIn?: Record<string, true>
  pendingDelete?: true
  src?: string
  width?: number
  height?: number
  durationSeconds?: number
  hasAudio?: boolean
  orientation?: string
  fps?: number
  /** The store's PNG twin of an SVG. */
  fallback?: string | null
}

export type AssetUsage = { jobId: string; title: string; atSeconds: number | null }

export interface PresentedAsset extends Asset {
  src: string
  legacySrc?: string
  path: string
  kind: Asset["type"]
  pinned: boolean
  usage: AssetUsage[]
  usageCount: number
  /** Its file was removed by hand. */
  missing?: true
  duplicate?: boolean
}

export interface Brand {
  /** Ids of pictures; "" is no logo. */
  logos: Record<"light" | "dark" | "square", string>
  colors: Record<"primary" | "text" | "background" | "accent", string>
  fonts: string[]
  outro: string
}
