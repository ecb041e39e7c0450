/*
 * Runs real trial processes to show that processor time, not waiting, limits a trial, and that a
 * joint trial is remembered only if its whole group passed.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { survivesParsing, tryTogether } from "./trial-parse.ts"

const LARGE = `export default [${"{ x: 1 },".repeat(8000)}]`

test("the trial of a large source is limited by the work that it takes, not by how long it had to wait", t => {
  // The 400,000 extra arrays keep the parser busy until the timekeeper, which looks every 20 ms,
  // finds 1 ms exceeded.
  assert.equal(survivesParsing(`${LARGE}\n// heavy`.replace("[", `[${"[1],".repeat(400_000)}`), "tsx", 1), false)

  // As on a machine that has no processor for it.
  const waiting = "Atomics.wait(new Int32Array(new SharedArrayBuffer(4)),0,0,2000)"
  const before = process.env.NODE_OPTIONS ?? ""
  t.after(() => Object.assign(process.env, { NODE_OPTIONS: before }))
  // The trial process inherits this and sleeps 2000 ms before its work, so a limit of 1500 ms by
  // the clock would fail it.
  process.env.NODE_OPTIONS = `--import=data:text/javascript,${encodeURIComponent(waiting)}`
  assert.equal(survivesParsing(LARGE, "tsx", 1500), true)
})

test("sources that survive one trial together need no other, and a fatal one vouches for none", async () => {
  const [first, second, third] = [1, 2, 3].map(number => `${LARGE}\n// ${number}`)
  const fatal = `x = ${"(".repeat(50_000)}`
  await Promise.all([tryTogether([first, second], "tsx"), tryTogether([third, fatal], "tsx")])
  // No trial of its own would pass within this limit.
  assert.equal(survivesParsing(second, "tsx", 0), true)
  assert.equal(survivesParsing(fatal, "tsx"), false)
  assert.equal(survivesParsing(third, "tsx"), true)
})
