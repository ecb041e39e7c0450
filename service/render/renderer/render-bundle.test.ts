/*
 * Exercises the choice between the prebuilt render page and one built from source, on small
 * made-up application folders. Each test starts from a fresh application whose manifest fits both
 * its sources and its page, then changes files to see which reason or result follows. A fake
 * bundler stands in where a build is expected, so nothing is really bundled.
 */
import assert from "node:assert/strict"
import { chmod, cp, mkdir, mkdtemp, readdir, readFile, rm, stat, symlink, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { after, before, beforeEach, test } from "node:test"
import {
  BUNDLE_ROOTS,
  bundleDigest,
  PREBUNDLE_MANIFEST,
  prebundleStatus,
  resolveRenderBundle,
  sourceManifest,
} from "./render-bundle.ts"

let folder: string
let root: string
let prebuilt: string

before(async () => {
  folder = await mkdtemp(join(tmpdir(), "render-bundle-"))
})
after(() => rm(folder, { recursive: true, force: true }))

beforeEach(async () => {
  root = await mkdtemp(join(folder, "app-"))
  // This folder lies outside `BUNDLE_ROOTS`, so changes to the page leave the source hash alone.
  prebuilt = join(root, "desktop/dist/bundle")
  for (const name of BUNDLE_ROOTS) await write(join(root, name, "a.ts"), name)
  await write(join(root, "package.json"), JSON.stringify({ dependencies: { react: "19.3.1" } }))
  await write(join(prebuilt, "index.html"), "<head>")
  await write(join(prebuilt, "pieces/Z.js"), "1")
  await write(join(prebuilt, "pieces/a.js"), "2")
  const { hash: bundleHash } = await bundleDigest(prebuilt)
  // The digest leaves the manifest out, so adding it now doesn't invalidate the hash just taken.
  await write(join(prebuilt, PREBUNDLE_MANIFEST), JSON.stringify({ ...(await sourceManifest(root)), bundleHash }))
})

async function write(file: string, text: string) {
  await mkdir(dirname(file), { recursive: true })
  await writeFile(file, text)
}

test("the fingerprint is the same in the source tree and in the installed application", async () => {
  const installed = await sourceManifest(root)
  // `capabilities` is last in `BUNDLE_ROOTS` but first here, because the entries are sorted by
  // path and not by the order of the roots.
  assert.equal(Object.keys(installed.files)[0], "capabilities/a.ts")
  // These three files are left out in three ways: by full path, by file name and by the `.d.ts`
  // ending.
  await write(join(root, "config/storyboard.schema.json"), "{}")
  await write(join(root, "picture/current-project.json"), "{}")
  await write(join(root, "picture/assets.d.ts"), "")
  const dependencies = { react: "19.3.1", "electron-updater": "6.0.0" }
  await write(join(root, "package.json"), JSON.stringify({ dependencies }))
  assert.equal((await sourceManifest(root)).hash, installed.hash)
  // Only `electron-updater` is taken out of the dependencies before hashing, so one more package
  // changes the fingerprint.
  await write(join(root, "package.json"), JSON.stringify({ dependencies: { ...dependencies, three: "1" } }))
  assert.notEqual((await sourceManifest(root)).hash, installed.hash)
})

test("a prebuilt page is used only while it and its sources are untouched", async () => {
  const status = async () => {
    const found = await prebundleStatus({ root, prebuilt })
    return found.hit ? "hit" : found.reason
  }
  assert.equal(await status(), "hit")
  // The damage piles up from here on. Each new fault is noticed by an earlier check than the one
  // before, so it hides the older faults and the reason changes every time.
  await write(join(prebuilt, "extra.js"), "")
  assert.equal(await status(), "bundle hash mismatch")
  await write(join(root, "picture/a.ts"), "other")
  assert.equal(await status(), "source hash mismatch")
  // The inventory throws on a symlink before any hashes are compared, so this reason replaces the
  // mismatch.
  await symlink(join(root, "package.json"), join(root, "picture/link.json"))
  assert.equal(await status(), "unreadable bundle or source")
  await write(join(prebuilt, PREBUNDLE_MANIFEST), "{")
  assert.equal(await status(), "invalid manifest")
  await rm(prebuilt, { recursive: true })
  assert.equal(await status(), "missing")
})

test("an export gets a copy of the prebuilt page with its own media, or a page built from source", async () => {
  const output = join(root, "out/page")
  const publicRoot = join(root, "media")
  await write(join(publicRoot, "jobs/a/voice.wav"), "")
  // A leftover of an earlier export, which must be gone because the output is cleared before
  // copying.
  await write(join(output, "old.js"), "")
  const warnings: string[] = []
  const request = { root, prebuilt, output, publicRoot, warn: (text: string) => void warnings.push(text) }
  assert.equal(await resolveRenderBundle(request), output)
  assert.deepEqual((await readdir(output)).sort(), ["index.html", "pieces", PREBUNDLE_MANIFEST, "public"].sort())
  assert.deepEqual(await readdir(join(output, "public/jobs/a")), ["voice.wav"])

  // One changed source turns the same request into a miss, which leads to the bundler.
  await write(join(root, "picture/a.ts"), "other")
  const asked: object[] = []
  const bundleImpl = async (options: any) => {
    asked.push(options)
    return { outDir: options.outDir, files: [] }
  }
  assert.equal(await resolveRenderBundle({ ...request, bundleImpl }), output)
  assert.deepEqual(asked, [{ root, entry: "picture/index.tsx", publicDir: publicRoot, outDir: output }])
  // The single entry also shows that the earlier hit warned of nothing.
  assert.deepEqual(warnings, ["Prebuilt Remotion bundle unavailable (source hash mismatch); rebuilding from source."])
})

test("from within the packed archive the page is built in a copy that does not stay", async () => {
  const packed = join(folder, "app.pack")
  await cp(root, packed, { recursive: true })
  await write(join(packed, "node_modules/tool/run"), "#!")
  await write(join(folder, "app.pack.unpacked/node_modules/tool/run"), "#!")
  // The packed twin was written without execute bits. The copy has to take its mode from the
  // unpacked one, 0o755.
  await chmod(join(folder, "app.pack.unpacked/node_modules/tool/run"), 0o755)
  const output = join(folder, "export/page")
  const request = { root: packed, prebuilt: join(folder, "none"), output, publicRoot: folder }
  const failing = resolveRenderBundle({
    ...request,
    async bundleImpl({ root }) {
      // The copy is made beside the output, so for `export/page` it is `export/bundle-source-` and
      // a random ending. A failed assertion in here would reject with another message and so fail
      // the test below.
      assert.match(root, /export\/bundle-source-\w+$/)
      assert.equal(await readFile(join(root, "picture/a.ts"), "utf8"), "picture")
      assert.equal((await stat(join(root, "node_modules/tool/run"))).mode & 0o777, 0o755)
      throw new Error("no bundle today")
    },
  })
  await assert.rejects(failing, { message: "no bundle today" })
  // The parent folder was created for the copy and stays, but the copy is removed even though the
  // build failed.
  assert.deepEqual(await readdir(join(folder, "export")), [])
})
