/*
 * Checks how folder grants are kept, replaced, restored and asked for, using real folders and a
 * real link in a scratch workspace. The helper `open` builds an access object whose bookmarks are
 * plain strings: starting one adds it to the shared list `started`, stopping one takes it out, and
 * the `locked` one cannot be started. Objects opened under the same name share one bookmark file,
 * which is how a second run of the application is played through.
 */
import assert from "node:assert/strict"
import { mkdirSync, statSync, symlinkSync } from "node:fs"
import { join } from "node:path"
import { test } from "node:test"
import { scratchWorkspace } from "../../service/api/http/server.fixture.ts"
import { type Choose, createExternalBookmarkAccess } from "./external-bookmarks.ts"

const root = scratchWorkspace()
/**
 * "Projects-old" begins with the name "Projects", so a comparison of bare text prefixes would
 * wrongly count it as inside.
 */
const [projects, old, inner] = ["Projects", "Projects-old", "Projects/a/b"].map(name => join(root, name))
for (const folder of [old, inner]) mkdirSync(folder, { recursive: true })
symlinkSync(old, join(projects, "link"))

const started: string[] = []
const open = (name: string, locked = "") =>
  createExternalBookmarkAccess({
    mas: true,
    directory: join(root, name),
    startAccessing(bookmark) {
      if (bookmark === locked) return null
      started.push(bookmark)
      return () => void started.splice(started.indexOf(bookmark), 1)
    },
  })
const choice = (folder: string, bookmark: string) => ({ filePaths: [folder], bookmarks: [bookmark] })

test("a grant covers its folder and nothing beside it, and outlives the run", async () => {
  const access = open("kept", "broken")
  for (const bookmark of ["first", "second"]) await access.remember(choice(projects, bookmark))
  // The second grant has replaced the first and stopped it. The broken one fails before anything
  // is stored, so "second" stays in use.
  assert.equal((await access.remember(choice(projects, "broken")))?.warningCode, "EXTERNAL_BOOKMARK_UNAVAILABLE")
  assert.deepEqual(started, ["second"])
  const answers = await Promise.all(
    [inner, old, join(projects, "link"), "Projects"].map(path => access.authorize(path)),
  )
  assert.deepEqual(
    answers.map(({ mode }) => mode),
    ["in-place", "copied", "copied", "copied"],
  )
  assert.deepEqual(await access.authorize(inner, "copied"), { mode: "copied" })
  assert.equal(statSync(join(root, "kept", "external-directory-bookmarks.json")).mode & 0o777, 0o600)
  access.dispose()
  assert.deepEqual(started, [])

  // The stored bookmark is now the locked one, so its folder is reported as failed. The file is
  // left as it was, and the run after that restores it.
  assert.deepEqual(await open("kept", "second").restore(), [projects])
  const next = open("kept")
  assert.deepEqual([await next.restore(), await next.authorize(inner)], [[], { mode: "in-place" }])
})

test("a link asks once for its folder, and fails rather than copying", async () => {
  const access = open("asked")
  const film = join(inner, "film.MP4")
  const proposed: unknown[] = []
  const choosing =
    (folder?: string): Choose =>
    async ({ defaultPath }) => {
      proposed.push(defaultPath)
      return folder ? choice(folder, "grant") : { canceled: true, filePaths: [] }
    }
  // The film does not exist, so its ending decides that the folder around it is proposed.
  await assert.rejects(access.requestPath(film, choosing()), { code: "PREVIEW_ACCESS_DENIED", status: 403 })
  // The chosen folder is granted, but the path asked for does not lie in it.
  await assert.rejects(access.requestPath(inner, choosing(old)), { code: "PREVIEW_BOOKMARK_UNAVAILABLE" })
  await Promise.all([1, 2].map(() => access.requestPath(projects, choosing(projects))))
  await access.requestPath(inner, choosing())
  assert.deepEqual(proposed, [inner, inner, projects])
})
