/*
 * Runs the extraction of figures, tables, numbers and colours on real reports and on a hostile
 * page, then places the figures in a storyboard. The tests share one scratch workspace and depend
 * on their order: the last one reads the materials that the first group writes for the Markdown
 * report. The extraction tests work with real files and tools, while the storyboard test needs
 * just that saved JSON.
 */
import assert from "node:assert/strict"
import { mkdirSync, readdirSync, readFileSync, symlinkSync } from "node:fs"
import { delimiter, join } from "node:path"
import { test } from "node:test"
import type { Storyboard } from "../../contracts/board/storyboard.ts"
import { scratchWorkspace } from "../api/http/server.fixture.ts"
import { mediaMaker } from "../assets/media.fixture.ts"
import { listAssets } from "../assets/scene-assets.ts"
import { readJson } from "../base/common.ts"
import { isExecutable } from "../base/disk/is-file.ts"
import { appDir } from "../base/disk/paths.ts"
import { extractDocumentDetailed } from "./document-elements.ts"
import { applyDocumentMaterials, materialsForText, prepareDocumentMaterials } from "./document-materials.ts"

const root = scratchWorkspace()
const { write, picture } = mediaMaker(root)
/** One report: as it was written, converted to Word, and printed by a browser. */
const report = (ending: string) => join(appDir(), "service", "documents", "fixtures", `report.${ending}`)
/**
 * Gives the page enough plain sentences to count as a document, with no quantity among them.
 */
const TEXT = "月球的引力使海水一日两次涨落。".repeat(3)

// One set of expectations serves all three formats, so a reader that drifts from the others fails
// here.
for (const ending of ["md", "docx", "pdf"]) {
  test(`figures, tables, numbers and the brand's colour come out of a report.${ending}`, async () => {
    const folder = join(root, ending)
    const materials = await prepareDocumentMaterials(report(ending), folder)
    const { figures, tables, numbers, palette, warnings } = materials
    assert.deepEqual(
      figures.map(({ role, width, caption }) => `${role} ${width} ${caption}`),
      ["logo 120 ", "figure 640 图 1 一日之内的潮位", "figure 640 Figure 2. Output by turbine", "figure 200 "],
    )
    assert.deepEqual(
      [tables.length, tables[0].caption, tables[0].rows[2]],
      [1, "表 1：各季度收支", ["三季度", "1,500", "900"]],
    )
    assert.equal(numbers.map(({ raw }) => raw).join(), "3,400 万,12.5%,12 亿元,3 亿元,22 km,640 kW,5 m,4%")
    assert.deepEqual([palette?.primary, palette?.source, warnings], ["#0C7985", "logo", []])
    // What is returned must survive the trip through JSON unchanged, since later steps may read
    // the file instead.
    assert.deepEqual(await readJson(join(folder, "document-materials.json")), materials)
    assert.equal(readdirSync(join(folder, "document", "figures")).length, 4)
    const asset = (await listAssets()).find(({ id }) => id === figures[2].assetId)
    // The page number is part of the credit for the PDF alone, as the other formats have no pages.
    assert.equal(asset?.metadata.credit, `用户文档：report.${ending}${ending === "pdf" ? " 第 2 页" : ""}`)

    // The words "公司标志" do not bring in the logo, since a chapter takes figures of the role
    // "figure" with a caption it mentions. The table is not mentioned either, so the one
    // suggestion left is that of the sentence with the two sums.
    const chapter = materialsForText(materials, "公司标志。图 1 一日之内的潮位。其中营收 12 亿元，利润 3 亿元。")
    const kept = [
      chapter?.figures.map(({ id }) => id),
      chapter?.tables,
      chapter?.suggestions.map(({ source }) => source),
    ]
    assert.deepEqual(kept, [["fig-2"], [], ["num-2"]])
  })
}

