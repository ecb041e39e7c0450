// The in-page player lets the page draw the icons of two buttons. Through them the buttons get their labels in the
// workbench's language, and names by which agents find them.
import { useLayoutEffect, useRef } from "react"
import { BufferingIcon, FullscreenIcon, PauseIcon, PlayIcon } from "../engine/player/index.ts"
import type { RuntimeText } from "../picture/runtime-text.ts"

type IconProps = {
  kind: "playback" | "fullscreen"
  /** Playing, or in full screen. */
  active: boolean
  buffering?: boolean
  text: RuntimeText
}

export function NativePlayerControlIcon(props: IconProps) {
  const icon = useRef<HTMLSpanElement>(null)
  // After every render: the player writes its own labels whenever its state changes.
  useLayoutEffect(() => {
    const button = icon.current?.parentElement
    if (button?.tagName !== "BUTTON") return
    const { name, label } = describe(props)
    for (const [attribute, value] of Object.entries({ "aria-label": label, title: label, name })) {
      if (button.getAttribute(attribute) !== value) button.setAttribute(attribute, value)
    }
  })
  return (
    <span ref={icon} className="control-icon" aria-hidden="true">
      <Shape {...props} />
    </span>
  )
}

export const controlLabels = (text: RuntimeText) => ({
  mute: text("mute", "静音"),
  unmute: text("unmute", "取消静音"),
  volume: text("volume", "音量"),
  seek: text("seek", "播放位置"),
})

function describe({ kind, active, text }: IconProps) {
  if (kind === "fullscreen") {
    const label = active ? text("exitFullscreen", "退出全屏") : text("enterFullscreen", "进入全屏")
    return { name: "sorvane_fullscreen", label }
  }
  if (active) return { name: "sorvane_pause", label: text("pause", "暂停视频") }
  return { name: "sorvane_play", label: text("play", "播放视频") }
}

function Shape({ kind, active, buffering = false }: IconProps) {
  if (kind === "fullscreen") return <FullscreenIcon isFullscreen={active} />
  if (!active) return <PlayIcon />
  return buffering ? <BufferingIcon /> : <PauseIcon />
}
