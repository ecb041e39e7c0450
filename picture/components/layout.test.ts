/*
 * Checks the rectangles of the picture against numbers worked out by hand, first for the plain
 * layout and then for the one that publishing platforms narrow. Sizes and captions are passed in
 * as literals, and the tests depend on no order or shared state.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { platformSceneLayout } from "../platform-layout.ts"
import { captionBand, getAspect, intersects, type Rect, sceneLayout } from "./layout.ts"

const wide = { width: 1920, height: 1080 }
const tall = { width: 1080, height: 1920 }
const caption = (text: string, startFrame: number, endFrame: number) => ({ text, startFrame, endFrame })
/**
 * Rounds to thousandths of a pixel, so that floating-point noise cannot fail an exact comparison.
 */
const edges = ({ left, top, right, bottom }: Rect) =>
  [left, top, right, bottom].map(edge => Math.round(edge * 1000) / 1000)

test("the caption band holds the largest block of captions shown at once", () => {
  // One line at 1080p puts the top at 1080 - 76 - 28 - 2 - 40.8 = 933.2, and a second line lifts
  // it by 40.8 to 892.4. With a presenter the right edge is 1728, because the transition box
  // reaches further than the plain one.
  const cases: [string, Rect, number[]][] = [
    ["no captions", captionBand(wide), [153.6, 933.2, 1766.4, 1010]],
    ["presenter", captionBand(wide, [], true), [153.6, 933.2, 1728, 1010]],
    ["50 wide characters wrap", captionBand(wide, [caption("字".repeat(50), 0, 9)]), [153.6, 892.4, 1766.4, 1010]],
    ["shown together", captionBand(wide, [caption("a", 0, 9), caption("b", 8, 20)]), [153.6, 892.4, 1766.4, 1010]],
    ["one after another", captionBand(wide, [caption("a", 0, 9), caption("b", 9, 20)]), [153.6, 933.2, 1766.4, 1010]],
    ["empty last line", captionBand(wide, [caption("a\n", 0, 9)]), [153.6, 892.4, 1766.4, 1010]],
    ["same pixels at 720p", captionBand({ width: 1280, height: 720 }), [102.4, 573.2, 1177.6, 650]],
    ["portrait", captionBand(tall, [caption("a\nb\nc", 0, 9)], true), [64.8, 1603.2, 1015.2, 1833.6]],
  ]
  for (const [name, band, expected] of cases) assert.deepEqual(edges(band), expected, name)
})

test("content ends above the captions, inside margins where they are given", () => {
  // The safe area alone would end at 1026; the band's top less the gap of 16 gives 917.2.
  assert.deepEqual(edges(sceneLayout(wide).content), [96, 54, 1824, 917.2])
  assert.deepEqual(edges(sceneLayout(wide, { top: 0.1 }).content), [96, 108, 1824, 917.2])
  assert.deepEqual(edges(sceneLayout(tall).content), [64.8, 86.4, 1015.2, 1587.2])
})

test("a publishing platform narrows the layout and moves the captions up", () => {
  for (const platform of ["douyin", "channels", "xiaohongshu", "bilibili"]) {
    for (const size of [wide, tall]) {
      const base = sceneLayout(size)
      const { safeArea, captionBand: band, content } = platformSceneLayout({ ...size, platform })
      assert.ok(safeArea.right < base.safeArea.right || safeArea.bottom < base.safeArea.bottom, platform)
      assert.equal(band.bottom, safeArea.bottom)
      // The band is moved, not resized; the tolerance absorbs rounding from the subtractions.
      assert.ok(Math.abs(band.bottom - band.top - (base.captionBand.bottom - base.captionBand.top)) < 1e-6)
      assert.equal(content.bottom, band.top - 16)
    }
  }
  // Square frames and the generic platform keep the plain layout.
  const square = { width: 1080, height: 1080 }
  assert.deepEqual(platformSceneLayout({ ...square, platform: "douyin" }), sceneLayout(square))
  assert.deepEqual(platformSceneLayout({ ...tall, platform: "generic" }), sceneLayout(tall))
})

test("aspects change strictly above 1.15, and edges that touch do not intersect", () => {
  assert.deepEqual([getAspect(1242, 1080), getAspect(1243, 1080)], ["square", "landscape"])
  assert.deepEqual([getAspect(1080, 1242), getAspect(1080, 1243)], ["square", "portrait"])
  const box = { left: 0, top: 0, right: 10, bottom: 10 }
  // An overlap of 0.01 pixel still counts as touching, while 0.1 does not.
  assert.equal(intersects(box, { ...box, left: 9.99, right: 20 }), false)
  assert.equal(intersects(box, { ...box, left: 9.9, right: 20 }), true)
})
