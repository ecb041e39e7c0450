import assert from "node:assert/strict"
import { test } from "node:test"
import { openTestPage, type TestRequest } from "../../tools/test-page.ts"
import { filmOf, noteAt } from "../editor/editor-film.fixture.ts"

const html = `
  <div style="position:relative;width:800px;height:400px"><div id="overlay" hidden><div></div><p></p></div></div>
  <form hidden>
    <p data-note-where></p><button type="button" data-note-clear>Clear</button>
    ${["visual", "pace", "other"].map(kind => `<input type="radio" name="noteKind" value="${kind}">`).join("")}
    <textarea data-note-text></textarea><button type="button" data-note-cancel>Cancel</button>
    <p data-note-status></p><button type="submit">Save</button>
  </form>
  <section hidden>
    <p data-review-count></p><button data-review-copy>Copy</button><p data-review-status></p>
    <textarea data-review-manual hidden></textarea><ol></ol>
  </section>`

/**
 * A square picture in an 800 by 400 player covers 400 by 400 pixels, with bars of 200 at the left
 * and right. `copy` rejects on purpose, which leads the last step to the manual text box.
 */
const script = `
  import { createReviewer } from "/review.js"
  const size = { videoWidth: 1000, videoHeight: 1000, clientWidth: 800, clientHeight: 400 }
  window.video = Object.assign(new EventTarget(), size, { currentTime: 1, pause() {} })
  window.film = ${JSON.stringify(filmOf(2))}
  const [overlay, form, list, panel] = ["#overlay", "form", "ol", "section"].map(name => document.querySelector(name))
  window.reviewer = createReviewer({
    video, overlay, form, list, panel,
    async api(url, options) {
      const answer = await (await fetch(url, options)).json()
      if (answer.error) throw new Error(answer.error)
      return answer
    },
    copy: () => Promise.reject(new Error("refused")),
    onSeek: seconds => (video.currentTime = seconds),
  })`

test("a note is drawn on the frame, saved at the second try, listed and briefed", async t => {
  const stored = noteAt("n1", 15, 15, { note: "<img src=x>", status: "done" })
  const saves: TestRequest["body"][] = []
  // `push` returns the new length, so the first save gets the error and the second gets its own
  // body back as the stored note.
  const { page, problems, close } = await openTestPage({
    html,
    script,
    answers: {
      "GET /api/jobs/a/review": { notes: [noteAt("n7", 1)] },
      "GET /api/jobs/b/review": { notes: [stored] },
      "POST /api/jobs/b/review": ({ body }: TestRequest) =>
        saves.push(body) === 1 ? { error: "disk full" } : { ...body, id: "n2", status: "open" },
      "POST /api/jobs/b/review/n1": ({ body }: TestRequest) => ({ ...stored, ...body }),
    },
  })
  t.after(close)
  const kind = () => page.locator(":checked").inputValue()
  // Both loads start at once. The answer for "a" arrives for a work that is no longer loaded, so
  // n7 must not show up in the list.
  await page.evaluate(`Promise.all([reviewer.load("a", film), reviewer.load("b", film)]).then(reviewer.start)`)
  assert.deepEqual(await page.locator(".note-text").allTextContents(), ["<img src=x>"])
  // The one listed note is done, which leaves nothing to copy.
  assert.deepEqual([await page.isDisabled("[data-review-copy]"), await kind()], [true, "other"])

  await page.keyboard.type("Lar")
  // Loading the same work again in mid-sentence must keep the draft: "Lar" and the later "ger" are
  // saved as "Larger".
  await page.evaluate(`reviewer.load("b", film).then(reviewer.start)`)
  await page.mouse.move(400, 100)
  await page.mouse.down()
  // The pointer leaves the picture, whose right edge is at 600. The rectangle is therefore (400 −
  // 200) / 400 = 0.5 from the left and 200 / 400 = 0.5 wide.
  await page.mouse.move(700, 200)
  await page.mouse.up()
  // A click without a drag must leave the drawn rectangle as it is.
  await page.mouse.click(300, 300)
  assert.equal(await kind(), "visual")
  await page.keyboard.type("ger")
  // The note's place follows the player: 4 seconds lies in sentence s1-2, which runs from 3.5 to
  // 6.
  await page.evaluate(`video.currentTime = 4; video.dispatchEvent(new Event("seeked"))`)
  await page.click("[type=submit]")
  await page.getByText("disk full").waitFor()
  await page.click("[type=submit]")
  await page.locator("form").waitFor({ state: "hidden" })
  const place = { start: 3.5, end: 6, t: 3.5, scope: "sentence", sceneId: "s1", sentenceId: "s1-2" }
  assert.deepEqual(saves[1], { ...place, rect: [0.5, 0.25, 0.5, 0.25], kind: "visual", note: "Larger" })
  assert.deepEqual(await page.locator(".review-rect").boundingBox(), { x: 400, y: 100, width: 200, height: 100 })

  await page.getByText("Reopen").click()
  await page.getByText("2 notes, 2 open").waitFor()
  await page.locator("[data-note-jump]").last().click()
  // The last item is n1 at 15 seconds although n2 was added later, and the jump aims at the middle
  // of frame 450.
  assert.equal(await page.evaluate("video.currentTime"), 450.5 / 30)
  await page.click("[data-review-copy]")
  assert.match(await page.locator("[data-review-manual]:visible").inputValue(), /"note":"Larger"/)
  assert.deepEqual(problems, [])
})
