// A user's own video and project in the real work page, while their files change under it.
import assert from "node:assert/strict"
import { readdir, rename, rm, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { after, test } from "node:test"
import { setTimeout as pause } from "node:timers/promises"
import { scratchWorkspace } from "../../service/api/http/server.fixture.ts"
import { contentsOf, newFolder, newProject, STARTER } from "../../service/outside/remotion/project.fixture.ts"
import { writeVideo } from "../../service/outside/video/video.fixture.ts"
import { openWorkbench } from "../../tools/test-page.ts"

// The server lets go of the workspace before that is removed.
after(() => close())
// Called before the workbench is opened, so that the scratch workspace is in place by then.
scratchWorkspace()
/**
 * The hook above uses close before this line has run. That works because its arrow reads the name
 * only when the tests are over.
 */
const { page, origin, close } = await openWorkbench()
/**
 * Serves as the page's own timeout and as the limit of the hand-written wait in standsAt.
 */
const PATIENCE_MS = 90_000
page.setDefaultTimeout(PATIENCE_MS)

/**
 * A frame locator is looked up at each use, so it keeps working when the page puts a new frame in
 * place of the old.
 */
const player = page.frameLocator("#liveFrame")
/**
 * The path is encoded because it may hold characters such as 成片 or a slash.
 */
const open = (path: string, seconds: number) => page.goto(`${origin}/?path=${encodeURIComponent(path)}&t=${seconds}`)

// The two videos differ in width, 96 against 128, so the checks can tell which one is on show. The
// note is made at second 2, and the return to it is tested from second 0.
test("a video plays, takes a note, and comes back at that note when it was rendered again", async () => {
  const folder = newFolder()
  const file = await writeVideo(join(folder, "成片.mp4"), { seconds: 3 })
  async function standsAt(seconds: number, width: number): Promise<void> {
    // The tenth forgives a position just short of the second: 1.95 counts as 2. A readyState above
    // 1 means the frame at that position is there, not just the size.
    const look = (video: HTMLVideoElement) => [
      video.videoWidth,
      Math.floor(video.currentTime + 0.1),
      video.readyState > 1,
    ]
    // The loop has no condition of its own. It ends by the return, or by the assertion once the
    // deadline has passed.
    for (const deadline = Date.now() + PATIENCE_MS; ; await pause(30)) {
      // The frame is a new one with every session.
      const seen = String(await player.locator("video").evaluate(look).catch(String))
      if (seen === `${width},${seconds},true`) return
      assert.ok(Date.now() < deadline, seen)
    }
  }
  await open(file, 2)
  await page.click("#linkOpen")
  await standsAt(2, 96)
  await page.getByRole("button", { name: "This moment" }).click()
  await page.locator('[data-zr="note-input"]').fill("Too red")
  await page.getByRole("button", { name: "Save note" }).click()
  await page.locator('[data-zr="note-block"]').waitFor()

  // Opened at 0 this time, so that standing at 2 afterwards can only come from the saved note.
  await open(file, 0)
  await standsAt(0, 96)
  // Rendered under another name and then renamed over the old file, so the followed path never
  // holds half a video.
  await rename(await writeVideo(join(folder, "next.mp4"), { seconds: 3, size: "128x72" }), file)
  await standsAt(2, 128)
  // Beside the video only names that begin with its own plus ".review" are allowed, and next.mp4
  // is gone with the rename.
  const others = (await readdir(folder)).filter(name => !name.startsWith("成片.mp4.review"))
  assert.deepEqual(others, ["成片.mp4"])
})

test("a project follows its saves, keeps its picture through a broken one, and outlives its folder as a copy", async () => {
  const dir = newProject()
  const title = join(dir, "src/Title.tsx")
  // Each save starts from the starter text, not from the last save, so saving "first" restores the
  // original file.
  const save = async (word: string) => {
    await writeFile(`${title}~`, String(STARTER["src/Title.tsx"]).replace("first", word))
    await rename(`${title}~`, title)
  }
  const shows = (text: string) => player.getByText(text, { exact: true }).waitFor()
  const says = (text: string | RegExp) => page.locator(".external-source").getByText(text).waitFor()
  // Taken before the project is opened and compared after the last save has restored the title. A
  // file that was left behind or changed in the folder would show as a difference.
  const contents = contentsOf(dir)
  await open(dir, 0.5)
  await page.click("#linkOpen")
  await shows("first 5")
  await says(dir)

  await save("second")
  await shows("second 5")
  // The open brace breaks the source. The panel has to name file and line while the player still
  // shows the picture of the save before.
  await save("{broken")
  await says(/src\/Title\.tsx: 2: /)
  await shows("second 5")
  await page.locator("#projectStage", { hasText: /passed/ }).waitFor()
  await save("first")
  await shows("first 5")
  assert.deepEqual(contentsOf(dir), contents)

  // With the folder gone the panel reports it, and the copy must still play from what the
  // workspace holds.
  await rm(dir, { recursive: true })
  await says("can’t be reached")
  await page.locator('[data-zr="external.copy"]').click()
  await says("no longer follows")
  // Any digit will do after the word here, unlike in the exact checks above.
  await player.getByText(/^first \d/).waitFor()
})
