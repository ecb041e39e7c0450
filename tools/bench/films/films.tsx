// What `npm run bench` draws: three films of ten seconds that stay as they are, so that figures can be compared.
import { Composition, registerRoot } from "remotion"
import { Charts } from "./charts.tsx"
import { Knots } from "./knots.tsx"
import { Particles } from "./particles.tsx"

const FORM = { width: 1920, height: 1080, fps: 30, durationInFrames: 300 }

registerRoot(() => (
  <>
    <Composition id="charts" component={Charts} {...FORM} />
    <Composition id="particles" component={Particles} {...FORM} />
    <Composition id="three" component={Knots} {...FORM} />
  </>
))
