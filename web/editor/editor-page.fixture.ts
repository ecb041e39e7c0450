// The selection editor in the real browser, with the least of a work page around it.
import assert from "node:assert/strict"
import type { TestContext } from "node:test"
import type { TimelineIndex } from "../../contracts/film/timeline-index.ts"
import { openTestPage, type TestRequest } from "../../tools/test-page.ts"
import type { Note } from "../notes/review-note.ts"
import type { SelectionEditor } from "./selection-editor.ts"

/**
 * These names exist only inside the browser page, where the script below puts them on `window`.
 * The declaration lets callbacks given to `page.evaluate` use them with types; in the test process
 * itself they have no value.
 */
declare global {
  const editor: SelectionEditor
  /** What the editor has asked of the page. `clipboard` null refuses a copy. */
  const host: {
    position: number
    clipboard: string | null
    themes: { theme: object }[]
    line?: unknown[]
    mark?: unknown
    film: TimelineIndex
  }
}

const html = `<section class="work" id="projectView"><section class="timeline"></section><aside class="inspector"></aside></section>`

/**
 * Film and notes enter the script as JSON literals, so the page works on its own copies. Each
 * callback writes what it was handed into `host`, where a test can read it afterwards. A seek is
 * stored and reported back to the editor in the same step, so the playhead follows without a
 * player.
 */
const scriptFor = (film: TimelineIndex, notes: Note[]) => `
  import { createSelectionEditor } from "/selection-editor.js"
  import { isTypingTarget } from "/timeline-strip.js"
  const film = ${JSON.stringify(film)}
  window.host = { position: 0, clipboard: "", themes: [], film }
  window.editor = createSelectionEditor(
    { inspector: document.querySelector(".inspector"), timeline: document.querySelector(".timeline") },
    {
      jobId: "w1",
      index: film,
      storyboard: { scenes: film.scenes.map(({ id, title, props }) => ({ id, title, props })) },
      async api(url, options) {
        const answer = await (await fetch(url, options)).json()
        if (answer.error) throw new Error(answer.error)
        return answer
      },
      async copy(text) {
        if (host.clipboard === null) throw new Error("refused")
        host.clipboard = text
      },
      getPosition: () => host.position,
      onSeek: seconds => editor.reportPosition((host.position = seconds)),
      getBaseTheme: () => ({ background: "#102030", accent: "#FFAA00", text: "white", muted: "#888888" }),
      getPalettes: () => [{ id: "sea", name: "<i>Sea</i>", theme: { background: "#001122", accent: "#00CCFF" } }],
      onNarration: ({ sceneId, order }, text) => (host.line = [sceneId, order, text]),
      onMark: rect => (host.mark = rect ?? null),
      onRangeThemes: list => (host.themes = list),
    },
  )
  editor.setNotes(${JSON.stringify(notes)})
  document.addEventListener("keydown", event => {
    if (event.defaultPrevented || isTypingTarget(event.target)) return
    if (editor.shortcut(event.key.toLowerCase(), event.shiftKey, event)) event.preventDefault()
  })`

export async function openEditor(t: TestContext, film: TimelineIndex, notes: Note[] = []) {
  /** `before` runs ahead of every change; what it returns is the answer. */
  const service: { before?: () => unknown } = {}
  // Ids of new notes go on from the given ones: with two notes at the start, the first one posted
  // becomes `n3`.
  let count = notes.length
  // A nullish result of `before` falls through to the default answer, which lays the request's
  // body over the note. The given note is not altered, so a second change starts again from its
  // first state.
  const change = (note?: Note) => async (request: TestRequest) =>
    (await service.before?.()) ?? { ...(note ?? { id: `n${++count}`, status: "open" }), ...request.body }
  // Only notes given at the start get a route for changes; one posted during the test has none
  // here.
  const answers = {
    "GET /api/jobs/w1/review": { notes, openReview: { path: "/home/ada/<b>film/video-review.json", notice: true } },
    "POST /api/jobs/w1/review": change(),
    "POST /api/jobs/w1/review-batch": { text: "", ids: [], review: { notes } },
    ...Object.fromEntries(notes.map(note => [`POST /api/jobs/w1/review/${note.id}`, change(note)])),
  }
  const { page, requests, problems, close } = await openTestPage({ script: scriptFor(film, notes), html, answers })
  // The page is closed before the check, so a problem that turns up while closing fails the test
  // too.
  t.after(async () => {
    await close()
    assert.deepEqual(problems, [])
  })

  const part = (name: string) => page.locator(`[data-zr="${name}"]`)
  return {
    page,
    part,
    service,
    // The list is filtered anew at each call and holds the bodies only, in the order of
    // `requests`.
    posted: () => requests.filter(({ method }) => method === "POST").map(({ body }) => body),
    selection: () => page.evaluate(() => editor.selection),
    // Gives undefined when the focused element carries no `data-zr`, as the bare body does.
    focused: () => page.evaluate(() => (document.activeElement as HTMLElement).dataset.zr),
    // Waits for the message and does not read it at once, so it also suits answers that arrive
    // later.
    said: (text: RegExp) => part("editor-message").filter({ hasText: text }).waitFor(),
  }
}
