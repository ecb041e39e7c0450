// Draws the engine's own demonstration film: node tools/run.mjs demo-film [file]
import { mkdir, mkdtemp, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join, relative, resolve } from "node:path"
import { bundle } from "../engine/bundle/index.ts"
import { score } from "../engine/demo/score.ts"
import { makeCancelSignal, openBrowser, renderMedia, selectComposition } from "../engine/render/index.ts"
import { appDir } from "../service/workspace/paths.ts"

const chromiumOptions = { gl: "angle" }

export async function main([file, ...rest]: string[]): Promise<number> {
  // An option in first place or a second argument prints the usage. Only --help counts as success;
  // the rest return 2.
  if (file?.startsWith("-") || rest.length) {
    console.log("usage: node tools/run.mjs demo-film [file.mp4]")
    return file === "--help" ? 0 : 2
  }
  const output = resolve(file ?? join(appDir(), "dist", "demo.mp4"))
  const { cancelSignal, cancel } = makeCancelSignal()
  // Cancelling makes the drawing fail like a real error would. This flag, set before cancel is
  // called, lets the catch tell the two apart.
  let isStopped = false
  const stop = () => {
    isStopped = true
    cancel()
  }
  // The handler serves one Ctrl+C only, and the finally below takes it off if none came.
  process.once("SIGINT", stop)
  const begin = performance.now()
  try {
    await draw(output, cancelSignal)
  } catch (error) {
    if (!isStopped) throw error
    console.log("\nStopped; nothing was written.")
    // By shell custom, 128 plus 2, the number of SIGINT.
    return 130
  } finally {
    process.off("SIGINT", stop)
  }
  const seconds = (performance.now() - begin) / 1000
  console.log(`The film lies at ${relative("", output) || output} (drawn in ${seconds.toFixed(0)} s).`)
  return 0
}

/**
 * The score has to lie in publicDir before bundle is given that folder, and the composition must
 * be selected before rendering because its length is the total for the progress line. The nested
 * finally blocks close the browser first and then remove the folder it was served from, also after
 * a failure or a cancel.
 */
async function draw(outputLocation: string, cancelSignal: ReturnType<typeof makeCancelSignal>["cancelSignal"]) {
  const folder = await mkdtemp(join(tmpdir(), "sorvane-demo-"))
  try {
    const publicDir = join(folder, "public")
    const serveUrl = join(folder, "page")
    await mkdir(publicDir)
    await writeFile(join(publicDir, "score.wav"), score())
    await bundle({ root: appDir(), entry: "engine/demo/film.tsx", publicDir, outDir: serveUrl })
    const browser = await openBrowser("chrome", { chromiumOptions })
    try {
      const call = { serveUrl, browser, cancelSignal }
      const composition = await selectComposition({ ...call, id: "demo" })
      const show = progressLine(composition.durationInFrames)
      await renderMedia({
        ...call,
        composition,
        outputLocation,
        onProgress: ({ renderedFrames }) => show(renderedFrames),
      })
    } finally {
      await browser.close({ silent: true })
    }
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
}

/** One line that changes on a screen; in a log, a line for each quarter. */
function progressLine(total: number): (done: number) => void {
  const { stdout } = process
  let quarter = 0
  return done => {
    const text = `Drawing the demonstration film: ${done} of ${total} frames`
    // The carriage return writes over the previous text, and only the last frame ends the line.
    if (stdout.isTTY) return void stdout.write(`\r${text}${done === total ? "\n" : ""}`)
    // Of 200 frames, 49 give 0 and 50 give 1, so the first line in a log appears at frame 50. A
    // jump over two quarters prints one line.
    const reached = Math.floor((done / total) * 4)
    if (reached > quarter) console.log(text)
    quarter = reached
  }
}
