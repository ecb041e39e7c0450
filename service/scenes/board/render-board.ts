// The board as it is drawn: what the film's composition, the built-in templates and the scene compiler read. It lives in
// memory only.

import type { Scene, Storyboard } from "../../../contracts/board/storyboard.ts"
import type { RenderScene, SceneType } from "../../../contracts/film/project.ts"
import type { VideoSettings } from "../../../contracts/workbench/settings.ts"
import { sha256 } from "../../base/disk/digest.ts"
import { COMPONENTS, inferStyle } from "./components.ts"
import { splitNarration } from "./split.ts"

type SceneSentence = { id: string; text: string }
type AssetSelection = { assetId: string; fit?: "contain" | "cover"; kind?: "image" | "svg" | "video" | "audio" }

export type RenderBoard = {
  title: string
  subtitle: string
  sourceTitle: string
  sourceUrl: string
  scenes: (RenderScene & { sentences: SceneSentence[] })[]
}

export type RenderSettings = Partial<VideoSettings> & {
  /** By scene id, or by the media key of a diagram's node. */
  sceneAssets: Record<string, AssetSelection>
  /** By scene id, "#" and slot; never stored. */
  slotAssets: Record<string, AssetSelection>
  sceneHolds: Record<string, number>
}

/**
 * A narration's sentences. Their ids follow from the text, so that what hangs on one (pauses, themes, notes) stays with
 * it while other sentences change.
 */
export function sceneSentences(narration?: string | null): SceneSentence[] {
  const counts = new Map<string, number>()
  return splitNarration(narration ?? "").map(text => {
    const hash = sha256(text).slice(0, 16)
    const count = (counts.get(hash) ?? 0) + 1
    counts.set(hash, count)
    return { id: `s-${hash}-${count}`, text }
  })
}

/** Takes a validated board. Pictures and holds of the board join the settings; the settings' own holds win. */
export function renderBoard(
  validated: Record<string, any>,
  settings: Partial<VideoSettings> = {},
): { board: RenderBoard; settings: RenderSettings } {
  const board = validated as Storyboard
  const scenes = board.scenes.map(renderScene)
  const sceneAssets: RenderSettings["sceneAssets"] = { ...settings.sceneAssets }
  const slotAssets: RenderSettings["slotAssets"] = {}
  const holds: Record<string, number> = {}
  for (const [i, scene] of board.scenes.entries()) {
    bindAssets(scene, scenes[i], sceneAssets, slotAssets)
    if (scene.hold !== undefined) holds[scene.id] = scene.hold
  }
  const { title, subtitle = "", sourceTitle = "", sourceUrl = "" } = board
  return {
    board: { title, subtitle, sourceTitle, sourceUrl, scenes },
    settings: {
      ...settings,
      visualStyle: settings.visualStyle || inferStyle(board) || "motion",
      sceneAssets,
      slotAssets,
      sceneHolds: { ...holds, ...settings.sceneHolds },
    },
  }
}

function renderScene(scene: Scene): RenderBoard["scenes"][number] {
  const { id, title, kicker = "", bullets = [], narration, sourceQuote = "", duration } = scene
  const { id: component } = scene.component
  const params: Record<string, any> = structuredClone(scene.component.params ?? {})
  const { transitionVisual, ...content } = structuredClone(params)
  const visual = params.visual || transitionVisual
  const hasNodes = ["motion.symbol", "media.fullScene", "classic.flow"].includes(component)
  return {
    id,
    type: COMPONENTS[component]?.role ?? ((params.role || "keypoints") as SceneType),
    kicker,
    title,
    bullets,
    narration,
    sourceQuote,
    nodes: (hasNodes && content.nodes) || [],
    metrics: content.metrics ?? [],
    ...(visual && { visual }),
    diagram: component === "motion.diagram" ? (content as RenderScene["diagram"]) : null,
    component: { ...scene.component, version: 1, params } as RenderScene["component"],
    sentences: sceneSentences(narration),
    assets: structuredClone(scene.assets ?? []),
    ...(scene.transition && { transitionOut: structuredClone(scene.transition) }),
    ...(scene.clip && { clip: structuredClone(scene.clip) }),
    ...(duration && { durationMode: duration.mode }),
    ...(duration?.seconds !== undefined && { fixedSeconds: duration.seconds }),
  }
}

function bindAssets(
  { id, assets = [] }: Scene,
  { diagram }: RenderScene,
  sceneAssets: RenderSettings["sceneAssets"],
  slotAssets: RenderSettings["slotAssets"],
): void {
  for (const { slot, assetId, fit, kind } of assets) {
    const selection = { assetId, ...(fit && { fit }) }
    const position = /^nodes\[(\d+)\]\.media$/.exec(slot)?.[1]
    const node = position && diagram?.nodes[Number(position)]
    if (node) {
      node.media ||= `asset-${id}-${Number(position)}`
      sceneAssets[node.media] = selection
    } else if (slot === "scene" || slot === "illustration") {
      sceneAssets[id] = selection
    } else if (!position) {
      slotAssets[`${id}#${slot}`] = { ...selection, ...(kind && { kind }) }
    }
  }
}

const EDITED = ["kicker", "bullets", "sourceQuote", "type", "visual", "nodes", "metrics", "diagram"] as const

/** The board with the fields that the workbench edits; saved, it is migrated back. */
export function editView(board: any): any {
  if (!Array.isArray(board?.scenes)) return board
  const drawn = renderBoard(board).board.scenes
  const scenes = board.scenes.map((scene: Scene, i: number) => {
    const fields = EDITED.filter(field => field in drawn[i]).map(field => [field, drawn[i][field]])
    return { ...scene, ...Object.fromEntries(fields) }
  })
  return { ...board, scenes }
}
