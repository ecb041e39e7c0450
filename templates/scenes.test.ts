import assert from "node:assert/strict"
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { after, before, test } from "node:test"
import { pathToFileURL } from "node:url"
import type { Aspect, SceneComponent, SceneInput, SceneMeta } from "@quenlomir/scene"
import * as react from "react"
import * as jsxRuntime from "react/jsx-runtime"
import { renderToStaticMarkup } from "react-dom/server"
import { sceneLayout } from "../picture/components/layout.ts"
import { appDir } from "../service/base/disk/paths.ts"
import { compileSceneCode } from "../service/scenes/compile/scene-compiler.ts"
import { staleKitCopies } from "../tools/samples/kit.ts"

/**
 * The shape is taken on trust: a dynamic import of a computed path has type `any`, so nothing
 * checks at run time that a template exports both members.
 */
type Module = { default: SceneComponent; meta: SceneMeta }

/**
 * Keyed by file name without its extension, such as "chart-motion". It is empty while this file
 * loads, so loops over it belong inside test bodies.
 */
const modules = new Map<string, Module>()
const compiled = mkdtempSync(join(tmpdir(), "templates-"))

before(async () => {
  // The render page's primitives show as elements that carry their props.
  const shown = (name: string) => (props: object) =>
    react.createElement(`host-${name.toLowerCase()}`, { title: JSON.stringify(props) })
  const primitives = ["ParticleGlyph", "OrbitHalo", "ParticleText", "Media", "Icon"].map(name => [name, shown(name)])
  // `Img` renders as `host-img`, the name that the grid case of relation-map below expects to find
  // zero times.
  const libs = { react, "react/jsx-runtime": jsxRuntime, remotion: { Img: shown("Img") } }
  // This has to stay ahead of the loop, because importing a template runs its top-level code,
  // which should already find the global in place.
  Object.assign(globalThis, { __quenlomir: { libs, primitives: Object.fromEntries(primitives) } })

  const folder = join(appDir(), "templates/scenes")
  for (const file of readdirSync(folder).filter(name => name.endsWith(".tsx"))) {
    const result = await compileSceneCode(readFileSync(join(folder, file), "utf8"), { fileName: file })
    assert.ok(result.ok, JSON.stringify(result))
    // "chart-motion.tsx" becomes "chart-motion.tsx.mjs". The last extension makes Node load the
    // code as an ES module whatever any package.json says.
    const path = join(compiled, `${file}.mjs`)
    writeFileSync(path, result.code)
    // Dropping four characters removes ".tsx". The path becomes a file URL because `import()`
    // doesn't accept an absolute Windows path.
    modules.set(file.slice(0, -4), await import(pathToFileURL(path).href))
  }
})

after(() => rmSync(compiled, { recursive: true, force: true }))

/**
 * Width and height in pixels. The `Record` type makes the compiler demand an entry here when
 * `Aspect` gains a value.
 */
const SIZES: Record<Aspect, [width: number, height: number]> = {
  landscape: [1920, 1080],
  square: [1080, 1080],
  portrait: [1080, 1920],
}

type Moment = { at?: number; starts?: number[]; aspect?: Aspect; spoken?: string }

/** The markup of a 10-second scene at one second; every sentence lasts until the next one starts. */
function draw(module: string, params: Record<string, unknown>, moment: Moment) {
  // By default the moment is late, second 9 of 10, when entrances such as those of chart-motion
  // are over. Without `starts` there are no sentences at all, and `spoken` then has no effect.
  const { at = 9, starts = [], aspect = "landscape", spoken = "一句" } = moment
  const [width, height] = SIZES[aspect]
  // Starts of 1, 4 and 7 give sentences at 1–4, 4–7 and 7–10. The final 10 must agree with 300
  // frames at 30 per second below.
  const sentences = starts.map((start, i) => ({ id: `s${i}`, text: spoken, start, end: starts[i + 1] ?? 10 }))
  const input: SceneInput = {
    frame: Math.round(at * 30),
    fps: 30,
    durationInFrames: 300,
    width,
    height,
    aspect,
    seed: 7,
    theme: { background: "#000000", accent: "#00FF00", text: "#FFFFFF", muted: "#888888" },
    fonts: { text: "sans-serif" },
    layout: sceneLayout({ width, height }),
    sentences,
    // The share of `seconds` that has passed since the sentence began, held within 0 to 1. With a
    // start of 1 and `at` 1.5, the defaults give 0.5. It uses the exact `at`, while `frame` is
    // rounded.
    progress: (id, offset = 0, seconds = 1) => {
      // An unknown id counts as a sentence that never starts: the difference becomes minus
      // infinity, which the clamp turns into 0.
      const start = sentences.find(sentence => sentence.id === id)?.start ?? Number.POSITIVE_INFINITY
      return Math.min(1, Math.max(0, (at - start - offset) / seconds))
    },
    params,
    assets: {},
  }
  // The template is called as a plain function, outside React's rendering, so a React hook
  // directly in its body would fail. Components inside the returned element, such as `Plot`, are
  // rendered normally. A name missing from `modules` throws here.
  return renderToStaticMarkup(modules.get(module)!.default(input) as react.ReactElement)
}

