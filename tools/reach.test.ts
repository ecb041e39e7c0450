/*
 * Checks the answers of `reachOf` against this repository's real files. Five tests serve as
 * samples, and each case pairs a changed path with those it should reach. All cases share one
 * import graph, built once by the first call.
 */
import assert from "node:assert/strict"
import { join } from "node:path"
import { test } from "node:test"
import { pathToFileURL } from "node:url"
import { appDir } from "../service/base/disk/paths.ts"

const { reachOf } = await import(pathToFileURL(join(appDir(), "tools", "reach.mjs")).href)

test("a change reaches the tests that import, start or read it, and not the others", async () => {
  const [pure, page, film, command, bed] = [
    "contracts/board/merge-edits.test.ts",
    "web/home/home.test.ts",
    "templates/samples.test.ts",
    "cli/sorvane.test.ts",
    "service/music/project-music.test.ts",
  ]
  const tests = [pure, page, film, command, bed]
  const isReached = await reachOf(tests)
  const cases: [changed: string, reached: string[]][] = [
    ["package.json", tests],
    ["contracts/board/merge-edits.ts", [pure, page, command]],
    ["web/home/create-view.ts", [page, command]],
    ["web/locales/en/app.json", [page, film, command, bed]],
    ["templates/samples/kids-crow-water/kit.tsx", [page, film, command, bed]],
    ["service/music/music-bed.ts", [page, film, command, bed]],
    ["service/render/sandbox/page/refused-ways.ts", [page, film, command]],
    ["cli/findings.ts", [command]],
  ]
  for (const [changed, reached] of cases) {
    // `filter` keeps the order of `tests`, so each expected list must name its tests in that order
    // to be deeply equal.
    const found = tests.filter(name => isReached(name, changed))
    assert.deepEqual(found, reached, changed)
  }
})
