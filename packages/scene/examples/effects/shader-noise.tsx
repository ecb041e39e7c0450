/*
 * Colours a plane with layered noise that bends itself: the sum called flow shifts the coordinates
 * at which folded is sampled, and the two together choose the colour. Time and aspect ratio come
 * in as uniforms derived from the frame and the canvas size.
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
 * noise blends the hashes at the four corners of a lattice cell, with weights that level off at
 * the borders so that cells join smoothly. fbm adds five octaves weighted 0.5, 0.25 and so on,
 * which sum to less than 0.97, and the smoothstep limits work on that scale. Scaling by 2.03 and
 * not 2 keeps the octaves' lattices from lining up.
 */
const FRAGMENT = `
  uniform float uTime;
  uniform float uAspect;
  varying vec2 vUv;

  float hash(vec2 p) { return fract(sin(dot(p, vec2(127.1, 311.7))) * 43758.5453); }

  float noise(vec2 p) {
    vec2 i = floor(p);
    vec2 f = fract(p);
    vec2 u = f * f * (3.0 - 2.0 * f);
    float low = mix(hash(i), hash(i + vec2(1.0, 0.0)), u.x);
    float high = mix(hash(i + vec2(0.0, 1.0)), hash(i + vec2(1.0, 1.0)), u.x);
    return mix(low, high, u.y);
  }

  float fbm(vec2 p) {
    float sum = 0.0;
    float weight = 0.5;
    for (int octave = 0; octave < 5; octave++) {
      sum += weight * noise(p);
      p *= 2.03;
      weight *= 0.5;
    }
    return sum;
  }

  void main() {
    vec2 p = (vUv - 0.5) * vec2(uAspect, 1.0);
    float flow = fbm(3.0 * p + vec2(0.15 * uTime, -0.1 * uTime));
    float folded = fbm(6.0 * p + vec2(2.0 * flow, 0.2 * uTime));
    float ribbon = smoothstep(0.36, 0.8, flow + 0.35 * folded);
    vec3 color = mix(vec3(0.02, 0.05, 0.16), vec3(0.1, 0.72, 0.86), ribbon);
    color = mix(color, vec3(0.96, 0.36, 0.55), smoothstep(0.56, 0.82, folded));
    color += 0.07 * pow(noise(48.0 * p), 8.0);
    gl_FragColor = vec4(color, 1.0);
  }
`

/** Ribbons of noise that flow through noise. */
export default function ShaderNoise({ frame, fps, width, height }: SceneInput) {
  // The object is made once; its starting values are replaced through the two uniforms- props
  // below, which write into it.
  const [uniforms] = useState(() => ({ uTime: { value: 0 }, uAspect: { value: 1 } }))
  return (
    <ThreeCanvas
      width={width}
      height={height}
      camera={{ fov: 40, position: [0, 0, 7] }}
      style={{ position: "absolute", background: "#050914" }}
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
