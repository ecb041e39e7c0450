/*
 * Drives the timeline with real mouse and key events in a browser page and checks what the editor
 * then reports as its selection, focus and fields. Each test opens its own page through the
 * fixture with a made-up film and notes, so none depends on another. Within a test the steps build
 * on each other: a later expectation often rests on the selection, text or zoom that an earlier
 * step left behind.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import type { Locator } from "playwright-core"
import { filmOf, noteAt } from "./editor-film.fixture.ts"
import { openEditor } from "./editor-page.fixture.ts"

/**
 * An element that is not visible has no box; failing here names the cause better than a later
 * error on null would.
 */
const boxOf = async (element: Locator) => (await element.boundingBox()) ?? assert.fail("not shown")

test("a drag draws a range, snaps, and redraws nothing but the range", async t => {
  const { page, part, selection } = await openEditor(t, filmOf(3), [noteAt("n1", 1, 2)])
  const ruler = await boxOf(part("timeline-ruler"))
  // The film of three scenes lasts 32 seconds over the ruler's width, so second 15 lies at 15/32,
  // about 47 % across. Moving in three steps gives a drag several move events and not a single
  // jump.
  const moveTo = (seconds: number) => page.mouse.move(ruler.x + (ruler.width * seconds) / 32, ruler.y + 2, { steps: 3 })

  // Pressing and releasing on the spot is a click: it seeks but must not start a range. The
  // tolerance covers the rounding to whole pixels.
  await moveTo(15)
  await page.mouse.down()
  await page.mouse.up()
  assert.equal((await selection()).scope, "scene")
  assert.ok(Math.abs((await page.evaluate(() => host.position)) - 15) < 0.1)

  await moveTo(25)
  await page.mouse.down()
  // The observer starts after the press, so it sees only what the drag itself changes. The handle
  // keeps pointing at the array in the page, which goes on filling until it is read below.
  const changes = await page.evaluateHandle(() => {
    const outside: string[] = []
    new MutationObserver(records => {
      for (const { target } of records) {
        if (!(target as Element).matches(".timeline, .timeline-selection, .timeline-selection *"))
          outside.push(target.nodeName)
      }
    }).observe(document.body, { subtree: true, childList: true, attributes: true })
    return outside
  })
  await moveTo(13.6)
  assert.equal(await part("snap-label").textContent(), "Snaps to start of line 2")
  // Read before the button is released, since a finished range may redraw other parts.
  assert.deepEqual(await changes.jsonValue(), [])
  await page.mouse.up()
  assert.equal((await selection()).start, 13.5)

  // Typed without a click into any field; the check at the end shows that the words reached the
  // note field and outlived the next drag.
  await page.keyboard.type("Too slow")
  await part("handle-end").hover()
  await page.mouse.down()
  // The end is pulled far to the left of the start. It stops there, so the range becomes empty at
  // 13.5 and its ends do not change places.
  await moveTo(2)
  await page.mouse.up()
  assert.deepEqual(await selection(), { start: 13.5, end: 13.5, scope: "range" })
  assert.equal(await part("note-input").inputValue(), "Too slow")
})

test("the keyboard selects, steps through notes and types a boundary", async t => {
  const { page, part, selection, focused } = await openEditor(t, filmOf(3), [noteAt("n1", 21), noteAt("n2", 21)])
  const press = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key)
  }

  await press("ArrowLeft", "ArrowRight", "ArrowRight")
  assert.equal((await selection()).sentenceId, "s1-2")
  await press("]", "o")
  // The selection has turned from a sentence into a range: it keeps its scene and has no
  // `sentenceId` any more.
  assert.deepEqual(await selection(), { start: 3.5, end: 6.5, scope: "range", sceneId: "s1" })
  // Every key so far was meant for the film, and so is the next.
  assert.equal(await focused(), undefined)
  await press("a")
  await page.keyboard.type("Slower")
  // Escape empties the note field, and undo must bring back both the words and the focus.
  await press("Escape")
  assert.equal(await part("note-input").inputValue(), "")
  await press("Control+z")
  assert.deepEqual([await part("note-input").inputValue(), await focused()], ["Slower", "note-input"])
  await press("Escape")

  await part("boundary-start").focus()
  await press("Enter")
  assert.equal(await part("boundary-start-input").inputValue(), "0:03.500")
  // A time that is refused leaves a message on the timeline, and the boundary can be opened again
  // from the keyboard.
  await page.keyboard.type("1:65")
  await press("Enter")
  assert.match(await part("timeline-message").innerText(), /inside the video/)
  await press("Space")
  await page.keyboard.type("0:06:13f")
  // New notes arrive while a time is being typed. The field has to survive that redraw with its
  // text and focus, or the keys that follow would go elsewhere.
  await page.evaluate(() => editor.setNotes(editor.notes))
  await press("ArrowUp", "ArrowUp", "ArrowDown", "Enter")
  await press("ArrowRight")
  assert.deepEqual([(await selection()).start, await focused()], [6.4, "boundary-start"])

  // Both notes start at second 21, so stepping by time alone would never reach the second one.
  await press("}", "}")
  assert.equal(await part("existing-note").inputValue(), "Note n2")
  await part("timeline-shortcuts").click()
  // Escape closes the open help and nothing more: the selection stays at 21.
  await press("Escape")
  assert.deepEqual([await part("timeline-shortcuts-help").isHidden(), (await selection()).start], [true, 21])

  // The markup is still there to be clicked after `destroy`, but neither a click nor a shortcut
  // may change the selection.
  await page.evaluate(() => editor.destroy())
  await part("scene-block").first().click()
  assert.deepEqual([await page.evaluate(() => editor.shortcut("s")), (await selection()).start], [false, 21])
})

test("a zoom keeps the blocks and is followed by the overview", async t => {
  const { page, part } = await openEditor(t, filmOf(60), [noteAt("n1", 5), noteAt("n2", 5), noteAt("n3", 4, 6)])
  // However many notes lie on one stretch, the player above keeps its place.
  const { height } = await boxOf(part("timeline-scroll"))
  await page.evaluate(() => editor.setNotes([]))
  assert.equal((await boxOf(part("timeline-scroll"))).height, height)
  // The offset as a share of the whole canvas, which makes it comparable with positions on the
  // overview.
  const scrolled = () => part("timeline-scroll").evaluate(area => area.scrollLeft / area.scrollWidth)
  assert.ok(await part("timeline-overview").isHidden())

  // Holds on to the element itself. If zooming drew the blocks anew, this one would no longer be
  // connected to the page.
  const block = await part("sentence-block").first().elementHandle()
  await part("timeline-zoom").fill("7")
  assert.equal(await part("timeline-ruler").locator("span").nth(1).textContent(), "0:10")
  assert.ok(await block?.evaluate(element => element.isConnected))

  const overview = await boxOf(part("timeline-overview"))
  await page.mouse.click(overview.x + overview.width * 0.75, overview.y + 2)
  // A click centres the window on its point. At zoom 7 the window is 1/7 wide, so its left edge
  // lies 1/14 before 0.75, at about 0.679.
  assert.ok(Math.abs((await scrolled()) - (0.75 - 1 / 14)) < 0.005)
  await part("overview-window").press("Home")
  assert.equal(await scrolled(), 0)

  await part("timeline-fit-selection").click()
  await page.setViewportSize({ width: 1920, height: 800 })
  // The canvas follows the new viewport size some time after the call, so the width is polled; the
  // test fails if it never arrives.
  await page.waitForFunction(
    () => Math.abs(Number(document.querySelector(".timeline-canvas")?.clientWidth) - 60_200) < 2,
  )
})
