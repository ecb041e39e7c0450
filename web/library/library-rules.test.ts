import assert from "node:assert/strict"
import { readFileSync } from "node:fs"
import { join } from "node:path"
import { test } from "node:test"
import { appDir } from "../../service/base/disk/paths.ts"
import { sampleEntries } from "../../service/scenes/catalog/catalog.ts"
import { renderRecipeMarkdown } from "../samples/recipe-markdown.ts"
import { isPlaybackEnd, localizedGroups, localizedReel, localizeSample } from "../samples/sample-locale.ts"
import { matchesSampleQuery } from "../samples/sample-search.ts"
import * as columns from "./columns.ts"
import { groupSamples, shownGroups } from "./grid/sample-groups.ts"
import { COLUMNS, SAMPLES } from "./library.fixture.ts"
import { durationClock, fitFor } from "./sample-labels.ts"
import { createTutorial, type TutorialCallbacks } from "./tutorial.ts"

// Each pair is a source and its whole markup, so a change in spacing or nesting fails as well.
// Links with a script address, or with // or /\ in front, keep their text and lose the address,
// and an address with a space stays plain text. One to six # give h4, and seven are ordinary text.
test("a recipe's Markdown never passes markup or an unsafe address on", () => {
  const link = (to: string) => `<p><a href="${to}" target="_blank" rel="noopener noreferrer">a</a></p>`
  const cases = [
    ["<script> & 'x'", "<p>&lt;script&gt; &amp; &#39;x&#39;</p>"],
    ["[a](javascript:alert`1`) [b](//x.test) [c](/\\x.test) [d](/a b)", "<p>a b c [d](/a b)</p>"],
    ['[a](HTTPS://x.test/"b)', link("HTTPS://x.test/&quot;b")],
    ["[a](../b)", link("../b")],
    ["`**a**` **b*c**", "<p><code>**a**</code> **b*c**</p>"],
    ["- a\r\n1) b\r2. c\ntext\nmore", "<ul><li>a</li></ul>\n<ol><li>b</li><li>c</li></ol>\n<p>text\nmore</p>"],
    ["# a\n## b #\n####### c\n#d", "<h4>a</h4>\n<h4>b #</h4>\n<p>####### c\n#d</p>"],
    ["a\n```ts\n<b>\n\n- c", "<p>a</p>\n<pre><code>&lt;b&gt;\n\n- c</code></pre>"],
    [undefined, ""],
  ]
  for (const [markdown, markup] of cases) assert.equal(renderRecipeMarkdown(markdown), markup)
})

test("browsing narrows by language and hides hidden samples; a search finds them all", () => {
  const groups = groupSamples(SAMPLES, [])
  // Gives the ids that were left out, so each expectation below names only what is hidden.
  const missing = (options: object) => {
    const shown = localizedGroups(groups, { locale: "fr", browse: true, ...options }).map(({ id }) => id)
    return groups.map(({ id }) => id).filter(id => !shown.includes(id))
  }
  // A query of blanks counts as none, so both samples stay hidden. showAll brings back S097, which
  // only its language had kept out, but not S098; a real query finds both.
  assert.deepEqual(missing({ query: " " }), ["S097", "S098"])
  assert.deepEqual(missing({ showAll: true }), ["S098"])
  assert.deepEqual(missing({ query: "s" }), [])
  // There is no French text or cover, so the English title is taken. The English cover is null,
  // and the sample's own "/zh" is used.
  const { title, cover } = localizeSample({ ...SAMPLES[0], cover: "/zh", covers: { en: null } }, "fr")
  assert.deepEqual([title, cover], ["A cup of tea", "/zh"])
  assert.deepEqual(localizedReel(SAMPLES, ["S005"], "zh-Hant"), ["S001", "S097"])
  // Full-width letters and the wide space match their plain forms. Every word has to be found:
  // "tea" alone isn't enough when the second word is missing.
  assert.ok(matchesSampleQuery(SAMPLES[0], "ＴＥＡ　001 故事"))
  assert.ok(!matchesSampleQuery(SAMPLES[0], "tea 诗词"))
})

test("the recommended order is the reel's, then the kind's; cards count uses and seconds as people do", () => {
  // The first and last sample share a kind, so only the reel can put S003 in front of S000. The
  // two in between show the order of the kinds.
  const samples = ["其他", "旧内置组件", "上线样片", "其他"].map((kind, at) => ({ no: `S00${at}`, title: "", kind }))
  const filters = {
    scenario: "all",
    cat: "all",
    ratio: "all",
    voice: "all",
    tpl: null,
    q: "",
    showAll: true,
    sort: "?",
  }
  const order = shownGroups(groupSamples(samples, ["S003"]), filters).map(({ id }) => id)
  assert.deepEqual(order, ["S003", "S002", "S001", "S000"])
  // T01 and T02 both name "a", which is listed once. T09 has no uses and adds nothing, and "d"
  // falls out because three is the limit.
  const uses = new Map(Object.entries({ T01: ["a", "b", "d"], T02: ["a", "c"] }))
  assert.deepEqual(fitFor([{ no: "T01" }, { no: "T09" }, { no: "T02" }], uses), ["a", "b", "c"])
  // Seconds are rounded before they are split into minutes: 119.6 becomes 120 and so 2:00, never
  // 1:60.
  assert.deepEqual([119.6, 59.4].map(durationClock), ["2:00", "0:59"])
})

