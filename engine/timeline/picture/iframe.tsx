/*
 * Renders an iframe and hands its element and address to useLoaded, which holds drawn frames until
 * the load event; useSharedRef lets the caller's ref see the same element.
 */
import type { ComponentProps } from "react"
import { useLoaded } from "./use-loaded.ts"
import { useSharedRef } from "./use-shared-ref.ts"

export type IFrameProps = ComponentProps<"iframe"> & {
  delayRenderTimeoutInMilliseconds?: number
  delayRenderRetries?: number
}

/** A page inside the picture that has loaded when the frame is taken. */
export function IFrame({ ref, ...props }: IFrameProps) {
  // The delay options are taken out here so that they don't end up as attributes of the iframe.
  const { delayRenderTimeoutInMilliseconds, delayRenderRetries, ...rest } = props
  const [own, attach] = useSharedRef(ref)
  const address = props.src ?? (props.srcDoc === undefined ? "about:blank" : "srcdoc")
  useLoaded("page", own, address, delayRenderTimeoutInMilliseconds, !!props.onError)
  return <iframe {...rest} ref={attach} />
}
