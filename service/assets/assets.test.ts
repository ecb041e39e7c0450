import assert from "node:assert/strict"
import { readdirSync, readFileSync, symlinkSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { test } from "node:test"
import { scratchWorkspace } from "../api/http/server.fixture.ts"
import { writeJson } from "../base/common.ts"
import { sha256 } from "../base/disk/digest.ts"
import { publicDir } from "../base/disk/paths.ts"
import { storeFolder } from "./asset-files.ts"
import { importAsset, importBundledIcon, readRecord, writeWhole } from "./assets.ts"
import { resolveIcon, searchIcons } from "./icons.ts"
import { mediaMaker } from "./media.fixture.ts"
import { webpDimensions } from "./webp.ts"

const root = scratchWorkspace()
const { make, write, picture } = mediaMaker(root)
const stored = ({ src }: { src: string }) => readFileSync(join(publicDir(), src))

test("a picture is what its bytes say, and is stored unchanged", async () => {
  for (const [ending, format] of Object.entries({ png: "png", jpg: "jpeg", webp: "webp" })) {
    const bytes = readFileSync(await picture(`a.${ending}`))
    const record = await importAsset(write(ending === "jpg" ? "b.png" : "b.jpg", bytes), { title: " 潮 " })
    assert.deepEqual([record.format, record.width, record.height, record.metadata.title], [format, 16, 8, "潮"])
    assert.equal(record.src, `assets/${record.id}.${ending}`)
    assert.deepEqual(stored(record), bytes)
    assert.deepEqual(await readRecord(storeFolder(), record.id), record)
  }
})

test("a picture is taken under the name of a download, and with what a phone has appended to it", async () => {
  const bytes = Buffer.concat([readFileSync(await picture("phone.png")), Buffer.from("an editor's trailer")])
  assert.deepEqual(stored(await importAsset(write("my%20dog.png", bytes))), bytes)
})

test("an SVG is stored as it was rebuilt, under a new id each time", async () => {
  const source = '<svg width="4" height="2" onload="a()"><script>a()</script><rect/></svg>'
  const file = write("a.svg", source)
  const [one, two] = await Promise.all([importAsset(file), importAsset(file)])
  assert.notEqual(one.id, two.id)
  assert.equal(stored(two).toString(), '<svg xmlns="http://www.w3.org/2000/svg" width="4" height="2"><rect/></svg>')
  assert.deepEqual([one.bytes, one.sha256, one.sourceBytes], [stored(one).length, sha256(stored(one)), source.length])
})

test("a refused picture leaves nothing behind", async () => {
  const png = await make("noise.png", "testsrc=s=64x64", "-frames:v", "1")
  const before = readdirSync(storeFolder())
  symlinkSync(png, join(root, "link.png"))
  for (const [file, message, metadata] of [
    ["https://a.test/a.png", /请选择本地图片文件/],
    [join(root, "link.png"), /本地普通文件/],
    [write("text.png", "no picture"), /不按文件扩展名判断/],
    [await make("moving.png", "testsrc=s=16x16:d=0.2", "-f", "apng"), /仅支持静态 PNG/],
    [await make("moving.webp", "testsrc=s=16x16:d=0.2"), /不支持动画/],
    [write("cut.webp", readFileSync(join(root, "a.webp")).subarray(0, -2)), /容器无效/],
    [write("cut.png", readFileSync(png).subarray(0, -200)), /图片编码无效/],
    [write("swelling.svg", `<svg><text>${'"'.repeat(4_000_000)}</text></svg>`), /不超过 20 MB/],
    [write("blank.svg", "<svg><foreignObject><p>潮</p></foreignObject></svg>"), /没有可以显示的图形/],
    [png, /不含登录信息/, { url: "https://me:secret@a.test/" }],
    [png, /来源字段无效/, { author: "me" }],
  ] as const) {
    await assert.rejects(importAsset(file, metadata), { message, status: 400 })
  }
  assert.deepEqual(readdirSync(storeFolder()), before)
})

test("a WebP canvas must be its picture's", async () => {
  const bytes = readFileSync(await picture("clear.webp", "16x8,format=rgba", "red@0.5"))
  assert.deepEqual([bytes.toString("latin1", 12, 16), webpDimensions(bytes)], ["VP8X", { width: 16, height: 8 }])
  bytes[24]++
  assert.throws(() => webpDimensions(bytes), /容器无效/)
})

test("a record that was edited cannot name other files", async () => {
  const record = await importBundledIcon("star")
  for (const [change, message] of [
    [{ id: "../a" }, "素材来源记录无效"],
    [{ file: "../../secret" }, "视频来源记录无效"],
    [{ fallback: `jobs/../assets/${record.id}.fallback.png` }, "SVG 来源记录无效"],
    [{ format: "wav" }, "视频或音频来源记录无效"],
  ] as const) {
    await writeJson(join(root, `${record.id}.json`), { ...record, ...change })
    await assert.rejects(readRecord(root, record.id), { message })
  }
})

test("a write that fails leaves no file, and an exclusive one replaces none", async () => {
  const target = write("whole.txt", "old")
  const before = readdirSync(root)
  const half = async (partial: string) => writeFileSync(partial, "new")
  await assert.rejects(
    writeWhole(target, partial => half(partial).then(() => Promise.reject(new Error("full")))),
    /full/,
  )
  await assert.rejects(writeWhole(target, half, { exclusive: true }), { code: "EEXIST" })
  assert.deepEqual([readFileSync(target, "utf8"), readdirSync(root)], ["old", before])
})

test("icons are found by name and by word, and become assets", async () => {
  const names = (query: string, limit?: number) => searchIcons(query, { limit }).map(({ name }) => name)
  assert.equal(resolveIcon(" Star-Fill-filled ").name, "star-fill")
  assert.deepEqual(names("时钟", 1), ["clock-fill"])
  assert.deepEqual(names("clock").slice(0, 2), ["alarm-fill", "clock-fill"])
  assert.deepEqual(names("bar chart line"), ["bar-chart-line-fill"])
  assert.deepEqual([names(" ").length, names("", 0).length, names("fill", 100).length], [12, 1, 50])

  const icon = await importBundledIcon(" STAR ", "#0e7c86")
  assert.deepEqual([icon.width, icon.metadata.title, icon.metadata.license], [512, "star-fill", "MIT"])
  assert.match(stored(icon).toString(), /<path fill="#0e7c86" d="M/)
  await assert.rejects(importBundledIcon("none"), { code: "ICON_NOT_FOUND", status: 400 })
  await assert.rejects(importBundledIcon("star", '"/><script>'), /六位十六进制/)
})
