import assert from "node:assert/strict"
import { mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { after, test } from "node:test"
import { cleanText, extractDocument } from "./document-text.ts"

const folder = mkdtempSync(join(tmpdir(), "sorvane-document-"))
after(() => rmSync(folder, { recursive: true }))

const extract = (name: string, text: string) => {
  writeFileSync(join(folder, name), text)
  return extractDocument(join(folder, name))
}

test("text is cleaned and never cut", async () => {
  assert.equal(cleanText("\ufeff一\r\n \t 二 \t三 \r四\0\n\n\n\n\n五\u3000六\n"), "一\n二 三 \n四\n\n五\u3000六")
  for (const length of [40, 60_000]) assert.equal((await extract("a.TXT", "潮".repeat(length))).length, length)
  await assert.rejects(extract("a.md", "潮".repeat(39)), { code: "DOCUMENT_TEXT_TOO_SHORT", canRepair: false })
  await assert.rejects(extract("a.md", "潮".repeat(60_001)), { code: "DOCUMENT_TEXT_TOO_LONG" })
  await assert.rejects(extract("a.markdown", ""), { message: "支持 PDF、Word（docx）、Markdown、TXT 和 HTML 文件" })
  await assert.rejects(extract("a.pdf", ""), /还不能读取 PDF/)
})
