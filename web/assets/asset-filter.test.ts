/*
 * Passes three sparse assets through filterLibraryAssets with a table of filters and compares the
 * ids that come back, in order. A second test holds the address and clock helpers to their edge
 * cases. Both work on plain values, without a page or a server.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import type { ShownAsset } from "./asset-context.ts"
import { type AssetFilter, filterLibraryAssets } from "./asset-filter.ts"
import { clockText, mediaAddress } from "./asset-markup.ts"

const use = { jobId: "w", title: "", atSeconds: null }
/**
 * Each record lacks something: "undated" has no date and so sorts last by time, and "song" takes
 * its name from the metadata and has no tags.
 */
const assets: ShownAsset[] = [
  { id: "undated", name: "Zebra", tags: ["cat"], kind: "svg", pinned: true },
  { id: "cat", name: "Cat", tags: ["Red"], folder: "Pets", addedAt: "2026-01-02", usage: [use] },
  { id: "song", metadata: { title: "Aria" }, type: "audio", createdAt: "2026-03-01", usageCount: 2 },
]

test("groups, words, types and sorts choose and order the assets", () => {
  // The query " red  CAT" needs both words, found in cat's tag and name; "undated" has the tag cat
  // but no red. By use, cat's list of one beats none.
  const cases: [AssetFilter, string[]][] = [
    [{}, ["song", "cat", "undated"]],
    [{ query: " red  CAT" }, ["cat"]],
    [{ group: "favorites" }, ["undated"]],
    [{ group: "unfiled", type: "image" }, ["undated"]],
    [{ group: "folder:Pets" }, ["cat"]],
    [{ sort: "name" }, ["song", "cat", "undated"]],
    [{ sort: "used", type: "image" }, ["cat", "undated"]],
  ]
  const found = (filter: AssetFilter) => filterLibraryAssets(assets, filter).map(({ id }) => id)
  for (const [filter, ids] of cases) assert.deepEqual(found(filter), ids, JSON.stringify(filter))
})

test("a file's address is encoded once, and its length is never rounded up", () => {
  // The existing %20 stays as it is, while the bare % becomes %25. The doubled leading slash
  // shrinks to one, as a browser would read two as the start of a host.
  assert.equal(mediaAddress({ id: "a", src: "//files/a%20b/100% #1.png" }), "/files/a%20b/100%25%20%231.png")
  assert.deepEqual([65.9, undefined, -3].map(clockText), ["1:05", "0:00", "0:00"])
})
