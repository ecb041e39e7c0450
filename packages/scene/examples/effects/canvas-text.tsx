/*
 * Turns a word into a mask of pixels, then paints small squares where the mask is solid, each
 * displaced by a random offset that shrinks to nothing as gather reaches 1.
 */
import { easeInOut, type SceneInput, seeded, timeline, useCanvas } from "@quenlomir/scene"
import { AbsoluteFill } from "remotion"

const STEP = 5

/** Dust that gathers into a word and scatters again. The word is drawn, read back and drawn over in the same frame. */
export default function TextDust({ frame, width, height, seed, fonts }: SceneInput) {
  const { gather } = timeline(frame, {
    gather: [
      { frame: 0, value: 0 },
      { frame: 35, value: 1, ease: easeInOut },
      { frame: 60, value: 1 },
      { frame: 89, value: 0 },
    ],
  })
  const canvas = useCanvas(frame, context => {
    context.font = `900 ${0.15 * width}px ${fonts.text}`
    context.textAlign = "center"
    context.textBaseline = "middle"
    context.fillText("FORM", width / 2, 0.52 * height)
    // The pixels must be read before clearRect, which removes the solid word so that only the dust
    // remains.
    const { data } = context.getImageData(0, 0, width, height)
    context.clearRect(0, 0, width, height)

    // Restarting from the same seed on each draw gives a dot the same offset and colour again. The
    // three draws per dot must keep their order.
    const random = seeded(seed)
    for (let y = 0; y < height; y += STEP) {
      for (let x = 0; x < width; x += STEP) {
        // A pixel takes four bytes, with alpha at offset 3. Skipping before the random draws means
        // that a different mask also changes the dust that follows.
        if (data[(y * width + x) * 4 + 3] < 120) continue
        const dx = (random() - 0.5) * width
        const dy = (random() - 0.5) * height
        context.fillStyle = random() < 0.8 ? "#ece8ff" : "#8f6bff"
        context.fillRect(x + (1 - gather) * dx, y + (1 - gather) * dy, 3, 3)
      }
    }
  })
  return (
    <AbsoluteFill style={{ background: "radial-gradient(circle at 50% 52%, #241c44, #0e0b1c 70%)" }}>
      <canvas ref={canvas} width={width} height={height} />
    </AbsoluteFill>
  )
}
