/*
 * Tests the comparison of stills and the golden run built on it. Small drawn pictures check how
 * pixels are counted and when a diff picture is written. A second test takes one project through
 * refusal, capture, a spoiled baseline and a render lock, with each step resting on the files the
 * last one left. The final test compares all projects with stored baselines and runs only on
 * Debian 12.
 */
import assert from "node:assert/strict"
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { after, test } from "node:test"
import { lockDir } from "../../service/base/disk/paths.ts"
import { enterDataFolder } from "../../service/base/disk/scratch.fixture.ts"
import { writePng } from "../../service/render/stills/png.ts"
import { comparePngFiles, goldenDir, main, runGolden } from "./golden.ts"

const root = mkdtempSync(join(tmpdir(), "golden-"))
enterDataFolder(join(root, "data"))
after(() => rmSync(root, { recursive: true }))

/** Black, but for the first pixel. */
async function still(name: string, grey: number, width = 10): Promise<string> {
  // Four bytes a pixel and ten rows make width * 40 bytes. Each fourth byte is the opaque alpha,
  // and bytes 0 to 2 carry the grey.
  const data = Uint8Array.from({ length: width * 40 }, (_, i) => (i % 4 === 3 ? 255 : i < 4 ? grey : 0))
  await writePng(join(root, name), { width, height: 10, data })
  return join(root, name)
}

test("stills differ as an eye sees it and byte for byte, but never inside a mask", async () => {
  const baseline = await still("baseline.png", 0)
  const corner = { left: 0, top: 0, right: 1, bottom: 1 }
  // Expected are the perceived count, the exact count and whether a diff picture exists. A grey of
  // 2 differs in bytes only. The wider still counts all its 20 * 10 = 200 pixels and leaves no
  // diff.
  const cases = [
    ["faint", 2, 10, [], [0, 1, true]],
    ["plain", 255, 10, [], [1, 1, true]],
    ["masked", 255, 10, [corner], [0, 0, false]],
    ["wider", 0, 20, [], [200, 200, false]],
  ] as const
  for (const [name, grey, width, masks, expected] of cases) {
    const diff = join(root, `${name}.diff.png`)
    const found = await comparePngFiles(await still(`${name}.png`, grey, width), baseline, diff, [...masks])
    assert.deepEqual([found.differencePixels, found.exactDifferencePixels, existsSync(diff)], expected, name)
  }
})

test("a capture keeps what it has, and a changed picture or a production at work stops the run", async t => {
  // Baselines lie under the application folder and not in the temporary root, so this run takes a
  // key of its own and removes that folder itself.
  process.env.PXN_GOLDEN_ENV = `test-${process.pid}`
  const baselines = goldenDir()
  t.after(() => rmSync(baselines, { recursive: true, force: true }))
  t.mock.method(console, "log", () => {})
  const only = ["captions-square"]
  await assert.rejects(runGolden({ strict: true }), /尚无基线/)
  await assert.rejects(runGolden({ capture: true, only: ["nothing"] }), /未知黄金帧：nothing/)
  await runGolden({ capture: true, only })
  // The baseline from the line before exists, so nothing would be captured, and that is an error
  // without force.
  await assert.rejects(runGolden({ capture: true, only }), /拒绝覆盖/)
  // 270 * 270 pixels of four bytes are 291,600, all zero, so the stored picture no longer matches
  // the rendered one.
  await writePng(join(baselines, "captions-square/100.png"), { width: 270, height: 270, data: new Uint8Array(291_600) })
  assert.equal(await main(["--only", "captions-square"]), 1)
  mkdirSync(lockDir())
  await assert.rejects(runGolden({ only }), /检测到渲染锁/)
  rmSync(lockDir(), { recursive: true })
})

const isDebian12 = existsSync("/etc/os-release") && readFileSync("/etc/os-release", "utf8").includes("bookworm")

test("captions, transitions and outros look as they did", { skip: !isDebian12 && "no baselines" }, async () => {
  process.env.PXN_GOLDEN_ENV = "debian12"
  assert.ok(existsSync(goldenDir()))
  assert.equal(await main([]), 0)
})
