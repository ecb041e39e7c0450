/*
 * Draws a card in place of a scene that failed. The failure code picks a Chinese title, which the
 * runtime texts may replace with one in another language, and that outcome decides how much of the
 * message is shown. Every length is scaled to the frame, so the card keeps its proportions at any
 * resolution.
 */
import type { SceneCodeFailureCode, SceneCodeTheme } from "../../contracts/code/scene-code.ts"
import { foreignWords } from "../../contracts/foreign-words.ts"
import { useVideoConfig } from "../../engine/timeline/index.ts"
import { FONT_STACK } from "../fonts.ts"
import { useRuntimeText } from "../runtime-text.ts"

const titles: Record<SceneCodeFailureCode, string> = {
  CODE_SCENE_LOAD_ERROR: "画面代码未能载入",
  CODE_SCENE_RENDER_ERROR: "画面代码运行出错",
  CODE_SCENE_TIMEOUT: "画面代码超时，已停止",
  CODE_SCENE_PERMISSION_DENIED: "画面代码访问了不允许的内容",
  CODE_SCENE_MISSING: "这一幕没有画面",
}

export type SceneFailure = { code: SceneCodeFailureCode; message: string }

/** Stands in for a scene that cannot be drawn and says why, so that nobody takes the empty place for the scene. */
export function SceneCard({ code, message, theme }: SceneFailure & { theme: SceneCodeTheme }) {
  const { width, height } = useVideoConfig()
  const text = useRuntimeText()
  // A code without a title of its own borrows that of a render error. The foot of the card and the
  // data attribute still carry the code as it came.
  const known = code in titles ? code : "CODE_SCENE_RENDER_ERROR"
  const title = text(known, titles[known])
  // In another language than the cards' own, of the reason only what isn't Chinese.
  const reason = title === titles[known] ? message : foreignWords(message)
  // One design pixel, measured on a shorter side of 1080: at 720 by 1280 it is 2/3, and the card
  // is min(576, 720) = 576 wide.
  const unit = Math.min(width, height) / 1080
  return (
    <div
      data-scene-failure={code}
      style={{
        position: "absolute",
        inset: 0,
        display: "flex",
        alignItems: "center",
        justifyContent: "center",
        fontFamily: FONT_STACK,
        color: theme.text,
      }}
    >
      <div
        style={{
          boxSizing: "border-box",
          width: Math.min(0.8 * width, 1080 * unit),
          padding: `${52 * unit}px ${56 * unit}px`,
          borderRadius: 20 * unit,
          borderLeft: `${8 * unit}px solid ${theme.accent}`,
          background: `color-mix(in srgb, ${theme.text} 7%, ${theme.background})`,
          lineHeight: 1.5,
          overflowWrap: "anywhere",
        }}
      >
        <div style={{ fontSize: 44 * unit, fontWeight: 700 }}>{title}</div>
        <div style={{ marginTop: 20 * unit, fontSize: 28 * unit, color: theme.muted }}>{shortened(reason)}</div>
        <div style={{ marginTop: 28 * unit, fontSize: 22 * unit, letterSpacing: "0.04em", color: theme.muted }}>
          {code}
        </div>
      </div>
    </div>
  )
}

/**
 * Exactly 300 characters pass uncut; a longer message keeps its first 300 and gains the ellipsis.
 */
const shortened = (message: string) => (message.length > 300 ? `${message.slice(0, 300)}…` : message)
