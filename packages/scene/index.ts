// The runtime that is compiled into every scene, from the text of this one file: so it imports nothing, types included.
// It keeps no state that one frame could leave to another. What authors see of it is index.d.ts.

type Draw = (context: CanvasRenderingContext2D, frame: number) => void
type Easing = (t: number) => number
type Box = { left: number; top: number; right: number; bottom: number }
type Word = { text: string; start: number; end: number; index: number }
type Sentence = { id: string; text: string; start: number; end: number; words?: readonly Word[] }
type Reveal = { offset?: number; seconds?: number; ease?: Easing }
type SongFeatures = { rms: number; bands: readonly number[] }
type Asset = {
  src: string
  kind?: "image" | "svg" | "video" | "audio"
  width?: number
  height?: number
  duration?: number
  fit?: "contain" | "cover"
}
type Input = {
  frame: number
  fps: number
  durationInFrames: number
  aspect: string
  seed: number
  layout: { content: Box }
  sentences: readonly Sentence[]
  params: Readonly<Record<string, unknown>>
  assets: Readonly<Record<string, string | Asset>>
}

type Clock = { key: string; frame: number; fps: number }
type Work = { step(): void; end(): void }
type Host = {
  libs?: Record<string, any>
  primitives?: Record<string, (props: any) => any>
  clock: Clock | null
  pulse?(): void
  beginWork?(label: string): Work
}

/** The registry of the render page; scenes may also run where there is none. */
const host = (): Host | undefined => (globalThis as any).__quenlomir

export function clamp(value: number, min = 0, max = 1): number {
  return Math.min(max, Math.max(min, value))
}

export function ease(t: number): number {
  return 1 - (1 - clamp(t)) ** 3
}

export function easeInOut(t: number): number {
  const x = clamp(t)
  return x < 0.5 ? 4 * x ** 3 : 1 - (2 - 2 * x) ** 3 / 2
}

export function lerp(from: number, to: number, t: number): number {
  return from + (to - from) * t
}

// Keyframes

type Key = { frame: number; value: number; ease?: Easing }

export function timeline<Name extends string>(
  frame: number,
  tracks: Readonly<Record<Name, readonly Key[]>>,
): Record<Name, number> {
  if (!Number.isFinite(frame)) throw new Error("timeline: frame must be finite")
  const values = Object.entries<readonly Key[]>(tracks).map(([name, keys]) => {
    if (!areValid(keys)) throw new Error(`timeline: invalid keys for ${name}`)
    return [name, sample(keys, frame)]
  })
  return Object.fromEntries(values)
}

function areValid(keys: readonly Key[]): boolean {
  const rises = (key: Key, i: number) =>
    Number.isFinite(key.frame) && Number.isFinite(key.value) && (i === 0 || key.frame > keys[i - 1].frame)
  return keys.length > 0 && keys.every(rises)
}

function sample(keys: readonly Key[], frame: number): number {
  const next = keys.findIndex(key => key.frame > frame)
  if (next === 0) return keys[0].value
  if (next < 0) return keys[keys.length - 1].value
  const a = keys[next - 1]
  const b = keys[next]
  const t = clamp((frame - a.frame) / (b.frame - a.frame))
  return lerp(a.value, b.value, b.ease ? b.ease(t) : t)
}

// Canvas

export function drawFrame(canvas: HTMLCanvasElement, frame: number, draw: Draw): void {
  // Clears the pixels together with transform, styles and clip.
  // biome-ignore lint/correctness/noSelfAssign: setting the width resets the canvas
  canvas.width = canvas.width
  const context = canvas.getContext("2d")
  if (!context) throw new Error("drawFrame: Canvas 2D unavailable")
  context.save()
  try {
    draw(context, frame)
  } finally {
    context.restore()
  }
}

/** Not a hook: React calls a new ref callback in the commit of every render, so the canvas follows the frame. */
export function useCanvas(frame: number, draw: Draw): (canvas: HTMLCanvasElement | null) => void {
  return canvas => {
    if (canvas) drawFrame(canvas, frame, draw)
  }
}

// Songs

export function audioFeatures(input: Input): SongFeatures {
  const song = input.params?.audioFeatures as { fps: number; frames: SongFeatures[] } | undefined
  const known = song && song.fps === input.fps && Number.isInteger(input.frame)
  return (known && song.frames?.[input.frame]) || { rms: 0, bands: [] }
}

// Narration

