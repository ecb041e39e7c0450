/*
 * Draws a tunnel on a flat plane by turning each pixel into an angle and a depth, from which
 * spokes, rings and a swirl are computed.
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
 * Depth holds 1 / r, so rings crowd towards the middle and read as distant; adding time to it
 * carries them outwards. r stays at 0.015 or more, which limits 1 / r to about 67, and the
 * smoothstep blackens the centre. The factors of angle, 18 and 6, must be whole numbers, or a seam
 * would show where atan jumps from pi to -pi.
 */
const FRAGMENT = `
  uniform float uTime;
  uniform float uAspect;
  varying vec2 vUv;

  void main() {
    vec2 p = (vUv - 0.5) * vec2(uAspect, 1.0);
    float r = max(length(p), 0.015);
    float angle = atan(p.y, p.x);
    float depth = 1.0 / r + 2.2 * uTime;
    float spokes = pow(max(0.0, cos(18.0 * angle + 0.45 * sin(0.5 * depth))), 18.0);
    float rings = pow(max(0.0, sin(6.0 * depth)), 12.0);
    float swirl = 0.5 + 0.5 * sin(6.0 * angle - 1.6 * depth);
    vec3 color = mix(vec3(0.1, 0.04, 0.24), vec3(0.34, 0.08, 0.42), swirl);
    color += vec3(1.0, 0.62, 0.3) * spokes + vec3(0.3, 0.62, 1.0) * 0.7 * rings;
    color *= smoothstep(0.025, 0.21, r) * (1.0 - 0.18 * r);
    gl_FragColor = vec4(color, 1.0);
  }
`

/** A flight along eighteen spokes of light. */
export default function ShaderTunnel({ frame, fps, width, height }: SceneInput) {
  const [uniforms] = useState(() => ({ uTime: { value: 0 }, uAspect: { value: 1 } }))
  return (
    <ThreeCanvas
      width={width}
      height={height}
      camera={{ fov: 40, position: [0, 0, 7] }}
      style={{ position: "absolute", background: "#07040f" }}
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
