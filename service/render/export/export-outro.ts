// An export draws the closing outro by itself, in a session without the user's scenes, and joins it to the film's body.
// Both parts can only be joined where no frame shows the last scene and the outro together.

import { failure } from "../../../contracts/failure.ts"
import { compileTransitions } from "../../../contracts/film/compile-transitions.ts"
import type { BrandOutroRender } from "../../../contracts/film/outro-render.ts"
import type { VideoProject } from "../../../contracts/film/project.ts"
import { BRAND_OUTRO_ID } from "../../../contracts/film/transition-declarations.ts"
import type { CompiledTimeline } from "../../../contracts/film/transitions.ts"
import type { Fields } from "../../../contracts/values.ts"

type RenderProgress = { renderedFrames: number; progress: number }

const ENCODING_OPTIONS = [
  "crf",
  "pixelFormat",
  "imageFormat",
  "jpegQuality",
  "videoBitrate",
  "x264Preset",
  "ffmpegOverride",
  "chromiumOptions",
  "concurrency",
  "logLevel",
  "binariesDirectory",
  "browserExecutable",
]
const RENDER_OPTIONS = ["custom", "madeWith", "shareUrl", "locale", "style"]

const leadsIntoOutro = (lastIndex: number) => (declaration: { after?: unknown; between?: unknown }) =>
  declaration.after === lastIndex || (Array.isArray(declaration.between) && declaration.between[1] === BRAND_OUTRO_ID)

const touchesOutro = ({ transitions }: CompiledTimeline, lastIndex: number) =>
  transitions.some(({ inIndex, outIndex }) => inIndex === null || outIndex === lastIndex)

/**
 * Takes away the transition into the outro and compiles the others anew. Under "trim" the film gets longer by it, so
 * this comes before the sound is mixed.
 */
export function forceExportOutroHardCut(project: VideoProject): VideoProject {
  if (!project.brandOutro) return project
  const { scenes, transitions, timeline } = project
  const last = scenes.length - 1
  const isFinal = leadsIntoOutro(last)
  const hasFinal =
    (timeline && touchesOutro(timeline, last)) || transitions?.some(isFinal) || scenes.at(-1)?.transitionOut
  if (!hasFinal) return project

  const { transitions: declared, timeline: compiled, ...copy } = structuredClone(project)
  delete copy.scenes.at(-1)?.transitionOut
  if (!declared?.length && !compiled) return compileTransitions(copy).project

  const declarations = declared?.length ? declared : compiled!.transitions.map(declarationOf)
  const policy = compiled?.policy ?? declarations[0]?.overlap ?? "anchor"
  // When no other transition is left this answers the copy, whose scenes follow each other without a timeline.
  return compileTransitions(
    copy,
    declarations.filter(declaration => !isFinal(declaration)),
    { policy },
  ).project
}

function declarationOf(transition: CompiledTimeline["transitions"][number]) {
  const { outIndex, kind, duration, overlap, sharedElements, params, easing, transitionVisual } = transition
  return {
    after: outIndex,
    kind,
    duration,
    overlap,
    sharedElements,
    params,
    easing,
    ...(transitionVisual ? { transitionVisual } : {}),
  }
}

/** Fails when a frame would show both the content and the outro. */
export function assertExportOutroHardCut({ brandOutro, timeline, scenes }: VideoProject): void {
  if (!brandOutro || !timeline) return
  const { brandOutro: window, contentDurationInFrames: content } = timeline
  const isCutHard = window?.start === content && window.visibleStart === content
  if (isCutHard && !touchesOutro(timeline, scenes.length - 1)) return
  throw failure("OUTRO_ISOLATION_REQUIRED")
}

/** The film's body: as long as the whole film, past its content only the background. */
export function exportBodyProps<Props extends { project?: VideoProject }>(inputProps: Props): Props {
  if (!inputProps.project) return { ...inputProps }
  const { brandOutro: _drawnByItself, ...project } = inputProps.project
  const { timeline } = project
  return { ...inputProps, project: timeline ? { ...project, timeline: { ...timeline, brandOutro: null } } : project }
}

