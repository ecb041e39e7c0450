/*
 * Turns pointer and keyboard input into a number between 0 and max and hands it to onChange. It
 * keeps no value itself, so the caller has to pass the new one back for the handle to move.
 * Pressing captures the pointer, moves are followed while the capture lasts, and its loss calls
 * onRelease.
 */
import { type KeyboardEvent, type PointerEvent, type ReactNode, useRef } from "react"

type SliderProps = {
  className: string
  label: string
  value: number
  max: number
  /** What an arrow key adds, and a page key. */
  step: number
  page: number
  valueText: string
  onChange: (value: number) => void
  /** Around a change that is dragged. */
  onGrab?: () => void
  onRelease?: () => void
  children?: ReactNode
}

/** A line with a handle on it, from 0 to `max`. */
export function Slider(props: SliderProps) {
  const { className, label, value, max, step, page, valueText, onChange, onGrab, onRelease, children } = props
  const line = useRef<HTMLDivElement>(null)

  const follow = ({ clientX }: PointerEvent) => {
    const { left, width } = line.current!.getBoundingClientRect()
    if (width) onChange(Math.min(1, Math.max(0, (clientX - left) / width)) * max)
  }
  const grab = (event: PointerEvent<HTMLDivElement>) => {
    if (event.button !== 0) return
    // Keeps the moves coming here when the pointer strays off the slider during a drag.
    event.currentTarget.setPointerCapture(event.pointerId)
    // Comes before the first change, so the seek bar has paused the film by the time it seeks.
    onGrab?.()
    follow(event)
  }
  const press = (event: KeyboardEvent) => {
    const places: Record<string, number> = {
      ArrowLeft: value - step,
      ArrowDown: value - step,
      ArrowRight: value + step,
      ArrowUp: value + step,
      PageDown: value - page,
      PageUp: value + page,
      Home: 0,
      End: max,
    }
    const place = places[event.key]
    // Other keys, and arrows pressed with a modifier, are left to the browser.
    if (place === undefined || event.defaultPrevented || event.ctrlKey || event.metaKey || event.altKey) return
    // Otherwise arrow and page keys would scroll the page as well.
    event.preventDefault()
    onChange(Math.min(max, Math.max(0, place)))
  }

  return (
    <div
      className={`sorvane-player-slider ${className}`}
      role="slider"
      tabIndex={0}
      aria-label={label}
      aria-valuemin={0}
      aria-valuemax={max}
      aria-valuenow={value}
      aria-valuetext={valueText}
      onPointerDown={grab}
      onPointerMove={event => event.currentTarget.hasPointerCapture(event.pointerId) && follow(event)}
      onLostPointerCapture={onRelease}
      onKeyDown={press}
    >
      <div ref={line} className="sorvane-player-line">
        {children}
        <div className="sorvane-player-done" style={{ transform: `scaleX(${max ? value / max : 0})` }} />
        <div className="sorvane-player-handle" style={{ left: `${max ? (value / max) * 100 : 0}%` }} />
      </div>
    </div>
  )
}
