// The films that render-media.test.ts draws: one of every kind of picture, one with every kind of fault.
import { ThreeCanvas } from "@remotion/three"
import { useEffect, useLayoutEffect, useRef } from "react"
import {
  AbsoluteFill,
  Audio,
  Composition,
  continueRender,
  delayRender,
  Html5Video,
  Img,
  OffthreadVideo,
  registerRoot,
  Sequence,
  staticFile,
  useCurrentFrame,
} from "remotion"

/**
 * The SVG stands unescaped in the address, so its colour has a name: the # of a hex colour would
 * begin the fragment and cut the picture off.
 */
const SUN =
  "data:image/svg+xml,<svg xmlns='http://www.w3.org/2000/svg' width='40' height='40'><circle cx='20' cy='20' r='18' fill='orange'/></svg>"

/** The number of a frame as eight black or white fields, the lowest bit first. */
function FrameNumber() {
  // Frame 5 is 101 in binary, so its first and third fields are white. Eight fields tell frames 0
  // to 255 apart; 256 would look like 0 again.
  const frame = useCurrentFrame()
  return (
    <div style={{ position: "absolute", left: 0, bottom: 0, display: "flex" }}>
      {Array.from({ length: 8 }, (_, bit) => (
        <div key={bit} style={{ width: 16, height: 16, background: frame & (1 << bit) ? "#fff" : "#000" }} />
      ))}
    </div>
  )
}

function Clock() {
  const canvas = useRef<HTMLCanvasElement>(null)
  const frame = useCurrentFrame()
  useEffect(() => {
    const context = canvas.current!.getContext("2d")!
    // The canvas keeps its pixels from one frame to the next, so the old arc has to go first.
    context.clearRect(0, 0, 60, 60)
    context.strokeStyle = "#e33"
    context.lineWidth = 5
    // Without a new path, the arcs of earlier frames would be stroked again along with this one.
    context.beginPath()
    // In radians: frame 0 gives 0.3 and frame 31 about 4.7, so the circle never closes within the
    // film's 32 frames.
    context.arc(30, 30, 24, 0, 0.3 + frame / 7)
    context.stroke()
  }, [frame])
  return <canvas ref={canvas} width={60} height={60} style={{ position: "absolute", left: 250, top: 20 }} />
}

function Everything() {
  // Read outside the sequences, this is the film's own frame also for what stands inside them: the
  // sun, first seen in frame 5, begins at left 105, not 100. Positions and angles follow from this
  // number alone, so a page may begin at any frame. The volume function of the first sound has a
  // `frame` of its own, which hides this one.
  const frame = useCurrentFrame()
  return (
    <AbsoluteFill style={{ background: "linear-gradient(120deg, #d8ecff, #fff4dd)", font: "18px sans-serif" }}>
      <div style={{ position: "absolute", left: 8, top: 6, transform: `rotate(${frame / 4}deg)` }}>
        潮汐 Tides {frame}
      </div>
      <svg width={90} height={60} style={{ position: "absolute", left: 8, top: 40 }}>
        <filter id="soft">
          <feGaussianBlur stdDeviation={1 + (frame % 5)} />
        </filter>
        <rect x={15 + frame} y={15} width={30} height={30} fill="#275" filter="url(#soft)" />
      </svg>
      <Html5Video src={staticFile("clip.mp4")} style={{ position: "absolute", left: 180, top: 20 }} />
      <Clock />
      <Sequence from={5}>
        <Img src={SUN} style={{ position: "absolute", left: 100 + frame, top: 100 }} />
      </Sequence>
      {/* Mounted in the middle of the film. */}
      <Sequence from={9}>
        <ThreeCanvas width={100} height={70} style={{ position: "absolute", left: 200, top: 100 }}>
          <mesh rotation={[frame / 9, frame / 7, 0]}>
            <boxGeometry args={[3, 3, 3]} />
            <meshNormalMaterial />
          </mesh>
        </ThreeCanvas>
      </Sequence>
      <Sequence from={6} durationInFrames={12}>
        <Audio src={staticFile("low.wav")} volume={frame => 0.2 + frame / 20} />
      </Sequence>
      <Sequence from={10} durationInFrames={14}>
        <Audio src={staticFile("high.wav")} playbackRate={1.5} />
      </Sequence>
      <FrameNumber />
    </AbsoluteFill>
  )
}

