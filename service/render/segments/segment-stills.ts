// A still is a frame of a segment, so that the segment's key and the frame's place in it name its picture.
import type { VideoProject } from "../../../contracts/film/project.ts"
import { pictureFile, storedPicture, writePicture } from "./film-pictures.ts"
import type { FreshEntries } from "./segment-cache.ts"
import type { SegmentPlan } from "./segment-plan.ts"

export type SegmentStills = {
  find(frame: number): Promise<Buffer | null>
  /** For later exports, when no scene of it turns out to have failed. */
  keep(frame: number, picture: Uint8Array): Promise<void>
}

export function segmentStills(
  { scenes }: VideoProject,
  { segments }: SegmentPlan,
  keys: string[],
  fresh: FreshEntries,
): SegmentStills {
  const placeOf = (frame: number) => {
    const segment = segments.find(({ start, end }) => start <= frame && frame < end)!
    return { segment, name: `still-${keys[segment.index]}-${frame - segment.start}` }
  }
  return {
    find: frame => storedPicture(placeOf(frame).name),
    async keep(frame, picture) {
      const { segment, name } = placeOf(frame)
      const file = await writePicture(name, picture)
      if (!file) return
      const shown = segment.scenes.map(index => scenes[index])
      const code = shown.some(scene => scene.code)
      await fresh.add(name, { file, final: pictureFile(name), sceneIds: shown.map(({ id }) => id), code })
    },
  }
}
