/*
 * Builds the one object through which a scene's component learns its frame, size, theme, sentences
 * and files. Everything is derived afresh from the arguments at each call; only the `progress`
 * function keeps something, namely the frame and the sentence starts of that call.
 */
import type { SceneAsset, SceneInput } from "@quenlomir/scene"
import type { SceneCodeProjection } from "../../contracts/code/scene-code.ts"
import type { TimedScene, VideoProject } from "../../contracts/film/project.ts"
import { staticFile } from "../../engine/timeline/index.ts"
import { clamp } from "../clamp.ts"
import { FONT_STACK } from "../fonts.ts"

type Source = {
  project: Pick<VideoProject, "fps" | "width" | "height">
  scene: Pick<TimedScene, "durationInFrames">
  code: SceneCodeProjection
  frame: number
  theme: SceneInput["theme"]
  particleTrack?: SceneInput["particleTrack"]
}

/** What a scene's component receives at one frame. */
export function sceneInput({ project, scene, code, frame, theme, particleTrack }: Source): SceneInput {
  const { fps, width, height } = project
  const { aspect, seed = 0, layout, sentences, params } = code
  const starts = new Map(sentences.map(({ id, start }) => [id, start]))
  return {
    frame,
    fps,
    durationInFrames: scene.durationInFrames,
    width,
    height,
    aspect,
    seed,
    theme,
    fonts: { text: FONT_STACK },
    layout,
    sentences,
    // Offset and ramp are in seconds, like the starts. At 30 fps, frame 45, with a start of 1, an
    // offset of 0.25 and a ramp of 0.5, it gives (1.5 - 1 - 0.25) / 0.5 = 0.5. An unknown id stays
    // at 0, and a ramp of 0 becomes a jump instead of a division by zero.
    progress(id, offset = 0, ramp = 1) {
      const start = starts.get(id)
      if (start === undefined) return 0
      return clamp((frame / fps - start - offset) / Math.max(0.000001, ramp))
    },
    params,
    assets: assetsOf(code),
    ...(particleTrack && { particleTrack }),
  }
}

function assetsOf({ assets, media = {} }: SceneCodeProjection): SceneInput["assets"] {
  const slots = Object.entries(assets).map(([slot, path]) => {
    const address = staticFile(path)
    // Own keys only, so that a slot called `toString` doesn't pick up an inherited function as its
    // description.
    return [slot, Object.hasOwn(media, slot) ? describedAddress(address, media[slot]) : address] as const
  })
  return Object.fromEntries(slots)
}

/** Works wherever a scene expects the address alone, and tells what is known of the file. */
function describedAddress(src: string, { kind, width, height, duration, fit }: Omit<SceneAsset, "src">): SceneAsset {
  const known = Object.entries({ src, kind, width, height, duration, fit }).filter(([, value]) => value != null)
  // A primitive string can't hold properties, hence the String object.
  return Object.assign(new String(src), Object.fromEntries(known)) as unknown as SceneAsset
}
