/*
 * Runs code scenes in a real browser and judges them from outside. Setup compiles the small
 * modules below, bundles the test page with them and serves it under a strict content policy. Each
 * test opens a film page of its own, draws frames in a chosen order and compares the text in the
 * page with the lines that the bridge writes to the console. The folder, server, browser and
 * request list are shared by all tests, while the bridge's registry and loads begin anew with each
 * page.
 */
import assert from "node:assert/strict"
import { mkdir, mkdtemp, readFile, rm, writeFile } from "node:fs/promises"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { after, before, type TestContext, test } from "node:test"
import { bundle } from "../../engine/bundle/index.ts"
import { openBrowser } from "../../engine/render/browser/browser.ts"
import { openFilmPage } from "../../engine/render/drawing/film-page.ts"
import type { RenderBrowser } from "../../engine/render/types.ts"
import { compileSceneCode } from "../../service/scenes/compile/scene-compiler.ts"
import type { Layer } from "./code-scene.page.tsx"

/**
 * Without 'unsafe-eval' the browser refuses `new Function`, which is what the violation checks
 * need. 'report-sample' adds the start of the refused code to the report, so that an empty probe
 * can be told from real code.
 */
const POLICY =
  "default-src 'none'; script-src 'self' 'unsafe-inline' 'report-sample'; style-src 'self' 'unsafe-inline'; " +
  "img-src 'self' data:; font-src 'self' data:; connect-src 'none'"

/** What the scanner can't see: a library that takes chance, time and storage from the page. */
const LIBRARY = `
export const chance = () => Math.random().toFixed(9) + " at " + Date.now() % 100000
export const store = () => localStorage.getItem("x")
export const probe = () => { try { new Function("") } catch {} }
export const compile = () => { try { new Function("return 1") } catch {} }
`

/**
 * Each key names both a scene and its compiled file. `restless` takes chance in three places:
 * while rendering, in a layout effect, and in the second render that an effect sets off.
 * `counting` keeps a number in the module itself, which shows whether instances are shared.
 * `failing` and `pictures` choose what goes wrong by the frame, so one film can step through
 * several failures.
 */
const MODULES = {
  restless: `
    import { useLayoutEffect, useRef, useState } from "react"
    import { chance } from "library"
    function Late({ frame }) {
      const [seen, see] = useState(-1)
      useLayoutEffect(() => see(frame), [frame])
      return seen === frame ? chance() : ""
    }
    export default function Restless({ frame }) {
      const effect = useRef(null)
      useLayoutEffect(() => { effect.current.textContent = chance() })
      return <>{chance()} | <i ref={effect} /> | <Late frame={frame} /></>
    }`,
  counting: `
    let drawn = 0
    export default () => "drawn " + ++drawn`,
  failing: `
    import { compile, probe, store } from "library"
    export default function Failing({ frame }) {
      if (frame === 1) throw new Error("boom")
      if (frame === 2) store()
      if (frame === 3) { probe(); compile() }
      return "frame " + frame
    }`,
  broken: `
    throw new Error("no start")
    export default () => null`,
  pictures: `
    import { Icon, Media, ParticleGlyph, assets } from "@quenlomir/scene"
    export default function Pictures(input) {
      const { frame } = input
      if (frame === 1) return <Icon name="no-such-icon" />
      if (frame === 2) return <ParticleGlyph name="Wallet" />
      if (frame === 3) return <Media asset="public/lost.png" />
      const { dot } = assets(input)
      return <><Icon name=" HEART-FILL " /><Media asset={input.assets.dot} />{dot.width + dot.kind}</>
    }`,
}

const theme = { background: "#0d1518", accent: "#c9f65a", text: "#f5f4ec", muted: "#8fa3a8" }
const area = { left: 0, top: 0, right: 640, bottom: 300 }
/**
 * Serves as the scene's `src` and as the path under the public folder where setup writes the
 * module; the two have to agree.
 */
const file = (name: string) => `code/${name}.js`
/**
 * `code` is spread last, so a test scene can replace any of the defaults, such as the libraries.
 * The theme range makes the ground dark red from frame 10, which the preview check relies on.
 */
const scene = (id: string, module = id, code: object = {}) => ({
  id,
  durationInFrames: 60,
  themeRanges: [{ id: "r", from: 10, to: 20, theme: { background: "#400000" } }],
  code: {
    module,
    src: file(module),
    libraries: [],
    aspect: "landscape",
    theme,
    layout: { safeArea: area, captionBand: area, content: area },
    sentences: [],
    assets: { dot: "dot.svg" },
    media: { dot: { kind: "svg", width: 8 } },
    params: {},
    ...code,
  },
})
/**
 * `second` and `twin` reuse a module under another scene id. `lacking` asks for a library that the
 * host doesn't offer. `blocked` comes with its failure and names a file that doesn't exist, so any
 * attempt to load it would show among the requests. `bare` has no code at all.
 */
