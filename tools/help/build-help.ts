// Makes the offline help page, its script and its package record from the manuals, and the website's agent guides.
import { mkdir, readFile, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { transform } from "esbuild"
import brand from "../../config/brand-outro.json" with { type: "json" }
import { HELP_FILES, helpPackageMetadata, MANUAL_REVISION } from "../../contracts/workbench/help.ts"
import { capabilitiesFor } from "../../service/base/channel.ts"
import { readJson, writeJson } from "../../service/base/common.ts"
import { appDir } from "../../service/base/disk/paths.ts"
import { editionContent, websiteCopy } from "./editions.ts"
import { helpPage, SECTIONS } from "./help-page.ts"
import { helpMarkdown } from "./markdown.ts"

export { editionContent, HELP_FILES, helpMarkdown, helpPackageMetadata, MANUAL_REVISION }
/**
 * The file name in help against the name of the website's copy.
 */
export const PUBLISHED_AGENT_GUIDES = { "agent-guide.md": "agents.md", "agent-guide.en.md": "agents.en.md" } as const

export const publishedAgentGuide = (markdown: string) => websiteCopy(markdown, brand.website)

/**
 * The manuals are read from root, but the script and the application's package.json come from
 * appDir. A root therefore needs no more than the help folder, and all results are written below
 * it. With syncPublished off, the website's copies are left as they are.
 */
export async function buildHelpDocuments(root = appDir(), { syncPublished = true } = {}): Promise<void> {
  const manual = (name: string) => readFile(join(root, "help", name), "utf8")
  if (syncPublished) {
    const folder = join(root, "docs/上线/官网文案")
    await mkdir(folder, { recursive: true })
    for (const [name, copy] of Object.entries(PUBLISHED_AGENT_GUIDES))
      await writeFile(join(folder, copy), publishedAgentGuide(await manual(name)))
  }
  // Promise.all keeps the order of SECTIONS, and helpPage relies on it to pair each manual with
  // its section by index.
  const manuals = SECTIONS.map(async ({ file, voiceAnchor }) => helpMarkdown(await manual(file), voiceAnchor))
  await writeFile(join(root, "help/index.html"), helpPage(await Promise.all(manuals), `support@${brand.website}`))

  const script = await readFile(join(appDir(), "help/help.ts"), "utf8")
  // The page loads the result as a classic script, so the types are removed and the code is
  // wrapped in a function that keeps its names out of the global scope.
  const { code } = await transform(script, { loader: "ts", format: "iife", target: "es2022" })
  await writeFile(join(root, "help/help.js"), code)
  const application = await readJson(join(appDir(), "package.json"))
  // The record is made for the direct channel, the same edition that helpMarkdown keeps.
  const record = helpPackageMetadata(application, { channel: "direct" }, capabilitiesFor("direct"))
  await writeJson(join(root, "help/package.json"), record)
}

export async function main(): Promise<number> {
  await buildHelpDocuments()
  return 0
}
