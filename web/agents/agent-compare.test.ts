/*
 * Checks when the before/after comparison shows and when it stays closed, once with storage that
 * keeps its entries and once with storage that throws on every access. Each new comparison object
 * over the same map plays a reloaded page, so whatever it still knows has come through storage and
 * not through its own memory.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { createAgentComparison } from "./agent-compare.ts"

const changed = (changeId: string) => ({ id: "w", beforeRef: { source: "agent" as const, ref: "0123", changeId } })
const context = { jobId: "w", active: true, live: { comparisonJobId: "w", refresh: async () => "hot" } }

test("a closed comparison stays closed over a reload, until the next change or an explicit look", () => {
  const kept = new Map<string, string>()
  const storage = { getItem: (key: string) => kept.get(key) ?? null, setItem: kept.set.bind(kept) }
  const afterReload = () => createAgentComparison({ storage })
  // Without the source "agent" there is no key, so nothing is offered for comparison.
  assert.equal(afterReload().visible({ id: "w", beforeRef: { ref: "0123", changeId: "one" } }, context), false)
  afterReload().dismiss(changed("one"))
  assert.equal(afterReload().visible(changed("one"), context), false)
  assert.equal(afterReload().visible(changed("two"), context), true)
  afterReload().reveal(changed("one"))
  assert.equal(afterReload().visible(changed("one"), context), true)
})

test("without storage closing still holds, and two returns share one refresh", async () => {
  // assert.fail throws, so this passes only while the comparison catches what storage throws.
  const refuse = () => assert.fail("storage is off")
  const comparison = createAgentComparison({ storage: { getItem: refuse, setItem: refuse } })
  assert.equal(comparison.visible(changed("one"), context), true)
  comparison.dismiss(changed("one"))
  assert.equal(comparison.visible(changed("one"), context), false)

  let refreshes = 0
  const live = { viewing: "before" as const, refresh: async () => ++refreshes }
  // The second call comes before the first refresh has settled and must get the same promise.
  await Promise.all([comparison.restore(live), comparison.restore(live)])
  assert.equal(refreshes, 1)
})
