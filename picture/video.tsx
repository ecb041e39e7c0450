import { getTimelineSegments } from "../contracts/film/compile-transitions.ts"
import { contentLength, filmLength as framesOf } from "../contracts/film/film-length.ts"
import type { VideoProject } from "../contracts/film/project.ts"
import { AbsoluteFill, Audio, Sequence, staticFile } from "../engine/timeline/index.ts"
import { BrandOutro } from "./brand/brand-outro.tsx"
import { renderScene } from "./components/scene-renderer.tsx"
import { SourceBadge } from "./components/source-badge.tsx"
import { TransitionFilm } from "./components/transition-film.tsx"

/** A work's whole film at the current frame, in renders as in the player. */
export function Video({ project }: { project: VideoProject }) {
  const { scenes, timeline, brandOutro, timelineAudioSrc, theme } = project
  const segments = getTimelineSegments(project)
  return (
    <AbsoluteFill style={{ backgroundColor: theme.background }}>
      {timelineAudioSrc && <Audio src={audioSource(timelineAudioSrc)} />}
      {timeline && <TransitionFilm project={project} />}
      {scenes.map(({ title, durationInFrames, audioSrc }, index) => (
        <Sequence
          key={index}
          from={segments[index].start}
          durationInFrames={durationInFrames}
          name={`${index + 1}. ${title}`}
        >
          {!timeline && renderScene({ project, sceneIndex: index })}
          {!timelineAudioSrc && audioSrc && <Audio src={audioSource(audioSrc)} />}
        </Sequence>
      ))}
      {!timeline && brandOutro && (
        <Sequence from={contentLength(project)} durationInFrames={brandOutro.durationInFrames} name="品牌片尾">
          <BrandOutro variant={brandOutro.variant} version={brandOutro.version} localeSource={project} />
        </Sequence>
      )}
      {scenes.some(({ sourceRange }) => sourceRange?.showSourceBadge) && <SourceBadge project={project} />}
    </AbsoluteFill>
  )
}

/** The film's length in frames; a composition has one at least. */
export function filmLength(project: Parameters<typeof framesOf>[0]): number {
  return Math.max(1, framesOf(project))
}

/**
 * The address of an audio file. The player marks a mix with a fingerprint of its content, so that a rewritten one is
 * fetched anew; it belongs to the address and not to the file's name.
 */
export function audioSource(src: string): string {
  const fingerprint = /\?zr_audio=[0-9a-f]{64}$/.exec(src)?.[0] ?? ""
  return staticFile(src.slice(0, src.length - fingerprint.length)) + fingerprint
}
