/*
 * Computes rings of water for each pixel from its distance to a slowly drifting source, then adds
 * highlights and darkens the far parts. The frame enters through uTime alone.
 */
import type { SceneInput } from "@quenlomir/scene"
import { ThreeCanvas } from "@remotion/three"
import { useState } from "react"

const VERTEX = `
  varying vec2 vUv;
  void main() {
    vUv = uv;
    gl_Position = projectionMatrix * modelViewMatrix * vec4(position, 1.0);
  }
`

/**
 * A crest keeps its phase by moving outwards as time grows, at 5.5 / 28, about 0.2 units a second.
 * At the source away is zero, and max(d, 0.001) avoids dividing by zero there. Negative sines are
 * cut to 0 before pow, which GLSL leaves undefined for a negative base.
 */
const FRAGMENT = `
  uniform float uTime;
  uniform float uAspect;
  varying vec2 vUv;

  void main() {
    vec2 p = (vUv - 0.5) * vec2(uAspect, 1.0);
    vec2 source = vec2(0.18 * sin(0.45 * uTime), 0.06 * cos(0.3 * uTime));
    vec2 away = p - source;
    float d = length(away);
    float phase = 28.0 * d - 5.5 * uTime;
    float wave = sin(phase) * exp(-1.65 * d);
    vec2 displaced = p + 0.04 * wave * away / max(d, 0.001);
    float caustics = pow(max(0.0, sin(40.0 * length(displaced) - 4.0 * uTime)), 12.0);
    float rings = pow(max(0.0, sin(phase)), 8.0) * exp(-1.3 * d);
    vec3 color = mix(vec3(0.01, 0.2, 0.3), vec3(0.06, 0.5, 0.58), 0.5 + 0.5 * wave);
    color += vec3(0.5, 0.85, 0.8) * (0.28 * caustics + 0.6 * rings);
    color *= 1.0 - 0.35 * smoothstep(0.45, 1.1, d);
    gl_FragColor = vec4(color, 1.0);
  }
`

/** Rings on water around a source that wanders slowly. */
export default function ShaderRipple({ frame, fps, width, height }: SceneInput) {
  // One object lasts for the component's life; the props on the material update its values.
  const [uniforms] = useState(() => ({ uTime: { value: 0 }, uAspect: { value: 1 } }))
  return (
    <ThreeCanvas
      width={width}
      height={height}
      camera={{ fov: 40, position: [0, 0, 7] }}
      style={{ position: "absolute", background: "#04151c" }}
    >
      <mesh position={[0, 0.45, 0]}>
        <planeGeometry args={[8, 3.7]} />
        <shaderMaterial
          vertexShader={VERTEX}
          fragmentShader={FRAGMENT}
          uniforms={uniforms}
          uniforms-uTime-value={frame / fps}
          uniforms-uAspect-value={width / height}
        />
      </mesh>
    </ThreeCanvas>
  )
}
