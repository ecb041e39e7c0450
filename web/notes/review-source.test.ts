/*
 * Checks the hand-off and geometry helpers by calling them directly, with a plain object in the
 * place of browser storage. The brief is taken apart as one line of words followed by a JSON list.
 * The notice test depends on its order of calls, because the module under test remembers the
 * announced paths between them.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { AGENT_INTENT_RULE } from "../../service/notes/handoff-texts.ts"
import { filmOf, noteAt } from "../editor/editor-film.fixture.ts"
import { t } from "../text/i18n.ts"
import { agentBrief, contentBox, normalizeRect } from "./review.ts"
import { displayPath, externalRemotionSource, takeOpenReviewNotice } from "./review-source.ts"

test("a brief lists the pending notes, names the real notes file and ends its line with the service's rule", () => {
  const notes = [
    { id: "n1", t: 12.5, note: "两行\n批注", status: "queued" as const },
    noteAt("n2", 3, 3, { status: "done" }),
  ]
  const path = "/home/ada/film/video-review.json"
  const [line, ...list] = agentBrief("w1", notes, filmOf(2), {}, null, { path }).split("\n")
  assert.ok(line.endsWith(`${t("review.sourceIntent")} ${t("review.openFile", { path })} ${AGENT_INTENT_RULE}`))
  // The done note adds no entry, and the line break inside n1's text must stay escaped, or the
  // list would have a fourth line.
  assert.equal(list.length, 3)
  const [{ start, end, scope, location }] = JSON.parse(list.join(""))
  // The note has only `t`, so its start and end both become 12.5.
  assert.deepEqual([start, end, scope, location.scenes[0].file], [12.5, 12.5, "moment", "scenes/s2.tsx"])

  const page = { kind: "html", path: "/site", entry: "index.html" }
  // The pattern has no global flag, so it removes just the first line and leaves the JSON.
  const [entry] = JSON.parse(agentBrief("w1", notes, null, {}, page).replace(/.*\n/, ""))
  assert.deepEqual(
    [entry.sourceHtml, entry.location],
    [page, { path: "/site", entry: "index.html", timestampSeconds: 12.5 }],
  )
  assert.ok(agentBrief("w1", notes.slice(1)).endsWith("\n[]"))
})

test("the index's own source decides whether a work is an outside Remotion project", () => {
  const external = { kind: "remotion", sourceDir: "/film", composition: "Main" }
  assert.equal(externalRemotionSource({ scenes: [{}, { external }] }), external)
  // An `external` on the index itself is taken first and then rejected for its kind, so the
  // scene's record is not reached.
  assert.equal(externalRemotionSource({ external: { kind: "html" }, scenes: [{ external }] }), null)
})

test("a path on screen hides the account and nothing else", () => {
  const shown = { "/Users/ada/a.mp4": "~/a.mp4", "/home/ada": "~", "c:\\Users\\ada\\a.mp4": "~\\a.mp4" }
  for (const [path, expected] of Object.entries(shown)) assert.equal(displayPath(path), expected)
  // These stay whole because an account name has to follow directly after a `Users` or `home`
  // folder at the root.
  for (const path of ["/Users", "/var/Users/ada", "D:\\Data\\Users\\ada"]) assert.equal(displayPath(path), path)
})

test("the notes file is announced once, also without storage", () => {
  const refuse = () => {
    throw new Error("no storage")
  }
  const broken = { getItem: refuse, setItem: refuse }
  const location = { path: "/home/ada/film/video-review.json", notice: true }
  // A fallback without an existing review returns before the path is remembered, so the next call
  // can still announce it.
  assert.equal(takeOpenReviewNotice({ ...location, fallback: true }, broken), "")
  assert.equal(
    takeOpenReviewNotice(location, broken),
    t("review.openProjectNotice", { path: "~/film/video-review.json" }),
  )
  assert.equal(takeOpenReviewNotice(location, broken), "")
  // This needs another path, since the first is already remembered; here the stored "1" alone
  // silences the notice.
  assert.equal(
    takeOpenReviewNotice({ path: "/a.mp4.review.json", notice: true }, { ...broken, getItem: () => "1" }),
    "",
  )
})

test("a rectangle is measured on the picture, without the bars", () => {
  // The height limits the scale: 900 / 1920 = 0.46875, so the width is 506.25 and each side bar
  // (1600 − 506.25) / 2 = 546.875.
  assert.deepEqual(contentBox(1080, 1920, 1600, 900), { left: 546.875, top: 0, width: 506.25, height: 900 })
  const box = { left: 100, top: 0, width: 600, height: 450 }
  const drag = (x1: number, y1: number, x2: number, y2: number) =>
    normalizeRect({ x: x1, y: y1 }, { x: x2, y: y2 }, box)
  // The drag runs backwards and past the box: x 800 is held at 700 and y 500 at 450, while y 100
  // gives 100 / 450 = 0.2222.
  assert.deepEqual(drag(800, 500, 400, 100), [0.5, 0.2222, 0.5, 0.7778])
  assert.deepEqual(drag(160, 45, 166, 49.5), [0.1, 0.1, 0.01, 0.01])
  // Both x values are held at the left edge, which leaves no width; in the next case one pixel of
  // 450 is too little height.
  assert.equal(drag(0, 0, 90, 400), null)
  assert.equal(drag(200, 100, 600, 101), null)
})