type OutroPart = {
  composition: { width: number; height: number; fps: number }
  /** The render options of the body, to which the outro's encoding must be equal. */
  video?: Fields
  brandOutroRender?: BrandOutroRender
  outputLocation: string
  onProgress?: (progress: RenderProgress) => void
}

/** Everything that the renderer needs for the outro's part, and nothing of the film's content. */
export function exportOutroOptions(project: VideoProject, part: OutroPart) {
  assertExportOutroHardCut(project)
  if (!project.brandOutro) throw failure("OUTRO_MISSING")
  const { variant, version, durationInFrames } = project.brandOutro
  if (!Number.isSafeInteger(durationInFrames) || durationInFrames <= 0) {
    throw failure("OUTRO_LENGTH_INVALID")
  }
  const { video = {}, brandOutroRender = {}, outputLocation, onProgress } = part
  const { width, height, fps } = part.composition
  const inputProps = { variant, version, brandOutroRender: pick(brandOutroRender, RENDER_OPTIONS) as BrandOutroRender }
  return {
    ...pick(video, ENCODING_OPTIONS),
    codec: "h264" as const,
    muted: true,
    composition: { id: "BrandOutro", width, height, fps, durationInFrames, props: inputProps },
    inputProps,
    frameRange: [0, durationInFrames - 1] as [number, number],
    outputLocation,
    ...(onProgress && { onProgress }),
  }
}

const pick = (record: object, keys: readonly string[]): Fields =>
  Object.fromEntries(Object.entries(record).filter(([key, value]) => keys.includes(key) && value !== undefined))

export function exportOutroIsolation({ brandOutro }: Pick<VideoProject, "brandOutro">) {
  return brandOutro
    ? { required: true, mode: "separate-session" as const, composition: "BrandOutro" as const, userModules: false }
    : { required: false, mode: "none" as const, composition: null, userModules: false }
}

export type OutroOptions = ReturnType<typeof exportOutroOptions>

/** What of a render session and its hooks is used here. */
type Hooks = { onProgress?: (progress: RenderProgress) => void; onBrowserLog?: unknown; cancelSignal?: unknown }
type Session = {
  serveUrl: string
  extra: Fields
  run<Result>(task: (hooks: Hooks) => Promise<Result>): Promise<Result>
  close(): Promise<unknown>
}

type BrandRenderer = {
  openRenderSession(options: any): Promise<Session>
  selectComposition(options: any): Promise<object>
  renderMedia(options: any): Promise<unknown>
}

type BrandRender = {
  id: "BrandOutro"
  options: OutroOptions
  /** The render page. */
  serveDir: string
  publicRoot: string
  jobId: string
  /** Where the browser and the encoder are. */
  renderPaths: Fields
  concurrency?: number | string | null
  chromiumOptions?: Fields
  onClose?: (evidence: any) => void
}

/** Draws the outro's part in a session of its own, which loads no user module. */
export async function renderIsolatedBrand(brand: BrandRender, renderer: BrandRenderer): Promise<void> {
  const { id, options, serveDir, publicRoot, jobId, renderPaths, chromiumOptions, concurrency, onClose } = brand
  const { width, height, fps } = options.composition
  const session = await renderer.openRenderSession({
    isolated: true,
    serveDir,
    publicRoot,
    jobId,
    renderPaths,
    chromiumOptions,
    project: { scenes: [], width, height, fps },
  })
  try {
    await session.run(async hooks => {
      const shared = {
        ...renderPaths,
        ...session.extra,
        serveUrl: session.serveUrl,
        inputProps: options.inputProps,
        ...(chromiumOptions && { chromiumOptions }),
        logLevel: "error",
      }
      const { onBrowserLog, cancelSignal } = hooks
      const selected = await renderer.selectComposition({ ...shared, id, onBrowserLog, cancelSignal })
      await renderer.renderMedia({
        ...options,
        ...shared,
        composition: { ...selected, ...options.composition },
        ...(concurrency !== undefined && { concurrency }),
        ...hooks,
        onProgress(progress: RenderProgress) {
          hooks.onProgress?.(progress)
          options.onProgress?.(progress)
        },
      })
    })
  } finally {
    const evidence = await session.close()
    if (evidence) onClose?.(evidence)
  }
}