const project = {
  fps: 30,
  width: 640,
  height: 360,
  theme,
  scenes: [
    ...Object.keys(MODULES).map(name => scene(name)),
    scene("second", "restless"),
    scene("twin", "counting"),
    scene("lacking", "counting", { libraries: ["lodash"] }),
    scene("blocked", "not-there", { blocked: { code: "CODE_SCENE_TIMEOUT", message: "超过 2000 ms 没有进度" } }),
    { ...scene("bare"), code: undefined },
  ],
}

let folder: string
let browser: RenderBrowser
let address: string
/**
 * Paths asked for by all tests so far; nothing empties the list between them.
 */
const requests: string[] = []
const server = createServer(async (request, response) => {
  // Dropping the query serves one file for every `?scene=` address, while the browser still treats
  // each address as a module of its own.
  const path = decodeURIComponent(new URL(request.url!, "http://x").pathname)
  requests.push(path)
  // A file that can't be read becomes null and is answered with 404 instead of ending the server
  // with an unhandled rejection.
  const body = await readFile(join(folder, "page", path === "/" ? "index.html" : path)).catch(() => null)
  const types = { js: "text/javascript", css: "text/css", svg: "image/svg+xml", html: "text/html" }
  const type = types[path.split(".").pop() as keyof typeof types] ?? "text/html"
  response.writeHead(body ? 200 : 404, { "content-type": type, "content-security-policy": POLICY }).end(body)
})