test("a page gets at nothing but its own pictures", async () => {
  // The bytes are a playlist for ffmpeg that names another file, under the label of a GIF. They
  // must end as an unrecognised picture and not make ffmpeg open fig-1.jpg.
  const inline = (content: string) => `data:image/gif;base64,${Buffer.from(content).toString("base64")}`
  // The shorter side of small.png is 95 pixels, one below minFigurePixels, while kept.jpg has
  // exactly 96.
  await Promise.all([picture("small.png", "200x95,format=rgb24"), picture("kept.jpg", "96x96")])
  write(
    "logo.svg",
    '<svg width="9" height="9"><g fill="#00f"/><g fill="#f00" style="stroke: #F00"/><g fill="#888"/></svg>',
  )
  const outside = ["file:///etc/passwd", "http://127.0.0.1:9/a.png", "../a.png"]
  // The logo is named by two spellings, yet it is expected once among the saved files.
  const sources = [...outside, "gone.png", "small.png", "logo.svg", "./logo.svg"]
  const page = `<p>${TEXT}</p><figure><img src="kept.jpg"><figcaption>闸门</figcaption></figure>
${[...sources, inline("ffconcat version 1.0\nfile fig-1.jpg\n")].map(source => `<img src="${source}">`).join("")}`
  const figureDir = join(root, "page")
  const { figures, palette, warnings } = await extractDocumentDetailed(write("page.html", page), { figureDir })
  assert.deepEqual([readdirSync(figureDir), figures[0].caption], [["fig-1.jpg", "fig-2.svg"], "闸门"])
  assert.deepEqual(palette, { primary: "#FF0000", colors: ["#FF0000", "#0000FF"], source: "logo", figureId: "fig-2" })
  const remote = outside.map(source => `未访问远程图片：${source}`)
  assert.deepEqual(warnings, [...remote, "未找到文档引用的本地图片：gone.png", "跳过无法识别的图片"])
})

test("a failing tool is a warning without a path; without pdfimages the pages stand in", async t => {
  const figureDir = join(root, "pages")
  // The text is given because the file does not exist, so the call gets as far as the two PDF
  // steps, and each of these must fail on its own.
  const gone = await extractDocumentDetailed(join(root, "gone.pdf"), { figureDir, text: TEXT })
  assert.deepEqual(
    gone.warnings.map(warning => [warning.slice(0, 8), warning.includes("/")]),
    [
      ["PDF 表格抽取", false],
      ["PDF 图片抽取", false],
    ],
  )

  const { PATH = "" } = process.env
  // Registered before PATH is changed, so that it is restored even if an assertion fails.
  t.after(() => Object.assign(process.env, { PATH }))
  mkdirSync(join(root, "bin"))
  // The new folder holds links to these two tools and nothing else. With PATH reduced to it,
  // pdfimages cannot be found and the fallback to whole pages is taken.
  for (const tool of ["pdftotext", "pdftoppm"]) {
    const places = PATH.split(delimiter).map(folder => join(folder, tool))
    symlinkSync(places.find(place => isExecutable(place)) ?? tool, join(root, "bin", tool))
  }
  process.env.PATH = join(root, "bin")
  const { figures, warnings } = await extractDocumentDetailed(report("pdf"), { figureDir })
  assert.deepEqual(
    [figures.map(({ page }) => page), readdirSync(figureDir)],
    [
      [1, 2],
      ["fig-1.png", "fig-2.png"],
    ],
  )
  assert.deepEqual(warnings, ["未找到 pdfimages，改为整页栅格化带图注的页面"])
})

test("a scene's figure goes into the slot that its module draws", () => {
  // Written by the test of report.md above, so this test cannot run alone.
  const materials = JSON.parse(readFileSync(join(root, "md", "document-materials.json"), "utf8"))
  // Each pair takes another way through the choice of a slot: a logo in a title, a template with a
  // subject, a module that is no template, a template without a subject, and a figure that does
  // not exist.
  const scenes = [
    ["title-statement", "fig-1"],
    ["semantic-cards", "fig-2"],
    ["moon", "fig-2"],
    ["metrics-cards", "fig-2"],
    ["tide", "fig-9"],
  ].map(([module, sourceFigure]) => ({ id: module, sourceFigure, component: { id: "scene.code", params: { module } } }))
  const { board, used, warnings } = applyDocumentMaterials({ scenes } as Storyboard, materials)
  assert.deepEqual(
    used.map(({ slot }) => slot),
    ["logo", "scene", "figure"],
  )
  assert.deepEqual(board.scenes[1].assets, [
    { slot: "scene", assetId: materials.figures[1].assetId, fit: "contain", kind: "image" },
  ])
  assert.deepEqual(warnings, [
    "幕 metrics-cards 的模板 metrics-cards 没有主体图位，文档图 fig-2 未放入",
    "幕 tide 引用了不存在的文档图 fig-9",
  ])
  assert.deepEqual(board.palette, { primary: "#0C7985", colors: ["#0C7985"], source: "logo" })
  // Applying the materials again changes nothing, because the slots are taken and the palette is
  // set.
  assert.deepEqual(applyDocumentMaterials(board, materials).board, board)
})
