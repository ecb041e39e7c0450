// The parts of a description's prompt that are quoted from installed files, read anew each time so that it follows them.
import { readFileSync } from "node:fs"
import { readdir, readFile } from "node:fs/promises"
import { join } from "node:path"
import { durationBudget } from "../../../contracts/board/duration-budget.ts"
import { failure } from "../../../contracts/failure.ts"
import { readJson } from "../../base/common.ts"
import { appDir, configFile } from "../../base/disk/paths.ts"
import { howMadeView } from "../../scenes/catalog/how-made.ts"
import type { DescriptionInput } from "./description-input.ts"
import { skillFile } from "./style-cards.ts"

type CopyKey = "reference" | "missingReference" | "withDocument" | "withoutDocument" | "music" | "voiceGuidance"

/**
 * Read once, when this module is loaded, unlike the functions below: an edit shows after a
 * restart, and a missing or malformed file makes the import fail. The type is not checked against
 * the content.
 */
export const AUTHORING_COPY: Record<CopyKey, string> = JSON.parse(
  readFileSync(configFile("authoring-copy.json"), "utf8"),
)

export const sceneTemplatesDir = () => join(appDir(), "templates", "scenes")

/** Of each stage only what it yields and how it is checked: the rest is for agents that can use tools. */
export async function descriptionDirectorOutline(): Promise<string> {
  const skill = await readFile(skillFile("SKILL.md"), "utf8")
  // Takes the text from the one heading up to the next `## 新文档`. Both headings are matched by
  // their wording, so renaming either in the skill ends in the error below.
  const section = /^## 导演式八阶段.*$([\s\S]*?)^## 新文档/m.exec(skill)?.[1]
  if (!section) throw failure("AUTHORING_GUIDE_MISSING")
  // The first piece is what stands before the first `### ` and is dropped.
  const [, ...headed] = section.split(/^### /m)
  const stages = headed.filter(stage => /^[1-8]\. /.test(stage)).map(stage => stage.split(/\r?\n/))
  // A stage too few or too many stops the draft, where otherwise a shortened outline would go into
  // the prompt unnoticed.
  if (stages.length !== 8) throw failure("AUTHORING_GUIDE_INCOMPLETE")
  // Only lines that begin with `- 产出：` or `- 自检：` are kept under each heading; an indented line or
  // one that continues them is lost.
  return stages
    .map(([heading, ...body]) => [heading, ...body.filter(line => /^- (?:产出|自检)：/.test(line))].join("\n"))
    .join("\n\n")
}

/** A template's first two lines say what it draws and which parameters it takes. */
export async function descriptionTemplateIndex(): Promise<string> {
  // Sorted because `readdir` promises no order, and the same templates are to give the same
  // prompt.
  const names = (await readdir(sceneTemplatesDir())).filter(name => /^[a-z0-9][a-z0-9-]*\.tsx$/.test(name)).sort()
  // A file `bar-race.tsx` that starts with `// Bars` and `// items` becomes `- bar-race：Bars
  // items`.
  const lineOf = async (name: string) => {
    const head = (await readFile(join(sceneTemplatesDir(), name), "utf8")).split(/\r?\n/, 2)
    return `- ${name.replace(/\.tsx$/, "")}：${head.map(line => line.replace(/^\/\/ ?/, "")).join(" ")}`
  }
  return (await Promise.all(names.map(lineOf))).join("\n")
}

export async function sceneRuntimeTypes(): Promise<string> {
  const declarations = await readFile(join(appDir(), "packages", "scene", "index.d.ts"), "utf8")
  // The limit of 1 keeps what stands before the marker. Without the marker the whole file is
  // taken.
  const [types] = declarations.split("export type SceneCodeComponent", 1)
  return types.replace(/\/\*\*[\s\S]*?\*\//g, "").trim()
}

/**
 * The order here is the order in the prompt. A name for which `genres.json` has no text is left
 * out without an error.
 */
const METHODS = ["storyboardFirst", "director", "subjectFirst", "camera", "openingEnding", "negative", "determinism"]

/**
 * Fills the placeholders, the first of each kind in a method. Beats are a quarter of the seconds
 * but at least 2: 60 seconds give 15, while 5 give 1 by rounding and so 2.
 */
export async function directorMethodsInstruction(targetSeconds: number): Promise<string> {
  const { directorMethods = {} } = await readJson(configFile("genres.json"))
  const filled = (method: string) =>
    method
      .replace("{seconds}", String(Math.round(targetSeconds)))
      .replace("{scenes}", String(durationBudget(targetSeconds).scenes))
      .replace("{beats}", String(Math.max(2, Math.round(targetSeconds / 4))))
  return METHODS.map(name => directorMethods[name])
    .filter(method => typeof method === "string")
    .map(method => `- ${filled(method)}`)
    .join("\n")
}

/** What was learned in making the sample or template that the user's brief points to. */
export async function referenceContext({ brief, sourceText, description }: DescriptionInput): Promise<string> {
  // Upper case lets `s12` find `S12.json`.
  const id = brief?.reference?.id?.toUpperCase()
  if (!brief || !id) return ""
  // The pattern also keeps separators and dots out of the path built below.
  if (!/^[ST]\d{2,6}$/.test(id)) return AUTHORING_COPY.missingReference
  const file = join(appDir(), "templates", id.startsWith("S") ? "samples" : "scenes", "prompts", `${id}.json`)
  // Malformed notes count like missing ones: the prompt then says so and the draft goes on.
  const notes = await readJson(file).catch(() => undefined)
  if (notes === undefined) return AUTHORING_COPY.missingReference

  const { language = "auto" } = brief.options
  // With `auto`, a single Chinese character is enough. The description is searched only where
  // there is no `sourceText`.
  const isChinese = language === "auto" ? /[\u3400-\u9fff]/.test(sourceText ?? description) : /^zh/i.test(language)
  const { lessons, requirements } = howMadeView(notes, { code: isChinese ? "zh-CN" : language, no: id, generic: false })
  return `${AUTHORING_COPY.reference.replace("{id}", id)}\n${JSON.stringify({ lessons, requirements })}`
}
