/*
 * Runs in a page, loads the project's compiled module and reports the size, length and props of
 * its compositions as console lines. `ExternalMetadata` holds the render until `read` has settled;
 * `read` imports the module, lists the descriptors and sends them through `recordOf` one by one.
 * They must not run side by side, because `recordOf` sets values on the page and `current` tells
 * `diagnosticOf` where a failure happened. One failing composition costs only its own record,
 * while a failing import or listing leaves just a diagnostic.
 */
import type { Sentence } from "../../../../contracts/failure.ts"
import type { Descriptor, Props } from "./host.ts"
import { type SchemaSummary, schemaSummary } from "./schema-summary.ts"

export type CompositionRecord = {
  id: string
  width: number
  height: number
  fps: number
  durationInFrames: number
  defaultProps: Props
  /** As the composition is drawn. */
  props: Props
  schema: SchemaSummary | null
  hasCalculateMetadata: boolean
  folders?: string[]
  source?: string
}

export type MetadataPhase = { phase: string; compositionId: string | null }

export type MetadataDiagnostic = Partial<MetadataPhase> &
  Sentence & {
    code: string
    severity: "error"
    message: string
    hint?: string
    source?: string
    runtimeCode?: string
  }

export type MetadataSettings = {
  sceneId: string
  moduleSrc: string
  inputProps: Props
  /**
   * Keyed by composition id; these win over `inputProps`.
   */
  propsByComposition: Record<string, Props>
  /** Read before the others: time may run out on them. */
  chosen?: string
  /** How long the others may take together, for a caller that can do without some. */
  othersMs?: number
  /** The served folder of the project's files, and what stands for it in props. */
  served?: { folder: string; marker: string }
}

declare const given: MetadataSettings

const page = globalThis as Props
const { useEffect, useRef, useState } = page.__quenlomir.libs.react
const { continueRender, delayRender, staticFile } = page.__quenlomir.libs.remotion
const { sceneId, moduleSrc, served } = given
// Taken before the project runs, which may silence the console.
const log = console.log.bind(console)
/**
 * JSON escapes line breaks, so each report stays on one line behind its prefix.
 */
const say = (fields: object) => log(`QUENLOMIR_EXTERNAL_METADATA ${JSON.stringify(fields)}`)
const tell = (type: string, work: string) =>
  log(`QUENLOMIR_SCENE_EVENT ${JSON.stringify({ type, sceneId, page: "external-metadata-page", work })}`)

// An address of this page is of no use on another.
const address = served && `${staticFile(served.folder)}/`
/**
 * Works on the JSON text, so addresses deep inside the props are found too. The marker stands for
 * the folder with its closing slash: with marker `M` and address `/f/`, `Ma.png` becomes
 * `/f/a.png` and back. Without a served folder this is a plain copy.
 */
const swapped = (json: string, from?: string, to?: string) => JSON.parse(from && to ? json.split(from).join(to) : json)
const located = (value: Props) => swapped(JSON.stringify(value), served?.marker, address)
const portable = (value: unknown) => swapped(JSON.stringify(value, onlyJson), address, served?.marker)

/** The project's: it becomes a finding. */
const fault = (words: string) => new Error(words)

function onlyJson(_: string, value: unknown) {
  // JSON would silently turn NaN into null and drop a function, so both are refused. An undefined
  // value passes and is dropped from its object.
  const isLost = typeof value === "number" ? !Number.isFinite(value) : /^(bigint|function|symbol)$/.test(typeof value)
  if (isLost) throw fault("参数必须可序列化为 JSON")
  return value
}

let current: MetadataPhase = { phase: "import", compositionId: null }
async function inPhase<T>(phase: string, compositionId: string | null, work: () => Promise<T>): Promise<T> {
  // Not reset when the work ends, so that a `catch` further out still finds the phase that failed.
  current = { phase, compositionId }
  say({ kind: "phase", ...current })
  tell("work-start", phase)
  try {
    // Without the `await`, `work-end` would be told before the work is done.
    return await work()
  } finally {
    tell("work-end", phase)
  }
}

function diagnosticOf(error: any): MetadataDiagnostic {
  const message = String(error?.message ?? error).slice(0, 1000)
  const place = { severity: "error" as const, ...current }
  // Judged by the words of the message alone: "Failed to fetch" counts as a network failure.
  if (!/fetch|XMLHttpRequest|WebSocket|connect-src|需要联网/i.test(message)) {
    return { code: "EXTERNAL_METADATA_ERROR", ...place, message, hint: "修正外部工程元数据代码后重新导入。" }
  }
  return {
    code: "EXTERNAL_METADATA_NETWORK_REQUIRED",
    ...place,
    message: `联网加载失败：${current.compositionId ?? "外部工程"} 的 ${current.phase}（${message}）`,
    hint: "公网 HTTPS 资源可在线加载，离线时无法加载；检查网络、地址与服务的跨域设置，或使用工程内的素材。",
  }
}

