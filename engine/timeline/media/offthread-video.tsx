import { useCallback, useContext, useState } from "react"
import { MediaContext } from "../contexts/media-context.ts"
import { cancelRender } from "../delay/delays.ts"
import { Img } from "../picture/img.tsx"
import type { VideoProps } from "./props.ts"
import { useHeard } from "./use-heard.ts"
import { useMedium } from "./use-medium.ts"
import { PlainVideo } from "./video.tsx"

/** What the browser cannot play, with its reason. */
const unplayable = new Map<string, Error>()

/** Like `Video`, but a render that has a frame proxy can also show formats that the browser does not know. */
export function OffthreadVideo(props: VideoProps) {
  const [, setFailed] = useState<Error>()
  const isDrawn = useContext(MediaContext)?.mode === "draw"
  const proxy = isDrawn ? window.sorvane_setup?.frameProxy : undefined
  const src = props.src ?? ""
  const onFailure = useCallback(
    (error: Error) => {
      unplayable.set(src, error)
      setFailed(error)
    },
    [src],
  )
  if (!proxy) return <PlainVideo {...props} />
  const reason = unplayable.get(src)
  return reason ? (
    <Extracted {...props} proxy={proxy} reason={reason} />
  ) : (
    <PlainVideo key={src} {...props} onFailure={onFailure} />
  )
}

function Extracted({ proxy, reason, ref: _, ...props }: VideoProps & { proxy: string; reason: Error }) {
  const medium = useMedium("OffthreadVideo", "video", props)
  useHeard(medium)
  const { place, src, element } = medium
  if (!place) return null
  const { id, className, style, width, height } = element as VideoProps
  const query = new URLSearchParams({ src: new URL(src, document.baseURI).href, seconds: String(place.seconds) })
  return (
    <Img
      id={id}
      className={className}
      width={width}
      height={height}
      style={{ objectFit: "contain", ...style }}
      src={`${proxy}?${query}`}
      // Else it may not be drawn into a canvas.
      crossOrigin="anonymous"
      onError={() => cancelRender(reason)}
    />
  )
}
