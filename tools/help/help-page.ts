// The one page that holds all six manuals and loads nothing but its script, which names the language that is shown.
import { MANUAL_REVISION } from "../../contracts/workbench/help.ts"

/**
 * The ending of the id decides the language, so a new section needs -zh or -en. A voiceAnchor is
 * the id that the heading about choosing a voice gets in that manual, which lets an address lead
 * straight to it.
 */
type Section = { id: string; title: string; file: string; voiceAnchor?: string }

/**
 * The order matters twice: helpPage takes the HTML of a section from the same index in manuals,
 * and it opens the first section in the markup. The ids are the targets of the links in the page's
 * nav.
 */
export const SECTIONS: readonly Section[] = [
  { id: "quick-zh", title: "快速指引", file: "quick-start.md" },
  { id: "quick-en", title: "Quick start", file: "quick-start.en.md" },
  { id: "agent-zh", title: "Agent 使用手册", file: "agent-guide.md" },
  { id: "agent-en", title: "Agent guide", file: "agent-guide.en.md" },
  { id: "product-zh", title: "产品手册", file: "product-manual.md", voiceAnchor: "voice-choice-zh" },
  { id: "product-en", title: "Product guide", file: "product-manual.en.md", voiceAnchor: "voice-choice-en" },
]

/**
 * Both languages are in the markup, and the lang of the html element hides the other one. It
 * starts as zh-CN, so the English parts stay hidden until that value changes. First rows are bold
 * because the Markdown conversion writes plain cells for table headings too.
 */
const STYLE = `
:root { color-scheme: dark; background: #101312; color: #f2f3ef; font: 15px/1.7 system-ui, sans-serif }
body { max-width: 760px; margin: 0 auto; padding: 24px 24px 64px; overflow-wrap: break-word }
[hidden], [lang="zh-CN"] [lang="en"], [lang="en"] [lang="zh-CN"] { display: none }
nav { display: flex; flex-wrap: wrap; gap: 4px 16px; font-size: 13px }
a { color: inherit; text-underline-offset: 3px }
h1 { margin-top: 32px; font-size: 32px; line-height: 1.25 }
h2 { font-size: 20px }
h3, h4, h5 { margin: 28px 0 8px; font-size: 15px }
details { border-top: 1px solid #343b36 }
details[open] { padding-bottom: 24px }
summary { padding: 12px 0; font-weight: 600; cursor: pointer }
code { font: 13px ui-monospace, monospace }
:not(pre) > code, pre { padding: 1px 4px; border-radius: 4px; background: #202522 }
pre { padding: 12px; white-space: pre-wrap }
.table-scroll { overflow-x: auto }
table { border-collapse: collapse; font-size: 13px }
td { padding: 6px 16px 6px 0; border-bottom: 1px solid #343b36; vertical-align: top }
tr:first-child { font-weight: 600 }
footer { padding-top: 12px; border-top: 1px solid #343b36; color: #b9c0ba; font-size: 12px }`

/**
 * Must return the same two values that the style rules name, or a section would show in both
 * languages: quick-zh gives zh-CN and quick-en gives en.
 */
const languageOf = ({ id }: Section) => (id.endsWith("-zh") ? "zh-CN" : "en")
/**
 * Puts both wordings side by side and leaves the choice to the style. The text goes in unescaped,
 * so it has to be valid HTML already.
 */
const both = (chinese: string, english: string) =>
  `<span lang="zh-CN">${chinese}</span><span lang="en">${english}</span>`

/** `manuals` is the HTML of each of the sections. */
export const helpPage = (manuals: string[], supportAddress: string) => `<!doctype html>
<html lang="zh-CN">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>Sorvane</title>
<style>${STYLE}
</style>
<script src="help.js" defer></script>
</head>
<body>
<nav><a id="return-link" href="/index.html">← ${both("返回工作台", "Back to workbench")}</a>
${SECTIONS.map(section => `<a lang="${languageOf(section)}" href="#${section.id}">${section.title}</a>`).join("\n")}
<a href="#quick-en" lang="zh-CN">English</a>
<a href="#quick-zh" lang="en">中文</a>
</nav>
<main>
<h1>${both("Sorvane 本地帮助", "Sorvane help")}</h1>
<p>${both("无需联网即可阅读。先读快速指引，其余手册按需展开。", "Offline: start with the quick start; open other guides as needed.")}</p>
<p>${both("在自己的 Agent 中连接 MCP，复制批注交接，再回到 App 预览。", "Connect MCP in your own Agent, send it your copied notes, then preview in the app.")}</p>
${SECTIONS.map((section, i) => `<details id="${section.id}" lang="${languageOf(section)}"${i ? "" : " open"}><summary>${section.title}</summary>\n${manuals[i]}\n</details>`).join("\n")}
</main>
<footer>
<p>${both("文档修订：", "Manual revision: ")}${MANUAL_REVISION} · ${supportAddress}</p>
<p>${both("安装包同目录的 package.json 记录真实版本与渠道；Markdown 可直接给 Agent 读取。", "Installed version and channel are in package.json alongside these Markdown manuals.")}</p>
</footer>
</body>
</html>
`
