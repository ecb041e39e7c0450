// Injected into every scene bundle: free uses of these names, those in packed libraries included, come here instead of
// to the page. Time is that of the frame being drawn, chance follows from scene and frame, and storage is refused.
// Nothing runs while this loads, so that a bundle holds only what it uses.

type Clock = { key: string; frame: number; fps: number; pass?: unknown }

const page = () => globalThis as any
const EPOCH = 1767225600000 // 2026-01-01T00:00:00Z

/**
 * The clock of the frame being drawn. When it stands at another scene's frame, the own scene's last one counts: under
 * transitions a part of the scene may be drawn late. There is none while the module is evaluated for the first time,
 * and what it computes then must not depend on which scene came before.
 */
function clock(): Clock | null {
  const current: Clock | null = page().__quenlomir?.clock ?? null
  const own = ownScene()
  if (!current || own === null || own === current.key.split(":", 1)[0]) return current
  return page().__quenlomir.clocks?.get(own) ?? null
}

/** The page imports a module once for each of its scenes and names the scene in the address. */
function ownScene(): string | null {
  const scene = /[?&]scene=([^&#]*)/.exec(import.meta.url ?? "")
  return scene && decodeURIComponent(scene[1]).split(":", 1)[0]
}

function seconds(): number {
  const current = clock()
  return current ? current.frame / current.fps : 0
}

const now = () => EPOCH + page().Math.round(seconds() * 1000)

const noticed = new Set<string>()

/** Tells the runner, once, that this module relies on a replaced interface. */
function notice(api: string) {
  if (!page().__quenlomirIsolation || noticed.has(api)) return
  noticed.add(api)
  const sceneId = page().__quenlomir?.active ?? null
  console.warn(`QUENLOMIR_SCENE_CODE_SHIM ${JSON.stringify({ api, sceneId })}`)
}

// Chance

let drawnKey: string | undefined
let drawnPass: unknown
let state = 0

/** Every frame, and every pass over a frame, starts its sequence anew. */
function random(): number {
  notice("Math.random")
  const current = clock()
  const key = current?.key ?? "module-init"
  if (key !== drawnKey || current?.pass !== drawnPass) {
    drawnKey = key
    drawnPass = current?.pass
    state = hash(key)
  }
  const { imul } = page().Math
  state = (state + 0x6d2b79f5) >>> 0
  let x = imul(state ^ (state >>> 15), state | 1)
  x ^= x + imul(x ^ (x >>> 7), x | 61)
  return ((x ^ (x >>> 14)) >>> 0) / 4294967296
}

function hash(text: string): number {
  let value = 2166136261
  for (let i = 0; i < text.length; i++) value = page().Math.imul(value ^ text.charCodeAt(i), 16777619)
  return value >>> 0
}

const SceneMath = /* @__PURE__ */ (() => Object.freeze(Object.create(page().Math, { random: { value: random } })))()

// Time

const dateNow = () => {
  notice("Date.now")
  return now()
}

const SceneDate = /* @__PURE__ */ (() =>
  new Proxy(page().Date, {
    get: (real, name) => (name === "now" ? dateNow : Reflect.get(real, name)),
    apply: real => {
      notice("Date()")
      return new real(now()).toString()
    },
    construct: (real, args, subclass) => {
      if (args.length) return Reflect.construct(real, args, subclass)
      notice("new Date")
      return Reflect.construct(real, [now()], subclass)
    },
  }))()

const scenePerformance = /* @__PURE__ */ Object.freeze({
  now() {
    notice("performance.now")
    return seconds() * 1000
  },
  timeOrigin: EPOCH,
})

// Storage

const noLocalStorage = /* @__PURE__ */ refused("localStorage")
const noSessionStorage = /* @__PURE__ */ refused("sessionStorage")
const noIndexedDB = /* @__PURE__ */ refused("indexedDB")

function refused(name: string): any {
  const refuse = () => {
    throw new Error(`CODE_SCENE_PERMISSION_DENIED: 幕代码不能访问 ${name}`)
  }
  return new Proxy({}, { get: refuse, set: refuse })
}

export {
  noIndexedDB as indexedDB,
  noLocalStorage as localStorage,
  noSessionStorage as sessionStorage,
  SceneDate as Date,
  SceneMath as Math,
  scenePerformance as performance,
}