test("a template's copies of the kits are up to date: npm run kit templates", async () => {
  const stale = await staleKitCopies(join(appDir(), "templates"))
  // Comparing names instead of a count makes a failure list the files that are out of date.
  assert.deepEqual(
    stale.map(({ file }) => file),
    [],
  )
})

test("whatever the props hold, a template draws", () => {
  // Each value is given to all params at once, so most meet a wrong type. The last list mixes good
  // and bad entries: as chart-motion's `values`, its first five become 0, 7, 0, 0 and 0.
  const values = [
    undefined,
    null,
    5,
    "文字 text",
    "1月2月月",
    "ab, —, c",
    {},
    [],
    [null, 7, "字", {}, { label: null, value: "x" }, []],
  ]
  for (const [name, { meta }] of modules) {
    for (const value of values) {
      // A dotted key stands for something inside a param, so only the part before the first dot is
      // set. Several keys with the same first part collapse into one entry.
      const params = Object.fromEntries(Object.keys(meta.params!).map(key => [key.split(".")[0], value]))
      // An unknown icon name is meant to fail: it would go unnoticed otherwise.
      delete params.icons
      for (const aspect of ["landscape", "square", "portrait"] as const) {
        // At second 4 these mean no narration, one sentence well under way, and four of which the
        // third is just starting and the fourth is still ahead. With the aspects and values that
        // makes 81 drawings per template.
        for (const starts of [[], [0.5], [0, 2, 4, 6]]) {
          const markup = draw(name, params, { aspect, starts, at: 4 })
          // These are the words that a failed calculation or a missing value leaves behind once it
          // is written into an attribute or text.
          assert.doesNotMatch(markup, /NaN|Infinity|undefined/, `${name} ${aspect} ${JSON.stringify(value)}`)
        }
      }
    }
  }
})

test("what a template says of its own is in the language of its scene", () => {
  const compared = { value: 1, compareTo: 2 }
  const nodes = [{}, {}, {}]
  // Params that bring out further wording of a template. relation-map, for example, is drawn once
  // per mode; templates not listed here are drawn once with no params.
  const scenes: Record<string, object[]> = {
    "metrics-cards": [{ metrics: [compared] }],
    "relation-map": ["branch", "gate"].map(mode => ({ nodes, mode })),
    "timeline-rail": [{}, { events: [{}] }],
    "map-route": [{}, { stops: ["", "", ""] }],
    "typography-stage": [{}, { preset: "science" }],
  }
  // Style blocks go with their content, other tags with their attributes, so only readable text
  // remains. The space keeps neighbouring texts from joining into one word.
  const texts = (markup: string) => markup.replace(/<style.*?<\/style>|<[^>]*>/gs, " ")
  for (const name of modules.keys()) {
    for (const params of (scenes[name] ?? [{}]) as Record<string, unknown>[]) {
      // Words of the spoken sentences are removed, since a template may show the narration and
      // only its own wording is judged. Without `language` the template has to work the language
      // out.
      const words = (spoken: string, language?: string) =>
        texts(draw(name, { ...params, language }, { starts: [0], spoken })).replace(
          /The|tide|comes|in|La|mer|monte|et|descend/g,
          "",
        )
      const what = `${name} ${JSON.stringify(params)}`
      assert.doesNotMatch(words("The tide comes in."), /\p{sc=Han}/u, what)
      // Two Latin letters in a row count as a word, so a single letter, as in a unit or a mark, is
      // let through.
      assert.doesNotMatch(words("潮水涨上来了。"), /[a-z]{2}/i, what)
      // An explicit `language` has to win over the English narration.
      assert.doesNotMatch(words("The tide comes in.", "zh"), /[a-z]{2}/i, what)
      // French is neither language: in chart-motion "la" and "et" outnumber the English words by
      // two to none, so its own words are left out or reduced to numbers.
      assert.doesNotMatch(words("La mer monte et descend."), /[a-z]{2}|\p{sc=Han}|NaN/iu, what)
    }
  }
  const asked = { heading: "iPhone 15 Pro", values: [1] }
  // Seven Han characters in the narration outweigh the two Latin words of the heading, so the
  // footnote is Chinese.
  assert.match(draw("chart-motion", asked, { starts: [0], spoken: "先看今年的销量。" }), /示意数据/)
  // Four Han characters lose to one kana, which counts as five, so the text isn't taken for
  // Chinese and the footnote is bare numbers.
  assert.match(draw("chart-motion", { heading: "売上の推移", values: [1] }, {}), />0–100</)
})

