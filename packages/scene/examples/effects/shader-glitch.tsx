/*
 * Renders a plane whose fragment shader computes a picture of bars and a ring and disturbs it row
 * by row. Time is frame / fps and not a running clock, so the same frame gives the same tears.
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
 * Flooring uTime * 8 holds a tear pattern for an eighth of a second. A row tears when its hash
 * reaches 0.72, roughly 28 in 100; torn is then 1 and switches on a sideways shift of up to 0.09
 * and a colour split of 0.032 where calm rows have 0.006. The ring stays round because its
 * distance is stretched by 8 / 3.7, the sides of the plane.
 */
const FRAGMENT = `
  uniform float uTime;
  varying vec2 vUv;

  float hash(float x) { return fract(sin(127.1 * x) * 43758.5453); }

  // Bars and a ring, the picture that is disturbed.
  vec3 picture(vec2 uv) {
    vec3 bars = 0.5 + 0.42 * cos(6.2832 * (floor(uv.x * 7.0) / 7.0 + vec3(0.02, 0.36, 0.62)));
    bars *= mix(0.45, 1.0, step(0.18, uv.y));
    float d = length((uv - 0.5) * vec2(8.0 / 3.7, 1.0));
    float ring = smoothstep(0.012, 0.0, abs(d - 0.3) - 0.035);
    return mix(bars * 0.72, vec3(0.98, 0.96, 0.9), ring);
  }

  void main() {
    float beat = floor(uTime * 8.0);
    float row = floor(vUv.y * 24.0);
    float chance = hash(row + 17.0 * beat);
    float torn = step(0.72, chance);
    float shift = torn * (hash(chance * 91.7 + row) - 0.5) * 0.18;
    float split = 0.006 + 0.026 * torn;
    vec2 uv = vec2(vUv.x + shift, vUv.y);
    vec3 color = vec3(picture(uv + vec2(split, 0.0)).r, picture(uv).g, picture(uv - vec2(split, 0.0)).b);
    float cell = floor(vUv.x * 15.0);
    float lit = torn * step(0.93, hash(cell + 31.0 * row + 7.0 * beat));
    color = mix(color, vec3(0.2, 0.95, 1.0), 0.8 * lit);
    color *= 0.78 + 0.22 * sin(700.0 * vUv.y);
    gl_FragColor = vec4(color, 1.0);
  }
`

/** A test picture whose rows tear eight times a second. */
export default function ShaderGlitch({ frame, fps, width, height }: SceneInput) {
  // State keeps one uniforms object across renders, and the uniforms-uTime-value prop writes the
  // current time into it.
  const [uniforms] = useState(() => ({ uTime: { value: 0 } }))
  return (
    <ThreeCanvas
      width={width}
      height={height}
      camera={{ fov: 40, position: [0, 0, 7] }}
      style={{ position: "absolute", background: "#08090d" }}
    >
      <mesh position={[0, 0.45, 0]}>
        <planeGeometry args={[8, 3.7]} />
        <shaderMaterial
          vertexShader={VERTEX}
          fragmentShader={FRAGMENT}
          uniforms={uniforms}
          uniforms-uTime-value={frame / fps}
        />
      </mesh>
    </ThreeCanvas>
  )
}