export function useScene(input: Input) {
  const { frame, fps, durationInFrames, sentences } = input
  const { content } = input.layout
  const t = frame / fps
  const width = content.right - content.left
  const height = content.bottom - content.top
  const center = { centerX: content.left + width / 2, centerY: content.top + height / 2 }
  const sentence = (index: number): Sentence | undefined => sentences[clamp(index, 0, sentences.length - 1)]
  const cue = (phrase: string, occurrence = 0) => cueTime(sentences, phrase, occurrence)
  const since = (start: number | undefined, { offset = 0, seconds = 1, ease: easing = ease }: Reveal) =>
    start === undefined ? 0 : easing((t - start - offset) / Math.max(1e-6, seconds))
  return Object.freeze({
    t,
    seconds: durationInFrames / fps,
    portrait: input.aspect === "portrait",
    box: Object.freeze({ ...content, width, height, ...center }),
    sentence,
    reveal: (index: number, options: Reveal = {}) => since(sentence(index)?.start, options),
    cue,
    revealCue: (phrase: string, options: Reveal & { occurrence?: number } = {}) =>
      since(cue(phrase, options.occurrence), options),
    at: (seconds: number) => Math.round(seconds * fps),
    fadeOut: (frames = 10) => clamp((durationInFrames - frame) / Math.max(1, frames)),
    random: (salt: string | number = 0) => seeded(`${input.seed}:${salt}`),
  })
}

/** When a phrase is spoken. White space is no part of either side; positions count characters, not UTF-16 units. */
function cueTime(sentences: readonly Sentence[], phrase: string, occurrence: number): number | undefined {
  const wanted = withoutSpace(phrase)
  if (!wanted) return undefined
  let before = 0
  for (const { text, start, end, words } of sentences) {
    const spoken = withoutSpace(text)
    for (let at = spoken.indexOf(wanted); at >= 0; at = spoken.indexOf(wanted, at + wanted.length)) {
      if (before++ < occurrence) continue
      const position = countCharacters(spoken.slice(0, at))
      const word = words?.find(({ index, text }) => index + countCharacters(text) > position)
      return word ? word.start : start + ((end - start) * position) / Math.max(1, countCharacters(spoken))
    }
  }
  return undefined
}

const withoutSpace = (text: string) => text.replace(/\s+/g, "")
const countCharacters = (text: string) => [...text].length

// Assets

export function assets(input: Input): Readonly<Record<string, Asset>> {
  const filled = Object.entries(input.assets ?? {}).filter(([, slot]) => slot)
  return Object.freeze(Object.fromEntries(filled.map(([name, slot]) => [name, Object.freeze(assetOf(slot))])))
}

