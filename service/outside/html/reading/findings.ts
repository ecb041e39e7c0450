// What the report says of one address or one script: what needs the network, and what the isolated page refuses.
import type { HtmlInspectionReport, HtmlLibraryMapping } from "../../../../contracts/work/html-report.ts"
import { isAllowedExternalHttpsUrl } from "../../../render/sandbox/network-policy.ts"
import { isExternalUrl, jsReferences } from "../html-references.ts"
import { bundledHtmlLibrary, libraryForUrl, withScheme } from "./libraries.ts"

/**
 * The patterns run over the plain text of a script, so a mention in a comment or string counts as
 * well. They are shared by all files and carry no `g` flag, with which `test` would remember its
 * position from one script to the next.
 */
const ADVISORIES: [api: string, pattern: RegExp, recommendation: string][] = [
  [
    "document.timeline",
    /\bdocument\s*(?:\.\s*timeline\b|\[\s*["']timeline["']\s*\])/,
    "把 document.timeline.currentTime 换成 requestAnimationFrame 回调时间，或让 Agent 按当前帧计算。",
  ],
  ["fetch", /\bfetch\s*\(/, "HTTPS 请求需要联网，离线时无法加载；可将数据放进工程文件夹。"],
  ["XMLHttpRequest", /\bXMLHttpRequest\b/, "HTTPS 请求需要联网，离线时无法加载；可改为工程内本地文件。"],
  ["WebSocket", /\bWebSocket\b/, "让 Agent 用本地固定数据替代实时连接。"],
  ["Worker", /\b(?:SharedWorker|Worker|serviceWorker)\b/, "让 Agent 把 Worker 工作改到页面内；隔离页不允许 Worker。"],
  ["eval", /\b(?:eval|new\s+Function)\s*\(/, "让 Agent 使用普通函数或本地脚本；隔离页不允许 eval。"],
  ["parent/top", /\b(?:parent|top)\s*[.[]/, "让 Agent 用 postMessage 交互；隔离页不能读宿主页。"],
  ["navigator.sendBeacon", /\bsendBeacon\s*\(/, "HTTPS 上报需要联网；请检查原工程是否需要上报。"],
]

const GLOBAL_BUILD =
  "旧版 three 全局脚本将使用随包 ES module 编译成 THREE 全局形式；旧 API 可能不同，请预览核对或让 Agent 修改原工程。"

export type Findings = ReturnType<typeof findingsOf>

/** Writes what is found in one file into the report. */
export function findingsOf(report: HtmlInspectionReport, file: string) {
  // Belongs to one call of `findingsOf`: several scripts scanned through the same result give one
  // advisory per API, while another file gets its own.
  const advised = new Set<string>()

  function warn(code: string, message: string, extra: object = {}): void {
    report.warnings.push({ code, severity: "warning", file, message, ...extra })
  }

  // Project-local addresses leave no entry. An external one gets a resource entry and a warning
  // each time it is examined; only the list of libraries is kept free of repeats.
  function examine(url: string, tag: string, attribute: string): void {
    if (!isExternalUrl(url)) return
    const library = libraryForUrl(url)
    const mapping = bundledHtmlLibrary(url)
    const isPublic = isAllowedExternalHttpsUrl(withScheme(url.trim()))
    const recommendation = recommend(url, library, mapping, isPublic)
    const found = { file, tag, attribute, url, ...(library && { library }) }
    // Network is needed only for public addresses without a bundled copy. One outside the policy
    // is marked false as well, and its recommendation says to replace it.
    report.externalResources.push({ ...found, mapping, recommendation, networkRequired: isPublic && !mapping })
    if (library && !report.libraries.includes(library)) report.libraries.push(library)
    warn(mapping ? "HTML_CDN_MAPPED" : "HTML_EXTERNAL_RESOURCE", `${url}：${recommendation}`, { url, library })
    // Comes on top of the mapping warning, so one address can yield up to three warnings: mapped,
    // different version, different build.
    if (mapping?.versionChanged) {
      const { requestedVersion, version } = mapping
      const message = `${library} 请求版本 ${requestedVersion ?? "未固定"}，随包版本为 ${version}；请预览核对兼容性。`
      warn("HTML_LIBRARY_VERSION", message, { url, requestedVersion, version })
    }
    if (mapping?.browserGlobal) warn("HTML_LIBRARY_BUILD", GLOBAL_BUILD, { url })
  }

  function scan(code: string): void {
    // Imported addresses take the same way as those from markup, with "script" and "import" in
    // place of tag and attribute.
    for (const { url } of jsReferences(code, file)) examine(url, "script", "import")
    for (const [api, pattern, recommendation] of ADVISORIES) {
      if (advised.has(api) || !pattern.test(code)) continue
      advised.add(api)
      report.suspiciousApis.push({ file, api, recommendation })
      warn("HTML_API_ADVISORY", `${api}：${recommendation}`, { api })
    }
  }

  return { report, file, warn, examine, scan }
}

/**
 * The order matters: a bundled copy settles the question whatever the address, and `new URL`,
 * which throws on text it cannot parse, is reached only for addresses that the policy allows.
 */
function recommend(url: string, label: string | undefined, mapping: HtmlLibraryMapping | null, isPublic: boolean) {
  if (mapping) return `使用随包 ${mapping.library} ${mapping.version} 的本地副本，可离线加载。`
  if (!isPublic) return "此资源不在 HTTPS 公网资源范围内；请改成公网 HTTPS 地址或工程内的相对路径。"
  // The last segment of the path, without query or fragment: "/npm/gsap/dist/gsap.min.js" gives
  // "gsap.min.js". A path that ends in a slash has an empty last segment and takes the substitute
  // name.
  const name = new URL(withScheme(url.trim())).pathname.split("/").pop() || "dependency.js"
  const advice =
    label === "Google Fonts"
      ? "离线使用时可放入已获授权的字体，以本地 @font-face 加载。"
      : `离线使用时可把 ${name} 的副本放进工程，改成相对路径。`
  return `需要联网：${url}；离线时无法加载。${advice}`
}
