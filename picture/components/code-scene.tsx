// Draws a scene whose picture is code: its compiled module at one frame, or a card that says why there is none.
import type { SceneInput } from "@quenlomir/scene"
import { useLayoutEffect, useReducer } from "react"
import { flushSync } from "react-dom"
import type { TimedScene, VideoProject } from "../../contracts/film/project.ts"
import { AbsoluteFill, continueRender, delayRender, staticFile, useCurrentFrame } from "../../engine/timeline/index.ts"
import { heldBackScene } from "../bridge/film-guard.ts"
import { SceneFrame } from "../bridge/scene-frame.tsx"
import { loadSceneModule, type SceneSource, sceneModule } from "../bridge/scene-module.ts"
import { FONT_STACK } from "../fonts.ts"
import { BandCaptions } from "./captions.tsx"
import { themeAt } from "./range-theme.ts"
import { SceneCard, type SceneFailure } from "./scene-card.tsx"
import { sceneInput } from "./scene-input.ts"

type CodeSceneProps = {
  project: VideoProject
  scene: TimedScene
  /** The scene's own frame under transitions, where it may lie outside the scene. */
  localFrame?: number
  /** Only the ground of a scene that is about to come. */
  previewOnly?: boolean
  renderCaptions?: boolean
  particleTrack?: SceneInput["particleTrack"]
}

export function CodeScene(props: CodeSceneProps) {
  const { project, scene, localFrame, previewOnly, renderCaptions, particleTrack } = props
  const current = useCurrentFrame()
  const frame = localFrame ?? current
  const { code } = scene
  const theme = themeAt(code?.theme ?? project.theme, scene, frame)
  const card = (failure: SceneFailure) => <SceneCard {...failure} theme={theme} />

  const picture = () => {
    if (!code) return card({ code: "CODE_SCENE_MISSING", message: "这一幕还没有编译好的画面代码" })
    const refusal = code.blocked ?? heldBackScene(scene.id)
    if (refusal) return card(refusal)
    const source = { sceneId: scene.id, src: staticFile(code.src), libraries: code.libraries }
    const input = sceneInput({ project, scene, code, frame, theme, particleTrack })
    return <LoadedScene source={source} input={input} card={card} />
  }

  // Particles that scenes hand on lie in a layer of their own above the scenes, which must show through.
  const backgroundColor = particleTrack?.layer === "particles" ? undefined : theme.background
  return (
    <AbsoluteFill style={{ backgroundColor, fontFamily: FONT_STACK }}>
      {/* Captions lie above the scene, whatever stacking levels it uses. It blends with the ground, hence its own. */}
      {!previewOnly && <AbsoluteFill style={{ isolation: "isolate", backgroundColor }}>{picture()}</AbsoluteFill>}
      {!previewOnly && renderCaptions && (
        <BandCaptions project={project} scene={scene} band={code?.layout.captionBand} />
      )}
    </AbsoluteFill>
  )
}

type LoadedProps = { source: SceneSource; input: SceneInput; card: (failure: SceneFailure) => React.ReactNode }

/** Holds the frame until the scene's module is there. */
function LoadedScene({ source, input, card }: LoadedProps) {
  const [, drawAgain] = useReducer((count: number) => count + 1, 0)
  const state = sceneModule(source)
  const isMissing = state === "missing"

  useLayoutEffect(() => {
    if (!isMissing) return
    const hold = delayRender(`the module of scene ${source.sceneId}`)
    void loadSceneModule(source).then(() => {
      // At once: a frame without the scene must not pass for complete.
      flushSync(drawAgain)
      continueRender(hold)
    })
    return () => continueRender(hold)
  })

  if (state === "missing") return null
  if ("failure" in state) return card({ code: "CODE_SCENE_LOAD_ERROR", message: state.failure })
  return <SceneFrame sceneId={source.sceneId} component={state.component} input={input} card={card} />
}
