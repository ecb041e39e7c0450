/*
 * Builds a template's example board from the stored examples of one language. Parsed files stay in
 * a map shared by all calls, and the builder copies props out of them. Any language but en uses
 * the Chinese file.
 */
import { readFileSync } from "node:fs"
import { join } from "node:path"
import { buildTemplateExampleBoard, type ExampleEntry, type TemplateExamples } from "./template-example-board.ts"
import { templateFolder } from "./template-folder.ts"

const read = new Map<string, TemplateExamples>()

/** The examples that come with the application; read once. */
function examplesIn(language: "zh" | "en"): TemplateExamples {
  const known = read.get(language)
  if (known) return known
  const file = join(templateFolder(), `examples.${language}.json`)
  const examples: TemplateExamples = JSON.parse(readFileSync(file, "utf8"))
  // Kept only after parsing succeeds, so a failed read is tried again on the next call.
  read.set(language, examples)
  return examples
}

export function templateExampleBoard(
  entry: ExampleEntry,
  { withDefaults = false, language }: { withDefaults?: boolean; language?: string } = {},
) {
  const examples = examplesIn(language === "en" ? "en" : "zh")
  return buildTemplateExampleBoard(entry, { withDefaults, language, examples })
}
