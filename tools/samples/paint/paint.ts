// Draws a film's pictures and writes them, with its other generated tables, into its scene modules.
import { existsSync } from "node:fs"
import { mkdir, readFile, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { basename, join, resolve } from "node:path"
import { parseArgs } from "node:util"
import { openBrowser } from "../../../engine/render/index.ts"
import { appDir } from "../../../service/base/disk/paths.ts"
import { replaceFile } from "../../../service/base/disk/replace-file.ts"
import { unlessMissing } from "../../../service/base/disk/unless-missing.ts"
import { drawSheet, faultOf, type Sheet, sheetOf, stampOf } from "./draw.ts"
import { hasBlock, type Painted, paintedIn, withBlock } from "./module-block.ts"
import { type FilmSource, loadSource } from "./source.ts"

const USAGE = `usage: npm run paint <film's folder> [picture ...] [-- options]

Draws the pictures that changed, or just those named, and leaves a PNG of each to look at.

  --source FILE  (default tools/samples/pictures/<name of the folder>.ts)
  --look FOLDER  for the PNGs (default ${join(tmpdir(), "paint", "<name of the folder>")})`

const OPTIONS = { source: { type: "string" }, look: { type: "string" }, help: { type: "boolean" } } as const

/**
 * Answers the exit code: 0 when all went well or help was asked for, 1 when a picture or module
 * had a fault, 2 when the folder is not given or a picture is unknown. Unknown names are caught
 * before the browser opens or a file is written.
 */
export async function main(args: string[]): Promise<number> {
  const { values, positionals } = parseArgs({ args, allowPositionals: true, options: OPTIONS })
  const [given, ...named] = positionals
  if (values.help || !given) {
    console.log(USAGE)
    return values.help ? 0 : 2
  }
  // An existing path is taken as it stands, relative to the working directory; anything else is
  // taken as the name of a folder in templates/samples.
  const folder = existsSync(given) ? resolve(given) : join(appDir(), "templates", "samples", given)
  const film = basename(folder)
  const source = await loadSource(resolve(values.source ?? join(appDir(), "tools/samples/pictures", `${film}.ts`)))

  // A picture that several modules carry is listed once, and so drawn once.
  const carried = [...new Set(Object.values(source.modules).flatMap(({ pictures = [] }) => pictures))]
  const unknown = [...named, ...carried].filter(name => !Object.hasOwn(source.pictures, name))
  if (unknown.length) {
    console.error(`${film} has no picture ${unknown.join(", ")}. It has: ${Object.keys(source.pictures).join(", ")}`)
    return 2
  }

  const sheets = new Map((named.length ? named : carried).map(name => [name, sheetOf(source, name)]))
  const painted = await paintedSoFar(folder, source)
  // A picture named on the command line is drawn even if its stamp is unchanged. Otherwise it is
  // due when no module holds it yet or when its marks have changed. `drawAll` has to finish before
  // `writeModules` starts, because it puts the new pictures into the `painted` map that the
  // modules are then filled from.
  const due = [...sheets].filter(([name, sheet]) => named.length || painted.get(name)?.stamp !== stampOf(sheet))
  const faults = [
    ...(await drawAll(due, painted, values.look ?? join(tmpdir(), "paint", film))),
    ...(await writeModules(folder, source, painted)),
  ]
  for (const fault of faults) console.error(fault)
  return faults.length ? 1 : 0
}

const moduleFile = (folder: string, module: string) => join(folder, "scenes", `${module}.tsx`)

async function paintedSoFar(folder: string, source: FilmSource): Promise<Map<string, Painted>> {
  const files = Object.keys(source.modules).map(module => moduleFile(folder, module))
  const texts = await Promise.all(files.map(file => unlessMissing(readFile(file, "utf8"))))
  // A module that does not exist yet counts as empty. If two modules hold the same picture, the
  // entry of the later one wins.
  return new Map(texts.flatMap(text => paintedIn(text ?? "")).map(picture => [picture.name, picture]))
}

/** Enters the sound pictures into `painted`, and answers what is wrong with the others. */
async function drawAll(due: [string, Sheet][], painted: Map<string, Painted>, look: string): Promise<string[]> {
  if (!due.length) return []
  await mkdir(look, { recursive: true })
  const faults: string[] = []
  const browser = await openBrowser()
  try {
    const page = await browser.newPage()
    for (const [name, sheet] of due) {
      try {
        const { webp, png, crop } = await drawSheet(page, sheet)
        const file = join(look, `${name}.png`)
        // Written before the picture is judged, so that a refused one can be looked at too.
        await writeFile(file, bytesOf(png))
        // Relies on `crop` holding its four numbers in the order x, y, width, height.
        const [x, y, w, h] = Object.values(crop).map(Math.round)
        const cropped = sheet.aspect ? `, ${w} x ${h} from (${x}, ${y})` : ""
        console.log(`${name}: ${Math.round(bytesOf(webp).length / 1000)} KB${cropped}  ${file}`)
        // A picture with a fault leaves its older entry in `painted` untouched. The modules then
        // keep the last good version, whose stamp still differs, so the picture is due again on
        // the next run.
        const fault = faultOf(sheet, crop)
        if (fault) faults.push(`${name}: ${fault}`)
        else painted.set(name, { name, stamp: stampOf(sheet), webp })
      } catch (error) {
        // One picture that fails to draw is reported and the rest are still drawn.
        faults.push(`${name}: ${(error as Error).message}`)
      }
    }
  } finally {
    await browser.close({ silent: true })
  }
  return faults
}

/**
 * Decodes what follows the first comma: of "data:image/png;base64,AAAA" that is "AAAA", three
 * bytes.
 */
const bytesOf = (dataUri: string) => Buffer.from(dataUri.slice(dataUri.indexOf(",") + 1), "base64")

/** Each module is read anew: it may have been edited while the pictures were drawn. */
async function writeModules(folder: string, source: FilmSource, painted: Map<string, Painted>): Promise<string[]> {
  const faults: string[] = []
  for (const [module, { pictures, tables }] of Object.entries(source.modules)) {
    const file = moduleFile(folder, module)
    const text = await unlessMissing(readFile(file, "utf8"))
    if (text === undefined) faults.push(`${file} is missing`)
    else if (!hasBlock(text)) faults.push(`${file} lacks the lines "// pictures" and "// end of pictures"`)
    else {
      // A picture that was never painted soundly is left out of the list. A module without a
      // `pictures` list yields undefined here, and so gets no `MEDIA` at all, whereas an empty
      // list would give an empty one.
      const own = pictures?.flatMap(name => painted.get(name) ?? [])
      const written = withBlock(text, own, tables)
      if (written === text) continue
      await replaceFile(file, written)
      console.log(`${module}: written, ${Math.round(Buffer.byteLength(written) / 1000)} KB`)
    }
  }
  return faults
}
