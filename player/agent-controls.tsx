// For screen readers, keyboards and agents: where the film stands, and a field to send it elsewhere.
import type { KeyboardEvent } from "react"
import type { LiveCommand } from "../contracts/workbench/live-protocol.ts"
import type { RuntimeText } from "../picture/runtime-text.ts"

type ControlsProps = {
  seconds: number
  durationSeconds: number
  text: RuntimeText
  command(data: LiveCommand): Promise<unknown>
}

export function PlayerAgentControls({ seconds, durationSeconds, text, command }: ControlsProps) {
  const now = `${text("currentSeconds", "当前秒")}: ${seconds.toFixed(3)}`
  const total = `${text("totalSeconds", "总秒")}: ${durationSeconds.toFixed(3)}`
  const label = text("seekSeconds", "跳到秒")

  function seekOnEnter(event: KeyboardEvent<HTMLInputElement>) {
    if (event.key !== "Enter") return
    event.preventDefault()
    const typed = event.currentTarget.value.trim()
    // The picture is the answer.
    if (typed && Number.isFinite(Number(typed))) command({ seekSeconds: Number(typed) }).catch(() => {})
  }

  return (
    <>
      {/* Read when asked for: four announcements a second would drown the film. */}
      <span className="sr-only" role="status" aria-live="off">{`${now} / ${total}`}</span>
      <input
        className="sr-only sorvane-seek-seconds"
        type="number"
        name="sorvane_seek_seconds"
        aria-label={label}
        placeholder={label}
        min={0}
        max={durationSeconds}
        step="any"
        onKeyDown={seekOnEnter}
      />
    </>
  )
}
