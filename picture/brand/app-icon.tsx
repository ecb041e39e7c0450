import { AbsoluteFill, Img } from "../../engine/timeline/index.ts"
import { type AppIconOptions, appIconSVG } from "./mark.ts"

/** The application icon as a picture; what lies outside its body stays transparent. */
export function AppIcon({ platform = "mac", flat = false }: Partial<AppIconOptions>) {
  const document = encodeURIComponent(appIconSVG({ platform, flat }))
  return (
    <AbsoluteFill>
      <Img src={`data:image/svg+xml;utf8,${document}`} style={{ width: "100%", height: "100%" }} />
    </AbsoluteFill>
  )
}