/** A video that browsers do not play; before it comes, the picture is black. */
function Foreign({ src }: { src: string }) {
  // The sequence shifts time by one: frame 0 is plain black, and frame 1 shows the beginning of
  // the video.
  return (
    <AbsoluteFill style={{ background: "#000" }}>
      <Sequence from={1}>
        <OffthreadVideo src={staticFile(src)} />
      </Sequence>
    </AbsoluteFill>
  )
}

/** Cards that stand in one space cut through each other, which only an ordinary screenshot shows. */
function Space() {
  const frame = useCurrentFrame()
  // A layout effect runs before the browser paints, so the frame is held back before it could
  // count as ready.
  useLayoutEffect(() => {
    if (frame !== 1) return
    // Long enough for another page to find out that the film needs screenshots.
    const handle = delayRender("a slow frame")
    // This line and "end 1" enclose the wait, so the console shows what else happened during it
    // and whether frame 1 was drawn more than once.
    console.log("begin 1")
    setTimeout(() => {
      console.log("end 1")
      continueRender(handle)
    }, 500)
  }, [frame])
  // Both cards share this box and turn by opposite angles about its vertical middle, which is
  // where they cut through each other.
  const card = { position: "absolute", left: 60, top: 20, width: 120, height: 90 } as const
  return (
    <AbsoluteFill style={{ background: "#eee" }}>
      {frame >= 4 && (
        <div style={{ transformStyle: "preserve-3d", perspective: 400 }}>
          <div style={{ ...card, background: "#c33", transform: "rotateY(40deg)" }} />
          <div style={{ ...card, background: "#36c", transform: "rotateY(-40deg)" }} />
        </div>
      )}
      <FrameNumber />
    </AbsoluteFill>
  )
}

/** Goes wrong in the last frames, while other pages have long begun. */
function Faults({ fault }: { fault?: string }) {
  const frame = useCurrentFrame()
  // The film has 30 frames, 0 to 29, so 25 sound ones come before the fault.
  const isWrong = frame === 25
  useLayoutEffect(() => {
    if (!isWrong) return
    // Nobody keeps the handle, so this frame can never be released.
    if (fault === "delay") delayRender("the tide")
    // Blocks the page's only script thread: timers stop too, and an evaluation like the one that
    // `watchWork` sends gets no answer.
    if (fault === "loop") for (;;);
    if (fault === "wait") {
      delayRender("somebody")
      // Comes after the delay is registered, so whoever reads it knows that the frame is already
      // pending.
      console.log("under way")
    }
  }, [isWrong, fault])
  // Thrown while React renders, before the effect of this frame could run.
  if (isWrong && fault === "throw") throw new RangeError("the scene fails")
  return (
    <AbsoluteFill style={{ background: "#fff" }}>
      {isWrong && fault === "picture" && <Img src="missing.png" />}
      <FrameNumber />
    </AbsoluteFill>
  )
}

const form = { width: 320, height: 180, fps: 30 }

// Without input props, "faults" has no `fault` and draws all its frames; a test picks the fault,
// or another `src` for "foreign", through the props.
registerRoot(() => (
  <>
    <Composition id="everything" component={Everything} {...form} durationInFrames={32} />
    <Composition id="space" component={Space} {...form} durationInFrames={12} />
    <Composition
      id="foreign"
      component={Foreign}
      {...form}
      durationInFrames={5}
      defaultProps={{ src: "foreign.mov" }}
    />
    <Composition id="faults" component={Faults} {...form} durationInFrames={30} defaultProps={{}} />
  </>
))
