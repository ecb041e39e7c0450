/*
 * Checks that kit copies in a scene module are brought up to date from two small kits. The kits
 * are read once, then a module with stale blocks is rewritten and compared with the expected text.
 * The module names only City, so Bar, W and STEPS must arrive through what City uses in turn,
 * while dice and H stay out.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { kitFilesOf, readKit, unexported, withKits } from "./kit-copy.ts"

const kitOf = (source: string) => readKit(unexported("kit.tsx", source))

const BASE = kitOf(`// The kit.
import { clamp, type SceneInput, seeded, useScene } from "@quenlomir/scene"

declare const meta: { title: string }

export const W = 1920 // pixels
export const H = 1080
const STEPS: number[] = []
for (let i = 0; i < 3; i++) STEPS.push(i)

/** Never wider than the frame. */
export const Bar = ({ size }: { size: { H: number } }) => <i title={meta.title}>{clamp(size.H, STEPS[1], W)}</i>
export const dice = () => seeded(H)
`)
/**
 * The import of Bar is relative, so it must not reach the module: Bar comes with the block of the
 * first kit.
 */
const CITY = kitOf(`import { clamp } from "@quenlomir/scene"
import { Bar } from "../kit.tsx"

export const City = () => <Bar size={{ H: clamp(2, 0, 1) }} />
`)

test("a module gets what it uses of its kits, once, and keeps its own text", () => {
  const moduleWith = (base: string, city: string) => `import { useScene } from "@quenlomir/scene"

// kit
${base}// end of kit

// kit kit/city.tsx
${city}// end of kit

export default (props: SceneInput) => useScene(props) && <City />
`
  // The old copy does not parse, and $& has a meaning in replacement strings: neither may affect
  // the result.
  const stale = moduleWith("const dice = () => '$& {\n", "")
  const fresh = moduleWith(
    `import { clamp, type SceneInput } from "@quenlomir/scene"

const W = 1920 // pixels
const STEPS: number[] = []
for (let i = 0; i < 3; i++) STEPS.push(i)

/** Never wider than the frame. */
const Bar = ({ size }: { size: { H: number } }) => <i title={meta.title}>{clamp(size.H, STEPS[1], W)}</i>
`,
    "const City = () => <Bar size={{ H: clamp(2, 0, 1) }} />\n",
  )
  assert.deepEqual(kitFilesOf(stale), ["kit.tsx", "kit/city.tsx"])
  assert.equal(withKits("a.tsx", stale, [BASE, CITY]), fresh)
  assert.equal(withKits("a.tsx", fresh, [BASE, CITY]), fresh)
})
