/*
 * Draws a named icon from a bundled JSON list as inline SVG, and throws during render if no form
 * of the name is found.
 */
import type { IconProps } from "@quenlomir/scene"
import icons from "../../../capabilities/shared/icons/bootstrap-filled.json"
import { numberOr } from "./read-props.ts"

const byName = new Map(icons.map(icon => [icon.name, icon]))

export function Icon({ name, size, color, style }: IconProps) {
  const key = String(name).trim().toLowerCase()
  // The exact name wins, then the filled form, then the name without its suffix: " Heart " tries
  // heart, then heart-fill.
  const icon = byName.get(key) ?? byName.get(`${key}-fill`) ?? byName.get(key.replace(/-fill$/, ""))
  if (!icon) {
    throw Error(`ICON_NOT_FOUND: ${name}；先用图标搜索命令 icon-search 或 MCP 工具 search_icons 查到图标名`)
  }
  const side = Math.max(1, numberOr(size, 48))
  return (
    <svg
      viewBox={icon.viewBox}
      width={side}
      height={side}
      style={{ display: "block", ...style }}
      aria-hidden="true"
      xmlns="http://www.w3.org/2000/svg"
    >
      <path d={icon.path} fill={color ?? "currentColor"} />
    </svg>
  )
}
