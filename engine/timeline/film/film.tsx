import type { ComponentType } from "react"
import { flushSync } from "react-dom"
import { createRoot } from "react-dom/client"
import { RegistryContext } from "../composition/composition.tsx"
import { createDeclarations } from "../composition/declarations.ts"
import { declared, resolveMetadata } from "../composition/metadata.ts"
import type { DrawnMedia } from "../contexts/media-context.ts"
import { cancelRender, clearFailure, latestDelay } from "../delay/delays.ts"
import type { CompositionRecord, DrawnFrame, FilmPage } from "../film-page.ts"
import { getInputProps } from "../input-props.ts"
import { alignAnimations } from "./animations.ts"
import { countFonts, fontsLoaded } from "./fonts.ts"
import { comeToRest, type Drawing } from "./rest.ts"
import { soundList } from "./sounds.ts"
import { atFrame, createStage, type Stage, StageContext, StagePicture } from "./stage.tsx"
import { standInForVideos } from "./stand-ins.ts"

/** Draws the compositions of a root component, frame by frame, into `host`. */
export function createFilm(RootComponent: ComponentType, host: HTMLElement): FilmPage {
  // What the root component draws itself is no part of the picture, but its style sheets and contexts hold for it.
  const backstage = host.appendChild(document.createElement("div"))
  backstage.style.display = "none"
  const container = host.appendChild(document.createElement("div"))
  const root = createRoot(backstage, {
    // An error outside a composition's picture takes the whole root away.
    onUncaughtError(error) {
      isMounted = false
      cancelRender(error)
    },
  })
  const rootElement = <RootComponent />
  const { registry, all, find } = createDeclarations(StagePicture)

  const drawing: Drawing = { root, container, painters: new Set() }
  const sounds = soundList()
  const media: DrawnMedia = {
    mode: "draw",
    hear: sounds.hear,
    finish(paint) {
      drawing.painters.add(paint)
      return () => void drawing.painters.delete(paint)
    },
  }

  let stage: Stage | null = null
  let isMounted = false
  let bringVideosBack = () => {}
  // What the page's modules hold while they load is often let go by the first picture, which comes later.
  const loading = latestDelay()

  function show(next: Stage | null) {
    bringVideosBack()
    bringVideosBack = () => {}
    stage = next
    isMounted = true
    flushSync(() =>
      root.render(
        <RegistryContext value={registry}>
          <StageContext value={next}>{rootElement}</StageContext>
        </RegistryContext>,
      ),
    )
  }

  async function declare() {
    if (!isMounted) show(null)
    await comeToRest(drawing, loading)
  }

  async function open(composition: Parameters<FilmPage["open"]>[0]) {
    await declare()
    const { id, width, height, fps, durationInFrames } = composition
    const { component, lazyComponent, defaultProps = {} } = find(id)
    const Picture = component ?? (await lazyComponent?.())?.default
    if (!Picture) throw Error(`The composition "${id}" has neither a component nor a lazyComponent`)
    if (stage) show(null)
    const size = { width: `${width}px`, height: `${height}px` }
    Object.assign(host.style, { ...size, position: "relative", overflow: "hidden" })
    Object.assign(container.style, { ...size, position: "absolute", left: "0", top: "0", overflow: "hidden" })
    const props = composition.props ?? defaultProps
    stage = createStage(
      Picture,
      { id, width, height, fps, durationInFrames, defaultProps, props },
      { media, container },
    )
  }

  async function draw(frame: number): Promise<DrawnFrame> {
    if (!stage) throw Error("No composition is open")
    if (!Number.isInteger(frame)) throw TypeError(`A frame is a whole number, not ${frame}`)
    const { config } = stage
    try {
      await fontsLoaded()
      const fonts = countFonts()
      show({ ...stage, timeline: atFrame(config, frame) })
      // Also at once: an animation that ends while the frame waits could not be brought back.
      alignAnimations((frame / config.fps) * 1000)
      await comeToRest(drawing)
      // A canvas that was drawn before its font had come is drawn again with it.
      if (countFonts() !== fonts) {
        show({ ...stage, timeline: atFrame(config, frame) })
        await comeToRest(drawing)
      }
      alignAnimations((frame / config.fps) * 1000)
      bringVideosBack = standInForVideos(container)
      return { sounds: sounds.heard() }
    } catch (error) {
      // The next frame starts with fresh components, as if this one had never been asked for.
      stage = { ...stage, mount: stage.mount + 1 }
      clearFailure()
      throw error
    }
  }

  /** One thing at a time: a caller that gave up on a frame may ask for the next while the page still draws. */
  let last: Promise<unknown> = Promise.resolve()
  function inTurn<T>(work: () => Promise<T>): Promise<T> {
    const result = last.then(work)
    last = result.catch(() => {})
    return result
  }

  return {
    compositions: () => inTurn(async () => declare().then(() => all().map(declared))),
    select: id => inTurn<CompositionRecord>(() => declare().then(() => resolveMetadata(find(id), getInputProps()))),
    open: composition => inTurn(() => open(composition)),
    draw: frame => inTurn(() => draw(frame)),
  }
}
