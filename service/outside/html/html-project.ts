// Reads an HTML project without running it. Nothing in its content can fail the reading.
import { join } from "node:path"
import type { HtmlInspectionReport } from "../../../contracts/work/html-report.ts"
import { cssReferences } from "./html-references.ts"
import { inspectHyperframes } from "./hyperframes.ts"
import { charsetOfPage, readText } from "./reading/charset.ts"
import { type Findings, findingsOf } from "./reading/findings.ts"
import { importMapAddresses, isImportMap, readImportMap } from "./reading/import-map.ts"
import { htmlProjectFiles } from "./reading/inventory.ts"
import {
  attributeOf,
  elementsOf,
  isInlineScript,
  isPage,
  isScript,
  isStyleSheet,
  nameOf,
  type PageElement,
  parsePage,
  RESOURCE_ATTRIBUTES,
  srcsetUrls,
  textOf,
} from "./reading/markup.ts"

export { isPathInside as inside } from "../../base/disk/mcp-paths.ts"
export { executableScript } from "./reading/markup.ts"
export { htmlEntryWatchFiles } from "./reading/watch-scope.ts"
export { htmlProjectFiles }

const MIB = 1024 * 1024
const LARGE_PROJECT = 500 * MIB

/**
 * Each file gets findings bound to the one shared report, so the nested inspections return nothing
 * and fill the report's arrays as a side effect. The result is a new object only when Hyperframes
 * data is added, and otherwise the report itself.
 */
export async function inspectHtmlProject(source: string, page?: string): Promise<HtmlInspectionReport> {
  const project = await htmlProjectFiles(source, page)
  const { root, entry, files } = project
  const report: HtmlInspectionReport = {
    kind: "html",
    sourceRoot: root,
    entry,
    files: files.map(({ relative }) => relative),
    externalResources: [],
    inlineScripts: [],
    inlineEvents: [],
    suspiciousApis: [],
    animatedImages: [],
    libraries: [],
    warnings: [],
    totalBytes: files.reduce((sum, { bytes }) => sum + bytes, 0),
  }
  // The entry page's charset is handed to the reading of style sheets and scripts, so it has to be
  // known before the loop. Pages are read without it.
  const charset = await charsetOfPage(join(root, entry))
  for (const { relative, path } of files) {
    const findings = findingsOf(report, relative)
    if (isStyleSheet(relative)) inspectStyle(await readText(path, charset), "style", "url", findings)
    else if (isScript(relative)) findings.scan(await readText(path, charset))
    else if (isPage(relative)) inspectPage(await readText(path), findings)
  }
  // The limit itself passes: exactly 500 MiB gives no warning, while one byte more is rounded up
  // and reported as 501 MB.
  if (report.totalBytes > LARGE_PROJECT) {
    const message = `工程副本约 ${Math.ceil(report.totalBytes / MIB)} MB，建议删除不用的素材以减少导入时间。`
    findingsOf(report, entry).warn("HTML_PROJECT_SIZE", message)
  }
  const hyperframes = await inspectHyperframes(project)
  return hyperframes ? { ...report, hyperframes } : report
}

function inspectStyle(css: string, tag: string, attribute: string, { examine }: Findings): void {
  for (const url of cssReferences(css)) examine(url, tag, attribute)
}

/**
 * The counter runs over all script elements of the page, inline or not. If the first script loads
 * a file and the second is inline, the inline one is reported with index 1, so the index is not a
 * position in inlineScripts.
 */
function inspectPage(markup: string, findings: Findings): void {
  let scripts = 0
  for (const element of elementsOf(parsePage(markup))) {
    const { tagName, attrs } = element
    for (const attribute of attrs) inspectAttribute(tagName, nameOf(attribute), attribute.value, findings)
    if (tagName === "style") inspectStyle(textOf(element), "style", "url", findings)
    if (tagName === "script") inspectScript(element, scripts++, findings)
  }
}

/**
 * The checks don't exclude each other: one attribute can be examined as a resource and also be
 * listed as an animated image.
 */
function inspectAttribute(tag: string, attribute: string, value: string, findings: Findings): void {
  const { report, file, warn, examine, scan } = findings
  if (/^on/i.test(attribute)) {
    report.inlineEvents.push({ file, tag, attribute })
    warn("HTML_INLINE_EVENT", `${tag}[${attribute}] 被隔离页的 CSP 拦截；请让 Agent 改成 addEventListener。`)
    scan(value)
  }
  if (RESOURCE_ATTRIBUTES.includes(attribute)) examine(value, tag, attribute)
  if (attribute === "srcset") for (const url of srcsetUrls(value)) examine(url, tag, attribute)
  if (attribute === "style") inspectStyle(value, tag, attribute, findings)
  // The extension must end the address or stand before a query or fragment: a.gif and a.gif?v=2
  // match, a.gifx does not.
  if (attribute === "src" && /\.(?:gif|apng)(?:[?#]|$)/i.test(value)) {
    report.animatedImages.push({ file, url: value })
    warn("HTML_ANIMATED_IMAGE", `${value} 的动画图片时间可能无法逐帧对齐；可让 Agent 转成视频或随帧绘制。`)
  }
}

function inspectScript(element: PageElement, index: number, { report, file, warn, examine, scan }: Findings): void {
  const type = attributeOf(element, "type")
  if (isInlineScript(element)) {
    // A missing type and an empty one are both reported as classic.
    report.inlineScripts.push({ file, index, type: type || "classic" })
    scan(textOf(element))
  }
  if (!isImportMap(element)) return
  const map = readImportMap(textOf(element))
  if (!map) warn("HTML_IMPORT_MAP_INVALID", "importmap 不是有效 JSON；请让 Agent 修复原工程。")
  // A map that could not be read becomes an empty list here, so it yields the warning above and no
  // addresses.
  for (const url of map ? importMapAddresses(map) : []) examine(url, "script", "importmap")
}
