// The film that film.test.ts draws.
import { useFrame, useThree } from "@react-three/fiber"
import { useEffect, useLayoutEffect, useState } from "react"
import { ThreeCanvas } from "../../three/index.ts"
import {
  AbsoluteFill,
  Audio,
  Composition,
  cancelRender,
  continueRender,
  delayRender,
  Html5Video,
  Img,
  Loop,
  registerRoot,
  Sequence,
  staticFile,
  useCurrentFrame,
} from "../index.ts"

/**
 * The markup uses single quotes because `Pictures` also sets this address between the double
 * quotes of a CSS `url("...")`.
 */
const DOT = "data:image/svg+xml,<svg xmlns='http://www.w3.org/2000/svg' width='40' height='40'><circle r='40'/></svg>"

function Pictures() {
  const frame = useCurrentFrame()
  const [later, setLater] = useState(0)
  const [last, setLast] = useState(0)
  // Two chained effects force two more updates after a new frame: `later` follows `frame`, then
  // `last` follows `later`. Going from 6 to 31, a picture taken too early could read "31 31 6", so
  // it would depend on the frame before.
  useEffect(() => setLater(frame), [frame])
  useEffect(() => setLast(later), [later])
  return (
    <AbsoluteFill style={{ background: "white", font: "20px sans-serif" }}>
      <Html5Video src={staticFile("clip.mp4")} style={{ position: "absolute" }} />
      <Sequence from={-20}>
        <Html5Video src={staticFile("clip.mp4")} playbackRate={2} style={{ position: "absolute", left: 64 }} />
      </Sequence>
      <Sequence from={7} style={{ top: 64 }}>
        <Img src={DOT} width={frame} />
        <div style={{ background: `url("${DOT}")`, width: 40, height: 40 }} />
      </Sequence>
      <svg width="240" height="5" style={{ position: "absolute", top: 110 }}>
        <rect width="5" height="5">
          <animate attributeName="x" to="200" dur="3s" />
        </rect>
      </svg>
      <div style={{ position: "absolute", top: 120 }}>
        {frame} {later} {last}
      </div>
      <ThreeCanvas width={100} height={100} style={{ position: "absolute", left: 140 }}>
        <Camera />
        <mesh>
          <boxGeometry args={[2, 2, 2]} />
          <meshNormalMaterial />
        </mesh>
      </ThreeCanvas>
    </AbsoluteFill>
  )
}

function Camera() {
  const frame = useCurrentFrame()
  const camera = useThree(state => state.camera)
  useFrame(({ clock, scene }) => {
    scene.rotation.z = clock.getElapsedTime()
  })
  // The camera circles the box at radius 4 and height 1; frame 0 puts it at (0, 1, 4). `lookAt`
  // comes second because it turns the camera from where it stands at that moment.
  useLayoutEffect(() => {
    camera.position.set(4 * Math.sin(frame / 10), 1, 4 * Math.cos(frame / 10))
    camera.lookAt(0, 0, 0)
  }, [camera, frame])
  return null
}

/**
 * The frame number in the query gives both elements a new address at each frame. With a constant
 * one, `picturesLoaded` would skip them after the first frame and nothing would be left to wait
 * for.
 */
function Drawing({ src = "" }) {
  const address = `${src}?${useCurrentFrame()}`
  return (
    <svg width="240" height="150">
      <image href={address} width="40" height="40" />
      <filter id="pattern">
        <feImage href={address} />
      </filter>
      <rect x="60" width="40" height="40" filter="url(#pattern)" />
    </svg>
  )
}

/**
 * At film frame 15 the first sound is 5 frames into its sequence: place 30 + 5 = 35, volume 5 / 10
 * = 0.5.
 */
function Sounds() {
  return (
    <>
      <Sequence from={10}>
        <Audio src="a.wav" trimBefore={30} trimAfter={60} volume={frame => frame / 10} />
        <Audio src="a.wav" muted />
      </Sequence>
      <Sequence from={-10} durationInFrames={20}>
        <Audio src="b.wav" playbackRate={2} volume={frame => frame} />
      </Sequence>
      <Sequence from={70}>
        <Audio src="missing.wav" loop />
      </Sequence>
      <Loop durationInFrames={30}>
        <Audio src="c.wav" />
      </Loop>
    </>
  )
}

function Faults() {
  const frame = useCurrentFrame()
  useLayoutEffect(() => {
    if (frame === 2) cancelRender(new RangeError("cancelled by the scene"))
    if (frame === 3) delayRender("waiting for the tide", { timeoutInMilliseconds: 50 })
    // `delayRender` is evaluated as an argument, so the hold exists before the timer starts. Its
    // infinite limit is cut to `LONGEST_TIMER`; passed on as it is, it would end the hold at once.
    if (frame === 6) setTimeout(continueRender, 50, delayRender("patience", { timeoutInMilliseconds: Infinity }))
  }, [frame])
  // Thrown while rendering, so the layout effect above does not run for this frame.
  if (frame === 1) throw TypeError("broken by the scene")
  if (frame === 4) return <Img src="missing.png" />
  if (frame === 5) return <Html5Video src="missing.mp4" />
  return <p>whole</p>
}

const size = { width: 240, height: 150, fps: 30, durationInFrames: 90 }

// For "faults", the calculated length of 12 replaces the 90 from `size`, and spreading `props`
// first keeps the merged values beside `measured`.
registerRoot(() => (
  <>
    <Composition id="pictures" component={Pictures} {...size} />
    <Composition id="drawing" component={Drawing} {...size} />
    <Composition id="sounds" component={Sounds} {...size} />
    <Composition
      id="faults"
      component={Faults}
      {...size}
      defaultProps={{ tone: "calm", tide: "low" }}
      calculateMetadata={({ props }) => ({ durationInFrames: 12, props: { ...props, measured: true } })}
    />
  </>
))
