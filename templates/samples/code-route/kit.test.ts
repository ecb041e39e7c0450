/*
 * Pins the figures that the fixed seed yields for the city and its finished runs, then checks
 * stepping through a run and the queue's order. One more or one fewer random draw in the city's
 * making can shift them all.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { AST, CITYG, DIJ, heap, JAM, jamWeight, mmss, SID, search, stateAt, TID } from "./kit.tsx"

test("the town is the one whose figures the film tells", () => {
  assert.equal(CITYG.nodes.filter(({ alive }) => alive).length, 372)
  assert.equal(CITYG.edges.length, 627)
  // Without a stop at the target the queue runs empty, so 372 settled means that no living place
  // is cut off.
  assert.equal(search(CITYG, SID, TID, { stopAtTarget: false }).settled, 372)
})

test("A* finds the same way as Dijkstra with less work, and another one around the jam", () => {
  const around = search(CITYG, SID, TID, { astar: true, weight: jamWeight })
  // The old route at the new weights: the jammed block counts ninefold, hence 7:00 instead of
  // 4:55.
  const jammed = AST.pathEdges.reduce((sum, e) => sum + jamWeight(e), 0)
  assert.deepEqual(AST.path, DIJ.path)
  assert.deepEqual([DIJ.settled, AST.settled, around.settled], [280, 83, 143])
  assert.deepEqual([AST.minutes, jammed, around.minutes].map(mmss), ["4:55", "7:00", "5:49"])
  assert.equal(AST.pathEdges.includes(JAM.id), true)
  assert.equal(around.pathEdges.includes(JAM.id), false)
})

test("a run is shown after any number of its steps", () => {
  const shown = (k: number) => {
    const { done, frontier } = stateAt(DIJ, k)
    return [done, frontier.map(({ v }) => v)]
  }
  // Clamped to 0, where only the start's own update has step 0.
  assert.deepEqual(shown(-5), [0, [SID]])
  assert.deepEqual(shown(2.7), shown(2))
  assert.equal(stateAt(DIJ, 999).done, 280)
  // Nobody waits who is settled.
  for (const k of [10, 100, 280]) {
    const settled = new Set(DIJ.order.slice(0, k))
    assert.ok(stateAt(DIJ, k).frontier.every(({ v }) => !settled.has(v)))
  }
})

test("of equal keys the first leaves first", () => {
  const queue = heap()
  // The index is the place, the value its key: 1 and 2 tie at 3.
  for (const [v, k] of [5, 3, 3, 1].entries()) queue.push(v, k)
  assert.deepEqual(
    [1, 2, 3, 4, 5].map(() => queue.pop()?.v),
    [3, 1, 2, 0, undefined],
  )
})
