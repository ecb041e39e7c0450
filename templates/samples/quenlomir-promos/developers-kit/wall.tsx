// The code behind the opening: the lines of this very film that draw its dots, its mark and its clock.

export const WALL = [
  "export default function Scene({ frame, fps, theme, params }: SceneInput) { const g = Number(params.start) + frame / fps; return <Film g={g} pal={palette(theme)} /> }",
  "const outExpo = x => (x <= 0 ? 0 : x >= 1 ? 1 : 1 - 2 ** (-10 * x)); const kick = g => Math.exp(-((g / BEAT) % 1) * BEAT / 0.13) // the drum",
  "for (let i = 0; i < 24000; i++) { particle(i, g, out); position.set(out.slice(0, 3), 3 * i); alpha[i] = out[4] * fade; size[i] = out[5] }",
  '<svg viewBox="-60 -60 120 120">{dots.map(i => <circle key={i} r={1} cx={1.3 * Math.sqrt(i)} style={{ rotate: 137.5 * i + frame / 2 + "deg" }} />)}</svg>',
  "const [z, turn] = [1 - (2 * i + 1) / 24000, i * GOLD]; const s = Math.sqrt(1 - z * z); return [R * s * Math.cos(turn), -R * s * Math.sin(turn), R * z]",
  "function markHit(x, y) { for (const [left, top, width] of MARK_BARS) if (near(x, y, left, top, width) <= STROKE / 2) return 1; return inPlayKey(x, y) ? 2 : 0 }",
  'import { clamp, noise3d, type SceneInput } from "@quenlomir/scene"; import * as THREE from "three"; const field = noise3d(20261003)',
  "const arm = (0.5 + 0.5 * Math.cos(2 * (angle - 3.2 * Math.log(u + 0.03)))) ** 2.2; out.accent = arm > 0.72 && u < 0.55 ? 1 : Number(slot % 9 === 0)",
  'storyboard.scenes.map(({ id, component }) => ({ id, module: component.params.module, start: component.params.props.start, cut: "hard" }))',
  "const sweepX = lerp(-120, W + 120, inOut(win(g, 7.2, 1.15))); cells.filter(cell => cell.x < sweepX).forEach(cell => light(cell, markHit(cell.x, cell.y)))",
  "uniforms.uAccent.value.setRGB(...accent, THREE.SRGBColorSpace); renderer.setClearColor(0x000000, 0); renderer.clear(); renderer.render(scene, camera)",
  "const Headline = ({ g, at, until, text }) => <h1 style={{ opacity: span(g, at, until, 0.32, 0.22), translate: [0, rise(g - at)] }}>{text}</h1>",
  "const typed = [...line].slice(0, Math.floor((g - start) / TYPE_STEP)).join(String()); return <p>{typed}<Cursor isShown={beatPhase(g) < 0.5} /></p>",
  "export const span = (t, start, end, fadeIn, fadeOut) => Math.min(win(t, start, fadeIn), clamp((end - t) / fadeOut)) // nothing is kept between frames",
  "const yaw = 0.55 * (g - LIFT); const pitch = -0.32; const radius = lerp(flat, 200, inOut(win(g, LIFT + 0.9, 1.2))) * (1 + 0.025 * kick(g))",
  'const sky = useMemo(() => new THREE.BufferGeometry().setAttribute("position", new THREE.Float32BufferAttribute(stars(seed).flat(), 3)), [seed])',
  "assert.deepEqual(await draw(1234), await draw(1234)); assert.equal(Math.max(...difference(first, second)), 0) // the same frame, twice, is the same picture",
  "<path d={roundedRect(x, y, Math.max(13, width * grown), 13, 6.5)} fill={theme.text} opacity={Math.min(1, 3 * grown)} /> // a bar grows from a dot",
  "tiles.forEach((tile, i) => { const m = inOut((g - COLLAPSE - 0.04 * (i % 7) - 0.07 * Math.floor(i / 7)) / 0.8); move(tile, segRect(i), m) })",
]