before(async () => {
  folder = await mkdtemp(join(tmpdir(), "sorvane-scenes-"))
  // A package folder with one installed dependency, declared in its package.json, from which the
  // scenes' import of "library" is resolved.
  const packageDir = join(folder, "scene")
  await mkdir(join(packageDir, "node_modules/library"), { recursive: true })
  await writeFile(join(packageDir, "package.json"), '{"dependencies":{"library":"1.0.0"}}')
  await writeFile(join(packageDir, "node_modules/library/package.json"), '{"name":"library","type":"module"}')
  await writeFile(join(packageDir, "node_modules/library/index.js"), LIBRARY)
  const publicDir = join(folder, "public")
  await mkdir(join(publicDir, "code"), { recursive: true })
  const dot = '<svg xmlns="http://www.w3.org/2000/svg" width="8" height="8"><circle r="4" cx="4" cy="4"/></svg>'
  await writeFile(join(publicDir, "dot.svg"), dot)
  for (const [name, source] of Object.entries(MODULES)) {
    const compiled = await compileSceneCode(source, { packageDir })
    // Stops the setup with the compiler's whole answer, so a broken test scene isn't mistaken for
    // a fault in the page.
    assert.ok(compiled.ok, JSON.stringify(compiled))
    await writeFile(join(publicDir, file(name)), compiled.code)
  }
  const entry = "picture/components/code-scene.page.tsx"
  // Runs after the modules are written, because the server reads from the `page` folder that
  // bundling fills. Root and entry are relative, so the tests have to be started in the folder
  // that holds `picture`.
  await bundle({ root: ".", entry, publicDir, outDir: join(folder, "page") })
  // Port 0 lets the system choose a free one; the address can be read once the server listens.
  await new Promise<void>(resolve => server.listen(0, "127.0.0.1", resolve))
  address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`
  browser = await openBrowser()
})

after(async () => {
  // The browser is missing if setup failed before opening it, and the rest still has to be cleaned
  // up.
  await browser?.close()
  // Connections that are kept alive would otherwise hold the server, and with it the test process,
  // open.
  server.closeAllConnections()
  server.close()
  await rm(folder, { recursive: true, force: true })
})

/**
 * The bridge writes event lines and listens for policy violations if this property is there;
 * without it `said` would find none of those events.
 */
const ISOLATION =
  "Object.defineProperty(window, '__quenlomirIsolation', { value: Object.freeze({ origin: location.origin }) })"

async function openFilm(t: TestContext, ...layers: Layer[]) {
  const lines: { kind: string; page?: string; [field: string]: unknown }[] = []
  const { page, film, close } = await openFilmPage({
    browser,
    serveUrl: address,
    viewport: { width: 640, height: 360 },
    inputProps: { project, layers },
    // Set before any script of the page runs, since the registry checks for isolation once, when
    // it is installed.
    beforeLoad: page => page.cdp.send("Page.addScriptToEvaluateOnNewDocument", { source: ISOLATION }),
    onBrowserLog({ text }) {
      // Splits a console line into its kind, such as EVENT or CODE_ERROR, and its JSON. Other
      // output doesn't match, leaves `kind` undefined and is passed over.
      const [, kind, json] = /^QUENLOMIR_SCENE_(\w+) (.*)$/s.exec(text) ?? []
      if (kind) lines.push({ kind, ...JSON.parse(json) })
    },
  })
  // Registered before the film is opened, so the page is closed even if opening it or a later
  // assertion fails.
  t.after(close)
  await film.open(await film.select("scenes"))
  const said = async () => {
    // Refusals are told a moment after the frame.
    await new Promise(resolve => setTimeout(resolve, 100))
    // Empties the list as it returns it: each call gives what was written since the call before.
    return lines.splice(0)
  }
  // Every call draws the frame again, even if it is the one already shown; the test of shared
  // modules counts on that.
  const textOf = async (frame: number, layer = 0): Promise<string> => {
    await film.draw(frame)
    return page.evaluate(`document.querySelector("#layer-${layer}").textContent`)
  }
  return { page, film, said, textOf }
}

test("a scene is the same at every draw, alone and with others on the page", async t => {
  const alone = await openFilm(t, { scene: "restless" })
  const expected = new Map<number, string>()
  for (const frame of [0, 7, 40]) expected.set(frame, await alone.textOf(frame))
  // Three different texts prove that the values follow the frame and aren't simply constant.
  assert.equal(new Set(expected.values()).size, 3)
  assert.match(expected.get(40)!, /^0\.\d{9} at \d+ \| 0\.\d{9} at \d+ \| 0\.\d{9} at \d+$/)
  // Frame 40 was drawn in between, so this fails if random values run on from one draw to the
  // next.
  assert.equal(await alone.textOf(7), expected.get(7))

  // The second scene is three frames ahead, at 43 when the first is at 40, so a clock left over
  // from it would change the first scene's values. The frames also come in another order than
  // before.
  const both = await openFilm(t, { scene: "restless" }, { scene: "second", shift: 3 }, { scene: "counting" })
  for (const frame of [40, 0, 7]) assert.equal(await both.textOf(frame), expected.get(frame), `frame ${frame}`)
})

test("scenes that share a module get instances of their own", async t => {
  const film = await openFilm(t, { scene: "counting" }, { scene: "twin" })
  // The second call draws once more, so the twin's own counter stands at 2. With a shared counter
  // the two layers would take turns, and the twin would read "drawn 4".
  assert.deepEqual([await film.textOf(0), await film.textOf(0, 1)], ["drawn 1", "drawn 2"])
})

test("a frame that fails becomes a card and a line, and the next one is drawn again", async t => {
  const { film, textOf, said, page } = await openFilm(t, { scene: "failing" })
  // `frame` is left out rather than set to undefined, because the strict comparison tells a
  // missing key from an undefined one.
  const event = (type: string, frame?: number) => ({
    kind: "EVENT",
    type,
    sceneId: "failing",
    ...(frame !== undefined && { frame }),
  })
  // The page id is random and stacks vary, so neither can be compared with fixed values.
  const withoutPage = async () => (await said()).map(({ page, stack, ...line }) => line)
  assert.equal(await textOf(0), "frame 0")
  const first = await said()
  assert.match(first[0].page!, /^[0-9a-z]{1,8}$/)
  assert.deepEqual(
    first.map(({ page, ...line }) => line),
    [event("import-start"), event("import-end"), event("frame-start", 0), event("frame-end", 0)],
  )

  const failure = { kind: "CODE_ERROR", sceneId: "failing" }
  assert.match(await textOf(1), /boom.*CODE_SCENE_RENDER_ERROR/)
  // React renders a throwing component a second time, yet the frame starts once, and the error
  // stands between its start and its end.
  assert.deepEqual(await withoutPage(), [
    event("frame-start", 1),
    { ...failure, code: "CODE_SCENE_RENDER_ERROR", message: "boom" },
    event("frame-end", 1),
  ])
  const code = "CODE_SCENE_PERMISSION_DENIED"
  // Touching storage throws with a message that begins with the permission code, which gives the
  // card that code instead of the general render error.
  await film.draw(2)
  assert.equal(await page.evaluate("document.querySelector('[data-scene-failure]').dataset.sceneFailure"), code)
  // Index 1 is the error, after the start of the frame.
  assert.equal((await said())[1].code, code)

  // The library catches both refusals, so the scene itself draws as usual; they are known solely
  // through the browser's violation events.
  assert.equal(await textOf(3), "frame 3")
  const [notice, refusal] = (await withoutPage()).filter(({ kind }) => kind !== "EVENT")
  assert.deepEqual(notice, { kind: "CODE_SHIM", api: "eval-probe", sceneId: "failing" })
  // The position may move with the scene's source, so the pattern takes whatever digits stand
  // there.
  assert.match(refusal.message as string, /^script-src 拒绝 eval（编译产物第 \d+ 行）$/)
  const { message, ...fields } = refusal
  assert.deepEqual(fields, { ...failure, code, directive: "script-src", attributedBy: "script" })
})

test("a scene without a module to run shows why", async t => {
  const film = await openFilm(
    t,
    { scene: "broken" },
    { scene: "lacking" },
    { scene: "blocked" },
    { scene: "bare" },
    { scene: "broken", previewOnly: true, shift: 10 },
  )
  await film.film.draw(0)
  const cards = await film.page.evaluate<string[]>(
    "[...document.querySelectorAll('[data-scene-failure]')].map(card => card.dataset.sceneFailure + card.textContent)",
  )
  // Four patterns for five layers: the preview of the broken scene shows its ground and no card.
  const expected = [
    /^CODE_SCENE_LOAD_ERROR.*no start/,
    /^CODE_SCENE_LOAD_ERROR.*CODE_LIBRARY_UNAVAILABLE: 宿主不提供 lodash/,
    /^CODE_SCENE_TIMEOUT.*超过 2000 ms 没有进度/,
    /^CODE_SCENE_MISSING/,
  ]
  assert.equal(cards.length, expected.length)
  for (const [index, pattern] of expected.entries()) assert.match(cards[index], pattern)
  assert.ok(!requests.includes("/public/code/not-there.js"))
  const preview = "getComputedStyle(document.querySelector('#layer-4').firstChild).backgroundColor"
  // This is "#400000" from the theme range: film frame 0 with a shift of 10 is the first frame of
  // that range.
  assert.equal(await film.page.evaluate(preview), "rgb(64, 0, 0)")

  const said = (await film.said()).filter(({ sceneId }) => sceneId === "broken")
  const types = said.map(({ type, code }) => type ?? code)
  // The end of the import is told in a `finally`, before the failure is caught and written. Two
  // layers show this scene, yet it is imported once.
  assert.deepEqual(types, ["import-start", "import-end", "CODE_SCENE_LOAD_ERROR"])
  await film.film.draw(1)
  assert.deepEqual(await film.said(), [], "a module that failed is not asked for again")
})

test("what the page supplies is drawn, and a wrong name fails the scene", async t => {
  const film = await openFilm(t, { scene: "pictures" })
  // The width 8 and the kind "svg" run together as text; icon and image add none.
  assert.equal(await film.textOf(0), "8svg")
  const drawn =
    "document.querySelector('#layer-0 img').naturalWidth + document.querySelectorAll('#layer-0 path').length"
  // Eight pixels of image width plus one icon path. It also shows that an icon name in capitals
  // with spaces around it is found.
  assert.equal(await film.page.evaluate(drawn), 9)
  assert.match(await film.textOf(1), /ICON_NOT_FOUND: no-such-icon；/)
  assert.match(await film.textOf(2), /PARTICLE_GLYPH_UNKNOWN: name=Wallet；可用 wallet\/key\/.*\/code/)
  assert.match(await film.textOf(3), /MEDIA_UNAVAILABLE/)
})

test("the page's registry", async t => {
  // No layers, so no scene has loaded a library or become active before the checks begin.
  const { page, said } = await openFilm(t)
  const libraries = await page.evaluate(async () => {
    const { bridge } = window
    // Asks for one library twice in a call and again in a call running beside it, and for one that
    // the registry has from the start; each must end up there once.
    await Promise.all([bridge.loadHostLibraries(["katex", "katex", "react"]), bridge.loadHostLibraries(["katex"])])
    const { libs } = bridge.installQuenlomirBridge()
    const faces = [...document.fonts].filter(face => face.family.includes("KaTeX_"))
    return [
      Object.keys(libs),
      libs.katex.__esModule,
      typeof (libs.katex.default as any).render,
      faces.every(face => face.status === "loaded"),
    ]
  })
  assert.deepEqual(libraries, [["react", "react/jsx-runtime", "remotion", "katex"], true, "function", true])

  await page.evaluate(() => {
    const { bridge } = window
    const registry = bridge.installQuenlomirBridge()
    // Says nothing, as no scene is active yet. Of the two pulses after the frame start, the second
    // falls within 200 ms of the first and is dropped, which leaves one in the expected list.
    registry.pulse()
    bridge.emitSceneEvent({ type: "frame-start", sceneId: "a", frame: 1 })
    registry.pulse()
    registry.pulse()
    // Works with the same label are told apart by a running number, useP5-1 and useP5-2.
    const first = registry.beginWork("useP5")
    const second = registry.beginWork("useP5")
    first.step()
    first.end()
    // After its end a work stays silent, so neither this second end nor the step after it may
    // appear.
    first.end()
    first.step()
    second.end()
  })
  const told = (await said()).map(({ type, work }) => (work ? `${type} ${work}` : type))
  assert.deepEqual(told, [
    "frame-start",
    "pulse",
    "work-start useP5-1",
    "work-start useP5-2",
    "work-step useP5-1",
    "work-end useP5-1",
    "work-end useP5-2",
  ])

  // Sends a made-up violation through the document, with the given script as its source and the
  // given scene as the active one.
  const blamed = (sourceFile: string, active: string | null) =>
    page.evaluate(
      (sourceFile: string, active: string | null) => {
        const registry = window.bridge.installQuenlomirBridge()
        const at = (name: string) => `${location.origin}/${name}`
        // The address for s1 is also the beginning of the one for s10, so taking the first match
        // instead of the longest would blame the wrong scene.
        Object.assign(registry.modules, {
          [at("m.js?scene=s1")]: "s1",
          [at("m.js?scene=s10")]: "s10",
          [at("n.js?scene=s2")]: "s2",
        })
        registry.active = active
        const details = { blockedURI: "https://x.test/", effectiveDirective: "connect-src", disposition: "enforce" }
        const rest = { documentURI: "", originalPolicy: "", violatedDirective: "", statusCode: 0 } as const
        const event = {
          ...details,
          ...rest,
          sourceFile: sourceFile && at(sourceFile),
        } as SecurityPolicyViolationEventInit
        document.dispatchEvent(new SecurityPolicyViolationEvent("securitypolicyviolation", event))
      },
      sourceFile,
      active,
    )
  // In turn: the longest address wins; without a query the active scene is preferred among those
  // sharing the file; if it isn't one of them, the first registered is taken; a fragment is
  // ignored; an unknown script falls to the active scene; with neither, nobody is named.
  const cases: [source: string, active: string | null, scene: string | null, by: string][] = [
    ["m.js?scene=s10", "s2", "s10", "script"],
    ["m.js", "s10", "s10", "script"],
    ["m.js", "s2", "s1", "script"],
    ["n.js#x", "s1", "s2", "script"],
    ["other.js", "s1", "s1", "active"],
    ["", null, null, "active"],
  ]
  for (const [source, active] of cases) await blamed(source, active)
  assert.deepEqual(
    (await said()).map(({ sceneId, attributedBy }) => [sceneId, attributedBy]),
    cases.map(([, , scene, by]) => [scene, by]),
  )
})

test("particle text has limits and samples a text once", async t => {
  const { page } = await openFilm(t)
  const results = await page.evaluate(() => {
    const sample = (text: string, size = 20) => {
      try {
        return window.sampleText(text, size, 700, "sans-serif")
      } catch (error) {
        // Keeps the code in front of the colon, since the rest of the message isn't compared.
        return (error as Error).message.split(":")[0]
      }
    }
    // Of 34 texts, the first and the 32 after it fit together: the first still returns the
    // identical object. The last one pushes it out, although it was asked for just before, and
    // sampling it again makes a new object.
    const [first, ...others] = Array.from({ length: 34 }, (_, index) => `text ${index}`)
    const known = sample(first)
    for (const text of others.slice(0, 32)) sample(text)
    const isKept = sample(first) === known
    sample(others[32])
    // Each of these characters takes two UTF-16 units, so 100 of them make 200 and pass, while 201
    // plain letters are refused. The 150 wide letters at size 400 are short enough but fail on
    // area or size instead.
    const longest = sample("𠀀".repeat(100))
    return [
      isKept,
      sample(first) === known,
      typeof longest,
      sample("a".repeat(201)),
      sample("W".repeat(150), 400),
      sample("", 0),
    ]
  })
  // An empty text gives an empty sample, even at size 0, and no error.
  const empty = { points: [], width: 0, height: 0, step: 1 }
  assert.deepEqual(results, [true, false, "object", "PARTICLE_TEXT_TOO_LONG", "PARTICLE_TEXT_TOO_LARGE", empty])
})
