/*
 * Checks the way from a user's file to plain text: cleaning, limits of length, the choice of the
 * article in a page, Word headings, encodings, and files that must be refused. Many tests write a
 * file into one shared temporary folder and run extractDocument on it, which picks the reader by
 * extension and then checks the length. Others call the cleaning, HTML and decoding functions
 * directly. The Word tests take a sample document and replace its members in memory.
 */
import assert from "node:assert/strict"
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { after, test } from "node:test"
import JSZip from "jszip"
import { appDir } from "../base/disk/paths.ts"
import { cleanText, extractDocument, extractHtml } from "./document-text.ts"
import { decodeText } from "./text-file.ts"

const folder = mkdtempSync(join(tmpdir(), "sorvane-document-"))
// The folder still holds the written files at the end, hence the recursive removal.
after(() => rmSync(folder, { recursive: true }))

/**
 * Names are used again and overwrite each other, so each call must be awaited before the next one
 * with the same name.
 */
const extract = (name: string, text: string | Uint8Array) => {
  writeFileSync(join(folder, name), text)
  return extractDocument(join(folder, name))
}

test("text is cleaned and never cut", async () => {
  // Only spaces and tabs are squeezed: the ideographic space stays. One space before a line break
  // also stays, while those after it go. The leading byte order mark falls to trim, which counts
  // it as white space.
  assert.equal(cleanText("\ufeff一\r\n \t 二 \t三 \r四\0\n\n\n\n\n五\u3000六\n"), "一\n二 三 \n四\n\n五\u3000六")
  // Both ends of the allowed range, 40 and 60,000, are themselves allowed. The extension in
  // capitals shows that case does not matter.
  for (const length of [40, 60_000]) assert.equal((await extract("a.TXT", "潮".repeat(length))).length, length)
  await assert.rejects(extract("a.md", "潮".repeat(39)), { code: "DOCUMENT_TEXT_TOO_SHORT", canRepair: false })
  await assert.rejects(extract("a.md", "潮".repeat(60_001)), { code: "DOCUMENT_TEXT_TOO_LONG" })
  await assert.rejects(extract("source.md", "潮"), {
    message: "提取到的正文太少。source.md 只有 1 个字符，至少需要 40 个。",
  })
  // The extension is checked before the file is read, so the message is about the type and not
  // about the empty text.
  await assert.rejects(extract("a.markdown", ""), { message: "支持 PDF、Word（docx）、Markdown、TXT 和 HTML 文件" })
})

test("of a page only the article is read", () => {
  const rest = "<nav>首页</nav><script>a()</script><p>一<br>二</p><table><tr><td>A<td>B</table><form>搜索</form>"
  assert.equal(extractHtml(rest), "一\n二\n\nAB")
  // Cells with numbers are kept apart by spaces, else 2023 and 400 would run into one number.
  // Cells of words alone are simply joined.
  assert.equal(extractHtml("<table><tr><th>年<th>人<tr><td>2023<td>400<td>$5</table>"), "年人\n2023 400 $5")
  // The element with the id js_content wins even over an article.
  assert.equal(extractHtml(`${rest}<article>文章</article><div id="js_content">正文</div>`), "正文")
})

