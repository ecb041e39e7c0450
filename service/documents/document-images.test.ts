/*
 * Checks which pictures of a Markdown or HTML document are copied into a work folder, and which
 * are passed over. The top of the file lays out a document folder with good, oversized, linked and
 * foreign files, and a helper writes a document into it and takes the snapshot. The tests share
 * these folders, and the root is removed after the last of them.
 */
import assert from "node:assert/strict"
import { mkdirSync, mkdtempSync, readdirSync, rmSync, symlinkSync, truncateSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { after, test } from "node:test"
import { snapshotDocumentImages } from "./document-images.ts"

const root = mkdtempSync(join(tmpdir(), "sorvane-images-"))
const folder = join(root, "document")
after(() => rmSync(root, { recursive: true }))

mkdirSync(join(folder, "图"), { recursive: true })
for (const name of [
  "document/图/a b.PNG",
  "document/b.svg",
  "document/large.png",
  "document/notes.txt",
  "secret.png",
]) {
  writeFileSync(join(root, name), name)
}
// Stretches the file to one byte over the 20 MiB limit.
truncateSync(join(folder, "large.png"), 20 * 1024 * 1024 + 1)
// The link has a picture's name and lies in the folder, but its target is outside.
symlinkSync("../secret.png", join(folder, "linked.png"))

async function copied(name: string, text: string): Promise<string[]> {
  writeFileSync(join(folder, name), text)
  return snapshotDocumentImages(join(folder, name), join(root, "work"))
}

test("a document's own pictures are kept, and nothing else", async () => {
  const sources = [
    "图/a%20b.PNG?v=1",
    "./图/a%20b.PNG",
    "b.svg#x",
    "large.png",
    "gone.png",
    "notes.txt",
    "../secret.png",
    "linked.png",
  ]
  // "%E0.png" is a broken percent escape, on which decodeURIComponent throws.
  const elsewhere = ["https://example.com/b.svg", "//example.com/b.svg", "data:image/png;base64,AA", "%E0.png", ""]
  const all = [...sources, ...elsewhere]
  // Two spellings of the first picture resolve to one path, which is therefore listed once.
  const kept = [join("图", "a b.PNG"), "b.svg"]
  assert.deepEqual(
    await copied("a.md", all.map(source => `文 ![图](${source}) ![](<${source}> "题")`).join("\n")),
    kept,
  )
  assert.deepEqual(readdirSync(join(root, "work")).sort(), ["b.svg", "图"])
  assert.deepEqual(await copied("a.HTM", all.map(source => `<p><img src="${source}">`).join("")), kept)
  assert.deepEqual(await copied("a.txt", "![](b.svg)"), [])
})

test("a document with many pictures keeps the first 24", async () => {
  const names = Array.from({ length: 30 }, (_, index) => `${index}.png`)
  for (const name of names) writeFileSync(join(folder, name), name)
  assert.deepEqual(await copied("many.md", names.map(name => `![](${name})`).join("")), names.slice(0, 24))
})
