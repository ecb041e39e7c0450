import type { ParticleTrack } from "@quenlomir/scene"
import type { VideoProject } from "../../contracts/film/project.ts"
import { clamp } from "../clamp.ts"

/**
 * The clock and seed of the particles that scenes hand on to each other: they run from the first scene of such a chain,
 * whatever frame is drawn first. Nothing for a scene that neither receives nor hands on any.
 */
export function particleTrackFor(
  { timeline, scenes }: Pick<VideoProject, "timeline" | "scenes">,
  sceneIndex: number,
  frame: number,
  layer: ParticleTrack["layer"] = "full",
): ParticleTrack | undefined {
  if (!timeline) return undefined
  const handoffs = timeline.transitions.filter(({ kind, particleHandoff }) => kind === "handoff" && particleHandoff)
  const into = (index: number) => handoffs.find(({ inIndex }) => inIndex === index)
  const outgoing = handoffs.find(({ outIndex }) => outIndex === sceneIndex)
  const incoming = into(sceneIndex)
  if (!incoming && !outgoing) return undefined

  let root = sceneIndex
  for (let before = incoming; before; before = into(root)) root = before.outIndex

  const morphs = layer === "particles" && outgoing && outgoing.start <= frame && frame < outgoing.end
  return Object.freeze({
    frame: frame - timeline.segments[root].start,
    seed: scenes[root].code?.seed ?? 0,
    layer,
    hold: Boolean(outgoing),
    settled: Boolean(incoming),
    ...(morphs && {
      ...(outgoing.particleHandoff as Pick<ParticleTrack, "from" | "to">),
      progress: clamp((frame - outgoing.start) / Math.max(1, outgoing.durationInFrames - 1)),
    }),
  })
}