test("a page's teasers, comments and advertisements are not its article, but its chapters are", () => {
  // 38 characters nine times, 342 in all: enough to count as an article, where the teaser's few
  // words are not.
  const text = "The tide rises and falls twice a day. ".repeat(9)
  const part = (title: string) => `<article><h2>${title}</h2><p>${text}</p></article>`
  const teaser = "<article><h3>Next</h3><p>Short</p></article>"
  const headings = (html: string) => extractHtml(html).match(/^#.*$/gm)
  const news = `${teaser}<article><header><h1>The\n tide<a href="#x">#</a></h1><p>Ann</p></header>${text}</article>`
  // The title loses its line break and its "#" link, and neither the teaser nor the advertisement
  // leaves a heading.
  assert.deepEqual(headings(`<main>${news}<aside>${part("Ad")}</aside></main>`), ["# The tide"])
  // A line of code that begins with "# " loses the space, so that it cannot be taken for a heading
  // later.
  assert.deepEqual(headings(`<h2>Code</h2><pre>a = 1\n# a comment</pre>`), ["# Code", "#a comment"])
  const wiki = '<h2>Tides<span class="mw-editsection">[<a href="#">edit</a>]</span></h2>'
  assert.equal(extractHtml(`${wiki}They rise<sup class="reference">[1]</sup>.`), "# Tides\n\nThey rise.")
  // Two long articles are chapters of one page, so both stay, one rank below the title.
  assert.deepEqual(headings(`<h1>All</h1>${part("One")}${part("Two")}`), ["# All", "## One", "## Two"])
  // Here most of the text, over 3,000 characters, stands outside the article, so the whole page is
  // read. Ranks are relative: h3 is the highest level present and becomes "#".
  assert.deepEqual(headings(`${teaser}<h3>Whole</h3><p>${text.repeat(9)}</p>`), ["# Next", "# Whole"])
})

test("Word's headings are marked, and its table of contents is left out", async () => {
  const word = readFileSync(join(appDir(), "service", "documents", "fixtures", "report.docx"))
  const archive = await JSZip.loadAsync(word)
  const namespace = 'xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"'
  const style = (id: string, name: string, rest = "") =>
    `<w:style w:type="paragraph" w:styleId="${id}"><w:name w:val="${name}"/>${rest}</w:style>`
  // Word counts outline levels from 0, so 1 stands for the second level.
  const outline = '<w:pPr><w:outlineLvl w:val="1"/></w:pPr>'
  // Three ways to a level: by the built-in name, by the outline level, and by the style that it is
  // based on. The toc style must give none.
  const styles = [
    style("1", "heading 1"),
    style("11", "toc 1"),
    style("a", "小节", outline),
    style("b", "章", '<w:basedOn w:val="1"/>'),
  ]
  archive.file("word/styles.xml", `<w:styles ${namespace}>${styles.join("")}</w:styles>`)
  // An empty id matches no style and gives an ordinary paragraph.
  const paragraph = (id: string, text: string) =>
    `<w:p><w:pPr><w:pStyle w:val="${id}"/></w:pPr><w:r><w:t>${text}</w:t></w:r></w:p>`
  const body = [
    paragraph("11", "测量 1"),
    paragraph("1", "测量"),
    paragraph("", "潮".repeat(40)),
    paragraph("a", "渔民"),
    paragraph("b", "计划"),
  ]
  archive.file("word/document.xml", `<w:document ${namespace}><w:body>${body.join("")}</w:body></w:document>`)
  const text = await extract("headed.docx", await archive.generateAsync({ type: "nodebuffer" }))
  // The contents entry is gone though it repeats a chapter's name, and the last heading has the
  // level of its base style.
  assert.equal(text, `# 测量\n\n${"潮".repeat(40)}\n\n## 渔民\n\n# 计划`)
})

test("texts are read however they are encoded", () => {
  // The keys are the bytes in hex. decodeText is told nothing else, so it must find the encoding
  // from the bytes themselves.
  const cases = {
    d4c2c7f2b5c4d2fdc1a6cab9baa3cbaec3bfccecd5c7c2e4c1bdb4ce: "月球的引力使海水每天涨落两次",
    "8c8e82cc88f897cd82c982e682c182c4": "月の引力によって",
    "6d6172e9657320e020436164697a": "marées à Cadiz",
    "49749273209361207469646594209720736179": "It’s “a tide” — say",
    cff0e8ebe8e220e820ebf3ede0: "Прилив и луна",
    fffe6e6f3100: "潮1",
    "310032003300": "123",
    c720f0e1ebdff1f1efe9e120: "Η παλίρροια ",
    f0d2c9ccc9d720c920ccd5cec1: "Прилив и луна",
    "6d61728e657320d273617964d3": "marées “sayd”",
  }
  for (const [bytes, text] of Object.entries(cases)) assert.equal(decodeText(Buffer.from(bytes, "hex")), text)
})

test("a file that would stop the program, or is not what its name says, is refused", async () => {
  const word = readFileSync(join(appDir(), "service", "documents", "fixtures", "report.docx"))
  // One member for each limit: 65 MiB is over the 64 allowed when unpacked, and 500,000 tags are
  // over the 400,000 allowed although they take only 3 MB.
  for (const filling of [" ".repeat(65 * 1024 * 1024), "<w:p/>".repeat(500_000)]) {
    const archive = (await JSZip.loadAsync(word)).file("word/document.xml", Buffer.from(filling))
    // Compression makes the repeated filling tiny on disk, so the size of the file itself gives no
    // warning.
    const bomb = await archive.generateAsync({ type: "nodebuffer", compression: "DEFLATE" })
    await assert.rejects(extract("bomb.docx", bomb), { code: "DOCUMENT_TEXT_TOO_LONG" })
  }
  await assert.rejects(extract("deep.html", "<div>".repeat(200_000)), /嵌套过深/)
  await assert.rejects(extract("word.txt", word), /不是 UTF-8/)
  // The PDF reader's own failure is wrapped by extractDocument, which keeps its message and adds
  // the code.
  await assert.rejects(extract("word.pdf", word), { code: "DOCUMENT_EXTRACTION_FAILED", message: /pdftotext 执行失败/ })
})
