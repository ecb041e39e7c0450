// What a workbench holds after a long day: edits, compiles and notes, with one page that is never loaded again. Linux only.
import { readdirSync, readFileSync } from "node:fs"
import { mkdir, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { setTimeout as pause } from "node:timers/promises"
import type { Page } from "playwright-core"
import { type Agent, boardOf, SMALL, writeCodeFolder } from "../../service/agents/mcp/agent.fixture.ts"
import { commandAgent, PATIENCE_MS, positionedFor, workWhen } from "../../web/work/loop.fixture.ts"
import { openBrowser } from "../test-page.ts"

/**
 * The rounds after which figures are taken. The largest also sets how many rounds run, so adding
 * 400 here doubles the length of the run.
 */
const LOOKS_AFTER = [10, 50, 100, 150, 200]
/** For what is ended or removed in the background. */
const REST_MS = 5000
const MB = 2 ** 20

/**
 * The label is filled in here, while {frame} has no dollar sign and stays in the scene as JSX, so
 * at frame 12 the heading reads "tide:12".
 */
const sceneCode = (label: string) =>
  `export default ({ frame }) => <h1 style={{ position: "absolute", inset: 0, background: "#fff" }}>${label}:{frame}</h1>\n`

type Bench = { agent: Agent; page: Page; jobId: string; folder: string }

export async function measure(folder: string) {
  const { browser, page } = await openBrowser({})
  page.setDefaultTimeout(PATIENCE_MS)
  // All three lie in the folder of this measurement, which lets look() count what gathers in each.
  // They are set before commandAgent() is called, and TMPDIR is created first because a temporary
  // folder has to exist before it is used.
  const [PXN_WORKSPACE, PXN_DATA, TMPDIR] = ["workspace", "data", "tmp"].map(name => join(folder, name))
  await mkdir(TMPDIR)
  Object.assign(process.env, { PXN_WORKSPACE, PXN_DATA, TMPDIR })
  const agent = await commandAgent()
  try {
    const codeDir = await writeCodeFolder("film", {
      "storyboard.json": boardOf(["tide", "moon"], 1),
      "settings.json": { ...SMALL, fps: 30, narration: false },
      "tide.tsx": sceneCode("tide"),
      "moon.tsx": sceneCode("moon"),
    })
    const { jobId } = await agent.call("make_video", { codeDir, preview: false, focus: { atSeconds: 1.5 } })
    const bench = { agent, page, jobId, folder }
    await page.goto((await checked(bench)).play.open.url)

    const looks = []
    // Counting from 1 makes the round equal to the number of edits done by the time look() runs.
    for (let round = 1; round <= Math.max(...LOOKS_AFTER); round++) {
      await noteAndEdit(bench, round)
      if (LOOKS_AFTER.includes(round)) looks.push({ round, ...(await look(bench)) })
    }
    // The headings are the keys of the first look. The cells line up under them because look()
    // builds its object in the same key order each time.
    const rows = [Object.keys(looks[0]), ...looks.map(Object.values)]
    const text = rows.map(row => row.map(cell => String(cell).padStart(13)).join("")).join("\n")
    return { figures: looks, text }
  } finally {
    await browser.close()
    await agent.close()
  }
}

const checked = ({ agent, jobId }: Bench) => workWhen(agent, jobId, job => job.verification?.status === "passed")

/** The user writes a note and the agent does it. */
async function noteAndEdit(bench: Bench, round: number): Promise<void> {
  const { agent, page, jobId } = bench
  const part = (name: string) => page.locator(`[data-zr="${name}"]`)
  const player = page.frameLocator("#liveFrame")
  await player.locator("[data-picking]").waitFor()
  // Playwright gives the box relative to the main frame's viewport even for an element inside a
  // frame, so page.mouse can use it unchanged. A heading 1000 wide at x = 0 is dragged over from
  // 300 to 700.
  const box = (await player.locator("h1").boundingBox())!
  await page.mouse.move(box.x + 0.3 * box.width, box.y + 0.3 * box.height)
  await page.mouse.down()
  await page.mouse.move(box.x + 0.7 * box.width, box.y + 0.6 * box.height, { steps: 3 })
  await page.mouse.up()
  await part("note-input").fill(`Note ${round}`)
  await part("save-note").click()
  // The exact match keeps "Note 1" from being found in "Note 10". A locator that matches several
  // elements would throw here, hence first().
  await page.getByText(`Note ${round}`, { exact: true }).first().waitFor()

  const { review, editable } = await agent.call("get_job", { jobId, detail: true })
  const notes = review.notes.map(({ id }: { id: string }) => ({ id, status: "done", agentReply: "Done" }))
  await writeFile(join(editable.scenesDir, "moon.tsx"), sceneCode(`edit${round}`))
  const { focus } = await agent.call("make_video", { jobId, notes, focus: { atSeconds: 1.5 } })
  // The request id ties the wait to this very call. With the check awaited as well, the next round
  // starts only when this one has settled.
  await workWhen(agent, jobId, positionedFor(focus.requestId))
  await checked(bench)
}

async function look({ page, folder }: Bench) {
  // The session is detached after reading, so sessions do not add up over the looks. Garbage is
  // collected before the heap is read, otherwise usedSize would include objects that nothing holds
  // any more.
  const session = await page.context().newCDPSession(page)
  await pause(REST_MS)
  await session.send("HeapProfiler.collectGarbage")
  const { usedSize } = await session.send("Runtime.getHeapUsage")
  const { nodes, jsEventListeners } = await session.send("Memory.getDOMCounters")
  await session.detach()

  const server = childrenOf(process.pid).find(pid => proc(pid, "cmdline").includes("sorvane.mjs"))!
  // The tree includes the server itself, so a server without children counts as 1. Memory and open
  // files below are those of the server alone.
  const processes = treeOf(server)
  const entries = (name: string) => readdirSync(join(folder, name), { recursive: true }).length
  return {
    serverMb: Math.round(residentBytes(server) / MB),
    processes: processes.length,
    openFiles: readdirSync(`/proc/${server}/fd`).length,
    temporary: entries("tmp"),
    inData: entries("data"),
    inWorkspace: entries("workspace"),
    pageHeapMb: Math.round(usedSize / MB),
    pageNodes: nodes,
    listeners: jsEventListeners,
  }
}

const proc = (pid: number, file: string) => readFileSync(`/proc/${pid}/${file}`, "utf8")
/**
 * VmRSS is given in units of 1024 bytes: 204800 there becomes 209715200 bytes, which look() shows
 * as 200 MB.
 */
const residentBytes = (pid: number) => 1024 * Number(/VmRSS:\s+(\d+)/.exec(proc(pid, "status"))?.[1])
/**
 * The kernel separates the ids by spaces and leaves one at the end. Without the filter the empty
 * last piece would become process 0.
 */
const childrenOf = (pid: number) => proc(pid, `task/${pid}/children`).split(" ").filter(Boolean).map(Number)
const treeOf = (pid: number): number[] => [pid, ...childrenOf(pid).flatMap(treeOf)]
