/*
 * Serves the help pages installed with the application as Markdown, each under a line that tells
 * the agent which version and channel is running. A table links every address to a file name and
 * also feeds the resource list, so what is listed and what can be read stay the same. Reading
 * looks the address up in that table and then takes package.json and the page from the application
 * folder again, without keeping either.
 */
import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { refusal } from "../../../contracts/failure.ts"
import { helpPackageMetadata } from "../../../contracts/workbench/help.ts"
import { capabilitiesFor, currentChannel } from "../../base/channel.ts"
import { readJson } from "../../base/common.ts"
import { appDir } from "../../base/disk/paths.ts"

const page = (path: string, file: string, name: string, description: string) => ({ path, file, name, description })

/**
 * The names are given explicitly, since one derived from the path would be "manual-quick-zh"
 * instead of "quick-start-zh".
 */
export const MANUAL_RESOURCES = [
  page(
    "manual/quick/zh",
    "quick-start.md",
    "quick-start-zh",
    "先读这一页：打开、播放、标注、Agent 改原工程、回到改动秒、导出。",
  ),
  page(
    "manual/quick/en",
    "quick-start.en.md",
    "quick-start-en",
    "Read this page first: open, play, annotate, let your Agent edit the source, return to the changed second, export.",
  ),
  page(
    "manual/index",
    "README.md",
    "local-manual-index",
    "Read first: installed version, channel, limitations and offline manual paths.",
  ),
  page("manual/agent/zh", "agent-guide.md", "agent-guide-zh", "本机 Agent 接入、商店沙盒限制、复制批注交接与排错。"),
  page(
    "manual/agent/en",
    "agent-guide.en.md",
    "agent-guide-en",
    "Agent connection, App Store sandbox limits, copied note handoff and troubleshooting.",
  ),
  page("manual/product/zh", "product-manual.md", "product-manual-zh", "本机产品上手、编辑、播放确认、导出与帮助。"),
  page(
    "manual/product/en",
    "product-manual.en.md",
    "product-manual-en",
    "Product setup, editing, playback review, exports and help.",
  ),
]

/** An installed manual, headed by the version and edition that are running. */
export async function manualResource(path: string): Promise<string> {
  // The requested path is only compared, never joined to a folder, so "manual/../../package.json"
  // matches no entry and is refused.
  const manual = MANUAL_RESOURCES.find(manual => manual.path === path)
  if (!manual) throw refusal("RESOURCE_MISSING", { status: 404 })
  const application = await readJson(join(appDir(), "package.json"))
  const metadata = helpPackageMetadata(application, { channel: currentChannel() }, capabilitiesFor())
  const text = await readFile(join(appDir(), "help", manual.file), "utf8")
  // The blank line ends the comment block, so that the page's first heading is still read as
  // Markdown.
  return `<!-- Sorvane runtime: ${JSON.stringify(metadata)} -->\n\n${text}`
}