test("only the last frame of the expected film is a natural end", () => {
  // 10 seconds at 30 frames make 300 frames, counted from 0, so the last is 299. Each change below
  // breaks one condition alone.
  const end = { kind: "ended", naturalEnd: true, playing: false, frame: 299, durationInFrames: 300, fps: 30 }
  assert.ok(isPlaybackEnd(end, 10, 30))
  for (const change of [{ frame: 298 }, { fps: 25 }, { naturalEnd: false }, { durationInFrames: 301 }]) {
    assert.ok(!isPlaybackEnd({ ...end, ...change }, 10, 30), JSON.stringify(change))
  }
})

test("the shipped columns are valid, and a faulty document names every fault", async () => {
  const shipped = JSON.parse(readFileSync(join(appDir(), "templates/samples/columns.json"), "utf8"))
  assert.deepEqual(columns.validateColumns(shipped, await sampleEntries()), [])
  const titles = { zh: "甲", en: "A" }
  const series = [
    { id: "first", titles, episodes: [] },
    { id: "b", titles: { zh: "乙" }, episodes: ["S001", "S900"] },
  ]
  // One call reports the faults of the column, its series and their episodes, in the document's
  // order. The added column reuses a key, a series id and an episode that the fixture already has.
  assert.deepEqual(
    columns.validateColumns({ version: 1, columns: [...COLUMNS, { key: "tea", titles, series }] }, SAMPLES),
    [
      "Invalid/duplicate column: tea",
      "Invalid/duplicate series: first",
      "first: missing episodes",
      "b: missing zh/en titles",
      "Duplicate episode: S001",
      "Unknown episode: S900",
    ],
  )
})

test("episodes close up, run on into the next series, and resume where one is still shown", () => {
  const [column] = columns.filterColumns(COLUMNS, SAMPLES, "en")
  assert.deepEqual(
    column.series[0].episodes.map(({ no, episode }) => `${episode} ${no}`),
    ["1 S001", "2 S003"],
  )
  // S003 is the last one shown in its series, so the next comes from the following series. Back
  // from the very first there is none.
  assert.equal(columns.nextEpisode(column, "first", "S003")?.episode.no, "S005")
  assert.equal(columns.nextEpisode(column, "first", "S001", -1), null)
  // Each stored field is checked by itself: a wrong autoplay falls back to true, a number is
  // dropped from `watched`, and `later` goes because its time is text. The valid entry survives.
  const stored = {
    autoplay: "no",
    watched: [1],
    last: { first: { no: "S097", at: 9 }, later: { no: "S006", at: "x" } },
  }
  const read = columns.readColumnMemory({ getItem: () => JSON.stringify(stored), setItem() {} })
  assert.deepEqual(read, { autoplay: true, watched: [], last: { first: stored.last.first } })
  // An episode counts as watched only beyond 80 percent: 8 of 10 seconds isn't enough, 8.01 is.
  const memory = columns.recordColumnWatch(read, "later", "S007", 8, 10, 1)
  assert.deepEqual(memory.watched, [])
  assert.deepEqual(columns.recordColumnWatch(memory, "later", "S007", 8.01, 10).watched, ["S007"])
  // The remembered S097 isn't among the episodes shown for English, so S007 from the other series
  // is resumed.
  assert.equal(columns.resumeEpisode(column, memory)?.episode.no, "S007")
})

test("the introduction opens once, and saves that it was seen once, or again after a refusal", async () => {
  const log: string[] = []
  const note = (name: string) => () => void log.push(name)
  let callbacks!: TutorialCallbacks
  let refusals = 1
  const tutorial = createTutorial({
    prepare: async () => ({ sample: 0, work: 0 }),
    play: (_, given) => {
      callbacks = given
    },
    // The first call is refused and every later one is logged, so a second save would show up as
    // another "saved".
    saveSeen: async () => (refusals-- > 0 ? Promise.reject(new Error("refused")) : log.push("saved")),
    copy() {},
    onError: note("refused"),
    ui: {
      begin: note("begin"),
      clear: note("clear"),
      playing: note("playing"),
      complete: note("complete"),
      error() {},
    },
  })
  const request = { locale: "en", tutorial: { en: "S100" } }
  // Two openings at once give a single "begin". The refused save is tried again on closing, and
  // the late callbacks after that add nothing to the log.
  await Promise.all([tutorial.open(request), tutorial.open(request)])
  await callbacks.onEnded()
  await tutorial.close()
  await callbacks.onEnded()
  await callbacks.onClose()
  assert.deepEqual(log, ["begin", "complete", "refused", "clear", "saved"])
})
