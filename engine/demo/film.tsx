// The engine shows what it can: text in two languages, SVG, a 2D canvas, a 3D scene and sound.
import { AbsoluteFill, Audio, Composition, registerRoot, Sequence, staticFile } from "remotion"
import { Columns } from "./columns.tsx"
import { Curve } from "./curve.tsx"
import { FONT, SCENE, WIPE } from "./look.ts"
import { Name } from "./name.tsx"
import { Points } from "./points.tsx"

const SCENES = [Curve, Points, Columns, Name]

function Demo() {
  return (
    <AbsoluteFill style={{ fontFamily: FONT }}>
      {SCENES.map((Picture, index) => (
        <Sequence key={index} from={index * SCENE} durationInFrames={SCENE + WIPE} name={Picture.name}>
          <Picture />
        </Sequence>
      ))}
      <Audio src={staticFile("score.wav")} />
    </AbsoluteFill>
  )
}

registerRoot(() => (
  <Composition
    id="demo"
    component={Demo}
    width={1920}
    height={1080}
    fps={30}
    durationInFrames={SCENES.length * SCENE + 15}
  />
))
