/*
 * Runs the painter from end to end on a throwaway film, then checks the lettering tables on their
 * own. The first test writes a picture source and two scene modules into a temporary folder and
 * calls `main` three times, comparing the exit code, the PNGs left behind and the entries in the
 * modules. The runs share those modules, so each starts from what the one before it wrote, and
 * their order matters.
 */
import assert from "node:assert/strict"
import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { test } from "node:test"
import { paintedIn } from "./module-block.ts"
import { serifTables } from "./outlines.ts"
import { main } from "./paint.ts"

const MODULE = "// pictures\n// end of pictures\nexport default () => null\n"

/**
 * The bird has to be twice as wide as high: a width of 61 over 30 gives 2.033 and passes, 64 over
 * 30 gives 2.133 and is refused.
 */
const sourceWith = (colour: string, stickerWidth: number) => `
export const pictures = {
  sky: { size: [64, 36], width: 64, paint: () => '<rect width="64" height="36" fill="${colour}"/>' },
  bird: { size: [100, 100], width: 40, aspect: 2, paint: () => '<rect x="10" y="10" width="${stickerWidth}" height="30"/>' },
}
export const modules = {
  day: { pictures: ["sky", "bird"] },
  night: { pictures: ["sky"], tables: { PRICE: { type: "string", value: "$&" } } },
}`

test("each module gets its own pictures; only changed ones are drawn again, and no stretched sticker goes in", async t => {
  const film = await mkdtemp(join(tmpdir(), "paint-"))
  t.after(() => rm(film, { recursive: true }))
  t.mock.method(console, "log", () => {})
  const errors = t.mock.method(console, "error", () => {})
  const [source, look] = [join(film, "pictures.ts"), join(film, "look")]
  const moduleFile = (name: string) => join(film, "scenes", `${name}.tsx`)
  const read = (name: string) => readFile(moduleFile(name), "utf8")
  async function paint(colour: string, stickerWidth: number) {
    // Cleared before each run, so that the listing below names only what this run drew.
    await rm(look, { recursive: true, force: true })
    await writeFile(source, sourceWith(colour, stickerWidth))
    return { code: await main([film, "--source", source, "--look", look]), drawn: (await readdir(look)).sort() }
  }
  await mkdir(join(film, "scenes"))
  for (const name of ["day", "night"]) await writeFile(moduleFile(name), MODULE)

  assert.deepEqual(await paint("blue", 61), { code: 0, drawn: ["bird.png", "sky.png"] })
  const [sky, bird] = paintedIn(await read("day"))
  assert.match(bird.webp, /^data:image\/webp;base64,/)
  assert.deepEqual(paintedIn(await read("night")), [sky])
  // In a plain replacement string `$&` would stand for the matched text; here it has to arrive
  // unchanged.
  assert.match(await read("night"), /const PRICE: string = "\$&"\n\/\/ end of pictures\nexport default/)

  // The refused bird still leaves its PNG, while the module keeps the bird of the first run.
  assert.deepEqual(await paint("blue", 64), { code: 1, drawn: ["bird.png"] })
  assert.match(errors.mock.calls[0].arguments[0], /^bird: painted at 2\.133 but shown at 2/)
  assert.deepEqual(paintedIn(await read("day")), [sky, bird])

  // Back at 61 the bird's stamp equals the one still in the module, so only the sky is due.
  assert.deepEqual(await paint("red", 61), { code: 0, drawn: ["sky.png"] })
  const [redSky] = paintedIn(await read("night"))
  assert.notEqual(redSky.webp, sky.webp)
  assert.deepEqual(paintedIn(await read("day")), [redSky, bird])
})

test("serif outlines stand on the baseline, with the font's kerning and without what it lacks", () => {
  const { GLYPHS, KERN } = serifTables({ b: "AV 水" }) as Record<string, { value: any }>
  assert.deepEqual(Object.keys(GLYPHS.value.b), [" ", "A", "V"])
  assert.equal(GLYPHS.value.b[" "][1], "")
  // With y growing downward from the baseline, the top of the A lies at a negative y.
  assert.match(GLYPHS.value.b.A[1], / -6\d\d/)
  assert.ok(KERN.value.b.AV < -50)
})
