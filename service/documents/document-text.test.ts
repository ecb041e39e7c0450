import assert from "node:assert/strict"
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { after, test } from "node:test"
import JSZip from "jszip"
import { appDir } from "../base/disk/paths.ts"
import { cleanText, extractDocument, extractHtml } from "./document-text.ts"

const folder = mkdtempSync(join(tmpdir(), "sorvane-document-"))
after(() => rmSync(folder, { recursive: true }))

const extract = (name: string, text: string | Uint8Array) => {
  writeFileSync(join(folder, name), text)
  return extractDocument(join(folder, name))
}

test("text is cleaned and never cut", async () => {
  assert.equal(cleanText("\ufeff一\r\n \t 二 \t三 \r四\0\n\n\n\n\n五\u3000六\n"), "一\n二 三 \n四\n\n五\u3000六")
  for (const length of [40, 60_000]) assert.equal((await extract("a.TXT", "潮".repeat(length))).length, length)
  await assert.rejects(extract("a.md", "潮".repeat(39)), { code: "DOCUMENT_TEXT_TOO_SHORT", canRepair: false })
  await assert.rejects(extract("a.md", "潮".repeat(60_001)), { code: "DOCUMENT_TEXT_TOO_LONG" })
  await assert.rejects(extract("a.markdown", ""), { message: "支持 PDF、Word（docx）、Markdown、TXT 和 HTML 文件" })
})

test("of a page only the article is read", () => {
  const rest = "<nav>首页</nav><script>a()</script><p>一<br>二</p><table><tr><td>A<td>B</table><form>搜索</form>"
  assert.equal(extractHtml(rest), "一\n二\nAB")
  assert.equal(extractHtml(`${rest}<article>文章</article><div id="js_content">正文</div>`), "正文")
})

test("a file that would stop the program, or is not what its name says, is refused", async () => {
  const word = readFileSync(join(appDir(), "service", "documents", "fixtures", "report.docx"))
  for (const filling of [" ".repeat(65 * 1024 * 1024), "<w:p/>".repeat(500_000)]) {
    const archive = (await JSZip.loadAsync(word)).file("word/document.xml", Buffer.from(filling))
    const bomb = await archive.generateAsync({ type: "nodebuffer", compression: "DEFLATE" })
    await assert.rejects(extract("bomb.docx", bomb), { code: "DOCUMENT_TEXT_TOO_LONG" })
  }
  await assert.rejects(extract("deep.html", "<div>".repeat(200_000)), /嵌套过深/)
  await assert.rejects(extract("word.txt", word), /不是 UTF-8/)
  await assert.rejects(extract("gbk.txt", Buffer.from("d4c2c7f2b5c4d2fdc1a6".repeat(10), "hex")), /不是 UTF-8/)
  await assert.rejects(extract("word.pdf", word), { code: "DOCUMENT_EXTRACTION_FAILED", message: /pdftotext 执行失败/ })
})
