// Draws a scene module in the three formats at several times of the scene, side by side on one picture.
import { cp, mkdir, mkdtemp, readFile, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { basename, extname, join, resolve } from "node:path"
import { parseArgs } from "node:util"
import { ASPECT_SIZES } from "../../contracts/workbench/settings.ts"
import { bundle } from "../../engine/bundle/index.ts"
import { openBrowser, renderStill } from "../../engine/render/index.ts"
import { run } from "../../service/base/common.ts"
import { appDir } from "../../service/base/disk/paths.ts"
import { sceneSentences } from "../../service/scenes/board/registry.ts"
import { openBundleStore } from "../../service/scenes/compile/bundle-store.ts"
import { buildSceneCodeProjection } from "../../service/scenes/compile/scene-projection.ts"

const USAGE = `usage: node tools/run.mjs draw-template <id or file.tsx> [options]

  --props JSON       the scene's props (default {})
  --props-file FILE  the same from a file
  --narration TEXT   what is spoken; "" for a scene without narration
  --seconds N        length of the scene (default 6)
  --at LIST          moments from 0 to 1 or as seconds "2.5s" (default 0.1,0.5,0.9)
  --asset SLOT=FILE  a picture for a slot; may be repeated
  --theme NAME       dark, light or JSON with background, accent, text and muted
  --formats LIST     of 16:9, 1:1 and 9:16 (default all)
  --height N         height of each picture on the sheet (default 450)
  --out FILE         (default /tmp/draw-<id>.png)`

/**
 * The wider type allows a lookup by any string, as the formats come from the command line.
 */
const FORMATS: Record<string, readonly [width: number, height: number]> = ASPECT_SIZES
/**
 * Kept as JSON text so that a named theme and one written out after --theme go through the same
 * JSON.parse.
 */
const THEMES: Record<string, string> = {
  dark: '{"background":"#0C1420","accent":"#C9F65A","text":"#F5F4EC","muted":"#93A1B0"}',
  light: '{"background":"#F4F0E6","accent":"#C4452D","text":"#20252B","muted":"#7C8288"}',
}
const NARRATION = "先看清问题是什么。再把它拆成三步。最后一步一步做完。"
const FPS = 30
const GAP = 12

/**
 * Taken from the third parameter of buildSceneCodeProjection, so it follows that signature.
 */
type CompiledModule = Parameters<typeof buildSceneCodeProjection>[2]

/**
 * parseArgs knows only strings and booleans, so numbers and lists arrive as text and main converts
 * them. The const assertion lets it infer the type of each value.
 */
const OPTIONS = {
  props: { type: "string", default: "{}" },
  "props-file": { type: "string" },
  narration: { type: "string", default: NARRATION },
  seconds: { type: "string", default: "6" },
  at: { type: "string", default: "0.1,0.5,0.9" },
  asset: { type: "string", multiple: true, default: [] as string[] },
  theme: { type: "string", default: "dark" },
  formats: { type: "string", default: "16:9,1:1,9:16" },
  height: { type: "string", default: "450" },
  out: { type: "string" },
  help: { type: "boolean" },
} as const

export async function main(args: string[]): Promise<number> {
  const { values, positionals } = parseArgs({ args, allowPositionals: true, options: OPTIONS })
  const [name] = positionals
  if (values.help || !name) {
    console.log(USAGE)
    return values.help ? 0 : 2
  }

  const module = basename(name, ".tsx")
  // A name ending in .tsx is a path from the working directory; anything else is the id of a
  // template in the app's own folder.
  const file = name.endsWith(".tsx") ? resolve(name) : join(appDir(), "templates", "scenes", `${name}.tsx`)
  const height = Number(values.height)
  const folder = await mkdtemp(join(tmpdir(), "draw-template-"))
  const browser = await openBrowser()
  try {
    const publicDir = join(folder, "public")
    const store = await openBundleStore(publicDir, "drawn")
    const source = await readFile(file, "utf8")
    const compiled = await store.compile({ name: module, fileName: basename(file), source })
    // Compile errors come back as a value instead of being thrown. The return still passes through
    // the finally, so browser and folder are cleared away here too.
    if ("diagnostics" in compiled) {
      for (const { line, message, hint } of compiled.diagnostics) {
        console.error(`${file}:${line ?? 1} ${message} ${hint}`)
      }
      return 1
    }

    // The assets must be in publicDir before bundle is given that folder.
    const sceneMedia = await copyAssets(values.asset, publicDir)
    const serveUrl = join(folder, "site")
    await bundle({ root: appDir(), entry: "tools/draw/draw-template-page.tsx", publicDir, outDir: serveUrl })

    // The default of 6 seconds gives 180 frames.
    const frames = Math.round(Number(values.seconds) * FPS)
    const props = JSON.parse(values["props-file"] ? await readFile(values["props-file"], "utf8") : values.props)
    // A value that is not a known name is parsed as JSON, so a misspelt name fails here.
    const theme = JSON.parse(THEMES[values.theme] ?? values.theme)
    const scene = sceneOf(module, props, values.narration, frames)
    const moments = values.at.split(",").map(at => momentFrame(at, frames))
    // One drawing for each pair of format and moment, grouped by format. Size and row together
    // keep the file names apart, and makeSheet uses row as the line of the sheet.
    const drawings = values.formats.split(",").flatMap(format => {
      const [width, full] = FORMATS[format]
      const project = { title: module, fps: FPS, width, height: full, presenter: false, theme, sceneMedia }
      const composition = compositionOf(project, scene, compiled.bundle)
      return moments.map((frame, row) => {
        const output = join(folder, `${width}x${full}-${row}.png`)
        return { composition, frame, row, output }
      })
    })
    // The stills are drawn side by side in one browser, and the sheet waits for all of them. The
    // scale brings each to the wanted height: 450 for a composition 1080 high is about 0.417.
    await Promise.all(
      drawings.map(({ composition, frame, output }) =>
        renderStill({
          composition,
          frame,
          output,
          scale: height / composition.height,
          serveUrl,
          browser,
          onBrowserLog: ({ type, text }) => type === "error" && console.error(text),
        }),
      ),
    )

    const out = resolve(values.out ?? join(tmpdir(), `draw-${module}.png`))
    await makeSheet(drawings, height, out)
    console.log(out)
    return 0
  } finally {
    // The browser goes first, since the folder holds the page it draws from.
    await browser.close({ silent: true })
    await rm(folder, { recursive: true, force: true })
  }
}

function sceneOf(module: string, props: unknown, narration: string, durationInFrames: number) {
  return {
    id: "drawn",
    type: "keypoints",
    title: module,
    component: { id: "scene.code", params: { module, props } },
    sentences: sceneSentences(narration),
    durationInFrames,
    audioSrc: "",
    captions: [],
  }
}

/**
 * This composition is put together by hand instead of being selected from the page, so its id must
 * equal the one registered in draw-template-page.tsx. That page draws scenes[0], hence the list
 * with exactly one scene, which carries its compiled code along.
 */
function compositionOf(project: any, scene: ReturnType<typeof sceneOf>, compiled: CompiledModule) {
  const { width, height, fps } = project
  const code = buildSceneCodeProjection(scene as any, project, compiled)
  return {
    id: "DrawnScene",
    width,
    height,
    fps,
    durationInFrames: scene.durationInFrames,
    props: { project: { ...project, scenes: [{ ...scene, code }], music: { src: "", volume: 0 } } },
  }
}

function momentFrame(at: string, frames: number): number {
  // With 180 frames, "0.5" gives frame 90 and "2.5s" gives 75. "1" gives 180, which the next line
  // holds at 179, the last frame there is.
  const frame = at.endsWith("s") ? Number(at.slice(0, -1)) * FPS : Number(at) * frames
  return Math.min(frames - 1, Math.max(0, Math.round(frame)))
}

async function copyAssets(pairs: string[], publicDir: string) {
  await mkdir(publicDir, { recursive: true })
  const slots = await Promise.all(
    pairs.map(async pair => {
      // Only the first equals sign divides the pair, so logo=a=b.png means slot logo and file
      // a=b.png.
      const [slot, file] = [pair.slice(0, pair.indexOf("=")), pair.slice(pair.indexOf("=") + 1)]
      const src = `${slot}${extname(file)}`
      await cp(file, join(publicDir, src))
      // "drawn" is the id that sceneOf gives the scene. The slot named scene stands for the scene
      // itself, and logo becomes drawn#logo. Changing the id in one place only would separate the
      // pictures from their scene.
      return [slot === "scene" ? "drawn" : `drawn#${slot}`, { src }]
    }),
  )
  return Object.fromEntries(slots)
}

type Drawing = { composition: { width: number; height: number }; row: number; output: string }

/**
 * Lays the drawings out with a column for each format and a row for each moment. The places must
 * stay in the order of the inputs, because xstack pairs them by position.
 */
async function makeSheet(drawings: Drawing[], height: number, out: string): Promise<void> {
  // At a height of 450, 1920 by 1080 becomes 800 wide and 1080 by 1920 becomes 253.
  const widthOf = ({ composition }: Drawing) => Math.round((composition.width * height) / composition.height)
  const lefts = new Map<string, number>()
  let left = 0
  // The first drawing of a format fixes its column and later ones reuse it. After a column 800
  // wide the next starts at 812.
  for (const drawing of drawings) {
    const format = `${drawing.composition.width}x${drawing.composition.height}`
    if (lefts.has(format)) continue
    lefts.set(format, left)
    left += widthOf(drawing) + GAP
  }
  // Each place is x_y in pixels: the second row of a column at 812 is 812_462, from one height of
  // 450 and one gap of 12.
  const places = drawings.map(
    ({ composition, row }) => `${lefts.get(`${composition.width}x${composition.height}`)}_${row * (height + GAP)}`,
  )
  const inputs = drawings.flatMap(({ output }) => ["-i", output])
  // xstack needs at least two inputs, so a single drawing goes through without a filter.
  const filter =
    drawings.length > 1
      ? ["-filter_complex", `xstack=inputs=${drawings.length}:fill=gray:layout=${places.join("|")}`]
      : []
  // An existing sheet is overwritten. The last options write one frame under exactly this name,
  // without a number pattern.
  await run("ffmpeg", ["-v", "error", "-y", ...inputs, ...filter, "-frames:v", "1", "-update", "1", out])
}
