// Gives every scene of a board its length and its voice.
import type { ClipMediaAsset, TimedScene } from "../../contracts/project.ts"
import type { RenderBoard, RenderSettings } from "../scenes/board/registry.ts"
import { clipWindow, holdOf, silentSceneFrames } from "./scene-timing.ts"

type Scene = RenderBoard["scenes"][number]
type Settings = { fps: number } & Partial<Pick<RenderSettings, "narration" | "sceneHolds">>

/** What a scene without a word has around the words that others have. */
const SPEECHLESS_SECONDS = 1.15

/**
 * Scenes are not voiced yet: a board with narration to speak is refused instead of becoming a silent film. With narration
 * turned off, scenes last as long as what stands on screen takes to read.
 */
export async function makeTimedScenes(
  board: Pick<RenderBoard, "scenes">,
  settings: Settings,
  _jobId: string,
  /** The clips by scene id. */
  { clipMedia = {} }: { clipMedia?: Record<string, ClipMediaAsset> } = {},
): Promise<TimedScene[]> {
  if (settings.narration && board.scenes.some(({ sentences }) => sentences.length > 0)) {
    throw new Error("还不能生成旁白配音，请在制作设定中关闭旁白后重试")
  }
  return board.scenes.map(scene => {
    const durationInFrames = framesOf(scene, settings, clipMedia)
    return { ...scene, durationInFrames, audioSrc: "", captions: [] }
  })
}

function framesOf(scene: Scene, settings: Settings, clipMedia: Record<string, ClipMediaAsset>): number {
  const { id, durationMode = "narration", clip } = scene
  if (settings.narration && durationMode === "narration") {
    return Math.ceil((SPEECHLESS_SECONDS + holdOf(settings, id)) * settings.fps)
  }
  const media = Object.hasOwn(clipMedia, id) ? clipMedia[id] : undefined
  const clipSeconds = durationMode === "clip" ? clipWindow(clip, media).durationSeconds : undefined
  return silentSceneFrames(scene, settings, clipSeconds)
}
