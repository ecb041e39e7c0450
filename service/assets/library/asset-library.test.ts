/*
 * Runs the asset library and the brand kit on real files in a temporary folder, with no mocked
 * file system. Small SVGs, a font and hand-written job files are put beside or into a workspace
 * that is emptied before each test, and the results are checked both in the returned values and on
 * disk. Inode numbers and link counts show whether the library and the store share one file. Stops
 * and failures are imitated by a trash function that throws and by writing an earlier index back.
 * Within a test the steps build on each other, so their order matters.
 */
import assert from "node:assert/strict"
import { execFileSync } from "node:child_process"
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from "node:fs"
import { rename } from "node:fs/promises"
import { tmpdir } from "node:os"
import { basename, dirname, join } from "node:path"
import { after, beforeEach, test } from "node:test"
import { importAsset } from "../assets.ts"
import { pinAsset } from "../scene-assets.ts"
import { deleteLibraryAsset } from "./asset-delete.ts"
import { assetFile, importLibraryAsset, listLibrary, updateLibraryAsset } from "./asset-library.ts"
import { useLibraryAsset } from "./asset-use.ts"
import { getBrand, saveBrand } from "./brand-kit.ts"

const root = mkdtempSync(join(tmpdir(), "sorvane-library-"))
const workspace = join(root, "workspace")
// Has to be set before the first call into the library, so that the tests work in the temporary
// folder and not in a real workspace.
process.env.PXN_WORKSPACE = workspace
// Only the workspace is emptied; the source files lie beside it and serve all the tests.
beforeEach(() => rmSync(workspace, { recursive: true, force: true }))
after(() => rmSync(root, { recursive: true }))

/**
 * Paths are relative to the temporary root. Strings and buffers are written as they are, anything
 * else as JSON, which is how the job files are made.
 */
function put(path: string, content: string | Buffer | object): string {
  const file = join(root, path)
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, typeof content === "string" || Buffer.isBuffer(content) ? content : JSON.stringify(content))
  return file
}
/**
 * The onload attribute gives the import something to remove, so the stored file differs from its
 * source.
 */
