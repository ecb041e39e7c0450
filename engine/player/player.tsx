/*
 * Draws a film with its controls and turns clicks and outside calls into actions on one playback
 * object. The parts that keep state outside React are made once per mounted player; each render
 * hands the newest props to the playback, and a tick loop steps it while it plays. `Film` and
 * `Controls` are given that same playback, so the picture, the bar and the handle act on one
 * state. Whatever starts the film through `play` unlocks the shared audio first.
 */
import "./player.css"
import {
  type CSSProperties,
  type MouseEvent,
  useCallback,
  useImperativeHandle,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from "react"
import { Controls } from "./controls/controls.tsx"
import { createEvents } from "./events.ts"
import { Film } from "./film.tsx"
import { createLiveMedia } from "./live-media.ts"
import { createPlayback } from "./playback.ts"
import type { PlayerProps } from "./props.ts"
import { createSharedAudio } from "./shared-audio.ts"
import { useFullscreen } from "./use-fullscreen.ts"
import { usePlayback } from "./use-playback.ts"
import { useTicks } from "./use-ticks.ts"

/** Plays a composition in the page. Its properties may change at any time; nothing is mounted anew. */
export function Player(props: PlayerProps) {
  const { component, inputProps = NO_PROPS, durationInFrames, fps, compositionWidth, compositionHeight } = props
  const { controls = false, clickToPlay = controls, allowFullscreen = true, playbackRate = 1 } = props
  const { doubleClickToFullscreen = controls && allowFullscreen } = props

  const [{ events, playback, live, audio }] = useState(() => createParts(props))
  const container = useRef<HTMLDivElement>(null)
  const fullscreen = useFullscreen(container)
  const playing = usePlayback(playback, state => state.playing)

  // Without a dependency list this runs after each render, so changed props reach the playback
  // before the browser paints.
  useLayoutEffect(() => playback.configure(props))
  useLayoutEffect(() => container.current!.append(audio.container), [audio])
  // `useTicks` ends and restarts its loop when it gets another function, hence the stable
  // callback.
  useTicks(
    playing,
    useCallback(now => playback.step(now, live.heard), [playback, live]),
  )

  const play = useCallback(() => {
    // Comes first, while the browser still counts the call as part of the user's click.
    audio.unlock()
    playback.play()
  }, [audio, playback])
  // Reads the state at the moment of the call, not the rendered `playing`, so the function stays
  // the same when the film starts or stops.
  const toggle = useCallback(() => (playback.state().playing ? playback.pause() : play()), [playback, play])
  const onControl = useCallback(() => events.emit("control", undefined), [events])
  // For clicks and the bar only: the handle gets the plain `toggle`, so a program's call doesn't
  // count here as use of a control.
  const toggleByViewer = () => {
    onControl()
    toggle()
  }

  useImperativeHandle(
    props.ref,
    () => ({
      play,
      pause: playback.pause,
      toggle,
      seekTo: playback.seekTo,
      playFrom: playback.playFrom,
      mute: playback.mute,
      unmute: playback.unmute,
      isPlaying: () => playback.state().playing,
      isMuted: playback.isMuted,
      getCurrentFrame: () => playback.state().frame,
      addEventListener: events.add,
      removeEventListener: events.remove,
    }),
    [play, toggle, playback, events],
  )

  // The object stays the same until one of these values changes. A caller that writes `inputProps`
  // as a new literal in each render gets a new one each time.
  const config = useMemo(() => {
    const size = { width: compositionWidth, height: compositionHeight }
    return { id: "player", ...size, fps, durationInFrames, defaultProps: NO_PROPS, props: inputProps }
  }, [compositionWidth, compositionHeight, fps, durationInFrames, inputProps])
  const media = useMemo(
    () => ({ join: live.join, buffering: live.buffering, takeAudio: audio.take, returnAudio: audio.give }),
    [live, audio],
  )
  const onError = useCallback((error: Error) => events.emit("error", { error }), [events])

  // A double click pauses or starts twice and thus changes nothing; a single one needn't wait to see if another comes.
  const onClick = (event: MouseEvent) => {
    if (clickToPlay && !event.defaultPrevented && !isControl(event.target)) toggleByViewer()
  }
  const onDoubleClick = (event: MouseEvent) => {
    if (doubleClickToFullscreen && !event.defaultPrevented && !isControl(event.target)) fullscreen.toggle()
  }

  // The height follows from the ratio: 1920 by 1080 with a caller's width of 960 becomes 540 high.
  // The caller's style is spread later and so wins.
  const size: CSSProperties = { width: compositionWidth, aspectRatio: `${compositionWidth} / ${compositionHeight}` }
  return (
    <div ref={container} className={`sorvane-player ${props.className ?? ""}`} style={{ ...size, ...props.style }}>
      <div className="sorvane-player-picture" onClick={onClick} onDoubleClick={onDoubleClick}>
        <Film
          component={component}
          config={config}
          playback={playback}
          playbackRate={playbackRate}
          media={media}
          onError={onError}
        />
      </div>
      {controls && (
        <Controls
          props={props}
          playback={playback}
          live={live}
          fullscreen={fullscreen}
          toggle={toggleByViewer}
          onControl={onControl}
          container={container}
        />
      )}
    </div>
  )
}

/**
 * One object for all renders; a fresh `{}` as default would defeat the memo of `config`.
 */
const NO_PROPS = {}

function createParts(props: PlayerProps) {
  const events = createEvents()
  const audio = createSharedAudio(props.numberOfSharedAudioTags ?? 5)
  return { events, playback: createPlayback(props, events), live: createLiveMedia(), audio }
}

/** Whether a click belongs to something in the film that is there to be clicked. */
function isControl(target: EventTarget) {
  // `closest` climbs from the element that was hit, so an icon inside a button counts as the
  // button.
  return target instanceof Element && !!target.closest("a, button, input, select, textarea, [role=slider]")
}
