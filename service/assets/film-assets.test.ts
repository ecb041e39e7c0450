// The store's files as an agent meets them: from the import to the frame that shows them.
import assert from "node:assert/strict"
import { copyFileSync, readFileSync } from "node:fs"
import { join, resolve } from "node:path"
import { test } from "node:test"
import { decode } from "fast-png"
import { boardOf, inProcessAgent, writeCodeFolder } from "../agents/mcp/agent.fixture.ts"
import { scratchWorkspace } from "../api/http/server.fixture.ts"
import { workspaceDir } from "../base/disk/paths.ts"
import { mediaMaker } from "./media.fixture.ts"
import { registerLocalAsset } from "./scene-assets.ts"

/**
 * Everything is made in a scratch workspace, which is also where the frames are read from.
 */
const { make, picture } = mediaMaker(scratchWorkspace())

/**
 * The scene asks for its asset by the slot name "figure", so the storyboard entry in the test must
 * use the same slot.
 */
const SHOWS_FIGURE = `import { assets, Media } from "@quenlomir/scene"
export default input => <Media asset={assets(input).figure} frame={input.frame} />`

/** Which of red, green and blue are lit in the middle of a frame. */
function middleOf(file: string): boolean[] {
  const { data, width, height, channels } = decode(readFileSync(resolve(workspaceDir(), file)))
  // Pixels lie row by row, so the offset is rows times width plus column, times the channels. A
  // 32x18 frame with 4 channels gives (9 * 32 + 16) * 4 = 1216.
  const at = (Math.floor(height / 2) * width + Math.floor(width / 2)) * channels
  // Three levels are taken, so an alpha channel is left out. The threshold allows for colours that
  // encoding has shifted a little; lime still reads as false, true, false.
  return Array.from(data.subarray(at, at + 3), level => level > 200)
}

test("a film compiles with imported music, and shows its picture and its clip", async t => {
  const agent = await inProcessAgent()
  // Registered before anything else can fail, so the agent is closed after a failed assertion too.
  t.after(agent.close)
  const imports = await writeCodeFolder("imports")
  copyFileSync(await picture("green.png", "32x18", "lime"), join(imports, "green.png"))
  copyFileSync(await make("song.mp3", "sine=d=4"), join(imports, "song.mp3"))
  const { assetId } = await agent.call("import_asset", { filePath: "imports/green.png" })
  const { musicFile } = await agent.call("import_music", { filePath: "imports/song.mp3" })
  const recording = await make("blue.mov", "color=blue:s=32x18:d=2")
  // The clip goes straight into the store, not through the agent, and the call returns a scene
  // ready to be put in the storyboard.
  const { scene } = await registerLocalAsset(recording, { name: "clip", kind: "video" })
  const board = boardOf(["tide"])
  const scenes = [
    { ...board.scenes[0], assets: [{ slot: "figure", assetId }] },
    { ...scene, sourceQuote: undefined },
  ]
  const codeDir = await writeCodeFolder("film", { "storyboard.json": { ...board, scenes }, "tide.tsx": SHOWS_FIGURE })

  let job = await agent.call("make_video", { codeDir, settings: { musicFile, narration: false } })
  const { jobId } = job
  // wait_job may answer while the job is still running, so it is asked again. "failed" ends the
  // loop as well, and the assertion then prints the job instead of waiting forever.
  while (!["compiled", "failed"].includes(job.status)) job = await agent.call("wait_job", { jobId })
  assert.equal(job.status, "compiled", JSON.stringify(job))
  const frameAt = async (atSeconds: number) => (await agent.call("preview_scene", { jobId, atSeconds })).framePath
  // The first moment lies in the scene with the green picture, the second in the one with the blue
  // clip.
  assert.deepEqual(middleOf(await frameAt(0.2)), [false, true, false])
  assert.deepEqual(middleOf(await frameAt(1.4)), [false, false, true])
})
