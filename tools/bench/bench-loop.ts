// How long an agent's edit takes to stand before the user: from the call of `make_video` to the page's "positioned".

import { writeFile } from "node:fs/promises"
import { join } from "node:path"
import type { Page } from "playwright-core"
import { type Agent, writeCodeFolder } from "../../service/agents/mcp/agent.fixture.ts"
import { previewTrace } from "../../service/base/processes/preview-trace.ts"
import { updateSettings } from "../../service/workspace/settings/settings-store.ts"
import { commandAgent, PATIENCE_MS, positionedFor, workWhen } from "../../web/work/loop.fixture.ts"
import { openBrowser } from "../test-page.ts"

/**
 * Twenty scenes of 4 seconds make a film of 80 seconds.
 */
const SCENES = 20
const SCENE_SECONDS = 4
const EDITS = 10
const OPENINGS = 3
const FPS = 30

/**
 * Only the label is filled in here; {frame} stays in the scene as JSX. The heading thus names both
 * the version of the code and the frame, as in "edit3:60", which is what timeEdit() reads back.
 */
const sceneCode = (label: string) => `import { useScene } from "@quenlomir/scene"
export default function Scene(input) {
  const { box } = useScene(input)
  const { frame, theme } = input
  return (
    <div style={{ position: "absolute", inset: 0, background: theme.background, color: theme.text }}>
      <h1 style={{ position: "absolute", left: box.left + frame, top: box.top, fontSize: 120 }}>${label}:{frame}</h1>
    </div>
  )
}
`

type Bench = { agent: Agent; page: Page; jobId: string }

/**
 * A locator searches anew each time it is used, so it also finds text that is drawn later. With a
 * pattern, exact has no effect.
 */
const picture = (page: Page, text: string | RegExp) => page.frameLocator("#liveFrame").getByText(text, { exact: true })

export async function measure(folder: string) {
  Object.assign(process.env, { PXN_WORKSPACE: join(folder, "workspace"), PXN_DATA: join(folder, "data") })
  const agent = await commandAgent()
  const { browser, page } = await openBrowser({})
  page.setDefaultTimeout(PATIENCE_MS)
  try {
    const { jobId } = await agent.call("make_video", { codeDir: await writeWork(), preview: false })
    const bench = { agent, page, jobId }
    const { play } = await checked(bench)
    const openings = []
    // The openings come first, and the last one leaves the page in the opened work. The edits
    // below go on from there without loading it themselves.
    for (let count = 0; count < OPENINGS; count++) openings.push(await timeOpening(bench, new URL(play.url).origin))

    let playerLoads = 0
    // Added after the openings, so their loads do not count. Navigations of frames are reported
    // too, which is how a reload of the player inside the page is noticed.
    page.on("request", request => request.isNavigationRequest() && playerLoads++)
    const edits = []
    // One after the other, since all edits share one page and one job.
    for (let count = 0; count < EDITS; count++) edits.push(await timeEdit(bench, count))
    const figures = {
      edit: spread(edits.map(({ seconds }) => seconds)),
      rightSecond: edits.filter(({ isRight }) => isRight).length,
      playerLoads,
      firstPicture: spread(openings),
    }
    const text = [
      `make_video to positioned, ${SCENES} scenes: ${inWords(figures.edit)}`,
      `${figures.rightSecond} of ${EDITS} at the right second; the player's page was loaded ${playerLoads} times more`,
      `click to first picture: ${inWords(figures.firstPicture)}`,
    ]
    return { figures, text: text.join("\n") }
  } finally {
    await browser.close()
    await agent.close()
  }
}

/** With the settings that a user has who has changed none: narration, music and outro. */
function writeWork(): Promise<string> {
  const ids = Array.from({ length: SCENES }, (_, index) => `scene${index}`)
  const scenes = ids.map((id, index) => ({
    id,
    title: id,
    narration: `This is scene number ${index + 1}.`,
    duration: { mode: "fixed", seconds: SCENE_SECONDS },
    component: { id: "scene.code", params: { module: id } },
  }))
  return writeCodeFolder("film", {
    "storyboard.json": { contractVersion: 3, title: "Twenty scenes", scenes },
    "settings.json": { language: "en" },
    ...Object.fromEntries(ids.map(id => [`${id}.tsx`, sceneCode(id)])),
  })
}

/** As an agent that reads the check of one change before it makes the next. The first check runs every scene. */
const checked = ({ agent, jobId }: Bench) =>
  workWhen(agent, jobId, job => job.verification?.status === "passed", SCENES * PATIENCE_MS)

async function timeOpening({ page, jobId }: Bench, origin: string): Promise<number> {
  await updateSettings({ tutorialSeen: true })
  await page.goto(origin)
  const row = page.locator(`.job-item[data-id="${jobId}"]`)
  await row.waitFor()
  // The wait is set up before the click; set up afterwards, it could miss a request that goes out
  // at once.
  const shown = page.waitForRequest(/\/presentation\?level=presented/)
  const clickedAt = Date.now()
  await row.click()
  await shown
  const seconds = (Date.now() - clickedAt) / 1000
  // Confirms that the first scene really stands in the player. The time is already taken, so this
  // wait is not in the figure.
  await picture(page, /^scene0:/).waitFor()
  return seconds
}

async function timeEdit(bench: Bench, count: number) {
  const { agent, page, jobId } = bench
  // Lets the check of the previous edit finish before the clock starts, so it does not compete
  // with the edit being timed.
  const { editable } = await checked(bench)
  // 7 and 20 have no common factor, so no scene comes twice within 20 edits: 3, 10, 17, 4 and so
  // on. The second asked for is the middle of the scene, for scene 3 it is 3 * 4 + 2 = 14.
  const index = (7 * count + 3) % SCENES
  const atSeconds = index * SCENE_SECONDS + 2
  await writeFile(join(editable.scenesDir, `scene${index}.tsx`), sceneCode(`edit${count}`))

  // Heard from the page: asking the server over and over would slow down what is measured.
  const reported = page.waitForResponse(/\/presentation\?level=positioned/)
  // The clock starts after the file is written and after the wait for the response is set up. It
  // covers the call and the page's report, nothing else.
  const calledAt = Date.now()
  const { focus } = await agent.call("make_video", { jobId, focus: { atSeconds } })
  await reported
  const seconds = (Date.now() - calledAt) / 1000
  previewTrace("bench:positioned", { jobId })

  // It may have begun to play the changed stretch.
  const shown = await picture(page, /^edit\d+:\d+$/).textContent()
  const { presentation } = await workWhen(agent, jobId, positionedFor(focus.requestId))
  // Right means less than half a frame away, about 0.017 s at 30 frames a second, and showing this
  // edit's code. The colon keeps "edit1" from matching a later "edit10".
  const isRight = Math.abs(presentation.actualSeconds - atSeconds) < 0.5 / FPS && shown?.startsWith(`edit${count}:`)
  return { seconds, isRight }
}

/**
 * Ten times give a middle of 4.5, so the entries at 4 and 5 are averaged; three give 1, and the
 * one entry is averaged with itself. The list must not be empty. Sorting makes a copy, so times
 * keeps the order of measuring.
 */
function spread(times: number[]) {
  const sorted = times.toSorted((a, b) => a - b)
  const middle = (sorted.length - 1) / 2
  return { median: (sorted[Math.floor(middle)] + sorted[Math.ceil(middle)]) / 2, worst: Math.max(...times), times }
}

const inWords = ({ median, worst }: ReturnType<typeof spread>) =>
  `median ${median.toFixed(2)} s, worst ${worst.toFixed(2)} s`
