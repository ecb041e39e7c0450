/*
 * Reads both icon containers back byte by byte, with short texts in place of PNG data, since the
 * packers use only a picture's length and never look inside it. The same three buffers go into
 * each container, so a wrong length or offset shows up as a cut or shifted text. The second test
 * pins the exact strings of the mark's geometry, so a change in rounding or placement fails here.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { appIconSVG, MARK_PLAY_ORIGIN, playPath, roundedRect } from "../../picture/brand/mark.ts"
import { icnsFile, icoFile } from "./brand-icons.ts"

const pictures = [Buffer.from("small"), Buffer.from("a larger one"), Buffer.from("the largest of all")]

test("icon files hold their pictures where their tables say", () => {
  const icns = icnsFile(["icp4", "ic07", "ic10"].map((type, i) => ({ type, png: pictures[i] })))
  assert.equal(icns.toString("ascii", 0, 4), "icns")
  assert.equal(icns.readUInt32BE(4), icns.length)
  const entries: [string, string][] = []
  // The first entry follows the file's own eight bytes, and each length includes its entry's
  // header: "small" is stored as 13, so the next entry starts at 21.
  for (let at = 8; at < icns.length; at += icns.readUInt32BE(at + 4)) {
    entries.push([icns.toString("ascii", at, at + 4), icns.toString("utf8", at + 8, at + icns.readUInt32BE(at + 4))])
  }
  assert.deepEqual(entries, [
    ["icp4", "small"],
    ["ic07", "a larger one"],
    ["ic10", "the largest of all"],
  ])

  const ico = icoFile([16, 128, 256].map((size, i) => ({ size, png: pictures[i] })))
  assert.deepEqual([...ico.subarray(0, 6)], [0, 0, 1, 0, 3, 0])
  const images = [0, 1, 2].map(i => {
    const entry = ico.subarray(6 + 16 * i, 22 + 16 * i)
    // Offsets count from the start of the file: three images need 6 + 48 bytes of directory, so
    // "small" lies at 54 and the next picture at 59.
    const [length, offset] = [entry.readUInt32LE(8), entry.readUInt32LE(12)]
    return [...entry.subarray(0, 8), ico.toString("utf8", offset, offset + length)]
  })
  assert.deepEqual(images, [
    [16, 16, 0, 0, 1, 0, 32, 0, "small"],
    [128, 128, 0, 0, 1, 0, 32, 0, "a larger one"],
    [0, 0, 0, 0, 1, 0, 32, 0, "the largest of all"],
  ])
})

test("the mark is drawn in short numbers of two decimals", () => {
  assert.equal(playPath(), "M64.5 62.13L84.97 73.5L64.5 84.88Z")
  assert.deepEqual(MARK_PLAY_ORIGIN, { x: 71.66625, y: 73.5 })
  // A radius beyond half the shorter side is cut to that half: 13 / 2 = 6.5.
  assert.equal(roundedRect(0, 0, 40, 13, 99), roundedRect(0, 0, 40, 13, 6.5))
  for (const [platform, flat, place] of [
    ["mac", false, "translate(212.06 188.99) scale(5.93)"],
    ["win", false, "translate(150.91 123.14) scale(7.14)"],
    ["mac", true, "translate(186.52 167.57) scale(6.43)"],
    ["win", true, "translate(120.16 97.34) scale(7.74)"],
  ] as const) {
    const icon = appIconSVG({ platform, flat })
    assert.ok(icon.includes(place), `${platform} ${flat}`)
    assert.equal(icon.includes("filter="), !flat)
  }
})
