// The film that render-still.test.ts draws, well-behaved in frame 0 only.
import {
  Composition,
  delayRender,
  getInputProps,
  Img,
  registerRoot,
  Still,
  staticFile,
  useCurrentFrame,
} from "remotion"

// Runs when the script loads, before any composition is chosen or drawn.
console.log("first line")

function Board() {
  const frame = useCurrentFrame()
  if (frame === 1) throw new RangeError("the scene fails")
  if (frame === 2) return <Img src="missing.png" />
  if (frame > 2) console.log("under way")
  // Frame 3 logs first and then stays pending, as its handle is dropped.
  if (frame === 3) delayRender("waiting for nothing")
  if (frame === 4) for (;;);
  // The repeated word alone makes 10,000 characters, a very long console message.
  console.warn(`${getInputProps().word} ${"long ".repeat(2000)}`)
  return <div style={{ position: "absolute", left: 10, top: 10, width: 20, height: 20, background: "#ff0000" }} />
}

// The calculated metadata win over the fixed ones: "board" has 20 frames, not 10, and gets
// `measured` beside its other props.
registerRoot(() => (
  <>
    <Still id="logo" component={Img} width={8} height={8} defaultProps={{ src: staticFile("dot.svg") }} />
    <Composition
      id="board"
      component={Board}
      width={101}
      height={50}
      fps={30}
      durationInFrames={10}
      defaultProps={{ tone: "calm" }}
      calculateMetadata={({ props }) => ({ durationInFrames: 20, props: { ...props, measured: true } })}
    />
  </>
))
