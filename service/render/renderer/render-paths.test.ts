/*
 * Checks which programs are chosen for a development checkout, a packaged application and one
 * marked for the Electron renderer. The installations are folders of tiny text files, since the
 * code under test looks at whether paths exist and, for the render marker, at its content. Tests
 * add or remove files between calls to move from a damaged installation to a whole one or back.
 */
import assert from "node:assert/strict"
import { mkdir, mkdtemp, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { after, before, test } from "node:test"
import { compositorPackage, mediaToolEnvironment, resolveImageTools, resolveRenderPaths } from "./render-paths.ts"

/**
 * The empty renderer matters: undefined would let the default parameter read the environment of
 * whoever runs the tests.
 */
const linux = { platform: "linux", arch: "x64", renderer: "" } as const
const LINUX_TOOLS = "compositor-linux-x64-gnu"
let folder: string

before(async () => {
  folder = await mkdtemp(join(tmpdir(), "render-paths-"))
})
after(() => rm(folder, { recursive: true, force: true }))

/**
 * Can be called again with the same name to add files to that installation.
 */
async function install(name: string, files: Record<string, string>): Promise<string> {
  for (const [file, text] of Object.entries(files)) {
    const path = join(folder, name, "desktop/dist/binaries", file)
    await mkdir(join(path, ".."), { recursive: true })
    await writeFile(path, text)
  }
  return join(folder, name)
}

test("a development machine uses its own tools", async () => {
  const root = join(folder, "checkout")
  assert.deepEqual(resolveRenderPaths(root, linux), {})
  assert.deepEqual(resolveImageTools(root), { ffmpeg: "ffmpeg", ffprobe: "ffprobe" })
  // Image tools in the cache don't make a checkout an installed application, so the environment
  // stays empty.
  assert.deepEqual(mediaToolEnvironment(root, { exists: path => path.includes("desktop-image-tools") }), {})
  assert.throws(() => resolveRenderPaths(root, { platform: "linux", arch: "ia32" }), {
    message: "Unsupported render platform: linux/ia32",
  })
  assert.equal(compositorPackage("win32", "x64"), "compositor-win32-x64-msvc")
  assert.throws(() => compositorPackage("win32", "arm64"))
})

test("an installed application uses what came with it, or says that it is damaged", async () => {
  const files = { "browser.json": "{}", "image-tools/ffmpeg": "", "image-tools/ffprobe": "" }
  const root = await install("app.pack.unpacked", files)
  // Callers name the archive, while the programs are found in the `.unpacked` folder beside it.
  const packed = join(folder, "app.pack")
  assert.throws(() => resolveRenderPaths(packed, linux), { message: /^Packaged render binaries are missing/ })
  await install("app.pack.unpacked", { "browser/chrome-headless-shell": "", [`${LINUX_TOOLS}/ffmpeg`]: "" })
  const binaries = join(root, "desktop/dist/binaries")
  assert.deepEqual(resolveRenderPaths(packed, linux), {
    browserExecutable: join(binaries, "browser/chrome-headless-shell"),
    binariesDirectory: join(binaries, LINUX_TOOLS),
  })
  assert.deepEqual(mediaToolEnvironment(packed, linux), {
    QUENLOMIR_FFMPEG: join(binaries, "image-tools/ffmpeg"),
    QUENLOMIR_FFPROBE: join(binaries, "image-tools/ffprobe"),
    QUENLOMIR_VIDEO_FFMPEG: join(binaries, LINUX_TOOLS, "ffmpeg"),
  })
  // Browser and compositor are still in place, so the error can only come from the image tools.
  await rm(join(binaries, "image-tools"), { recursive: true })
  assert.throws(() => mediaToolEnvironment(packed, linux), { message: /^Packaged image validation tools are missing/ })
})

test("the renderer that an application was built with holds without its environment", async () => {
  const root = await install("in-shell", { "render.json": '{"renderer":"electron"}' })
  assert.throws(() => resolveRenderPaths(root, linux), { message: /^Electron render compositor is missing/ })
  await install("in-shell", { [`${LINUX_TOOLS}/ffmpeg`]: "" })
  // No browser path is given, because the Electron renderer needs none from here.
  assert.deepEqual(Object.keys(resolveRenderPaths(root, linux)), ["binariesDirectory"])
  const broken = await install("broken", { "render.json": "{" })
  // A marker that can't be parsed is an error and doesn't fall back to another renderer.
  assert.throws(() => resolveRenderPaths(broken, linux), SyntaxError)
})
