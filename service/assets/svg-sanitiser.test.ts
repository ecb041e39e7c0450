/*
 * Feeds small SVG texts to sanitizeSvg and compares the rewritten markup, the blank flag, the size
 * or the refusal with what is expected. Most cases go through a helper that wraps a fragment in a
 * root and cuts the root's tags off the result, so a row shows just the fragment before and after.
 * Whole documents are passed directly where the root itself or an error is the point. The tests
 * share no changing state, so rows can be added or moved freely.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { sanitizeSvg } from "./svg-sanitiser.ts"

const ROOT = '<svg xmlns="http://www.w3.org/2000/svg">'
/**
 * The slice counts on the root coming back exactly as ROOT. The plain `<svg>` given here has no
 * namespace, so the sanitiser puts one in.
 */
const rebuilt = (content: string) => sanitizeSvg(`<svg>${content}</svg>`).svg.slice(ROOT.length, -"</svg>".length)

test("a drawing stays as it is", () => {
  const drawing = `<defs><linearGradient id="g"><stop stop-color="#f00"/></linearGradient></defs>
<style>.a &gt; .b { fill: url( '#g') }</style><use xlink:href="#g" fill="url(#g)"/>
<text xml:space="preserve">潮 &amp; 汐</text><image href="data:image/png;base64,AA=="/>`
  assert.equal(rebuilt(drawing), drawing)
  // Values come back in double quotes and CDATA as escaped text. Codes 0 and 99999999 lie outside
  // 1 to 0x10ffff, so each turns into U+FFFD.
  assert.equal(
    rebuilt("<text x=1 y='\"'><![CDATA[<a>]]>&#x6f6e;&#0;&#99999999;</text>"),
    '<text x="1" y="&quot;">&lt;a&gt;潮\ufffd\ufffd</text>',
  )
  // Text outside the root, here the byte order mark and "text", is dropped, and so is a second
  // root with its content.
  const around = '\ufeff<?xml version="1.0"?><!-- a --><svg xmlns="urn:x"/>text<svg><g/></svg>'
  assert.equal(sanitizeSvg(around).svg, ROOT.replace(">", "/>"))
})

test("nothing that runs or fetches is left", () => {
  // A dropped element takes its content with it, while a dropped attribute leaves its element
  // standing. Taking `javascript:` out of `urjavascript:l(` leaves `url(`, which a second round
  // turns into `none`. The last row is nested 5000 deep, far beyond the 50 rounds allowed, so the
  // whole style is emptied.
  for (const [given, kept] of [
    ["<script>alert(1)</script><foreignObject><g><rect/></g></foreignObject><g/>", "<g/>"],
    ['<g ONload="a()" inkscape:label="a" xmlns="http://www.w3.org/1999/xhtml" x="java&#115;cript:a"/>', "<g/>"],
    ['<use href="https://a.test/#b" xlink:HREF="data:image/png;base64,AA"/>', "<use/>"],
    ['<image href="data:image/svg+xml;base64,AA"/>', "<image/>"],
    [String.raw`<g fill="url( 'https://a.test')" mask="\75 rl(//a.test)"/>`, "<g/>"],
    ['<g style="fill:url(https://a.test);x:expression (1)"/>', '<g style="fill:none;x:1)"/>'],
    ['<g style="fill:urjavascript:l(https://a.test)"/>', '<g style="fill:none"/>'],
    [String.raw`<g style="fill:\75 rl(//a.test);mask:\5c 75rl(//a.test"/>`, '<g style="fill:none;mask:none"/>'],
    [String.raw`<style>@import "a.css";@\69mport "b.css";g{}</style>`, "<style>g{}</style>"],
    ["<style>g{fill:u<!-- -->r<g/><![CDATA[l(]]>//a.test)}</style>", "<style>g{fill:none}</style>"],
    [`<g style="${"java".repeat(5000)}${"script:".repeat(5000)}"/>`, '<g style=""/>'],
  ]) {
    assert.equal(rebuilt(given), kept)
  }
})

test("a drawing inside a switch or a link stays", () => {
  // Names are compared in lower case but written as given, which is why `textPath` keeps its
  // capital. The inner of two nested links sees a parent already written as `tspan` and becomes
  // one too.
  for (const [given, kept] of [
    [
      '<switch><foreignObject requiredExtensions="urn:x"><p/></foreignObject><g><rect/></g></switch>',
      "<switch><g><rect/></g></switch>",
    ],
    [
      '<A xlink:href="https://a.test" href="#b" onclick="b()" transform="scale(2)" class="c"><rect/></A>',
      '<g transform="scale(2)" class="c"><rect/></g>',
    ],
    ['<text><textPath href="#a">潮</textPath></text>', '<text><textPath href="#a">潮</textPath></text>'],
    ['<text>潮<a href="https://a.test"><a>汐</a></a></text>', "<text>潮<tspan><tspan>汐</tspan></tspan></text>"],
  ]) {
    assert.equal(rebuilt(given), kept)
  }
})

test("a picture is blank when nothing in it shows", () => {
  const blank = [
    "<g/><title>潮汐</title><text> </text>",
    "<defs><path/><text>潮</text></defs>",
    '<use href="sprite.svg#a"/><image/>',
    "<foreignObject><p>潮</p></foreignObject>",
  ]
  // A symbol alone would be blank; the `use` whose reference survives makes the last one count as
  // drawn.
  const drawn = ["<a><path/></a>", "<text><a>潮</a></text>", '<symbol id="a"><path/></symbol><use xlink:href="#a"/>']
  assert.deepEqual(
    [...blank, ...drawn].filter(content => sanitizeSvg(`<svg>${content}</svg>`).isBlank),
    blank,
  )
})

test("what is not well formed is refused, never repaired", () => {
  for (const [text, message] of [
    ['<!DOCTYPE svg [<!ENTITY a "b">]><svg/>', "SVG 不能包含 DOCTYPE 或 ENTITY 声明"],
    ["<svg>1 < 2</svg>", "SVG 语法无效"],
    ["<svg><!-- </svg>", "SVG 语法无效"],
    ["<svg><g></svg>", "SVG 标签未正确闭合"],
    ["<svg><g>", "SVG 需要一个完整的 <svg> 根元素"],
    ["<html><svg/></html>", "SVG 需要一个完整的 <svg> 根元素"],
    ['<svg viewBox="0 0 6000 6000"/>', "图片像素总量不能超过 2000 万"],
  ]) {
    assert.throws(() => sanitizeSvg(text), { message, status: 400 })
  }
  // Whoever brings a large picture learns its size, and one that fits.
  const params = { width: 6000, height: 4000, megapixels: 24, limit: 20, fitting: "5477 × 3651" }
  // 6000 × 4000 is 24 million pixels. The fitting size keeps the 3:2 shape and comes to
  // 19,996,527, just under the limit.
  assert.throws(() => sanitizeSvg('<svg viewBox="0 0 6000 4000"/>'), { errorKey: "IMAGE_OVERSIZED", params })
})

test("the size is the root's, or else the view box's", () => {
  // Names are matched whole, so `stroke-width` is no width. 20.6 rounds to 21, and 0.2 rounds to 0
  // and is raised to 1. Centimetres and unquoted numbers are passed over, which leaves 512.
  for (const [attributes, size] of [
    ['width="100%" viewBox="0, 0, 300, 150"', "300x150"],
    ['stroke-width="9" WIDTH=" 20.6px" height="0.2"', "21x1"],
    ['width="3cm" height=7', "512x512"],
  ]) {
    const { width, height } = sanitizeSvg(`<svg ${attributes}/>`)
    assert.equal(`${width}x${height}`, size)
  }
})
