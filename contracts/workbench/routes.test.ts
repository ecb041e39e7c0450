/*
 * Checks the route table and the lookup in it, with no server running. The first test counts the
 * rows by method group and by verb, the second sends requests through `matchRoute` and compares
 * the row and the parameters. The expected numbers are written out, so a row that is added, moved
 * to another group or removed needs them changed as well.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { type BridgeMethod, matchRoute, type RouteRequest, routes } from "./routes.ts"

test("the table holds every route once, in its method group", () => {
  const count = (pick: (row: (typeof routes)[number]) => string) => {
    const counts: Record<string, number> = {}
    for (const row of routes) counts[pick(row)] = (counts[pick(row)] ?? 0) + 1
    return counts
  }
  assert.deepEqual(
    count(({ method }) => method),
    { listJobs: 1, settings: 68, cancel: 2, createJob: 7, voices: 1, getJob: 1, render: 4 },
  )
  assert.deepEqual(
    count(({ route }) => route.split(" ")[0]),
    { GET: 26, POST: 56, DELETE: 1, PUT: 1 },
  )
  assert.equal(new Set(routes.map(({ route }) => route)).size, 84)
  assert.equal(new Set(routes.map(({ channel }) => channel)).size, 84)
})

test("a request finds its row, or none", () => {
  // `/api/state` does exist, but in the group `listJobs`, so `getJob` must not find it. The
  // doubled slash leaves an empty id, which no parameter accepts.
  const cases: [BridgeMethod, RouteRequest, string | undefined, Record<string, string>?][] = [
    ["getJob", { url: "/api/jobs/a%20b" }, "GET /api/jobs/:id", { id: "a b" }],
    ["getJob", { url: "/api/state" }, undefined],
    ["settings", { url: "/api/jobs//versions" }, undefined],
    ["settings", { url: "quenlomir://app/api/assets/folders?x=1", method: "post" }, "POST /api/assets/folders", {}],
    [
      "settings",
      { url: "/anything", route: "POST /api/jobs/:id/review/:noteId", params: { id: "w", noteId: "n1" } },
      "POST /api/jobs/:id/review/:noteId",
      { id: "w", noteId: "n1" },
    ],
  ]
  for (const [method, request, route, params] of cases) {
    const match = matchRoute(method, request)
    assert.equal(match?.route, route)
    if (route) assert.deepEqual(match?.params, params)
  }
  assert.throws(() => matchRoute("settings", { url: "https://example.org/api/settings" }), /Invalid API origin/)
})
