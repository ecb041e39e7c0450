import assert from "node:assert/strict"
import { mkdtemp, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { after, before, test } from "node:test"
import { enterDataFolder } from "../../../base/disk/scratch.fixture.ts"
import { createFilm } from "../../../scenes/compile/film.fixture.ts"
import { drawSupervised } from "../supervised-film.fixture.ts"

const CALM = "export default ({ frame }) => { debugger\n return <h1>{frame}</h1> }"
const limits = { stallMs: 1000, frameMs: 1000, settleMs: 100 }

let folder: string
before(async () => {
  folder = await mkdtemp(join(tmpdir(), "page-probe-"))
  enterDataFolder(join(folder, "data"))
})
after(() => rm(folder, { recursive: true, force: true }))

const withEffect = (effect: string) => `import { useEffect } from "react"
  export default () => { useEffect(() => { ${effect} }, []); return null }`

const HANGING = {
  "in an effect's clean-up": withEffect("return () => { for (;;) {} }"),
  "in a timer, when the next scene is shown": withEffect(
    `const look = () => { while (document.querySelector("h1")) {} setTimeout(look) }; look()`,
  ),
  "in promises that a message has started": withEffect(
    `const { port1, port2 } = new MessageChannel()
     port1.onmessage = async () => { while (document.querySelector("h1")) await 0; port2.postMessage(0) }
     port2.postMessage(0)`,
  ),
  "for a promise that never settles": `await new Promise(() => {})\nexport default () => null`,
}

for (const [index, [where, tide]] of Object.entries(HANGING).entries()) {
  test(`a scene that hangs ${where} is the one that is stopped`, async () => {
    const { failure } = await drawSupervised(await createFilm(join(folder, `${index}`), { tide, calm: CALM }), limits)
    assert.deepEqual([failure?.code, failure?.sceneId], ["CODE_SCENE_TIMEOUT", "tide"], failure?.message)
  })
}

test("time in which the page gets no processor is not held against its scene", async () => {
  const busy = `export default ({ frame }) => {
    let sum = 0
    if (frame === 3) { console.log("working"); for (let i = 0; i < 2e7; i++) sum += Math.sqrt(i) }
    return <h1>{sum}</h1>
  }`
  let isStarved = false
  const { failure, errors } = await drawSupervised(await createFilm(join(folder, "starved"), { busy }), {
    ...limits,
    onLine(text, { browser }) {
      if (text !== "working" || isStarved) return
      isStarved = true
      process.kill(-browser.pid!, "SIGSTOP")
      setTimeout(() => browser.pid && process.kill(-browser.pid, "SIGCONT"), 2500)
    },
  })
  assert.deepEqual([isStarved, failure, errors], [true, null, []])
})
