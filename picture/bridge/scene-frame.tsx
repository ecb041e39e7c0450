import type { SceneComponent, SceneInput } from "@quenlomir/scene"
import { Component, type ErrorInfo, type ReactNode, useEffect, useLayoutEffect } from "react"
import type { SceneCodeFailureCode } from "../../contracts/code/scene-code.ts"
import { sceneErrorInWords } from "../../contracts/code/scene-errors.ts"
import { isRecord } from "../../contracts/values.ts"
import { continueRender, delayRender } from "../../engine/timeline/index.ts"
import { SoundOwner } from "../../engine/timeline/media/sound-owner.tsx"
import { writeErrorLine } from "./console-lines.ts"
import { emitSceneEvent, installQuenlomirBridge, isSupervised, setSceneClock } from "./quenlomir.ts"

type Failure = { code: SceneCodeFailureCode; message: string }

type Props = {
  sceneId: string
  component: SceneComponent
  input: SceneInput
  /** Drawn in place of a scene that throws. */
  card: (failure: Failure) => ReactNode
}

/** One frame of scene code, between the events by which a supervisor notices a scene that hangs. */
export function SceneFrame({ sceneId, component: Scene, input, card }: Props) {
  const { frame, fps } = input
  startFrame(sceneId, input)
  setSceneClock(sceneId, frame, fps)
  return (
    <>
      <SceneTime sceneId={sceneId} frame={frame} fps={fps} />
      <SceneGuard sceneId={sceneId} input={input} card={card}>
        <SoundOwner name={sceneId}>
          <Scene {...input} />
        </SoundOwner>
      </SceneGuard>
      <FrameEnd sceneId={sceneId} frame={frame} />
    </>
  )
}

const started = new Set<string>()

/** React at once draws a second time what threw: that is still the same frame. */
function startFrame(sceneId: string, { frame, particleTrack }: SceneInput) {
  const layer = JSON.stringify([sceneId, frame, particleTrack?.layer])
  if (started.has(layer)) {
    installQuenlomirBridge().active = sceneId
    return
  }
  started.add(layer)
  queueMicrotask(() => started.delete(layer))
  emitSceneEvent({ type: "frame-start", sceneId, frame })
}

/**
 * Under transitions several scenes render before the effects of the first one run. Standing before the scene, this sets
 * its time again for them, so that what it draws there is the same as when it is alone on the page.
 */
function SceneTime({ sceneId, frame, fps }: { sceneId: string; frame: number; fps: number }) {
  useLayoutEffect(() => setSceneClock(sceneId, frame, fps))
  return null
}

// Taken before any scene runs.
const later = globalThis.setTimeout

function FrameEnd({ sceneId, frame }: { sceneId: string; frame: number }) {
  useEffect(() => {
    const end = () => emitSceneEvent({ type: "frame-end", sceneId, frame })
    // The effects of all layers run in one go; only after the last one nothing can hang any more.
    if (!isSupervised()) return queueMicrotask(end)
    // What they put off hangs as well. The frame waits for its end, or the page could be closed before it is told.
    const hold = delayRender(`the end of a frame of scene ${sceneId}`)
    later(() => {
      end()
      continueRender(hold)
    })
  })
  return null
}

type GuardProps = Omit<Props, "component"> & { children: ReactNode }
type GuardState = { input: SceneInput; failure?: Failure }

/** Keeps the film going when a scene throws. The next frame tries again: no frame depends on the one before. */
class SceneGuard extends Component<GuardProps, GuardState> {
  override state: GuardState = { input: this.props.input }

  static getDerivedStateFromProps({ input }: GuardProps, state: GuardState): GuardState | null {
    return input === state.input ? null : { input, failure: undefined }
  }

  static getDerivedStateFromError(error: unknown): Partial<GuardState> {
    return { failure: failureOf(error) }
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo) {
    // What React itself throws has no line of the scene in its trace; the component that it was drawing has.
    const stack = `${error instanceof Error ? error.stack : ""}${componentStack ?? ""}`
    writeErrorLine({ sceneId: this.props.sceneId, ...failureOf(error), stack })
  }

  override render() {
    const { failure } = this.state
    return failure ? this.props.card(failure) : this.props.children
  }
}

const DENIED = "CODE_SCENE_PERMISSION_DENIED"

function failureOf(error: unknown): Failure {
  // An error that comes out of a frame is no `Error` of this page.
  const thrown = isRecord(error) && typeof error.message === "string" ? error.message : String(error)
  const message = sceneErrorInWords(thrown)
  return { code: message.startsWith(DENIED) ? DENIED : "CODE_SCENE_RENDER_ERROR", message }
}