async function listed(module: Props): Promise<Descriptor[]> {
  if (typeof module.compositions !== "function") throw fault("编译模块缺少 compositions() 导出")
  const descriptors = await module.compositions()
  if (!Array.isArray(descriptors) || !descriptors.length) throw fault("外部工程未登记任何 Composition")
  return descriptors
}

async function calculated({ id, defaultProps = {}, calculateMetadata }: Descriptor, props: Props): Promise<Props> {
  if (typeof calculateMetadata !== "function") return {}
  const abortSignal = new AbortController().signal
  const result = await calculateMetadata({ props, defaultProps, compositionId: id, abortSignal, isRendering: true })
  if (result === undefined) return {}
  if (typeof result !== "object" || !result || Array.isArray(result)) throw fault("calculateMetadata 必须返回对象")
  // What is left undefined stays as it was declared.
  return Object.fromEntries(Object.entries(result).filter(([, value]) => value !== undefined))
}

async function recordOf(descriptor: Descriptor): Promise<CompositionRecord> {
  const { id, defaultProps, folders, source } = descriptor
  // Asks for an own key, so that an id such as `constructor` does not pick up something inherited.
  const own = Object.hasOwn(given.propsByComposition, id) ? given.propsByComposition[id] : {}
  // Later ones win, key by key and not deeper: defaults `{a: 1, b: 1}`, input `{b: 2, c: 2}` and
  // own `{c: 3}` give `{a: 1, b: 2, c: 3}`.
  const merged = { ...defaultProps, ...located({ ...given.inputProps, ...own }) }
  // Set before `calculateMetadata` runs, so that project code reading it from the page meets this
  // composition's props.
  page.__quenlomirExternalInputProps = merged
  page.__quenlomir.active = sceneId
  const result = await calculated(descriptor, merged)
  const { width, height, fps, durationInFrames }: Props = { ...descriptor, ...result }
  const record = {
    id,
    width,
    height,
    fps,
    durationInFrames,
    defaultProps: portable(defaultProps ?? {}),
    props: portable(result.props ?? merged),
    schema: schemaSummary(descriptor.schema),
    hasCalculateMetadata: typeof descriptor.calculateMetadata === "function",
    ...(folders && { folders: portable(folders) }),
    ...(source && { source: String(source) }),
  }
  // The frame rate may be a fraction such as 29.97; the other three have to be whole and above
  // zero.
  const areWhole = [width, height, durationInFrames].every(value => Number.isInteger(value) && value > 0)
  if (typeof id === "string" && id && areWhole && Number.isFinite(fps) && fps > 0) return record
  throw fault(`Composition ${id} 的尺寸、帧率或时长无效`)
}

async function read() {
  // Before the import, since the module's top-level code may already read it. `recordOf` replaces
  // it for each composition.
  page.__quenlomirExternalInputProps = located(given.inputProps)
  const module = await inPhase("import", null, () => import(staticFile(moduleSrc)))
  const descriptors = await inPhase("compositions", null, () => listed(module))
  const compositions: CompositionRecord[] = []
  const diagnostics: MetadataDiagnostic[] = []
  const ids = new Set<string>()
  const isChosen = (place: number) => Number(descriptors[place]?.id === given.chosen)
  // The sort is stable: with the third of four chosen, the order is 2, 0, 1, 3. Records are stored
  // by place, so the result keeps the declared order.
  const places = [...descriptors.keys()].sort((a, b) => isChosen(b) - isChosen(a))
  let end = Infinity
  for (const place of places) {
    // Looked at only between compositions; one that has begun is not cut short.
    if (performance.now() > end) break
    const descriptor = descriptors[place]
    const id = String(descriptor?.id)
    await inPhase("calculateMetadata", id, async () => {
      if (ids.has(id)) throw fault(`重复的 Composition id：${id}`)
      // Noted before the record is made, so a second one with this id is refused even if the first
      // fails.
      ids.add(id)
      compositions[place] = await recordOf(descriptor)
      // Told at once, so that finished records are out even if a later composition takes too long.
      say({ kind: "composition", place, composition: compositions[place] })
    }).catch(error => diagnostics.push(diagnosticOf(error)))
    // The clock starts after the chosen one, whether it failed or not. If no descriptor has the
    // chosen id, there is no limit.
    if (isChosen(place)) end = performance.now() + (given.othersMs ?? Infinity)
  }
  // Without the gaps of those that failed.
  return { compositions: compositions.filter(Boolean), diagnostics }
}

/** The scene that draws nothing, reads the project's compositions and tells of them in console lines. */
export function ExternalMetadata() {
  // In the initializer, so that drawing again takes no second hold.
  const [hold] = useState(() => delayRender("读取外部 Remotion 元数据"))
  // An effect can run twice for one mount in React's strict mode; the project must be read once.
  const hasBegun = useRef(false)
  useEffect(() => {
    if (hasBegun.current) return
    hasBegun.current = true
    // The hold is released last, after the result line, and also when an earlier step fails.
    read()
      .catch(error => ({ compositions: [], diagnostics: [diagnosticOf(error)] }))
      .then(result => say({ kind: "result", ...result }))
      .finally(() => continueRender(hold))
  }, [hold])
  return null
}
