/*
 * Runs the source inventory against real folders on disk, and the warning and view builders
 * against plain objects. Each inventory test gets its own project folder with one source file, so
 * changes in one do not reach another. The inventory is judged by how its two fingerprints move
 * after an edit and by the codes it fails with. The last test feeds a warning into the view, as a
 * job record would carry it.
 */
import assert from "node:assert/strict"
import { mkdir, mkdtemp, rename, rm, symlink, writeFile } from "node:fs/promises"
import { dirname, join } from "node:path"
import { test } from "node:test"
import { scratchWorkspace } from "../api/http/server.fixture.ts"
import { externalRefreshWarning, externalSourceView, inspectExternalSource } from "./source-state.ts"

const root = scratchWorkspace()

async function project() {
  const dir = await mkdtemp(join(root, "project-"))
  // The text defaults to the name, so files written without a text differ in content.
  const write = async (name: string, text = name) => {
    await mkdir(dirname(join(dir, name)), { recursive: true })
    await writeFile(join(dir, name), text)
  }
  await write("src/a.tsx")
  return { dir, write }
}

test("the hash follows names and bytes of the sources, the signature every touch", async () => {
  const { dir, write } = await project()
  const first = await inspectExternalSource(dir)
  // These cover the ways to be ignored: a folder name at the top or deeper down, a leading dot,
  // and review artifacts. Comparing the whole answer shows that they do not enter the signature
  // either.
  const noSource = ["node_modules/x/i.js", "src/dist/a.js", ".git/HEAD", "video-review.json", "video-review/n1.png"]
  for (const name of noSource) await write(name)
  assert.deepEqual(await inspectExternalSource(dir), first)

  // The same bytes arrive as a new file, the way an editor saves: the hash stays and the signature
  // moves.
  await write("src/.a.tsx.swap", "src/a.tsx")
  await rename(join(dir, "src/.a.tsx.swap"), join(dir, "src/a.tsx"))
  const saved = await inspectExternalSource(dir, first)
  assert.deepEqual([saved.hash === first.hash, saved.signature === first.signature], [true, false])
  // Only the name changes here. The hash takes in each path before the bytes, so it has to differ.
  await rename(join(dir, "src/a.tsx"), join(dir, "src/b.tsx"))
  assert.notEqual((await inspectExternalSource(dir, saved)).hash, first.hash)
})

test("links that leave the folder, go round or lead nowhere fail it", async () => {
  const { dir } = await project()
  // The first target lies above the project, the second is the project itself and would be walked
  // for ever, and the third does not exist. The dangling link keeps its plain ENOENT instead of
  // passing for a save in progress.
  const links = { [root]: "EXTERNAL_SOURCE_UNSAFE", [dir]: "EXTERNAL_SOURCE_UNSAFE", "gone.tsx": "ENOENT" }
  for (const [target, code] of Object.entries(links)) {
    await symlink(target, join(dir, "src/link"))
    await assert.rejects(inspectExternalSource(dir), { code })
    await rm(join(dir, "src/link"))
  }
})

test("an editor's passing files never make the project look lost", async () => {
  const { dir, write } = await project()
  let isSaving = true
  const editor = (async () => {
    // The name with the tilde has no leading dot, so it is listed as source and can vanish between
    // the listing and the read.
    while (isSaving) await write("src/a.tsx~").then(() => rename(join(dir, "src/a.tsx~"), join(dir, "src/a.tsx")))
  })()
  const codes = new Set()
  for (let look = 0; look < 50; look++) await inspectExternalSource(dir).catch(({ code }) => codes.add(code))
  isSaving = false
  await editor
  // Being told to wait is a fair answer during a save. Any other code left in the set, ENOENT
  // above all, fails the test.
  codes.delete("EXTERNAL_SOURCE_WRITING")
  assert.deepEqual([...codes], [])
})

test("a failure becomes a warning of at most eight places, and the view says what that means", () => {
  const errors = Array.from({ length: 12 }, (_, i) => ({ file: "a.tsx", line: i, text: "bad" }))
  const { code, message, details } = externalRefreshWarning({ message: "No", errors, diagnostics: [] })
  assert.deepEqual([code, details.length], ["EXTERNAL_REBUILD_FAILED", 12])
  assert.match(message, /^No\na.tsx: bad\n(a.tsx: \d: bad\n){6}a.tsx: 7: bad$/)

  const refreshWarning = externalRefreshWarning({ code: "ENOENT", message: "gone" })
  const view = (mode?: "copied") => {
    const job = { externalSource: { kind: "remotion", dir: "/film", mode }, external: { projectDir: "/copy" } }
    const { state, watching, sourceDir } = externalSourceView({ ...(job as object), refreshWarning })!
    return [state, watching, sourceDir]
  }
  assert.deepEqual(view(), ["unavailable", true, "/film"])
  assert.deepEqual(view("copied"), ["copied", false, "/copy"])
})
