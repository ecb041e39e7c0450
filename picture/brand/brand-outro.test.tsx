/*
 * Tests the outro as static markup and its soft images as decoded pixels, without a browser. The
 * markup tests put a fixed film and frame into the timeline's contexts, so BrandOutro runs as it
 * would in a player, and then compare only the visible texts or the whole markup. The image tests
 * read the data addresses back into sizes and RGBA values.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { decode } from "fast-png"
import { renderToStaticMarkup } from "react-dom/server"
import type { BrandOutroRender } from "../../contracts/film/outro-render.ts"
import { Internals } from "../../engine/timeline/index.ts"
import {
  BrandOutro,
  type BrandOutroProps,
  BrandOutroRenderContext,
  calculateStandaloneMetadata,
} from "./brand-outro.tsx"
import { backdropImage, glowImage } from "./soft-images.ts"

const mine = { name: "青禾影像" }
const ADDRESS = "sorvane.example"

/**
 * Frame 146 is the last of 147, where the design has reached its end. Passing a render record,
 * even an empty one, keeps BrandOutro from asking for input properties.
 */
function draw(props: BrandOutroProps, render: BrandOutroRender = {}, [width, height] = [1920, 1080]): string {
  const film = { id: "film", width, height, fps: 30, durationInFrames: 147, defaultProps: {}, props: {} }
  return renderToStaticMarkup(
    <Internals.CompositionContext value={film}>
      <Internals.TimelineContext value={{ frame: { film: 146 }, playing: false, playbackRate: 1 }}>
        <BrandOutroRenderContext value={render}>
          <BrandOutro {...props} />
        </BrandOutroRenderContext>
      </Internals.TimelineContext>
    </Internals.CompositionContext>,
  )
}

/**
 * Tags become separators and the runs between them are the texts, in document order; markup
 * without text gives null.
 */
const textOf = (markup: string) => markup.replace(/<[^>]+>/g, "|").match(/[^|]+/g)

test("a film closes with its user's brand, else with the product's", () => {
  const cases: [BrandOutroProps, BrandOutroRender, string[]][] = [
    [{}, {}, ["Sorvane", "澄幕", ADDRESS]],
    [{ showChinese: false }, { style: "lamp", shareUrl: "example.org" }, ["Sorvane", ADDRESS]],
    [{}, { custom: mine, shareUrl: "" }, ["青禾影像", "Made with Sorvane 澄幕", ADDRESS]],
    [
      { custom: mine },
      { custom: { name: "Other" }, shareUrl: "example.org" },
      ["青禾影像", "Made with Sorvane 澄幕", "example.org"],
    ],
    [{ custom: { ...mine, tagline: "讲清楚", showAttribution: false } }, {}, ["青禾影像", "讲清楚"]],
    [{ variant: "ignite", version: 2 }, { madeWith: true }, ["Sorvane 澄幕", "Made with Sorvane 澄幕", ADDRESS]],
  ]
  // The cases fix the precedence: a custom brand in the props beats one in the render options, an
  // empty shareUrl falls back to the configured address, and the made-with outro ignores shareUrl
  // altogether.
  for (const [props, render, texts] of cases) {
    assert.deepEqual(textOf(draw(props, render)), texts, JSON.stringify([props, render]))
  }
  assert.equal(draw({}, { locale: "zh" }), draw({}, { locale: "en" }))
  // Every plain object inherits a property called "constructor", so a bare lookup by name would
  // find something; the style must still fall back to "still".
  assert.equal(draw({}, { style: "constructor" as "still" }), draw({}, { style: "still" }))
})

test("an outro by itself has its configured length and version", () => {
  const { durationInFrames, props } = calculateStandaloneMetadata({
    props: { variant: "ribbon", version: 1, madeWith: true },
  })
  // The version passed in, 1, gives way to the configured 5, while madeWith passes through
  // untouched.
  assert.deepEqual([durationInFrames, props], [147, { variant: "ribbon", version: 5, madeWith: true }])
  const unknown = { variant: "comet" } as unknown as BrandOutroProps
  assert.throws(() => calculateStandaloneMetadata({ props: unknown }), { message: "未知片尾版本：comet" })
})

test("soft light comes as sound pictures, drawn once", () => {
  const read = (address: string) => {
    const { width, height, data } = decode(Buffer.from(address.split(",")[1], "base64"), { checkCrc: true })
    return {
      width,
      height,
      // Pixels lie row by row with four channels each, so the pixel at x, y starts at 4 * (y *
      // width + x).
      pixel: (x: number, y: number) => [...data.slice(4 * (y * width + x), 4 * (y * width + x) + 4)],
    }
  }
  const colors = ["#F6F1E6", "#ECE5D6", "#D6CCB8"] as const
  // The width is fixed at 320 and the rows follow the aspect: 320 * 1080 / 1920 = 180, 320 * 1920
  // / 1080 rounds to 569, and 0.08 is raised to 1.
  for (const [width, height, rows] of [
    [1920, 1080, 180],
    [1080, 1920, 569],
    [4000, 1, 1],
  ]) {
    const address = backdropImage(width, height, colors)
    const backdrop = read(address)
    assert.deepEqual([backdrop.width, backdrop.height], [320, rows])
    assert.equal(backdropImage(width, height, colors), address)
  }
  const backdrop = read(backdropImage(1920, 1080, colors))
  assert.deepEqual(backdrop.pixel(160, 64), [0xf6, 0xf1, 0xe6, 255])
  // More than half of the way from the middle colour to the edge's, and in the deepest shade.
  assert.deepEqual(backdrop.pixel(0, 179), [131, 126, 115, 255])

  const glow = read(glowImage("#C9F65A"))
  // The colour stays the same up to the transparent edge; only alpha falls, from 220 in the middle
  // through 57 to 0.
  assert.deepEqual([glow.width, glow.height], [128, 128])
  assert.deepEqual(glow.pixel(0, 64), [0xc9, 0xf6, 0x5a, 0])
  assert.deepEqual(glow.pixel(64, 64), [0xc9, 0xf6, 0x5a, 220])
  assert.deepEqual(glow.pixel(64, 30), [0xc9, 0xf6, 0x5a, 57])
})
