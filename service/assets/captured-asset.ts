// A screenshot or a recording becomes an asset, with a scene that shows it and can be pasted into a storyboard.

import type { Scene } from "../../contracts/board/storyboard.ts"
import { refusal } from "../../contracts/failure.ts"
import { recordKeySchema } from "../../contracts/keys.ts"
import { importVideoAsset } from "./asset-media.ts"
import { ASSET_LIMITS, type AssetRecord } from "./asset-rules.ts"
import { importAsset } from "./assets.ts"

type Fit = "contain" | "cover"

export interface CaptureOptions {
  /** The scene's id. */
  name: string
  kind: "image" | "video"
  audio?: "keep" | "duck" | "mute"
  fit?: Fit
  metadata?: unknown
}

/**
 * The asset, the slot it fills and a scene that names it by its id. `evidenceNode` is there for a
 * picture only.
 */
export interface CapturedAsset {
  asset: AssetRecord
  /** `src` only describes: nothing is opened by it. */
  assets: { slot: string; src: string; assetId: string; fit: Fit }[]
  sourceText: string
  scene: Scene
  evidenceNode?: { id: string; kind: string; label: string; detail: string }
}

/**
 * Name and choices are checked before the import, so a refusal here leaves no asset behind. The
 * name becomes the scene's id.
 */
export async function registerLocalAsset(file: string, options: CaptureOptions): Promise<CapturedAsset> {
  const { name, kind, audio = "mute", fit = "contain", metadata = {} } = options
  // Besides being a record key, the name must begin with a letter or digit and have at most 60
  // characters.
  const isName = recordKeySchema.safeParse(name).success && /^[A-Za-z0-9].{0,59}$/.test(name)
  // Tested at run time too, since the types do not hold back a value that comes from outside.
  const areChoices =
    ["image", "video"].includes(kind) && ["keep", "duck", "mute"].includes(audio) && ["contain", "cover"].includes(fit)
  if (!isName || !areChoices) throw refusal("ASSET_SCENE_OPTIONS_INVALID")
  if (kind === "video") return recording(await importVideoAsset(file, metadata), { name, audio, fit })
  return screenshot(await importAsset(file, metadata), name, fit)
}

/**
 * Narration and quote are the same sentence, and `sourceText` is taken from the narration, so the
 * quote is found in it word for word.
 */
const sceneTexts = (id: string, title: string) => ({
  id,
  kicker: "本地素材",
  title,
  narration: `${title}。`,
  sourceQuote: `${title}。`,
})

function recording(
  asset: AssetRecord,
  { name, audio, fit }: Required<Pick<CaptureOptions, "name" | "audio" | "fit">>,
): CapturedAsset {
  const { id: assetId, src, durationSeconds } = asset
  // The scene plays the clip from its start, up to the longest video an asset may be.
  const endSeconds = Math.min(Number(durationSeconds), ASSET_LIMITS.videoSeconds)
  // Two steps only: a clip of 30 seconds gets 30, one of 42 gets 60.
  const maxSeconds = endSeconds > 30 ? 60 : 30
  const scene: Scene = {
    ...sceneTexts(name, "本地视频片段"),
    component: { id: "media.userClip", version: 1, params: {} },
    duration: { mode: "clip" },
    clip: { assetId, startSeconds: 0, endSeconds, audio, fit, slot: "full", captions: false, maxSeconds },
  }
  return { asset, assets: [{ slot: "clip", src, assetId, fit }], sourceText: scene.narration, scene }
}

function screenshot(asset: AssetRecord, name: string, fit: Fit): CapturedAsset {
  const { id: assetId, src } = asset
  // The slot counts by position: `evidenceNode` has to stay first in `nodes`, or the picture would
  // be tied to another node.
  const slot = "nodes[0].media"
  const evidenceNode = { id: "capture", kind: "screen", label: "界面截图", detail: "本机截图" }
  const nodes = [
    evidenceNode,
    { id: "register", kind: "card", label: "登记素材", detail: "" },
    { id: "reuse", kind: "document", label: "写入分镜", detail: "" },
  ]
  // `emphasis` repeats the id of `evidenceNode`; the two have to change together.
  const look = { layout: "listEvidence", tone: "dark", emphasis: "capture", numbered: true } as const
  // A picture has no length of its own, so the scene is fixed at 5 seconds.
  const scene: Scene = {
    ...sceneTexts(name, "本地界面图片"),
    duration: { mode: "fixed", seconds: 5 },
    component: { id: "motion.diagram", version: 1, params: { ...look, nodes, edges: [] } },
    assets: [{ slot, assetId, fit }],
  }
  return { asset, assets: [{ slot, src, assetId, fit }], sourceText: scene.narration, scene, evidenceNode }
}
