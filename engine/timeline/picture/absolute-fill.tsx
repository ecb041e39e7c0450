/*
 * Draws a div that covers its nearest positioned ancestor and stacks its children in a column; the
 * caller's style is spread last, so it overrides these defaults one property at a time.
 */
import type { ComponentProps, CSSProperties } from "react"

const FILL: CSSProperties = {
  position: "absolute",
  top: 0,
  left: 0,
  right: 0,
  bottom: 0,
  width: "100%",
  height: "100%",
  display: "flex",
  flexDirection: "column",
}

/** A layer as large as its frame. */
export function AbsoluteFill({ style, ...rest }: ComponentProps<"div">) {
  return <div {...rest} style={style ? { ...FILL, ...style } : FILL} />
}