const svg = (color: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="8" height="8" onload="x()"><rect width="8" height="8" fill="${color}"/></svg>`
const RED = put("logo.svg", svg("red"))
/**
 * Same file name as RED but other content, which forces a clash of names in one folder.
 */
const BLUE = put("other/logo.svg", svg("blue"))
/**
 * "OTTO" is the signature at the start of an OpenType font with CFF outlines.
 */
const FONT = put("Brand.otf", "OTTO and the rest of a font")
/**
 * Puts the file beside the workspace, where a test can still read it. A later file of the same
 * name replaces the earlier one.
 */
const trash = (file: string) => rename(file, join(root, `trashed ${basename(file)}`))
const names = async () => (await listLibrary()).assets.map(({ folder, file }) => join(folder, file))

test("a content is taken in once, under a safe name of its own", async () => {
  // Both imports start at once on purpose: exactly one may create the asset, and the other must
  // come back as its duplicate.
  const [first, again] = await Promise.all([
    importLibraryAsset(RED, { tags: [" 品牌", "品牌", ""] }, { expect: "image", folder: " Logos " }),
    importLibraryAsset(RED, { favorite: true }, { name: "again" }),
  ])
  // The three tags shrink to one: trimming makes the first two equal, and the empty one is
  // dropped.
  assert.deepEqual([first.duplicate, first.tags, first.metadata.license], [false, ["品牌"], "我自己的"])
  // The second import's star has no effect, because the asset existed already.
  assert.deepEqual([again.duplicate, again.id, again.favorite], [true, first.id, false])
  assert.doesNotMatch(readFileSync(await assetFile(first.id), "utf8"), /onload/)
  const second = await importLibraryAsset(BLUE, {}, { folder: "Logos" })
  // In the expected name the slashes have become hyphens, the leading dots are gone and the text
  // is cut after 72 of the 140 characters. The .txt falls away with the rest, and .otf comes from
  // the font.
  await importLibraryAsset(FONT, {}, { name: `../../${"长".repeat(140)}.txt` })
  assert.deepEqual(await names(), [
    "Logos/logo.svg",
    `Logos/logo-${second.id.slice(-12)}.svg`,
    `-..-${"长".repeat(72)}.otf`,
  ])

  // Each row holds a file, its metadata, the options and the expected message: a font where a
  // picture is expected, an unknown format, a signature with nothing after it, tags that are no
  // list, and a folder outside the library.
  const refused = [
    [FONT, {}, { expect: "image" }, /这个文件是字体/],
    [put("old.woff", "wOFF and more and more"), {}, {}, /无法识别/],
    [put("short.otf", "OTTO"), {}, {}, /字体文件无效/],
    [RED, { tags: "a" }, {}, /标签/],
    [RED, {}, { folder: "../out" }, /文件夹名称无效/],
  ] as const
  for (const [file, metadata, options, message] of refused) {
    await assert.rejects(importLibraryAsset(file, metadata as object, options), { message, status: 400 })
  }
  const moved = await updateLibraryAsset(first.id, { name: "标志", folder: "", metadata: { credit: "我" } })
  // The file on disk is renamed with the asset, so the old path must be gone.
  assert.deepEqual([moved.file, moved.metadata.credit, existsSync(first.path)], ["标志.svg", "我", false])
  // Moving an asset does not create the folder it is moved to.
  await assert.rejects(updateLibraryAsset(first.id, { folder: "none" }), { code: "ENOENT" })
  // The index still holds the old hash, so assetFile must refuse the file.
  writeFileSync(moved.path, "edited by hand")
  await assert.rejects(assetFile(first.id), /与索引不一致/)
})

test("the store's records and loose files are taken over as links, and a bad one is named", async () => {
  // Two imports into the store make two records of the same content, which the library must merge
  // into one asset.
  const [one, other] = [await importAsset(RED), await importAsset(RED)]
  await pinAsset(one.id)
  // A real picture is needed because its format and width are checked below.
  const jpeg = execFileSync("ffmpeg", [
    "-v",
    "error",
    "-f",
    "lavfi",
    "-i",
    "color=s=16x8",
    "-frames:v",
    "1",
    "-f",
    "mjpeg",
    "-",
  ])
  put("workspace/public/assets/photos/sea.jpg", jpeg)
  put("workspace/public/assets/photos/sources.json", [
    { file: "sea.jpg", sourceUrl: "https://a.example", license: "CC0" },
  ])
  const [logo, sea] = (await listLibrary()).assets
  // Both lists are sorted because the order of the aliases is not part of what is tested.
  assert.deepEqual([logo.aliases.sort(), logo.favorite], [[one.id, other.id].sort(), true])
  // Four names for one file: the library's own, one for each of the two records, and the pinned
  // record's second copy.
  assert.equal(statSync(logo.path).nlink, 4)
  assert.deepEqual([sea.format, sea.width, sea.metadata.kind, sea.metadata.license], ["jpeg", 16, "web", "CC0"])
  // Uses the id of the duplicate, so this also checks that an alias leads to the asset. The
  // listing below must not let the old pin set the star again.
  await updateLibraryAsset(other.id, { favorite: false })

  const bad = put("workspace/public/assets/bad.svg", `<!DOCTYPE svg>${svg("red")}`)
  // The error has to name the path, so that the user can find the file that stops the listing.
  await assert.rejects(listLibrary(), { path: "assets/bad.svg" })
  rmSync(bad)
  assert.deepEqual(
    (await listLibrary()).assets.map(({ favorite }) => favorite),
    [false, false],
  )
})

test("a deletion asks first, survives a stop at any step, and leaves the works their copies", async () => {
  const { id, path, legacySrc } = await importLibraryAsset(RED)
  // The work uses the asset in the scene "moon", which the timeline starts at 4.5 seconds; that is
  // where atSeconds in the expected usage comes from.
  put("workspace/jobs/tide/job.json", { title: "潮汐", settings: { sceneAssets: { moon: { assetId: id } } } })
  put("workspace/jobs/tide/storyboard.json", { scenes: [{ id: "sea" }, { id: "moon" }] })
  put("workspace/jobs/tide/timeline.json", { scenes: [{ id: "moon", start: 4.5 }] })
  const usage = [{ jobId: "tide", title: "潮汐", atSeconds: 4.5 }]
  const copy = await useLibraryAsset(id, "tide")
  await assert.rejects(deleteLibraryAsset(id, { trash }), { status: 409, usage })

  const indexFile = join(workspace, "assets", ".index.json")
  let marked = ""
  // Reads the index at the moment the trash is called, which captures the state with the deletion
  // mark already on disk.
  const refusing = async () => {
    marked = readFileSync(indexFile, "utf8")
    throw new Error("no trash here")
  }
  await assert.rejects(deleteLibraryAsset(id, { confirmed: true, trash: refusing }), /no trash/)
  // Imitates a stop after the mark but before the trash: the file is still there, so loading must
  // remove the mark.
  writeFileSync(indexFile, marked)
  assert.equal((await listLibrary()).assets[0].pendingDelete, undefined)
  // Imitates a stop just after the trash: mark set, file gone. Loading must now finish the
  // deletion, including the store's copy, while the work's copy stays.
  writeFileSync(indexFile, marked)
  await trash(path)
  assert.deepEqual(await names(), [])
  assert.deepEqual(readdirSync(dirname(join(workspace, "public", legacySrc!))), [])
  assert.ok(existsSync(copy.path))

  const gone = await importLibraryAsset(BLUE)
  rmSync(gone.path)
  assert.equal((await listLibrary()).assets[0].missing, true)
  await assert.rejects(useLibraryAsset(gone.id, "tide"), { code: "ENOENT" })
  const namesake = await importLibraryAsset(RED)
  // The trash would throw if it were called, so success shows that a missing file is not sent
  // there. No confirmation is needed, as no work uses this asset.
  assert.deepEqual(await deleteLibraryAsset(gone.id, { trash: refusing }), { deleted: true, id: gone.id, usage: [] })
  assert.deepEqual(await names(), [basename(await assetFile(namesake.id))])
})

test("a file that was edited by hand comes back with its original, or is deleted; the edited one is in the trash", async () => {
  const { id, path, legacySrc } = await importLibraryAsset(RED)
  const original = readFileSync(path, "utf8")
  const stored = join(workspace, "public", legacySrc!)
  const trashed = join(root, `trashed ${basename(path)}`)
  // Writing in place changes the shared file, so the store's name sees the edit as well. Removing
  // the file first breaks the link, and the store keeps the original.
  const edits = {
    "in place": () => writeFileSync(path, "edited in place"),
    "as a new file": () => {
      rmSync(path)
      writeFileSync(path, "edited as a new file")
    },
  }
  for (const [way, edit] of Object.entries(edits)) {
    edit()
    const again = await importLibraryAsset(RED, {}, { trash })
    assert.deepEqual([again.duplicate, again.id], [true, id], way)
    assert.equal(readFileSync(await assetFile(id), "utf8"), original, way)
    // Equal inode numbers show that the library and the store share one file again, not two equal
    // copies.
    assert.equal(statSync(stored).ino, statSync(path).ino, way)
    assert.equal(readFileSync(trashed, "utf8"), `edited ${way}`)
  }

  edits["in place"]()
  const refusing = () => Promise.reject(new Error("no trash here"))
  await assert.rejects(importLibraryAsset(RED, {}, { trash: refusing }), /no trash/)
  // When the trash fails, the edit must not be lost: both names still hold the edited text.
  assert.deepEqual(
    [path, stored].map(file => readFileSync(file, "utf8")),
    Array(2).fill("edited in place"),
  )
  // Without confirmation the changed copy in the store blocks the deletion; with it, the edited
  // content is accepted under both names.
  await assert.rejects(deleteLibraryAsset(id, { trash }), /与索引不一致/)
  assert.deepEqual(await deleteLibraryAsset(id, { confirmed: true, trash }), { deleted: true, id, usage: [] })
  assert.deepEqual([readFileSync(trashed, "utf8"), existsSync(stored)], ["edited in place", false])

  const other = await importLibraryAsset(BLUE)
  const separate = join(workspace, "public", other.legacySrc!)
  // Replaces the store's name with an independent file. Confirming covers the names of the
  // library's own file, so this one still stops the deletion and stays untouched.
  rmSync(separate)
  writeFileSync(separate, "a separate copy")
  await assert.rejects(deleteLibraryAsset(other.id, { confirmed: true, trash }), /与索引不一致/)
  assert.equal(readFileSync(separate, "utf8"), "a separate copy")
})

test("an outside project gets the asset in its own public folder, and never through a link", async () => {
  const { id } = await importLibraryAsset(FONT)
  const dir = dirname(put("site/index.html", ""))
  put("workspace/jobs/site/job.json", { externalSource: { kind: "html", dir } })
  const { path, src } = await useLibraryAsset(id, "site")
  // The second use finds the same content in place and returns the same src.
  assert.deepEqual([path, (await useLibraryAsset(id, "site")).src], [join(dir, "public", src), `assets/${id}.otf`])
  // Another file under the asset's name must make the call fail instead of being taken for the
  // asset.
  writeFileSync(path, "theirs")
  await assert.rejects(useLibraryAsset(id, "site"), /同名但不同内容/)
  rmSync(dirname(path), { recursive: true })
  // The folder is now a link leading out of the project, and the call must refuse to write through
  // it.
  symlinkSync(root, dirname(path))
  await assert.rejects(useLibraryAsset(id, "site"), { status: 400 })
})

test("the brand changes piece by piece, and only to what the library holds", async () => {
  const [logo, font] = [(await importLibraryAsset(RED)).id, (await importLibraryAsset(FONT)).id]
  await saveBrand({ logos: { dark: logo }, fonts: [font] })
  // Changes one colour only: the logo saved before stays, and the text colour keeps its default.
  const brand = await saveBrand({ colors: { accent: "#AbCdEf" } })
  assert.deepEqual([brand.logos.dark, brand.colors.accent, brand.colors.text], [logo, "#AbCdEf", "#ffffff"])
  // In order: a font as a logo, an unknown logo slot, a colour of five digits, a picture as a
  // font, and an empty name.
  const wrong = [
    { logos: { light: font } },
    { logos: { wide: logo } },
    { colors: { text: "#fffff" } },
    { fonts: [logo] },
    { name: "" },
  ]
  for (const patch of wrong) await assert.rejects(saveBrand(patch as object), { status: 400 })
  // None of the refused patches may have changed any part of the saved brand.
  assert.deepEqual(await getBrand(), brand)
})
