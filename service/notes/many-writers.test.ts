/*
 * Puts several writers on one work's notes at the same time and checks that no note is lost or
 * doubled. The writers are child processes running a bundled fixture, requests to a server opened
 * here, and direct edits of the notes file. Each test makes its own work, lets the writers
 * collide, then compares the texts it expects with the notes read back and with those in the file.
 * The bundle must be built before a child can start, which the `before` hook sees to.
 */
import assert from "node:assert/strict"
import { execFileSync, spawn } from "node:child_process"
import { once } from "node:events"
import { chmodSync, closeSync, cpSync, openSync, readFileSync, symlinkSync, writeFileSync, writeSync } from "node:fs"
import { join } from "node:path"
import { before, test } from "node:test"
import { setTimeout as delay } from "node:timers/promises"
// @ts-expect-error A makers' script without types.
import { buildNode } from "../../tools/esbuild.mjs"
import { openServer } from "../api/http/server.fixture.ts"
import { appDir } from "../base/disk/paths.ts"
import { edit, foreignNote, load, newWork, notesWorkspace, until, videoWork } from "./notes.fixture.ts"
import { readReview } from "./review-notes.ts"
import { readReviewResponse } from "./review-response.ts"

const root = notesWorkspace()
// An installation of its own: the source tree may lie where an unprivileged writer can't reach it.
const installed = join(root, "app")
before(async () => {
  cpSync(join(appDir(), "config"), join(installed, "config"), { recursive: true })
  symlinkSync(join(appDir(), "node_modules"), join(installed, "node_modules"))
  // Node then loads the bundled `.js` files as ES modules.
  writeFileSync(join(installed, "package.json"), '{ "type": "module" }')
  await buildNode(["service/notes/writer.fixture.ts"], join(installed, "dist"), { absWorkingDir: appDir() })
})

function startWriter(...args: string[]) {
  const program = join(installed, "dist/service/notes/writer.fixture.js")
  const child = spawn(process.execPath, [program, ...args], { stdio: ["ignore", "pipe", "inherit"] })
  let printed = ""
  child.stdout.setEncoding("utf8").on("data", text => {
    printed += text
  })
  // `ended` listens from the start, so an early exit isn't missed; it resolves to the exit code
  // and signal. What follows the last newline is dropped, as it's empty or a line still arriving:
  // "a 1\na 2\na" gives "a 1" and "a 2".
  return { child, ended: once(child, "close"), accepted: () => printed.split("\n").slice(0, -1) }
}

const numbered = (name: string, count: number) => Array.from({ length: count }, (_, index) => `${name} ${index + 1}`)
const bodiesIn = (file: string): string[] => load(file).notes.map((note: any) => note.body)

test("the page, two other processes and an editor write at once, and every note stands once", async t => {
  const server = await openServer()
  t.after(server.close)
  const { id, file } = videoWork(join(root, "media/clip.mp4"))
  const post = (note: string) => server.ask(`POST /api/jobs/${id}/review`, { t: 1, note })
  await post("first")
  const writers = ["mcp", "cli"].map(name => startWriter(id, name, "15"))
  // Both processes must be at work before the others join in, or the writes might not overlap.
  await until(() => writers.every(({ accepted }) => accepted().length))

  // Saves in place and in two pieces, and numbers its notes as it sees fit.
  async function editor() {
    for (const body of numbered("editor", 15)) {
      const open = load(file)
      // With n1 to n7 in the file the editor takes n8, an id that another writer may be giving out
      // at the same moment.
      const highest = Math.max(...open.notes.map((note: any) => Number.parseInt(note.id.slice(1), 10)))
      open.notes.push({ ...foreignNote(`n${highest + 1}`, body), mine: body })
      const text = JSON.stringify(open)
      // Opening with "w" empties the file at once, so until the second piece is written others can
      // find it empty or cut off.
      const descriptor = openSync(file, "w")
      for (const piece of [text.slice(0, 300), text.slice(300)]) {
        await delay(5)
        writeSync(descriptor, piece)
      }
      closeSync(descriptor)
      await delay(30)
    }
  }
  await Promise.all([editor(), ...numbered("page", 15).map(post), ...writers.map(({ ended }) => ended)])

  // One note plus four writers with 15 each makes 61. Both sides are sorted because the order in
  // which writers get their turn varies.
  const wanted = ["first", ...["page", "mcp", "cli", "editor"].flatMap(name => numbered(name, 15))].sort()
  const { body } = await server.ask(`GET /api/jobs/${id}/review`)
  assert.deepEqual(body.notes.map(({ note }: any) => note).sort(), wanted)
  assert.deepEqual([bodiesIn(file).sort(), body.openReview.warnings], [wanted, []])
  // The editor's additional field must survive each rewrite of the file by the others.
  assert.equal(load(file).notes.filter((note: any) => note.mine === note.body).length, 15)
  assert.equal((await server.ask("POST /api/jobs/none/review/n1", { status: "done" })).status, 404)
})

test("a writer that is killed costs no note that it had confirmed, and doubles none", async () => {
  const { id, file } = newWork()
  const wanted: string[] = []
  for (let round = 0; round < 8; round++) {
    const { child, ended, accepted } = startWriter(id, `round ${round}`, "1000")
    await until(() => accepted().length)
    // The writer is frozen wherever it happens to be, so the edit can fall between its reading and
    // its writing.
    child.kill("SIGSTOP")
    edit(file, open => open.notes.push(foreignNote(`tool-${round}`, `tool ${round}`)))
    child.kill("SIGCONT")
    // At another point of its work each time.
    await delay(round * 4)
    child.kill("SIGKILL")
    await ended
    // "close" comes after the output has ended, so by now `accepted` holds each full line that was
    // printed.
    wanted.push(...accepted(), `tool ${round}`)
  }
  const notes = (await readReview(id)).notes.map(({ note }) => note)
  // Only missing notes count here: a writer may die after saving a note but before printing it, so
  // there can be more notes than `wanted`.
  assert.deepEqual(
    wanted.filter(note => !notes.includes(note)),
    [],
  )
  assert.equal(new Set(notes).size, notes.length)
  assert.deepEqual(bodiesIn(file), notes)
})

test("beside a source that may not be written, the file stays as it is and the notes go to the data folder", async t => {
  const { id, file } = videoWork(join(root, "locked/clip.mp4"))
  await startWriter(id, "before", "1").ended
  const text = readFileSync(file, "utf8")
  execFileSync("chmod", ["-R", "a+rwX", root])
  // This must follow the recursive chmod, which would make both writable again. The folder is
  // locked too, since a read-only file can still be replaced in a writable folder.
  chmodSync(file, 0o444)
  chmodSync(join(root, "locked"), 0o555)
  t.after(() => chmodSync(join(root, "locked"), 0o755))
  assert.deepEqual(await startWriter(id, "after", "1", "plain").ended, [0, null])
  const { openReview } = await readReviewResponse(id)
  // The fallback file holds the earlier note as well, not just the one that could no longer be
  // written beside the source.
  assert.deepEqual([openReview?.fallback, bodiesIn(openReview!.path!)], [true, ["before 1", "after 1"]])
  assert.equal(readFileSync(file, "utf8"), text)
})
