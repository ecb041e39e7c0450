// The one text that an agent reads first. Arguments and results are left to the tools' own descriptions.
import { channelGuide, currentChannel } from "../../base/channel.ts"
import { workspaceDir } from "../../base/disk/paths.ts"
import { PREVIEW_OPEN_GUIDE } from "../../notes/handoff-texts.ts"
import { GUIDE_SECTIONS } from "./guide-sections.ts"
import { writeAccess } from "./write-access.ts"

/**
 * The same 50 seconds that WAIT_JOB_HINT gives in words and newWork passes as timeoutMs:50000.
 * These are separate literals, so they have to change together, and they have to stay below the
 * usual 60 second client timeout that the hint mentions.
 */
export const WAIT_JOB_MAX_MS = 50_000
export const WAIT_JOB_HINT = "单次最长等 50 秒，未完成就再调一次；客户端默认请求超时一般是 60 秒。"

/**
 * The numbers are part of the strings, so a step put in between means renumbering the rest.
 * newWork joins the steps with line breaks.
 */
export const workflow = [
  "1. list_templates 选组件或幕代码模板；要新画面就读 get_scene_runtime 写 scenes/<module>.tsx",
  "2. import_storyboard（dryRun:true 先干跑）修正 errors；warnings 不阻断",
  `3. make_video 提交，每 5～10 秒 wait_job；${WAIT_JOB_HINT}done 后检查 artifacts，不要自行写脚本渲染`,
]

/**
 * The two scenes show both ways to get a length: the first has no narration and so fixes 3
 * seconds, the second leaves duration out and follows its narration. The module "moon" has to
 * match the file name moon.tsx in newWork, and "label" the params.label that FIRST_SCENE draws.
 */
const FIRST_STORYBOARD = `{"contractVersion": 3, "title": "潮汐", "scenes": [
  {"id": "open", "title": "潮汐从哪里来", "narration": "", "duration": {"mode": "fixed", "seconds": 3},
   "component": {"id": "scene.code", "params": {"module": "title-statement", "props": {"title": "潮汐从哪里来"}}},
   "transition": {"kind": "crossfade", "duration": 0.5, "overlap": "trim"}},
  {"id": "moon", "title": "月球的引力", "narration": "月球拉着海水，潮水一天涨落两次。",
   "component": {"id": "scene.code", "params": {"module": "moon", "props": {"label": "月球的引力"}}}}
]}`

/**
 * With a box of width 900, height 600 and left 0, size is 200; the disc stands at 350 when t is
 * 1.5 and stays at 700 from t = 3 on, because Math.min stops the travel at the right edge. A
 * backtick or a dollar sign before a brace would need escaping in this literal.
 */
const FIRST_SCENE = `import { type SceneInput, useScene } from "@quenlomir/scene"

export default function Moon(input: SceneInput) {
  const { t, box } = useScene(input)
  const { theme, params } = input
  const size = box.height / 3
  const left = box.left + (box.width - size) * Math.min(1, t / 3)
  return (
    <div style={{ position: "absolute", inset: 0, background: theme.background, color: theme.text }}>
      <div style={{ position: "absolute", left, top: box.top, width: size, height: size, borderRadius: "50%", background: theme.accent }} />
      <b style={{ position: "absolute", left: box.left, top: box.centerY, fontSize: size / 3 }}>{String(params.label)}</b>
    </div>
  )
}`

const fenced = (language: string, code: string) => `\`\`\`${language}\n${code}\n\`\`\``

/**
 * A function, because the workspace folder and the write access are asked for again at each
 * reading.
 */
const quickStart = () => `## 快速开始

English: sorvane://manual/agent/en

画面是代码：每一幕是一个 React 组件，只由帧号和参数决定。你写分镜和幕代码；澄幕检查、编译、播放给用户看，用户在画面上写批注，你再改。默认只编译，用户要 MP4 才导出。

工作区是 ${workspaceDir()} 。codeDir 等路径须在其中（写相对工作区的路径或绝对路径都可以），文件用你自己的文件工具写。${writeAccess()}`

/**
 * The steps build on each other: the jobId and note ids from step 1 are what steps 2 and 4 pass.
 * Step 4 gives no codeDir, since passing one would overwrite the edits made in step 3.
 */
const existingWork = () => `## 改已有的作品

1. get_job() 列出作品；get_job({jobId, detail:true}) 给出批注（review.notes，带截图）和 editable（分镜 storyboard、幕代码目录 scenesDir）。先读 brief 指向的 AGENTS.md。
2. 用户说了秒数就 preview_scene({jobId, atSeconds})，只说了内容就 preview_scene({jobId, text})：得到那一幕、它的源文件和这一帧。
3. 直接改 editable 里的文件。作品用的是它自己的这份代码；最初的 codeDir 只在再次传入时才算数，而且会盖掉这份。
4. make_video({jobId, compileOnly:true, focus:{atSeconds}, notes:[{id, status:"done", agentReply}], waitMs:45000, waitFor:"verified"})。批注的完整规则见 sorvane://guide/notes。`

const newWork = () => `## 做新作品

${workflow.join("\n")}

最小的完整例子。用户存了简报就先读 sorvane://briefs。在工作区建目录 works/tide，放两个文件；随包模板（如 title-statement）不用复制。

works/tide/storyboard.json（至少两幕；完整字段见 sorvane://schema/storyboard）：

${fenced("json", FIRST_STORYBOARD)}

works/tide/moon.tsx（文件名就是 module，放在 codeDir 顶层）：

${fenced("tsx", FIRST_SCENE)}

1. preview_scene({module:"moon", codeDir:"works/tide", props:{label:"月球的引力"}})，打开 framePath 看图。
2. make_video({codeDir:"works/tide", waitMs:45000, waitFor:"verified"}) 得到 jobId；status 为 compiled 且 runtimeErrors 为空才算好，否则见 sorvane://guide/errors。
3. 要成片：make_video({jobId, export:true})，wait_job({jobId, timeoutMs:50000}) 到 status 为 done，文件在 mp4Path（相对工作区）。

画幅、配色、片尾见 sorvane://guide/design，配音与配乐见 sorvane://guide/music，图片、视频与图标见 sorvane://guide/assets，怎样做得好看见 sorvane://guide/craft。`

const DRAFTING = `## 由文档编稿

make_video({text}) 或 make_video({filePath}) 由用户设定的编稿方式用内置组件写出中文分镜，要等几分钟；正文会发给它，去向见回答里的 boundary。你自己写分镜则不发送任何内容，画面也更自由。表达不了的效果用 report_gap 记下，并如实告诉用户。`

export function authoringGuide(): string {
  // An empty array adds no part to the join, so other editions begin directly with the quick start
  // and not with blank lines.
  const edition = currentChannel() === "mas" ? [`## 商店版\n\n${channelGuide()}`] : []
  const handover = `## 交给用户看\n\n${PREVIEW_OPEN_GUIDE}`
  return [...edition, quickStart(), existingWork(), newWork(), handover, DRAFTING].join("\n\n")
}

export function authoringGuideSection(path: string): string | undefined {
  // Takes both "guide/music" and "music".
  const key = path.replace(/^guide\//, "")
  // Looks at own keys only; a plain index would find inherited names such as "constructor" and
  // yield a section without title or text.
  if (!Object.hasOwn(GUIDE_SECTIONS, key)) return undefined
  const { title, text } = GUIDE_SECTIONS[key]
  return `## ${title}\n\n${text}`
}
