const canvases = new WeakMap<HTMLVideoElement, HTMLCanvasElement>()

/**
 * Puts canvases in the place of the videos while the frame is taken, and answers how to undo it. Browsers bring a video's
 * picture to the screen on a way of its own, where it may come late or get lost; a canvas is part of the page's picture.
 */
export function standInForVideos(picture: HTMLElement): () => void {
  const pairs: [HTMLVideoElement, HTMLCanvasElement][] = []
  for (const video of picture.querySelectorAll("video")) {
    if (video.readyState < 2 || !video.videoWidth || !video.checkVisibility()) continue
    const canvas = canvases.get(video) ?? document.createElement("canvas")
    canvases.set(video, canvas)
    paint(canvas, video)
    pairs.push([video, canvas])
  }
  for (const [video, canvas] of pairs) video.replaceWith(canvas)
  return () => {
    for (const [video, canvas] of pairs) canvas.replaceWith(video)
  }
}

function paint(canvas: HTMLCanvasElement, video: HTMLVideoElement): void {
  const { videoWidth, videoHeight } = video
  if (canvas.width !== videoWidth) canvas.width = videoWidth
  if (canvas.height !== videoHeight) canvas.height = videoHeight
  const context = canvas.getContext("2d")!
  context.clearRect(0, 0, videoWidth, videoHeight)
  context.drawImage(video, 0, 0, videoWidth, videoHeight)

  const style = getComputedStyle(video)
  for (const name of style) canvas.style.setProperty(name, style.getPropertyValue(name))
  // Their present values are among those above.
  canvas.style.animation = "none"
  canvas.style.transition = "none"
}
