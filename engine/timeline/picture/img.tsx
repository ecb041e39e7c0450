import type { ComponentProps } from "react"
import { useLoaded } from "./use-loaded.ts"
import { useSharedRef } from "./use-shared-ref.ts"

export type ImgProps = ComponentProps<"img"> & {
  src: string
  delayRenderTimeoutInMilliseconds?: number
  /** Without effect: a file that can't be read now can't be read a moment later. */
  maxRetries?: number
  delayRenderRetries?: number
  pauseWhenLoading?: boolean
}

/** A picture that is there when its frame is taken. */
export function Img({ ref, ...props }: ImgProps) {
  const { delayRenderTimeoutInMilliseconds, maxRetries, delayRenderRetries, pauseWhenLoading, ...rest } = props
  if (!props.src) throw Error("<Img> needs a src")
  const [own, attach] = useSharedRef(ref)
  useLoaded("picture", own, props.src, delayRenderTimeoutInMilliseconds, !!props.onError)
  // Decoded when it is painted, never later.
  return <img alt="" {...rest} ref={attach} decoding="sync" loading="eager" />
}