test("what is shown follows the narration and the props", () => {
  const three = { points: ["甲", "乙", "丙"] }
  // React writes inline styles without spaces and in the order of the style object's keys, so
  // reordering those keys in a template breaks patterns like this one.
  const waitingPoint = /opacity:0.15;transform:translateY\(50px\)/g
  const four = { steps: ["甲", "乙", "丙", "丁"] }
  const begunStep = /border:4px solid #00FF00/g
  const metrics = [{ label: "无" }, { value: -30, unit: "%" }, { value: 60, unit: "%" }, { value: 5 }, { value: 6 }]
  const nodes = [{ label: "甲" }, { label: "乙" }, { label: "丙", condition: "晴" }]

  // `count` is the exact number of matches. For chart-motion with 150, -5 and "x" as a pie, the
  // negative value switches to bars and "x" becomes 0, so three numbers and the scale footnote
  // make 4. A pie of just 40 is a full circle, hence no `<path`.
  const cases: [module: string, params: object, moment: Moment, pattern: RegExp, count: number][] = [
    ["three-points", three, { starts: [1], at: 1.5 }, waitingPoint, 2],
    ["three-points", three, { starts: [1], at: 2.2 }, waitingPoint, 1],
    ["three-points", three, { starts: [1, 4, 7], at: 3.9 }, waitingPoint, 2],
    ["three-points", three, { at: 1 }, waitingPoint, 1],
    ["three-points", { points: ["a==b==c==d=="] }, {}, /<span style="color:#00FF00">[bd]<\/span>/g, 2],
    ["process-steps", four, { starts: [1, 5], at: 1.5 }, begunStep, 1],
    ["process-steps", four, { starts: [1, 5], at: 4.9 }, begunStep, 2],
    ["process-steps", four, { at: 2.5 }, begunStep, 3],
    ["compare-two", {}, { starts: [1], at: 2.4 }, /opacity:0.1;transform:translateY\(40px\)/g, 1],
    ["compare-two", {}, { starts: [1], at: 2.6 }, /opacity:0.1;transform:translateY\(40px\)/g, 0],
    ["metrics-cards", { metrics }, {}, /tabular-nums/g, 3],
    ["metrics-cards", { metrics }, {}, /width:50%/g, 1],
    ["chart-motion", {}, {}, />(28|64|42|86|示意数据 · 0—100)<\/text>/g, 5],
    ["chart-motion", { values: ["$1200", "3,400", 560.5] }, {}, />(1,200|3,400|560\.5|刻度：0 至 3,400)<\/text>/g, 4],
    ["chart-motion", { values: [150, -5, "x"], mode: "pie" }, {}, />(150|-5|0|刻度：-5 至 150)<\/text>/g, 4],
    ["chart-motion", { values: [0.0034, 99.9], labels: [2023, 2024] }, {}, />(0\.0034|99\.9|2023|2024)<\/text>/g, 4],
    ["chart-motion", { mode: "pie", values: [4e6, 2e6] }, {}, />(\S+ [42],000,000|6,000,000)<\/text>/g, 3],
    ["chart-motion", { mode: "pie", values: [40] }, {}, /<path/g, 0],
    ["formula-board", { result: 0 }, {}, />0<\/div>/g, 1],
    ["timeline-rail", { events: [{ label: "a" }, "x", { time: "2024" }] }, {}, /未命名节点|\/ 2 个节点/g, 2],
    ["map-route", { stops: ["甲", "乙"] }, {}, />(收集|编排|成形|呈现)</g, 4],
    ["map-route", { stops: ["甲", " ", "丙"] }, {}, />站点2</g, 1],
    ["relation-map", { nodes, mode: "branch", selected: 2 }, {}, />条件未指定<|>晴</g, 2],
    ["relation-map", { nodes, mode: "gate", confirmed: "true" }, {}, />待确认</g, 1],
    ["relation-map", { nodes, mode: "gate", confirmed: true }, {}, /solid #00FF00/g, 3],
    ["relation-map", { nodes, layout: "grid" }, {}, /host-img/g, 0],
    ["lineart-sketch", {}, { starts: [1], at: 1.45 }, /scale\(0.25\)/g, 4],
    ["lineart-sketch", {}, { starts: [1], at: 1.6 }, /scale\(0.25\)/g, 0],
    ["pixel-stage", { icon: "heart" }, {}, /width="43"/g, 45],
    ["pixel-stage", { icon: "moon", title: " " }, {}, /width="43"|>新的旅程</g, 36],
    ["ui-morph", { from: "一二三四五六七八九十百", language: "fr" }, {}, />一二三四五六七八九十<|视频示意动画/g, 2],
    ["ui-morph", { from: "How the tides of the Mersey work" }, {}, />How the tides of the Mersey…</g, 1],
    ["map-route", { stops: ["Liverpool", "Αθήνα", "Санкт-Петербург"] }, {}, />(Liverpool|Αθήνα|Санкт-Петербург)</g, 3],
    ["ink-poem-painting", { poem: "The tide rises, the tide falls" }, {}, />(The|tide|rises,|the|falls)</g, 6],
    // The words of a line fly side by side.
    [
      "ink-poem-painting",
      { poem: "The tide rises" },
      { at: 7 },
      /translate\(\S+ (\S+)\) scale\((0\S+)\)(.*?translate\(\S+ \1\) scale\(\2\)){2}/g,
      1,
    ],
    ["zoom-scale", {}, { starts: [3], at: 3.2 }, /font-weight="900">01 /g, 1],
    ["zoom-scale", {}, { starts: [3], at: 3.3 }, /font-weight="900">02 /g, 1],
    ["zoom-scale", { levels: ["城市", " ", "门"] }, {}, />0[123] \/ (城市|段落|门)</g, 3],
    ["zoom-scale", { levels: ["城市", "街道"] }, {}, />0[123] \/ (整首|段落|音符)</g, 3],
    ["ink-wash", {}, { starts: [1], at: 1.4 }, /cx="780"[^>]* opacity="0"/g, 2],
    ["ink-wash", {}, { starts: [1], at: 1.6 }, /cx="780"[^>]* opacity="0"/g, 0],
    ["ink-wash", { seal: "远山高" }, {}, />远山<|>远山高</g, 1],
    ["ink-brush-title", { text: "春江花月夜" }, {}, /font-size="900"/g, 4],
    ["ink-brush-title", {}, { starts: [3], at: 2.9 }, /font-size="900"/g, 0],
    ["ink-brush-title", {}, { starts: [3], at: 3.1 }, /font-size="900"/g, 2],
    ["ink-brush-title", { text: " ", seal: " " }, {}, />[山水清音]</g, 2],
    ["ink-poem-painting", { poem: "一二三四五六七八九十，1甲“乙”；丙。丁、戊" }, {}, /font-size="46"/g, 12],
    ["ink-poem-painting", { poem: "一句" }, { starts: [1, 5], at: 2.9 }, />[一句]<\/text>/g, 1],
    ["ink-poem-painting", { poem: "一句" }, { starts: [1, 5], at: 3.1 }, />[一句]<\/text>/g, 2],
    ["ink-poem-painting", { painting: "hills", palette: "rice" }, {}, /stop-color="#6A665C"/g, 3],
    ["ink-poem-painting", { painting: "hills", palette: "night" }, {}, /stop-color="#9B968B"/g, 3],
  ]
  for (const [module, params, moment, pattern, count] of cases) {
    // The patterns need the `g` flag, or `match` would return one match with its groups instead of
    // all matches. It returns null when nothing is found, which the empty list turns into a count
    // of 0.
    const found = draw(module, params as Record<string, unknown>, moment).match(pattern) ?? []
    assert.equal(found.length, count, `${module} ${JSON.stringify(params)} ${JSON.stringify(moment)} ${pattern}`)
  }
})
