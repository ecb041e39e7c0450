// The work in the in-page player, and the one place where commands to it are applied.
import { useEffect, useLayoutEffect, useMemo, useRef, useState } from "react"
import { flushSync } from "react-dom"
import type { VideoProject } from "../contracts/film/project.ts"
import type { PickRect } from "../contracts/notes/note-time.ts"
import type { Fields } from "../contracts/values.ts"
import type { LiveBoot, LiveOverrides } from "../contracts/workbench/live-protocol.ts"
import { Player, type PlayerRef } from "../engine/player/index.ts"
import { BrandOutroRenderContext } from "../picture/brand/brand-outro.tsx"
import { RuntimeI18nContext } from "../picture/runtime-text.ts"
import { Video } from "../picture/video.tsx"
import { PlayerAgentControls } from "./agent-controls.tsx"
import { controlLabels, NativePlayerControlIcon } from "./control-icon.tsx"
import { observeNativeMediaErrors } from "./media-errors.ts"
import { applyLiveOverrides, takeOverrides } from "./overrides.ts"
import { validPickRect } from "./pick.ts"
import { PickStage } from "./pick-stage.tsx"
import { singleFrameLoop, totalFrames, validLoopSelection } from "./playback.ts"
import { connectPlayerAgent, handlePlayerAgentCommand, playerKeyHandler } from "./player-agent.ts"
import { paramSpecs } from "./preload.ts"
import { senderOf, sendState } from "./state-message.ts"
import { playerText } from "./text.ts"
import { createTransport, type ReloadPosition, type Stretches, type Transport } from "./transport.ts"

export type LiveProps = {
  boot: LiveBoot
  /** 0 for the record that the page started with. */
  revision: number
  /** Only after the sound alone has changed. */
  audioRevision?: number
  /** Only after a new picture has come. */
  restore?: ReloadPosition
}

const SHARED_AUDIO_ELEMENTS = 24
const WHOLE_STAGE = { width: "100%", height: "100%" }
const PLAIN_OUTRO = {}

