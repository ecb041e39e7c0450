/*
 * Starts a server in a child process, sends it four requests at once, kills it at a random moment
 * and repeats this, looking on the disk each time for what the next session has not cleared away.
 * The same file plays both parts: with ROLE set to "session" it serves and prints its port,
 * otherwise it runs the test. Ids that were answered before a kill are collected over all turns,
 * and at the end each must still have its work. The folders are looked at only once a session has
 * announced its port.
 */
import assert from "node:assert/strict"
import { spawn } from "node:child_process"
import { once } from "node:events"
import { copyFileSync, existsSync, readdirSync, readFileSync } from "node:fs"
import { join } from "node:path"
import { type TestContext, test } from "node:test"
import { setTimeout as delay } from "node:timers/promises"
import { jobsDir, publicJobsDir, uploadsDir } from "../../base/disk/paths.ts"
import { unfinishedDir } from "../../base/processes/unfinished.ts"
import { writeVideo } from "../../outside/video/video.fixture.ts"
import { DOCUMENT, form, openServer, scratchWorkspace } from "./server.fixture.ts"

const KILLS = Number(process.env.KILLS ?? 6)
/** By then a session has answered all that is asked of it here. */
const LONGEST_MS = 700

// The file plays the sessions that are killed too.
if (process.env.ROLE === "session") void openServer({ announce: false }).then(({ port }) => console.log(port))
else tests()

async function startSession(t: TestContext) {
  // An undefined value is left out of the child's environment. With the variable inherited, the
  // child would take itself for a part of the running test suite.
  const env = { ...process.env, NODE_TEST_CONTEXT: undefined, ROLE: "session" }
  const child = spawn(process.execPath, [process.argv[1]], { env, stdio: ["ignore", "pipe", "ignore"] })
  const ended = once(child, "exit")
  // A test that has failed would otherwise wait for it.
  t.after(kill)
  // The exit takes part in the race so that a child that dies before printing does not leave the
  // test waiting. Number ignores the line break that console.log adds to the port.
  const [port] = await Promise.race([once(child.stdout, "data"), ended])
  assert.ok(Number(port), "the session has started")

  /** What it had started may live on for a moment, and holds its output open. */
  async function kill() {
    // Runs again from t.after for a session already killed: the signal then finds no process, and
    // `ended` is already settled.
    child.kill("SIGKILL")
    await ended
    child.stdout.destroy()
  }
  return { kill, origin: `http://127.0.0.1:${Number(port)}` }
}

const namesIn = (folder: string) => (existsSync(folder) ? readdirSync(folder) : [])

/** A work that was cut off has the name of the text that stood in for its source. */
function leavings() {
  // Each work's id with the raw text of its job.json, or "" where the folder has none. Such a
  // folder counts as half made.
  const records = new Map(
    namesIn(jobsDir()).map(id => {
      const record = join(jobsDir(), id, "job.json")
      return [id, existsSync(record) ? readFileSync(record, "utf8") : ""]
    }),
  )
  // An upload belongs to a work if its name occurs anywhere in a record.
  const isNamed = (upload: string) => [...records.values()].some(record => record.includes(upload))
  return {
    works: [...records].filter(([, record]) => !record || JSON.parse(record).title.endsWith(".txt")),
    files: namesIn(publicJobsDir()).filter(id => !records.has(id)),
    uploads: namesIn(uploadsDir()).filter(name => !isNamed(name)),
    // The draft of a note is a temporary file like others.
    notes: namesIn(unfinishedDir()).filter(name => name.endsWith(".json")),
  }
}

const NOTHING = { works: [], files: [], uploads: [], notes: [] }

function tests() {
  const root = scratchWorkspace()

  // The limit grows with the turns: six give 120 000 + 6 × 15 000 = 210 000 ms.
  test("a killed session leaves the next one nothing half made, and all that it had answered", {
    timeout: 120_000 + KILLS * 15_000,
  }, async t => {
    const film = await writeVideo(join(root, "film.mp4"))
    const accepted: string[] = []
    for (let turn = 0; turn < KILLS; turn++) {
      const session = await startSession(t)
      // This session has cleared up after the one killed in the turn before; in the first turn the
      // workspace is simply new.
      assert.deepEqual(leavings(), NOTHING)

      const cut = new AbortController()
      const post = async (path: string, given: FormData | object) => {
        const isForm = given instanceof FormData
        const headers = isForm ? undefined : { "Content-Type": "application/json" }
        const answer = await fetch(session.origin + path, {
          method: "POST",
          signal: cut.signal,
          headers,
          body: isForm ? given : JSON.stringify(given),
        })
        const { jobId, id } = (await answer.json()) as { jobId?: string; id?: string }
        // An answer without an id is kept as text such as "/api/jobs 500". No work has that name,
        // so the last check fails and shows it.
        accepted.push(jobId ?? id ?? `${path} ${answer.status}`)
      }
      const path = join(root, `film-${turn}.mp4`)
      copyFileSync(film, path)
      // The turn's number is added to the film's bytes, so no turn uploads the same content as
      // another. allSettled is needed because requests cut off by the kill reject.
      const settled = Promise.allSettled([
        post("/api/videos/open", form({}, [["file", "film.mp4", new Blob([readFileSync(film), `${turn}`])]])),
        post("/api/jobs", form({}, [["file", "水.md", DOCUMENT]])),
        post("/api/samples/S095/copy", {}),
        post("/api/preview/open", { path }),
      ])
      // Anywhere from 0 to just under 700 ms, so that the kills fall on different steps of the
      // work.
      await delay(Math.random() * LONGEST_MS)
      await session.kill()
      // Ends requests that the death of the server has left open, so that `settled` is sure to
      // come.
      cut.abort()
      await settled
    }
    const last = await startSession(t)
    // Read while the last session still runs, since it has cleared up after the final kill.
    const left = leavings()
    await last.kill()
    assert.deepEqual(left, NOTHING)
    assert.deepEqual(
      accepted.filter(id => !existsSync(join(jobsDir(), id, "job.json"))),
      [],
    )
  })
}
