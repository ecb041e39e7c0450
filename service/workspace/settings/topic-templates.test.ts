/*
 * Checks that an empty folder, a template that breaks the schema and a misnamed file each make the
 * listing fail, and that the instruction text opens as expected.
 */
import assert from "node:assert/strict"
import { mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { test } from "node:test"
import { listTemplates, templateInstruction } from "./topic-templates.ts"

test("one template that breaks the rules fails the listing", async t => {
  const folder = mkdtempSync(join(tmpdir(), "sorvane-topics-"))
  t.after(() => rmSync(folder, { recursive: true }))
  await assert.rejects(listTemplates(folder), /模板目录为空/)
  // The installed general template comes first and serves as a valid base, so each case breaks
  // only what it adds.
  const [general] = await listTemplates()
  const cases: [template: object, message: RegExp][] = [
    [{ ...general, defaults: { musicFile: "a.mp3" }, extra: 1 }, /^Error: 模板配置无效：.*musicFile.*extra/],
    [{ ...general, id: "other" }, /模板文件名应为 other\.json/],
  ]
  for (const [template, message] of cases) {
    // Reusing one file name leaves a single template in the folder.
    writeFileSync(join(folder, "general.json"), JSON.stringify(template))
    await assert.rejects(listTemplates(folder), message)
  }
  assert.match(templateInstruction(general), /^题材模板：通用（v1）\n受众：.+\n叙事顺序：.+ → /)
})
