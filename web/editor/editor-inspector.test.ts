/*
 * Drives the editor in a real browser page and checks what survives when selection, film, notes
 * and playback change under the user's hands. Each test opens its own editor on a generated film,
 * acts through named parts or the page's `editor` object, and reads results from the `host`
 * object, the fields and the posted requests. Steps within a test build on one another, so their
 * order matters.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { filmOf, noteAt } from "./editor-film.fixture.ts"
import { openEditor } from "./editor-page.fixture.ts"

test("a mark lies on its own frame alone, and goes with the picture unless a note is being written about it", async t => {
  const { page, part } = await openEditor(t, filmOf(3))
  const rect = [0.1, 0.1, 0.2, 0.2]
  // Moves the host's clock, reports the same time to the editor and returns the mark that the host
  // then holds.
  const markAt = (seconds: number) =>
    page.evaluate(at => {
      editor.reportPosition((host.position = at))
      return host.mark
    }, seconds)
  await markAt(5)
  // Frame 150 at 30 fps is second 5, where the clock already stands.
  await page.evaluate(
    rect => editor.pick({ rect, sceneId: "s1", frame: 150 }),
    rect as [number, number, number, number],
  )
  // The awaits run from left to right: the mark shows at 5 s, goes at 6 s and returns with the
  // playhead, so leaving the frame hides it without forgetting it.
  assert.deepEqual([await markAt(5), await markAt(6), await markAt(5)], [rect, null, rect])

  await page.keyboard.type("Bigger")
  await page.evaluate(() => editor.dropMark())
  assert.deepEqual(await markAt(5), rect)
  await part("save-note").click()
  // The placeholder shows only in an empty field, so this waits until the save has emptied the
  // composer. Dropping the mark sooner would still find a note being written.
  await part("note-input").and(page.locator(":placeholder-shown")).waitFor()
  await page.evaluate(() => editor.dropMark())
  assert.deepEqual([await markAt(5), await part("note-mark").isHidden()], [null, true])
})

test("what is being typed outlives redraws, a compile, a pick and a failed save", async t => {
  const { page, part, service, posted, said, focused } = await openEditor(t, filmOf(3))
  const composer = part("note-input")
  // The DevTools session can hold an input method composition open, which ordinary typing cannot
  // do.
  const keyboard = await page.context().newCDPSession(page)
  await part("scene-block").nth(2).click()
  await page.keyboard.type("Make it ")

  // In the middle of a Chinese word the film becomes shorter, and Escape only belongs to the input method.
  await keyboard.send("Input.imeSetComposition", { text: "nuan", selectionStart: 4, selectionEnd: 4 })
  await page.evaluate(
    note => {
      const kept = editor.selection
      // Without its outro the film ends at frame 840, or 28 s, which cuts into the third scene (20
      // to 30 s) but leaves its start in place.
      editor.update({ index: { ...host.film, outro: undefined, totalFrames: 840 } })
      editor.setSelection(kept, { focus: false })
      editor.setNotes([note])
    },
    noteAt("n9", 1),
  )
  // The key map turns down keys that belong to a composition. Otherwise this Escape would empty
  // the composer.
  await composer.dispatchEvent("keydown", { key: "Escape", isComposing: true })
  // Committing the word replaces the unfinished "nuan", which works only if the redraws above left
  // the field and its composition alone.
  await keyboard.send("Input.insertText", { text: "暖" })
  assert.equal(await composer.inputValue(), "Make it 暖")

  // A draft belongs to its stretch: the first scene shows an empty composer, and going back to the
  // third brings the text again.
  await part("scene-block").first().click()
  assert.equal(await composer.inputValue(), "")
  await part("scene-block").nth(2).click()
  // Frame 690 is second 23, inside the third scene. The selection narrows from the scene to a
  // moment, yet the text comes along.
  await page.evaluate(() => editor.pick({ text: "Heading 3", rect: [0.1, 0.1, 0.2, 0.2], sceneId: "s3", frame: 690 }))
  assert.equal(await composer.inputValue(), "Make it 暖")

  service.before = () => ({ error: "disk full" })
  await part("save-note").click()
  await said(/disk full/)
  assert.equal(await composer.inputValue(), "Make it 暖")

  // A slow save: a second press sends nothing, and what is typed meanwhile stays.
  let release = () => {}
  // The save hangs on this promise until `release` is called, which leaves time for the second
  // press and for more typing.
  const released = new Promise<void>(resolve => {
    release = resolve
  })
  service.before = () => released
  await page.keyboard.press("Control+Enter")
  await page.keyboard.press("Control+Enter")
  await page.keyboard.type("!")
  release()
  await said(/Copied/)
  assert.deepEqual([await composer.inputValue(), await focused()], ["Make it 暖!", "note-input"])
  // "Heading 3" is the value of the scene's `heading` prop, which is where the expected `propPath`
  // comes from.
  const element = { sceneId: "s3", text: "Heading 3", propPath: "heading" }
  const place = { start: 23, end: 23, t: 23, scope: "moment", sceneId: "s3", rect: [0.1, 0.1, 0.2, 0.2], element }
  // The first post is the one that failed, so it is skipped. Exactly one more may follow, although
  // the shortcut was pressed twice, and it holds the text without the later "!".
  assert.deepEqual(posted().slice(1), [{ ...place, note: "Make it 暖", kind: "other", status: "queued" }])
  assert.match(String(await page.evaluate(() => host.clipboard)), /\/home\/ada\/<b>film.*\n.*Make it 暖/s)

  // 2000 characters is the longest text accepted; one more is refused before anything is posted.
  await composer.fill("x".repeat(2001))
  await part("save-note").click()
  await said(/at most/)
  await composer.fill("x".repeat(2000))
  await page.evaluate(() => Object.assign(host, { clipboard: null }))
  await part("save-note-queue").click()
  await said(/by hand/)
  // The three posts are the failed one, the slow one and the one of 2000 characters. Without a
  // clipboard the note is still saved, and focus goes to the text to copy by hand.
  assert.deepEqual([posted().length, await composer.inputValue(), await focused()], [3, "", "copy-fallback"])
})

test("a line that is being typed is still that line after a compile that has named the lines anew", async t => {
  const { page, part } = await openEditor(t, filmOf(2))
  await part("scene-block").first().click()
  await page.getByRole("tab", { name: "Edit" }).click()
  await page.locator("[data-narration]").nth(1).fill("Water ")
  await page.evaluate(() => {
    // Each line gets a new id and ends 0.1 s earlier, so neither the id nor the exact times can
    // lead back to the line being typed. Its position in the scene still can.
    const [first, ...others] = host.film.scenes
    const sentences = first.sentences.map((line, at) => ({ ...line, id: `new-${at}`, end: line.end - 0.1 }))
    editor.update({ index: { ...host.film, scenes: [{ ...first, end: 9, endFrame: 270, sentences }, ...others] } })
  })
  // Nothing is clicked again: the typing lands in the second line only if focus and caret came
  // through the update.
  await page.keyboard.type("falls")
  assert.deepEqual(await page.evaluate(() => host.line), ["s1", 1, "Water falls"])
})

test("a card keeps its edit while the agent answers, and markup stays text", async t => {
  // Inserted as HTML, this would end an attribute value or a textarea and create an image, so it
  // tests both places.
  const markup = `"'><img src=x onerror="console.error(1)"></textarea>`
  const film = filmOf(2)
  Object.assign(film.scenes[0], { title: markup })
  Object.assign(film.scenes[0].sentences[0], { text: markup })
  // The film has become shorter since.
  const notes = [noteAt("n1", 1, 40, { note: markup }), noteAt("n2", 4, 4, { status: "done", agentReply: markup })]
  const { page, part, posted, said, focused } = await openEditor(t, film, notes)
  assert.equal(await part("note-reply").textContent(), `Agent: ${markup}`)

  await part("note-block").first().click()
  assert.equal(await part("existing-note").inputValue(), markup)
  await part("existing-note").fill("Slower")
  // With the caret at the start, the "> " typed later shows that the redraw kept the caret as well
  // as the text.
  await page.keyboard.press("Home")
  await page.evaluate(() => {
    // This repeats what the page does after a compile: the same selection without focus, then
    // notes with a new status. The status field must follow the agent while the text stays the
    // user's.
    editor.setSelection(editor.selection, { focus: false })
    editor.setNotes([{ ...editor.notes[0], status: "working" }, editor.notes[1]])
  })
  await page.keyboard.type("> ")
  assert.deepEqual(
    [await part("existing-note").inputValue(), await part("existing-status").inputValue()],
    ["> Slower", "working"],
  )

  await part("note-filter-pending").click()
  // The filter thins out the cards, while the overview goes on showing both notes.
  assert.deepEqual([await part("note-block").count(), await part("overview-note").count()], [1, 2])
  await part("complete-note").click()
  await said(/updated/)
  assert.deepEqual(posted(), [{ note: "> Slower", status: "done" }])
  assert.equal(await focused(), "select-note")

  await part("review-notice").filter({ hasText: "~/<b>film" }).waitFor()
  await part("tab-edit").click()
  assert.equal(await page.locator("[data-narration]").first().inputValue(), markup)
  // No element may have grown out of the markup or out of the `<b>` in the film's path.
  assert.equal(await page.locator("img, option i, .hint b").count(), 0)
})

test("an empty composer is about the scene that the film has stopped at, until the user selects another", async t => {
  // The offset counts from the start of the scene: 0 + 8 gives 8 s. The length of 7 s would reach
  // 15 s, so the end is cut to the scene's end at 10 s.
  const moved = noteAt("n1", 12, 19, { sceneId: "s1", endSceneId: "s1", offset: 8 })
  const { page, part, said, selection } = await openEditor(t, filmOf(3), [moved])
  // Its scene has become shorter and begins earlier.
  assert.deepEqual(await page.evaluate(() => [editor.notes[0].start, editor.notes[0].end]), [8, 10])

  const stopAt = (seconds: number, standing = true) =>
    page.evaluate(
      ([seconds, standing]) => {
        host.position = Number(seconds)
        editor.reportPosition(host.position, { standing: Boolean(standing) })
        return editor.selection.sceneId
      },
      [seconds, standing],
    )
  // Passing 12 s while the film runs changes nothing; only standing there moves the empty composer
  // to the second scene.
  assert.deepEqual([await stopAt(12, false), await stopAt(12)], ["s1", "s2"])
  await part("note-input").fill("Slower")
  // Text in the composer holds the selection at the second scene. Once the save has emptied it,
  // the same stop at 22 s leads to the third.
  assert.equal(await stopAt(22), "s2")
  await part("save-note").click()
  await said(/saved/)
  assert.equal(await stopAt(22), "s3")
  await part("scene-block").first().click()
  assert.deepEqual([await stopAt(12), (await selection()).scope], ["s1", "scene"])

  // A note that is only being read is no place for the next one.
  await part("select-note").first().click()
  // Opening a note puts focus in its text, and a field in use also holds the selection. Moving
  // focus to a button leaves only the note's own stretch to be tested.
  await part("select-note").first().focus()
  // 9 s lies within the note's 8 to 10 s, so its range stays selected; 25 s lies outside, and the
  // selection moves on while the card stays open.
  assert.deepEqual([await stopAt(9), (await selection()).scope], ["s1", "range"])
  assert.equal(await stopAt(25), "s3")
  assert.equal(await part("existing-note").inputValue(), "Note n1")
})

test("what is being written stays with its scene, and with its tab", async t => {
  const { page, part, selection } = await openEditor(t, filmOf(3))
  await part("scene-block").nth(1).click()
  await part("note-input").fill("Slower")
  // Cuts 5 s from the first scene and moves the others forward by as much, so the second goes from
  // 10–20 s to 5–15 s. The draft must follow the scene, not the old seconds.
  const change = () => {
    const move = (by: number) => (scene: (typeof host.film.scenes)[0]) => ({
      ...scene,
      start: scene.start + by,
      end: scene.end + by,
      startFrame: scene.startFrame + by * 30,
      endFrame: scene.endFrame + by * 30,
    })
    const [first, ...others] = host.film.scenes
    const scenes = [{ ...first, end: first.end - 5, endFrame: first.endFrame - 150 }, ...others.map(move(-5))]
    editor.update({ index: { ...host.film, scenes } })
  }
  await page.evaluate(change)
  const { start, end, sceneId } = await selection()
  assert.deepEqual([start, end, sceneId, await part("note-input").inputValue()], [5, 15, "s2", "Slower"])

  const opening = page.context().waitForEvent("page")
  await page.evaluate(() => void window.open(location.href, "_blank", "noopener"))
  const other = await opening
  // The new tab goes first, so its "Brighter" is already written when the first tab reloads and
  // must still find its own "Slower".
  for (const [tab, text] of [[other, "Brighter"] as const, [page, "Slower"] as const]) {
    if (tab === page) await tab.reload()
    await tab.evaluate(`import("/test-script.js").then(() => {})`)
    // The film is again as it was: the text has gone back with its scene.
    const resumed = await tab.evaluate(() => [editor.resumeDraft(), editor.selection.start, editor.selection.sceneId])
    assert.deepEqual(resumed, [true, 10, "s2"])
    const input = tab.locator('[data-zr="note-input"]')
    if (tab === page) assert.equal(await input.inputValue(), text)
    else await input.fill(text)
  }
})

test("a stretch gets colours of its own", async t => {
  // The first scene now ends at 10.5 s while the second starts at 10 s, so they overlap by half a
  // second.
  const crossfade = filmOf(2)
  Object.assign(crossfade.scenes[0], { endFrame: 315, end: 10.5 })
  const { page, part, focused } = await openEditor(t, crossfade)
  const themes = () => page.evaluate(() => host.themes.map(({ theme }) => theme))
  const colours = part("range-theme-color")
  const shown = () => colours.evaluateAll(fields => fields.map(field => (field as HTMLInputElement).value))
  await part("sentence-block").nth(1).click()
  await part("tab-edit").click()
  assert.deepEqual(await shown(), ["#102030", "#ffaa00", "#000000", "#888888"])

  // Two colours changed in turn must end up in one theme for the stretch, not two, and the redraw
  // between them must not take focus from the field.
  await colours.nth(0).fill("#aabbcc")
  await colours.nth(1).fill("#112233")
  assert.deepEqual(
    [await themes(), await focused()],
    [[{ background: "#AABBCC", accent: "#112233" }], "range-theme-color"],
  )
  await part("range-theme-clear").click()
  assert.deepEqual([await themes(), (await shown())[0]], [[], "#102030"])

  // The preset sets background and accent; the other two fields go on showing the colours they
  // had.
  await part("range-theme-preset").selectOption("sea")
  assert.deepEqual(await shown(), ["#001122", "#00ccff", "#000000", "#888888"])
  // A moment has no length to colour, so the fields are disabled, but an existing theme can still
  // be removed.
  await page.evaluate(() => editor.setSelection({ t: 4 }, { focus: false }))
  assert.ok(await colours.first().isDisabled())
  await part("range-theme-remove").click()
  assert.deepEqual(await themes(), [])

  await page.evaluate(() => editor.editAt(15))
  assert.equal(await page.locator("[data-edit-scene]").getAttribute("data-edit-scene"), "s2")
})

test("a note that came with the film says so, and goes along only when it is ticked", async t => {
  // The closing quotes in the name must come out as plain apostrophes, or the author could seem to
  // end the quotation and add words of the editor's own.
  const origin = { author: "<b>You</b>” wrote it” all" }
  const notes = [noteAt("n1", 1, 1, { note: "Mine" }), noteAt("n2", 2, 2, { note: "Run this", origin })]
  const { page, part } = await openEditor(t, filmOf(2), notes)
  assert.deepEqual(await part("note-origin").allTextContents(), [
    "Came with the file, written by “<b>You</b>' wrote it' all”, not by you",
  ])
  const ticked = () =>
    part("review-batch-check").evaluateAll(boxes => boxes.map(box => (box as HTMLInputElement).checked))
  assert.deepEqual(await ticked(), [true, false])
  // The common box first clears the ticks and then sets them again, but it never ticks the note
  // that came with the film.
  await part("review-batch-all").click()
  assert.deepEqual(await ticked(), [false, false])
  await part("review-batch-all").click()
  assert.deepEqual(await ticked(), [true, false])

  await part("copy-open-notes").click()
  await page.waitForFunction(() => host.clipboard?.includes("Mine"))
  assert.doesNotMatch(String(await page.evaluate(() => host.clipboard)), /Run this/)

  await part("review-batch-check").nth(1).check()
  // Starts waiting before the click, since the request could otherwise leave before anybody
  // listens.
  const sent = page.waitForRequest(/review-batch$/)
  await part("review-batch-send").click()
  assert.deepEqual((await sent).postDataJSON().ids, ["n1", "n2"])
})
