// The stage around the player, on which the user marks what a note is about.
import { type PointerEvent, type ReactNode, useCallback, useEffect, useRef, useState } from "react"
import { createPortal } from "react-dom"
import type { VideoProject } from "../contracts/film/project.ts"
import type { PickRect } from "../contracts/notes/note-time.ts"
import {
  boxHolds,
  containContentBox,
  isInControl,
  normalizedPickRect,
  observePickStage,
  type PickBox,
  pickOutlineBox,
  pickSceneAt,
  regionAtPoint,
  textAtPoint,
} from "./pick.ts"
import { sendState } from "./state-message.ts"
import { playerText } from "./text.ts"

type PickStageProps = {
  project: VideoProject
  /** Pick mode is on and the picture stands. */
  isActive: boolean
  /** The workbench's selection. */
  selectedRect: PickRect | null
  hintSeen: boolean
  onHintSeen(): void
  currentFrame(): number
  children: ReactNode
}

/**
 * The press point is in viewport pixels. Once moved is true it stays so, and a drag that returns
 * to its start is still a drag.
 */
type Gesture = { x: number; y: number; pointerId: number; moved: boolean }

/** A press that wanders no further is a click. */
const CLICK_PIXELS = 4

export function PickStage(props: PickStageProps) {
  const { project, isActive, selectedRect, hintSeen, onHintSeen, currentFrame, children } = props
  const { width, height } = project
  const stage = useRef<HTMLDivElement>(null)
  // A ref, because the handlers must see a change at once and a press alone needs no new drawing.
  const gesture = useRef<Gesture | null>(null)
  const [outline, setOutline] = useState<PickBox | null>(null)
  const fullscreen = useFullscreenElement()

  // Rects are shares of the picture, but the outline is kept in pixels of the stage. It therefore
  // has to be worked out again whenever the stage changes its size.
  const show = useCallback(
    (rect: PickRect | null) => {
      const box = stage.current!.getBoundingClientRect()
      setOutline(isActive && rect ? pickOutlineBox(rect, box, project.width, project.height) : null)
    },
    [isActive, project],
  )
  // Leaving pick mode drops a press under way, so its release sends nothing. The function returned
  // by observePickStage is the effect's cleanup and stops the old observer before a new one
  // starts.
  useEffect(() => {
    if (!isActive) gesture.current = null
    show(selectedRect)
    return observePickStage(stage.current!, () => show(selectedRect))
  }, [isActive, selectedRect, show])

  // Measured anew at each call, as the stage may have moved or changed size since the last event.
  const content = () => containContentBox(stage.current!.getBoundingClientRect(), width, height)
  const under = (event: PointerEvent) => [document, stage.current!, event.clientX, event.clientY, content()] as const
  // Works in whichever direction the pointer went: from (300, 200) to (100, 250) the box starts at
  // (100, 200) and is 200 by 50. A drag along a straight horizontal or vertical line has no area
  // and gives null.
  const dragged = ({ x, y }: Gesture, { clientX, clientY }: PointerEvent) => {
    const corner = { left: Math.min(x, clientX), top: Math.min(y, clientY) }
    return normalizedPickRect({ ...corner, width: Math.abs(clientX - x), height: Math.abs(clientY - y) }, content())
  }

  // Only the main button starts a gesture, and only on the picture: controls keep their clicks,
  // and the bars beside the picture are not part of it.
  function press({ button, target, clientX: x, clientY: y, pointerId }: PointerEvent) {
    if (!isActive || button !== 0 || isInControl(target as Element) || !boxHolds(content(), x, y)) return
    gesture.current = { x, y, pointerId, moved: false }
    try {
      // With the pointer captured, moves and the release still arrive here when the drag leaves
      // the stage.
      stage.current!.setPointerCapture(pointerId)
    } catch {
      // A made-up pointer can't be captured. The browser lets go of a real one when it is released.
    }
  }

  function move(event: PointerEvent) {
    const pressed = gesture.current
    if (!isActive) return
    // Without a press this is hovering: text under the pointer is outlined, and elsewhere the
    // outline goes back to the workbench's selection.
    if (!pressed) return show(textAtPoint(...under(event))?.rect ?? selectedRect)
    // The distance is the direct one: 3 pixels across and 3 down make about 4.24 and start a drag,
    // while 4 straight across do not.
    pressed.moved ||= Math.hypot(event.clientX - pressed.x, event.clientY - pressed.y) > CLICK_PIXELS
    if (pressed.moved) show(dragged(pressed, event))
  }

  function release(event: PointerEvent) {
    const pressed = gesture.current
    // Cleared before any return, so that a release which sends nothing still ends the gesture.
    gesture.current = null
    const frame = currentFrame()
    const sceneId = pickSceneAt(project, frame)
    if (!pressed || !isActive || sceneId === undefined) return
    // A drag without area leaves box null and is then treated as a click at the point of release.
    const box = pressed.moved ? dragged(pressed, event) : null
    const words = box ? null : textAtPoint(...under(event))
    // The order is the drawn box, then the text under the point, then the whole element there. If
    // none of them gives an area, nothing is sent and the hint stays.
    const rect = box ?? words?.rect ?? regionAtPoint(...under(event))
    if (!rect) return
    show(rect)
    sendState(words ? { kind: "pick", ...words, sceneId, frame } : { kind: "rect", rect, sceneId, frame })
    onHintSeen()
  }

  function cancel() {
    gesture.current = null
    show(selectedRect)
  }

  const marks = (
    <>
      <div
        className="pick-outline"
        data-zr="player.pick.outline"
        aria-hidden="true"
        hidden={!isActive || !outline}
        style={{ ...outline, borderColor: project.theme.accent }}
      />
      {isActive && !hintSeen && <PickHint onDismiss={onHintSeen} />}
    </>
  )
  return (
    <div
      ref={stage}
      className="pick-stage"
      role="application"
      aria-label={playerText("title", "即时播放")}
      data-zr="player.pick.stage"
      data-picking={isActive || undefined}
      onPointerDown={press}
      onPointerMove={move}
      onPointerUp={release}
      onPointerCancel={cancel}
      onPointerLeave={() => gesture.current || show(selectedRect)}
      // The browser would drag a picture away and end the gesture.
      onDragStart={event => gesture.current && event.preventDefault()}
    >
      {children}
      {fullscreen ? createPortal(marks, fullscreen) : marks}
    </div>
  )
}

/**
 * In full screen this is drawn through a portal, yet React still hands its pointer events to the
 * stage. The close button passes isInControl, so pressing it starts no gesture.
 */
function PickHint({ onDismiss }: { onDismiss(): void }) {
  const label = playerText("dismissPickHint", "Dismiss hint")
  const dismiss = () => {
    onDismiss()
    sendState({ kind: "pick-hint-dismissed" })
  }
  return (
    <div className="pick-hint" role="status" data-zr="player.pick.hint">
      <span>{playerText("pickHint", "在画面上拖框或点选文字，标出要改的地方")}</span>
      <button type="button" name="sorvane_dismiss_hint" aria-label={label} title={label} onClick={dismiss}>
        ×
      </button>
    </div>
  )
}

/** Nothing outside of it can be seen. */
function useFullscreenElement(): Element | null {
  const [element, setElement] = useState<Element | null>(null)
  useEffect(() => {
    const read = () => setElement(document.fullscreenElement)
    document.addEventListener("fullscreenchange", read)
    return () => document.removeEventListener("fullscreenchange", read)
  }, [])
  return element
}
