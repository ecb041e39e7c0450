/*
 * Draws the pictures for the player's controls as inline SVG. The exported icons hand their shapes
 * to Icon, which supplies the 20 by 20 box and the stroke defaults, so a shape states just what
 * differs, such as a fill or a thicker stroke. Colour comes from currentColor, so an icon follows
 * the text colour around it.
 */
import type { ReactNode } from "react"

export function PlayIcon() {
  return (
    <Icon>
      <path d="M6.5 4.2v11.6c0 .6.7 1 1.2.7l9-5.8a.8.8 0 0 0 0-1.4l-9-5.8c-.5-.3-1.2 0-1.2.7Z" fill="currentColor" />
    </Icon>
  )
}

export function PauseIcon() {
  return (
    <Icon>
      <path d="M6.75 4v12M13.25 4v12" strokeWidth="3" />
    </Icon>
  )
}

/** Turns while the film waits for its media. */
export function BufferingIcon() {
  return (
    <Icon className="sorvane-player-turning">
      <circle cx="10" cy="10" r="6.5" opacity="0.3" />
      <path d="M10 3.5a6.5 6.5 0 0 1 6.5 6.5" />
    </Icon>
  )
}

/**
 * Level 0 draws a cross, 0.3 one wave and 0.8 two, because the last test adds to the one before
 * it. Exactly 0.5 still has one wave.
 */
export function SoundIcon({ level }: { level: number }) {
  return (
    <Icon>
      <path d="M3.5 7.8v4.4h2.6l3.9 3.3v-11L6.1 7.8Z" fill="currentColor" />
      {level === 0 && <path d="m13 8 4 4m0-4-4 4" />}
      {level > 0 && <path d="M12.8 7.7a3.3 3.3 0 0 1 0 4.6" />}
      {level > 0.5 && <path d="M15 5.5a6.4 6.4 0 0 1 0 9" />}
    </Icon>
  )
}

export function FullscreenIcon({ isFullscreen }: { isFullscreen: boolean }) {
  const enter = "M3.5 7.5v-4h4M12.5 3.5h4v4M16.5 12.5v4h-4M7.5 16.5h-4v-4"
  const leave = "M7.5 3.5v4h-4M16.5 7.5h-4v-4M12.5 16.5v-4h4M3.5 12.5h4v4"
  return (
    <Icon>
      <path d={isFullscreen ? leave : enter} />
    </Icon>
  )
}

/**
 * Hidden from screen readers, so a button that holds an icon needs a label of its own.
 */
function Icon({ children, className }: { children: ReactNode; className?: string }) {
  return (
    <svg
      className={className}
      viewBox="0 0 20 20"
      width="20"
      height="20"
      fill="none"
      stroke="currentColor"
      strokeWidth="1.6"
      strokeLinecap="round"
      strokeLinejoin="round"
      aria-hidden="true"
    >
      {children}
    </svg>
  )
}