function assetOf(slot: string | Asset): Asset {
  if (typeof slot === "string") return { src: slot, kind: /\.svg(?=$|[?#])/i.test(slot) ? "svg" : "image" }
  const { kind, width, height, duration, fit } = slot
  const known = Object.entries({ kind, width, height, duration, fit }).filter(([, value]) => value != null)
  // The host gives a text that carries the fields.
  return { ...Object.fromEntries(known), src: String(slot.src ?? slot) }
}

// The render page

export function pulse(): void {
  host()?.pulse?.()
}

export const particleGlyphs = /* @__PURE__ */ Object.freeze([
  "wallet",
  "key",
  "network",
  "coins",
  "lock",
  "compare",
  "shield",
  "globe",
  "book",
  "rocket",
  "film",
  "record",
  "note",
  "audio",
  "play",
  "question",
  "code",
] as const)

export const ParticleGlyph = (props: unknown) => primitive("ParticleGlyph", props)
export const OrbitHalo = (props: unknown) => primitive("OrbitHalo", props)
export const ParticleText = (props: unknown) => primitive("ParticleText", props)
export const Media = (props: unknown) => primitive("Media", props)
export const Icon = (props: unknown) => primitive("Icon", props)

function primitive(name: string, props: unknown) {
  const create = host()?.primitives?.[name]
  if (!create) throw new Error(`CODE_PRIMITIVE_UNAVAILABLE: 宿主未提供 ${name}（只能在 Sorvane 渲染页使用）`)
  return create(props)
}

// Randomness

/** Mulberry32 over the seed, or over the FNV-1a hash of a text. */
export function seeded(seed?: string | number): () => number {
  let state = typeof seed === "string" ? hashString(seed) : Math.floor(Number(seed) || 0) >>> 0
  return () => {
    state = (state + 0x6d2b79f5) >>> 0
    let x = Math.imul(state ^ (state >>> 15), state | 1)
    x ^= x + Math.imul(x ^ (x >>> 7), x | 61)
    return ((x ^ (x >>> 14)) >>> 0) / 4294967296
  }
}

function hashString(text: string): number {
  let hash = 2166136261
  for (let i = 0; i < text.length; i++) hash = Math.imul(hash ^ text.charCodeAt(i), 16777619)
  return hash >>> 0
}

// Simplex noise

/** From the centre of a cube to the midpoints of its edges; noise in the plane uses x and y. */
// biome-ignore format: one vector a column
const GRAD3 = [
  1, 1, 0,  -1, 1, 0,  1, -1, 0,  -1, -1, 0,
  1, 0, 1,  -1, 0, 1,  1, 0, -1,  -1, 0, -1,
  0, 1, 1,  0, -1, 1,  0, 1, -1,  0, -1, -1,
]

const permutations = new Map<string, Uint8Array>()

/** 0 to 255 in an order that follows from the seed, twice over, so that two nested lookups stay inside. */
function permutation(seed: string | number): Uint8Array {
  const key = String(seed)
  const known = permutations.get(key)
  if (known) return known
  const random = seeded(`noise:${key}`)
  const numbers = Array.from({ length: 256 }, (_, i) => i)
  for (let i = 255; i > 0; i--) {
    const j = Math.floor(random() * (i + 1))
    const moved = numbers[i]
    numbers[i] = numbers[j]
    numbers[j] = moved
  }
  const table = Uint8Array.from({ length: 512 }, (_, i) => numbers[i & 255])
  if (permutations.size > 64) permutations.clear()
  permutations.set(key, table)
  return table
}

export function noise2d(seed: string | number = 0): (x: number, y: number) => number {
  const perm = permutation(seed)
  const F2 = (Math.sqrt(3) - 1) / 2
  const G2 = (3 - Math.sqrt(3)) / 6
  const corner = (hash: number, x: number, y: number) => {
    const r = 0.5 - x * x - y * y
    const g = (hash % 12) * 3
    return r < 0 ? 0 : r * r * r * r * (GRAD3[g] * x + GRAD3[g + 1] * y)
  }
  return (x, y) => {
    const s = (x + y) * F2
    const i = Math.floor(x + s)
    const j = Math.floor(y + s)
    const t = (i + j) * G2
    const x0 = x - (i - t)
    const y0 = y - (j - t)
    const i1 = x0 > y0 ? 1 : 0
    const j1 = 1 - i1
    const ii = i & 255
    const jj = j & 255
    return (
      70 *
      (corner(perm[ii + perm[jj]], x0, y0) +
        corner(perm[ii + i1 + perm[jj + j1]], x0 - i1 + G2, y0 - j1 + G2) +
        corner(perm[ii + 1 + perm[jj + 1]], x0 - 1 + 2 * G2, y0 - 1 + 2 * G2))
    )
  }
}

export function noise3d(seed: string | number = 0): (x: number, y: number, z: number) => number {
  const perm = permutation(seed)
  const F3 = 1 / 3
  const G3 = 1 / 6
  const corner = (hash: number, x: number, y: number, z: number) => {
    // A radius of 0.6 is common too, but leaves seams at the cells' borders.
    const r = 0.5 - x * x - y * y - z * z
    const g = (hash % 12) * 3
    return r < 0 ? 0 : r * r * r * r * (GRAD3[g] * x + GRAD3[g + 1] * y + GRAD3[g + 2] * z)
  }
  return (x, y, z) => {
    const s = (x + y + z) * F3
    const i = Math.floor(x + s)
    const j = Math.floor(y + s)
    const k = Math.floor(z + s)
    const t = (i + j + k) * G3
    const x0 = x - (i - t)
    const y0 = y - (j - t)
    const z0 = z - (k - t)
    // The cell's middle corners: one step along the largest part, then one along the next.
    const xy = x0 >= y0
    const yz = y0 >= z0
    const xz = x0 >= z0
    const i1 = xy && (yz || xz) ? 1 : 0
    const j1 = !xy && yz ? 1 : 0
    const k1 = 1 - i1 - j1
    const i2 = xy || (yz && xz) ? 1 : 0
    const j2 = !xy || yz ? 1 : 0
    const k2 = 2 - i2 - j2
    const ii = i & 255
    const jj = j & 255
    const kk = k & 255
    return (
      76 *
      (corner(perm[ii + perm[jj + perm[kk]]], x0, y0, z0) +
        corner(perm[ii + i1 + perm[jj + j1 + perm[kk + k1]]], x0 - i1 + G3, y0 - j1 + G3, z0 - k1 + G3) +
        corner(perm[ii + i2 + perm[jj + j2 + perm[kk + k2]]], x0 - i2 + 2 * G3, y0 - j2 + 2 * G3, z0 - k2 + 2 * G3) +
        corner(perm[ii + 1 + perm[jj + 1 + perm[kk + 1]]], x0 - 1 + 3 * G3, y0 - 1 + 3 * G3, z0 - 1 + 3 * G3))
    )
  }
}

// p5

type Sketch = (p: any, input: any) => void
type SketchRecord = {
  node: HTMLElement
  /** The scene's id. */
  key: string
  instance: any
  /** Sketch frames drawn since the instance was made. */
  drawn: number
  /** Advances of this element, one after the other. */
  chain: Promise<void>
  /** Called before each draw: what p5 shares among all sketches of the page becomes this sketch's. */
  takeChance?: () => void
  work?: Work
}

const p5States = new WeakMap<HTMLElement, SketchRecord>()
const liveP5 = new Set<SketchRecord>()

/**
 * Runs a p5 sketch by the host's frames. Scene frame f shows the sketch after its setup and f + 1 draws; going back
 * starts it over. With `accumulate: false` a frame is one draw, for sketches that depend on `frameCount` alone.
 */
export function useP5(
  P5: any,
  input: Input,
  sketch: Sketch,
  { accumulate = true }: { accumulate?: boolean } = {},
): (element: HTMLElement | null) => void {
  return element => {
    if (!element) return
    const registry = host()
    const remotion = registry?.libs?.remotion
    if (!registry || !remotion) throw new Error("CODE_PRIMITIVE_UNAVAILABLE: useP5 只能在 Sorvane 渲染页使用")
    if (typeof P5 !== "function") throw new Error('useP5: 第一个参数须是 p5 构造函数（import p5 from "p5"）')

    const record = p5States.get(element) ?? newSketchRecord(element, registry)
    const hold = remotion.delayRender(`useP5 frame ${input.frame}`, { timeoutInMilliseconds: 600_000 })
    const work = registry.beginWork?.("useP5")
    const advance = async () => {
      record.work = work
      try {
        await advanceP5(P5, record, input, sketch, accumulate)
      } finally {
        work?.end()
      }
      remotion.continueRender(hold)
    }
    const cancel = (error: unknown) => {
      remotion.cancelRender(error instanceof Error ? error : new Error(String(error)))
    }
    // Cancelling may throw as well, and the next frame's advance still has to run.
    record.chain = record.chain
      .then(advance)
      .catch(cancel)
      .catch(() => {})
  }
}

function newSketchRecord(node: HTMLElement, registry: Host): SketchRecord {
  const key = registry.clock ? registry.clock.key.split(":", 1)[0] : "p5"
  const record: SketchRecord = { node, key, instance: null, drawn: 0, chain: Promise.resolve() }
  p5States.set(node, record)
  return record
}

async function advanceP5(P5: any, record: SketchRecord, input: Input, sketch: Sketch, accumulate: boolean) {
  const { frame, fps } = input
  const want = Math.max(0, frame + 1)
  if (accumulate && record.instance && record.drawn > want) {
    await record.instance.remove()
    record.node.replaceChildren()
    record.instance = null
  }
  if (!record.instance) {
    await removeLeftP5(record)
    // Setup has a time of its own too, or its random values would follow from the frame that was drawn first.
    record.instance = await withSketchClock(record, 0, 0, fps, () => createP5(P5, record, input, sketch))
    record.drawn = 0
    liveP5.add(record)
  }
  if (!accumulate) {
    await drawP5(record, frame + 1, fps)
    record.drawn = frame + 1
    return
  }
  while (record.drawn < want) {
    await drawP5(record, record.drawn + 1, fps)
    record.drawn++
    record.work?.step()
  }
}

/** Add-ons are single objects that follow the latest sketch: what has left the stage goes before a new one starts. */
async function removeLeftP5(current: SketchRecord) {
  for (const record of liveP5) {
    if (record === current || !record.instance || record.node.isConnected) continue
    await record.instance.remove()
    record.instance = null
    liveP5.delete(record)
  }
}

function createP5(P5: any, record: SketchRecord, input: Input, sketch: Sketch): Promise<any> {
  // The friendly errors read page scripts and compile code, which the render page refuses.
  P5.disableFriendlyErrors = true
  return new Promise((resolve, reject) => {
    new P5((p: any) => {
      p.randomSeed?.(input.seed)
      record.takeChance = ownChance(P5, p, input.seed)
      record.takeChance()
      bindDate(p)
      sketch(p, input)
      let { setup, draw } = p
      let started = false
      p.setup = async () => {
        try {
          p.pixelDensity?.(1)
          bindTime(p, 0, input.fps)
          await setup?.call(p)
        } catch (error) {
          // Its canvas would stand beside that of the next attempt.
          p.remove?.()
          reject(error)
          throw error
        }
        // Some sketches choose what they draw in their setup.
        if (p.draw !== drawOnce) draw = p.draw
        p.draw = drawOnce
        p.noLoop()
        // Only the host's frames drive the sketch.
        p.loop = () => {}
      }
      const drawOnce = () => {
        if (started) return draw?.call(p)
        // p5 draws once by itself after setup, even without its loop.
        started = true
        queueMicrotask(() => resolve(p))
      }
      p.draw = drawOnce
    }, record.node)
  })
}

const latestKey = /* @__PURE__ */ Symbol.for("quenlomir.sketch.latest")

/**
 * p5 has one noise for all sketches of a page, and its vectors take their chance from the page. A sketch must not
 * depend on which others were drawn before it, so each gets its own; the result hands p5 over to this one.
 */
function ownChance(P5: any, p: any, seed: number): () => void {
  const page = globalThis as any
  const { randomSeed, noiseSeed, noiseDetail } = p
  const noise = { seed, octaves: 4, falloff: 0.5 }
  // Without a seed both would take one from the page.
  if (randomSeed) p.randomSeed = (value?: number) => randomSeed.call(p, value ?? p.random(2 ** 32))
  if (noiseSeed) {
    p.noiseSeed = (value?: number) => {
      noise.seed = value ?? p.random(2 ** 32)
      noiseSeed.call(p, noise.seed)
    }
  }
  if (noiseDetail) {
    p.noiseDetail = (octaves: number, falloff = 0.5) => {
      if (octaves > 0) noise.octaves = octaves
      if (falloff > 0) noise.falloff = falloff
      noiseDetail.call(p, noise.octaves, noise.falloff)
    }
  }
  return () => {
    // The second value of a Gaussian pair is shared as well, and can't be given back.
    p._gaussian_previous = false
    if (page[latestKey] === p) return
    page[latestKey] = p
    noiseSeed?.call(p, noise.seed)
    noiseDetail?.call(p, noise.octaves, noise.falloff)
    const { Vector } = P5
    if (!Vector) return
    Vector.random2D = () => Vector.fromAngle(p.random(2 * Math.PI))
    Vector.random3D = () => {
      const angle = p.random(2 * Math.PI)
      const z = p.random(-1, 1)
      const radius = Math.sqrt(1 - z * z)
      return new Vector(radius * Math.cos(angle), radius * Math.sin(angle), z)
    }
  }
}

/** The date that scene code sees, where p5 would read the page's. */
function bindDate(p: any) {
  p.year = () => new Date().getFullYear()
  p.month = () => new Date().getMonth() + 1
  p.day = () => new Date().getDate()
  p.hour = () => new Date().getHours()
  p.minute = () => new Date().getMinutes()
  p.second = () => new Date().getSeconds()
}

function drawP5(record: SketchRecord, n: number, fps: number): Promise<void> {
  return withSketchClock(record, n, n - 1, fps, async () => {
    await waitIdle(record.instance)
    record.takeChance?.()
    bindTime(record.instance, n - 1, fps)
    await record.instance.redraw()
  })
}

function bindTime(p: any, m: number, fps: number) {
  const now = (m * 1000) / fps
  p.frameCount = m
  p.deltaTime = 1000 / fps
  // What `frameRate()` answers.
  p._frameRate = fps
  p.millis = () => now
}

/** p5 ignores a redraw while a draw is running, and its own first draw may still have to wind up. */
async function waitIdle(p: any) {
  for (let i = 0; i < 100 && p._inUserDraw; i++) await null
}

const turnKey = /* @__PURE__ */ Symbol.for("quenlomir.sketch")
let passes = 0

/**
 * Sets the page's clock to sketch frame n for as long as the work takes. The page has one clock, so the sketches of
 * all its scenes take turns.
 */
async function withSketchClock<T>(
  record: SketchRecord,
  n: number,
  frame: number,
  fps: number,
  work: () => Promise<T>,
): Promise<T> {
  const page = globalThis as any
  const before = page[turnKey]
  let leave = () => {}
  page[turnKey] = new Promise<void>(resolve => {
    leave = resolve
  })
  await before
  const registry = host()
  const kept = registry?.clock ?? null
  const clock = { key: `${record.key}:p5:${n}`, frame, fps }
  // Drawn again, a frame starts its random values again.
  Object.defineProperty(clock, "pass", { value: ++passes })
  if (registry) registry.clock = clock
  try {
    return await work()
  } finally {
    if (registry) registry.clock = kept
    leave()
  }
}