export function Live(props: LiveProps) {
  const { boot, audioRevision, restore } = props
  const { project, audio } = boot
  const latest = useRef(props)
  const player = useRef<PlayerRef>(null)
  const transport = useRef<Transport>(null)
  const agent = useRef<ReturnType<typeof connectPlayerAgent>>(null)
  const notes = useRef(boot.notes ?? [])
  const [playing, setPlaying] = useState(false)
  const [seconds, setSeconds] = useState(0)
  const [{ loop, focus }, setStretches] = useState<Stretches>({ loop: null, focus: null })
  const [overrides, setOverrides] = useState<LiveOverrides>({})
  const [pickEnabled, setPickEnabled] = useState(false)
  const [pickHintSeen, setPickHintSeen] = useState(true)
  const [selectedRect, setSelectedRect] = useState<PickRect | null>(null)

  useLayoutEffect(() => {
    latest.current = props
  })

  useLayoutEffect(() => {
    const driver = createTransport({
      player: player.current!,
      shown: () => ({ project: latest.current.boot.project, revision: latest.current.revision }),
      // At once: a play that follows would otherwise start within the old in and out frames.
      setStretches: stretches => flushSync(() => setStretches(stretches)),
      onPosition({ playing, frame, fps }) {
        setPlaying(playing)
        setSeconds(frame / fps)
      },
      send: sendState,
    })
    transport.current = driver
    agent.current = connectPlayerAgent()

    function apply(message: Fields, local: boolean) {
      const { boot } = latest.current
      const durationInFrames = totalFrames(boot.project)
      if (!local && Array.isArray(message.notes)) notes.current = message.notes
      const context = { local, player: player.current, boot, durationInFrames, notes: notes.current, report: sendState }
      if (!handlePlayerAgentCommand(message, context)) return

      const { action, seekSeconds, playFocus, loopSelection } = message
      const before = driver.loop()
      const loop =
        "loopSelection" in message ? validLoopSelection(loopSelection, boot.project.fps, durationInFrames) : before
      const isNewLoop = loop?.startFrame !== before?.startFrame || loop?.endFrame !== before?.endFrame
      if ("reloadProject" in message) driver.pauseForReload()
      if (action || typeof seekSeconds === "number" || isNewLoop) driver.interrupt()
      if (isNewLoop) driver.setLoop(loop)

      setOverrides(overrides => takeOverrides(overrides, message, boot.project, paramSpecs))
      if (typeof message.pickHintSeen === "boolean") setPickHintSeen(message.pickHintSeen)
      if (typeof message.pickEnabled === "boolean") setPickEnabled(message.pickEnabled)
      if ("rect" in message) setSelectedRect(validPickRect(message.rect))

      if (typeof playFocus === "number") return driver.playFocus(playFocus, message)
      if (Number.isFinite(seekSeconds)) driver.seek(seekSeconds as number, message.standsForScene === true)
      if (action === "play") driver.play(message)
      if (action === "pause") driver.pause()
      if (action === "toggle") driver.toggle()
    }

    const onMessage = (event: MessageEvent) => {
      const sender = senderOf(event)
      if (sender) apply({ ...event.data }, sender === "local")
    }
    const onKey = playerKeyHandler(sendState)
    // Keys that save or send are heard by the workbench alone, so a click must not keep the keyboard here.
    // A button that was pressed with a key keeps it: whoever goes from button to button would lose their place.
    const onClick = ({ target, detail }: MouseEvent) => {
      if (detail && !(target as Element).closest("input, textarea, select")) sendState({ kind: "clicked" })
    }
    window.addEventListener("message", onMessage)
    window.addEventListener("click", onClick)
    window.addEventListener("keydown", onKey, true)
    return () => {
      window.removeEventListener("message", onMessage)
      window.removeEventListener("keydown", onKey, true)
      window.removeEventListener("click", onClick)
      agent.current?.dispose()
    }
  }, [])

  useLayoutEffect(() => {
    const driver = transport.current!
    const stopObserving = observeNativeMediaErrors(document, (message, mediaType) =>
      sendState({ kind: mediaType === "audio" ? "media-warning" : "error", message }),
    )
    const unwire = driver.wire()
    // Once React is done, and still before the new picture is painted at the old place.
    queueMicrotask(() => (restore ? driver.restore(restore) : driver.report("ready")))
    return () => {
      stopObserving()
      unwire()
    }
  }, [restore])

  useEffect(() => {
    if (audioRevision !== undefined) transport.current?.report("audio-updated")
  }, [audioRevision])

  const inputProps = useMemo(
    () => ({ project: applyLiveOverrides(project, overrides, audio, paramSpecs) }),
    [project, overrides, audio],
  )
  const durationInFrames = totalFrames(project)
  const stretch = [focus, loop].find(range => range && !singleFrameLoop(range))
  const controls = boot.controls !== false

  return (
    <PickStage
      project={project}
      isActive={pickEnabled && !playing}
      selectedRect={selectedRect}
      hintSeen={pickHintSeen}
      onHintSeen={() => setPickHintSeen(true)}
      currentFrame={() => player.current!.getCurrentFrame()}
    >
      <RuntimeI18nContext value={playerText}>
        <BrandOutroRenderContext value={boot.brandOutroRender ?? PLAIN_OUTRO}>
          <Player
            ref={player}
            style={WHOLE_STAGE}
            component={Film}
            inputProps={inputProps}
            durationInFrames={durationInFrames}
            fps={project.fps}
            compositionWidth={project.width}
            compositionHeight={project.height}
            numberOfSharedAudioTags={SHARED_AUDIO_ELEMENTS}
            inFrame={stretch?.startFrame}
            outFrame={stretch && stretch.endFrame - 1}
            loop={!focus && stretch === loop}
            playbackRate={overrides.playbackRate ?? 1}
            moveToBeginningWhenEnded={false}
            controls={controls}
            alwaysShowControls={controls}
            allowFullscreen={controls}
            clickToPlay={controls && !pickEnabled}
            doubleClickToFullscreen={controls && !pickEnabled}
            labels={controlLabels(playerText)}
            renderPlayPauseButton={({ playing, isBuffering }) => (
              <NativePlayerControlIcon kind="playback" active={playing} buffering={isBuffering} text={playerText} />
            )}
            renderFullscreenButton={({ isFullscreen }) => (
              <NativePlayerControlIcon kind="fullscreen" active={isFullscreen} text={playerText} />
            )}
            renderCustomControls={() => (
              <PlayerAgentControls
                seconds={seconds}
                durationSeconds={durationInFrames / project.fps}
                text={playerText}
                command={data => agent.current!.command(data)}
              />
            )}
          />
        </BrandOutroRenderContext>
      </RuntimeI18nContext>
    </PickStage>
  )
}

/** The page's language would choose other glyphs and quotation marks than the export has. */
function Film({ project }: { project: VideoProject }) {
  return (
    <div lang="">
      <Video project={project} />
    </div>
  )
}
