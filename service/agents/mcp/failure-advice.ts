// What an agent does next about a failure, as far as the failure does not say so itself. The rows name codes, or the
// argument that was wrong; a * stands for any beginning or end.
import { isRecord } from "../../../contracts/values.ts"
import { workspaceDir } from "../../base/disk/paths.ts"
import { errorCodeForMessage } from "../../base/messages/ui-text-codes.ts"

/**
 * Both languages say the same thing to do, so a change to one needs the same change in the other.
 */
export type Advice = { hint: string; hintEn: string }

/**
 * Codes are separated by exactly one space, and a star may stand only at the beginning or the end
 * of a pattern. The texts name tools, arguments and resources literally, so renaming one of those
 * means searching these tables as well.
 */
type Row = [codes: string, hint: string, hintEn: string]

/**
 * Failures about a work and its running task. *_BUSY is the one pattern here with its star in
 * front: it catches a code by its ending, so a new kind of busy gets the advice to wait without a
 * row of its own. The codes ending in _WRITING are spelled out because families such as HTML_*
 * would otherwise claim them and tell the agent to mend a project that is merely being saved.
 */
const WORKS: Row[] = [
  [
    "INVALID_JOB_ID JOB_NOT_FOUND",
    "用 get_job({}) 查看现有作品，照抄其中的 jobId。",
    "Call get_job({}) for the works there are, and copy the jobId from it.",
  ],
  [
    "JOB_BUSY TASK_BUSY *_BUSY EXTERNAL_SOURCE_WRITING HTML_SOURCE_WRITING VIDEO_FILE_WRITING",
    "先调用 wait_job({jobId}) 等它结束，再用同样的参数调用一次。",
    "Call wait_job({jobId}) until the task has ended, then make the same call again.",
  ],
  [
    "JOB_NOT_READY",
    "先导出：make_video({jobId, export:true})，wait_job 到 status 为 done 后再审片。",
    'Export it first: make_video({jobId, export:true}), then wait_job until status is "done".',
  ],
  [
    "JOB_RECORD_INVALID",
    "这支作品的 job.json 已损坏，工具改不了它；如实告诉用户，其他作品不受影响。",
    "This work's job.json is damaged and no tool can mend it: tell the user. Other works are not affected.",
  ],
  [
    "SERVICE_CLOSED SERVICE_UNAVAILABLE INTERNAL_ERROR TASK_INTERRUPTED OWNER_DISCONNECTED TASK_FAILED TASK_RE* RENDERER_CRASHED SCENE_RENDER_STALLED",
    "内容都在。用 make_video({jobId}) 再做一次；仍失败就把 message 告诉用户。",
    "Nothing is lost. Call make_video({jobId}) again; if it fails again, tell the user what message says.",
  ],
  [
    "REQUEST_ID_CONFLICT",
    "内容变了就换一个新的 requestId；重试同一内容则参数须与上次完全相同。",
    "Take a new requestId for changed content. A retry must repeat the earlier arguments exactly.",
  ],
  [
    "PROJECT_MISSING PREVIEW_FRAME_UNAVAILABLE PROJECT_DATA_MISSING NOTES_PICTURE_MISSING JOB_NOT_PLAYABLE",
    "先用 make_video({jobId, waitMs:45000}) 编译出画面，再调用一次。",
    "Compile the picture first with make_video({jobId, waitMs:45000}), then call again.",
  ],
  [
    "EDIT_CONFLICT STORYBOARD_UNREADABLE REVIEW_USER_MODIFIED",
    "用户刚改过这些内容。重新读 get_job 给出的 editable 文件，在新内容上改，再提交。",
    "The user has just changed this. Read the files under editable of get_job again, and make your change on top.",
  ],
]

/**
 * Wrong or contradictory arguments. Exact names and families work side by side: DOCUMENT_REQUIRED
 * says to give one of filePath and text, while other codes beginning with DOCUMENT_ fall to the
 * row about saving the document as text. OPEN_REVIEW_* needs its own row, as REVIEW_* matches only
 * at the start of a code. The 40 to 60000 characters stand in several texts, which have to change
 * together.
 */
const ARGUMENTS: Row[] = [
  [
    "INVALID_ARGUMENT INVALID_REQUEST",
    "按工具输入 schema 修正 path 所指的参数。",
    "Correct the argument that path names, as the tool's input schema describes it.",
  ],
  [
    "TOOL_NOT_FOUND",
    "改用 nextActions 里的工具；没有列出时用 tools/list 查看现有工具。",
    "Use the tools that nextActions names; when it names none, list the tools there are.",
  ],
  [
    "MAKE_VIDEO_INPUT",
    "作品来源只给一种：改已有作品用 jobId，新作品用 codeDir 或 storyboard；导出只传 export:true。",
    "Give one source: jobId for a work that exists, codeDir or storyboard for a new one. To export, pass only export:true.",
  ],
  [
    "EXTERNAL_INPUT",
    "external 单独使用；批注与 focus 等拿到 jobId 后再用 make_video({jobId, notes, focus}) 提交。",
    "Pass external alone. Send notes and focus afterwards with make_video({jobId, notes, focus}).",
  ],
  [
    "HANDOFF_INPUT",
    "补上 jobId，并去掉 dryRun；批注编号见 get_job({jobId, detail:true}) 的 review.notes。",
    "Add the jobId and leave out dryRun. The notes' ids stand in review.notes of get_job({jobId, detail:true}).",
  ],
  [
    "NOTES_INVALID REVIEW_*",
    "用 get_job({jobId, detail:true}) 重新读 review.notes，按 message 改正 notes 后再提交。",
    "Read review.notes of get_job({jobId, detail:true}) again, correct notes as message says, and call again.",
  ],
  [
    "OPEN_REVIEW_*",
    "作品旁边的批注文件保持原样。稍后再调用一次；文件格式有误就先按 message 修正它。",
    "The notes file beside the work was left as it is. Call again in a moment, or mend the file first as message says.",
  ],
  [
    "FOCUS_INVALID",
    "focus 写改后全片的秒数 {atSeconds}，或分镜里存在的幕 {sceneId}。",
    "Give focus as a second of the changed film {atSeconds}, or as a scene of the storyboard {sceneId}.",
  ],
  [
    "DOCUMENT_INPUT_REQUIRED DOCUMENT_REQUIRED",
    "filePath 与 text 只给其中一个。",
    "Give either filePath or text, not both.",
  ],
  [
    "PASTED_TEXT_* SOURCE_DETAILS_INVALID",
    "text 需要 40～60000 字符。更短的想法由你自己写分镜：make_video({storyboard})；更长的分几支作品做。",
    "text takes 40 to 60000 characters. For a shorter idea write the storyboard yourself: make_video({storyboard}). \
Split a longer one into several works.",
  ],
  [
    "DOCUMENT_* LIMIT_FILE_SIZE",
    "把要讲的部分另存为 UTF-8 的 TXT 或 Markdown（40～60000 字符）放进工作区，或自己读文档写分镜。",
    "Save the part to be told as UTF-8 TXT or Markdown (40 to 60000 characters) in the workspace, or read the document \
yourself and write the storyboard.",
  ],
  [
    "PDF_TOOL_MISSING",
    "把 PDF 的正文存成 TXT 放进工作区后用 filePath 提交，或请用户安装 pdftotext（poppler）。",
    "Save the PDF's text as TXT in the workspace and pass it as filePath, or ask the user to install pdftotext (poppler).",
  ],
  [
    "BRIEF_*",
    "读 sorvane://briefs，照抄其中的简报编号；不需要简报就去掉 briefId。",
    "Copy the brief's id from sorvane://briefs, or leave out briefId.",
  ],
  [
    "INVALID_LANGUAGE INVALID_LOCALE SAMPLE_LANGUAGE SAMPLE_LOCALE_INVALID",
    "把参数改成 message 列出的语言之一，或去掉它。",
    "Use one of the languages that message lists, or leave the argument out.",
  ],
]

/**
 * Paths, permissions and damaged JSON. These rows hold full codes and no families, and some depend
 * on that: CODE_DIR_JSON_INVALID would otherwise fall to CODE_*, and EXTERNAL_SOURCE_UNSAFE to
 * EXTERNAL_*. Codes of the operating system such as ENOENT arrive as Node gives them. A program
 * that could not be started also carries ENOENT, but actionableError has already turned it into a
 * failure of the machine before asking here.
 */
const FILES: Row[] = [
  [
    "FILE_NOT_FOUND FILE_MISSING",
    "核对路径与文件名；相对路径从工作区算起。文件还没写就先写好再调用。",
    "Check the path and the name; relative paths start at the workspace. Write the file first if it is not there yet.",
  ],
  [
    "ENOENT ENOTDIR",
    "message 里的路径不存在，核对后再调用；videoFilePath 与 external.dir 写绝对路径。",
    "The path in message does not exist: correct it. videoFilePath and external.dir take absolute paths.",
  ],
  ["NOT_A_FOLDER", "codeDir 传文件所在的文件夹。", "Pass the folder that holds the file as codeDir."],
  ["NOT_A_FILE", "filePath 传文件夹里的那个文件。", "Pass the file itself as filePath, not its folder."],
  [
    "CODE_DIR_JSON_INVALID JSON_INVALID JSON_TEXT_REQUIRED",
    "修正 message 所指文件的 JSON：检查引号、逗号与括号，不能有注释。",
    "Mend the JSON of the file that message names: quotation marks, commas and brackets, and no comments.",
  ],
  [
    "DISK_FULL ENOSPC",
    "腾出磁盘空间后，用同样的参数再调用一次。",
    "Free some disk space, then make the same call again.",
  ],
  [
    "EACCES EPERM EROFS FILE_OPERATION_FAILED",
    "没有读写这个位置的权限：换到工作区里的文件夹，或请用户检查权限。",
    "This place may not be read or written: use a folder of the workspace, or ask the user to check the permissions.",
  ],
  [
    "FILE_LOCK_LEGACY",
    "别的任务正占用这份文件。稍后再调用；一直如此就请用户重开工作台。",
    "Another task holds this file. Call again in a moment; if it stays so, ask the user to restart the workbench.",
  ],
  [
    "PROJECT_LINK_UNUSABLE EXTERNAL_SOURCE_UNSAFE",
    "删除 message 所指的链接，或把它指向的文件直接放进文件夹。",
    "Remove the link that message names, or put the file that it leads to into the folder itself.",
  ],
]

/**
 * Storyboard, transitions and settings. The patterns beginning with "settings." are matched
 * against the path of the wrong argument, not against a code: settings.theme.accent falls under
 * settings.theme*, whatever the code says. Where a string goes on after a backslash, the next line
 * must start in the first column, because an indent would become part of the text, and in a list
 * of codes it would split into empty patterns.
 */
const BOARDS: Row[] = [
  [
    "STORYBOARD_REQUIRED",
    "把分镜作为 storyboard 参数传入，或改用 make_video({codeDir})，它会读其中的 storyboard.json。",
    "Pass the storyboard as the argument storyboard, or use make_video({codeDir}), which reads its storyboard.json.",
  ],
  [
    "STORYBOARD_INVALID STORYBOARD_MIGRATION_FAILED SCHEMA_INVALID COMPONENT_* CLIP_* NARRATION_LENGTH STYLE_* FLOOR_*",
    "改正 path 所指的字段，类型与可选值见 sorvane://schema/storyboard；可先用 import_storyboard({storyboard, dryRun:true}) 检查。",
    "Correct the field that path names; sorvane://schema/storyboard has its type and choices. \
import_storyboard({storyboard, dryRun:true}) checks without saving.",
  ],
  [
    "QUOTE_NOT_FOUND DESCRIPTION_QUOTE_NOT_FOUND",
    "sourceQuote 从原文照抄一段连续文字；没有原文就去掉 sourceQuote。",
    "Copy sourceQuote from the source text as one unbroken passage, or leave it out when there is no source.",
  ],
  [
    "ASSET_NODE_NOT_FOUND ASSET_SLOT_* DUPLICATE_ASSET_SLOT",
    "assets 里每个素材槽只写一次，并用该模板画得出的槽名（见 list_templates({id})）。",
    "Name each slot once in assets, and only slots that the template draws: see list_templates({id}).",
  ],
  [
    "SCENE_NOT_FOUND SCENE_ID DUPLICATE_SCENE_ID",
    "核对幕的 id：与 storyboard.json 的 scenes[].id 一致，且不重复。",
    "Check the scene's id: as in scenes[].id of storyboard.json, and each only once.",
  ],
  [
    "TRANSITION_* TRANSITIONS_* CUT_DURATION KIND_UNKNOWN OVERLAP_* POLICY_UNKNOWN NO_OUTRO ZERO_DURATION \
HANDOFF_NEEDS_SHARED PARAMS_UNSUPPORTED EASING_UNSUPPORTED NOT_ADJACENT MIXED_OVERLAP WIPE_* SHARED_* CAPTION_* CAPTIONS_* \
DECLARATION_CONFLICT INDEX_RANGE LIGHT_PHASE MORPH_UNSUPPORTED PARTICLE_* PAIR_SHAPE",
    '改正 message 所指的转场；拿不准就用 "transition": {"kind": "crossfade", "duration": 0.5, "overlap": "trim"}，或去掉它。',
    'Correct the transition that message names. Unsure: "transition": {"kind": "crossfade", "duration": 0.5, "overlap": \
"trim"}, or none at all.',
  ],
  [
    "SCENE_DURATION ROUNDED_ZERO_DURATION TIMELINE_OVERFLOW CHAPTER_SCENES_LIMIT",
    '给每一幕写明长度：旁白，或 duration: {"mode": "fixed", "seconds": 4}；太多太长的幕拆成几支作品。',
    'Give each scene a length: narration, or duration: {"mode": "fixed", "seconds": 4}. Split what is too long into several works.',
  ],
  [
    "DURATION_MISMATCH",
    "先用 estimate_duration 查看目标、估算时长与 sceneHolds/语速建议。",
    "Call estimate_duration for the target, the estimated length, and what sceneHolds and speechRate would change.",
  ],
  [
    "settings.theme*",
    "theme 的颜色写成 #RRGGBB：background、accent、text、muted，只给要改的。",
    "Give the colours of theme as #RRGGBB: background, accent, text and muted, only those to be changed.",
  ],
  [
    "settings.aspectPreset settings.width settings.height",
    '只传 aspectPreset（"16:9"、"9:16" 或 "1:1"），尺寸会随之而定。',
    'Pass only aspectPreset: "16:9", "9:16" or "1:1". It brings the size.',
  ],
  [
    "SETTINGS_INVALID SOURCE_TEXT_INVALID OUTRO_CUSTOM_REQUIRED GENRE_UNKNOWN TTS_ENGINE_UNKNOWN LLM_*",
    "只传要改的设置，字段、类型与可选值见 sorvane://schema/settings。",
    "Pass only the settings to be changed; sorvane://schema/settings has the fields, types and choices.",
  ],
  [
    "settings.musicFile MUSIC_* AUDIO_* SONG_* FILENAME_INVALID",
    "读 sorvane://music 选 library:<id>；自己的音乐先用 import_music 导入，再用返回的 musicFile。",
    "Choose a library:<id> from sorvane://music, or import your own file with import_music and use the musicFile it answers.",
  ],
]

/**
 * Scenes written as code. CODE_* is the net under the more exact rows: CODE_SCENE_TIMEOUT is named
 * in full and gets the advice about slow frames, a code beginning with CODE_FILE_ meets the longer
 * family first, and what is left is sent to the place that message names. When a new code needs
 * other advice than mending the scene, it has to be named in a row, or this net takes it silently.
 */
const CODE: Row[] = [
  [
    "CODE_MODULE_INVALID",
    "模块名用小写字母、数字与连字符，不带 .tsx。",
    "Name the module in lower-case letters, digits and hyphens, without .tsx.",
  ],
  [
    "CODE_MODULE_MISSING CODE_FILE_*",
    "在 codeDir 顶层或作品的 scenes 目录写好 <module>.tsx，文件名与 module 一致；或用 list_templates 里的模板 id。",
    "Write <module>.tsx directly in codeDir or in the work's scenes folder, named as module says, or use a template's id \
from list_templates.",
  ],
  [
    "CODE_IMPORT_FORBIDDEN CODE_FORBIDDEN_API CODE_SCENE_PERMISSION_DENIED CODE_WASM_FORBIDDEN",
    "去掉这个导入或接口。get_scene_runtime 列出可用的库；画面只由 frame 和参数算出，不联网、不读文件。",
    "Take out this import or interface. get_scene_runtime lists what may be used; a scene is computed from its frame and \
props alone, without network or files.",
  ],
  [
    "CODE_BUNDLE_TOO_LARGE CODE_COMPILE_TOO_HEAVY CODE_PACKAGE_CONFLICT",
    "只导入用到的子路径，或换更小的库；用到自带库的幕放在同一个 codeDir。",
    "Import only the parts you use or a smaller library, and keep the scenes that bring packages in one codeDir.",
  ],
  [
    "CODE_SCENE_TIMEOUT SCENE_RENDER_TIMEOUT",
    "这一幕单帧太慢：减少每帧的计算量和元素数量，把不随帧变的部分提到组件外，再编译。",
    "A frame of this scene takes too long: compute and draw less in each, and move what does not change out of the component.",
  ],
  [
    "SCENE_CODE_INVALID SCENE_SMOKE_* SCENE_RUNTIME_* CODE_*",
    "按 message 修改 scenes/<module>.tsx 的所指位置，用 preview_scene({jobId, module, frame}) 看过再 make_video({jobId})。",
    "Mend scenes/<module>.tsx where message says, look at it with preview_scene({jobId, module, frame}), then make_video({jobId}).",
  ],
  [
    "SENTENCE_*",
    "句子 id 以作品 AGENTS.md 的句子表为准；旁白改过就重新核对代码里引用的句子。",
    "Take sentence ids from the table in the work's AGENTS.md, and check those in your code after changing the narration.",
  ],
  [
    "PREVIEW_INPUT",
    "只用一种写法：{jobId, atSeconds}、{jobId, text}、{jobId, module, frame} 或 {module, codeDir, props, frame}。",
    "Use one form: {jobId, atSeconds}, {jobId, text}, {jobId, module, frame} or {module, codeDir, props, frame}.",
  ],
  [
    "PREVIEW_FRAME PREVIEW_TIME",
    "把 frame 或 atSeconds 改到 message 给出的范围内。",
    "Bring frame or atSeconds into the range that message gives.",
  ],
]

/**
 * Templates, materials, licences and reported gaps. Several codes that look as if they belonged to
 * these families are settled in other tables: SAMPLE_LANGUAGE is named in full among the
 * arguments, and ASSET_SLOT_*, being longer than ASSET_*, sends slot mistakes to the storyboard's
 * advice. GAP_PRIVATE_CONTENT is named in full so that it asks for a rewording and not for the
 * missing fields that GAP_* speaks of.
 */
const CATALOGUE: Row[] = [
  [
    "TEMPLATE_MISSING SAMPLE_*",
    "用 list_templates 查看现有编号与 id，再选一个。",
    "Call list_templates for the numbers and ids there are, and choose one.",
  ],
  [
    "TEMPLATE_FORK_EXISTS TEMPLATE_FORK_NAME",
    "换一个 name：小写字母、数字与连字符，工作区里还没有的。",
    "Choose another name: lower-case letters, digits and hyphens, and not yet in the workspace.",
  ],
  [
    "TEMPLATE_REG*",
    "按 message 修复或移走工作区的模板登记表，再调用一次。",
    "Mend or move away the workspace's template registry as message says, then call again.",
  ],
  [
    "ASSET_INPUT",
    "导入文件只传 filePath，导入图标只传 icon。",
    "Pass filePath alone for a file, or icon alone for a built-in icon.",
  ],
  [
    "ICON_NOT_FOUND",
    "用 search_icons({query}) 找到图标名，再导入。",
    "Find the icon's name with search_icons({query}), then import it.",
  ],
  [
    "LICENSE_REQUIRED",
    "写明素材的授权；不清楚就去掉 license 并告诉用户，不要编造。",
    "Say under which terms it may be used. If you do not know, leave license out and tell the user; never make one up.",
  ],
  [
    "ASSET_* IMAGE_* SVG_* WEBP_* FONT_* MEDIA_*",
    "换成 message 说明的格式与大小，重新导出这个文件后再导入。",
    "Save the file in the format and size that message names, then import it again.",
  ],
  [
    "GAP_PRIVATE_CONTENT",
    "用自己的话概括效果，去掉路径、姓名和原文；关联作品只写 jobId。",
    "Describe the effect in your own words without paths, names or passages of the source; name a work only by its jobId.",
  ],
  [
    "GAP_*",
    '检查必填字段、枚举与长度：need、context、tried、missing、reporter 都要有；列出已有记录用 mode:"list"。',
    'To record: need, context, tried, missing and reporter are all required. To list: mode:"list", with status open, planned, \
done or wontfix.',
  ],
]

/**
 * Projects and films made elsewhere. EXTERNAL_ENTRY_* has 16 characters and EXTERNAL_* has 10, so
 * EXTERNAL_ENTRY_INVALID gets the advice to choose from entries; errorResult adds that list to the
 * answer for this very code, and the two belong together. SOURCE_VIDEO_* stands beside VIDEO_*
 * because a family matches from the first character of a code.
 */
const OUTSIDE: Row[] = [
  [
    "EXTERNAL_DEPENDENCY_MISSING EXTERNAL_REMOTION_EXPORT_MISSING EXTERNAL_VERSION_MISMATCH",
    "在原工程文件夹里用它自己的包管理器装好依赖，再打开。",
    "Install the dependencies in the project's own folder with its package manager, then open it again.",
  ],
  [
    "EXTERNAL_ENTRY_* EXTERNAL_COMPOSITION_* EXTERNAL_IMPORT_INVALID EXTERNAL_MODE_* EXTERNAL_PROPS_INVALID",
    '从 entries 与 compositions 里选定 external.entry 和 external.composition；要第一个就传 defaultComposition:"first"。',
    'Choose external.entry and external.composition from entries and compositions, or pass defaultComposition:"first".',
  ],
  [
    "EXTERNAL_DIRECTORY_* EXTERNAL_REQUEST_INVALID EXTERNAL_SOURCE_INACCESSIBLE PREVIEW_PATH_* PREVIEW_SOURCE_UNAVAILABLE",
    "external.dir 传工程根目录（含 package.json）的绝对路径，并确认它还在、可读取。",
    "Pass the absolute path of the project's root, which holds package.json, as external.dir, and check that it can be read.",
  ],
  [
    "EXTERNAL_PROJECT_INVALID",
    "external.dir 传含 package.json、源码与唯一 registerRoot 入口的工程目录。",
    "Pass the folder that holds package.json, the sources and the one entry that calls registerRoot as external.dir.",
  ],
  [
    "EXTERNAL_*",
    "在原工程里修正 message 所指的错误并保存；原地打开的作品会自动重新编译。",
    "Mend what message names in the project itself and save. A work that is open in place compiles again by itself.",
  ],
  [
    "HTML_*",
    "在原 HTML 工程里修正 message 所指的问题并保存，再调用一次。",
    "Mend what message names in the HTML project itself, save, and call again.",
  ],
  [
    "VIDEO_* SOURCE_VIDEO_*",
    "videoFilePath 传写完的 MP4、MOV 或 WebM 的绝对路径；文件损坏就重新渲染到同一路径。",
    "Pass the absolute path of a finished MP4, MOV or WebM as videoFilePath. Render a damaged file again to the same path.",
  ],
]

/**
 * What this machine or its settings cannot do, so that trying again with other arguments often
 * leads nowhere. LOCAL_COMPONENT_UNAVAILABLE also comes from actionableError, for instance when a
 * program such as ffmpeg is not found. Codes that only look like these families are named in full
 * elsewhere: TTS_ENGINE_UNKNOWN and OUTRO_CUSTOM_REQUIRED count as settings,
 * DESCRIPTION_QUOTE_NOT_FOUND as a mistake in the storyboard. In the same way REVIEW_UNAVAILABLE
 * is named here to keep it from REVIEW_*.
 */
const MACHINE: Row[] = [
  [
    "VOICE_ENGINE_UNAVAILABLE TTS_* MODEL_NOT_DOWNLOADED MODULE_NOT_FOUND SPEECH_REFUSED ALIGNER_* VOICE_UNAVAILABLE",
    "改用本机可用配音，或打开本机可选能力检查。",
    "Choose a voice that this machine has, or check what can be installed: sorvane://environment.",
  ],
  [
    "LOCAL_COMPONENT_UNAVAILABLE OUTRO_* CODE_COMPILER_UNAVAILABLE",
    "本机缺少制作所需的组件，重试没有用；把 message 告诉用户，可安装的见 sorvane://environment。",
    "This machine lacks a component, so a retry does not help. Tell the user; sorvane://environment says what can be installed.",
  ],
  [
    "CLI_* DESCRIPTION_* REVIEW_LOCAL_CLI_REQUIRED AGENT_* CHANNEL_UNSUPPORTED",
    "用户设定的编稿方式现在用不了。自己写分镜：make_video({storyboard})，不需要它；或请用户在设置里检查。",
    "The user's drafting provider does not work at present. Write the storyboard yourself, which needs none: \
make_video({storyboard}). Or ask the user to check the settings.",
  ],
  [
    "CONTACT_SHEET_* REVIEW_UNAVAILABLE",
    "审片没有做成，影片不受影响。用 preview_scene({jobId, atSeconds}) 自己看几帧。",
    "The review could not be made; the film is not affected. Look at some frames with preview_scene({jobId, atSeconds}).",
  ],
  [
    "VERSION_*",
    "这个版本恢复不了；在现有内容上修改，再 make_video({jobId})。",
    "This version cannot be brought back. Edit what is there now, then make_video({jobId}).",
  ],
]

/**
 * The last resort of adviceFor, which therefore has an answer for any failure. It has to stay true
 * whatever happened, so it promises nothing about the cause.
 */
const GENERAL: Advice = {
  hint: "核对输入与当前任务状态后重试",
  hintEn: "Correct what message names, check the work with get_job({jobId}), and call again.",
}

/**
 * The order settles ties. HTML_BUSY, for example, would fit both *_BUSY and HTML_*, six characters
 * each; WORKS comes first, so the advice to wait wins. For a code named in full twice it is the
 * other way round, as the later row replaces the earlier one in EXACT. A new table has to be added
 * here to have any effect.
 */
const ROWS = [WORKS, ARGUMENTS, FILES, BOARDS, CODE, CATALOGUE, OUTSIDE, MACHINE].flat()

/**
 * One pattern with its advice, after a row has been taken apart.
 */
type Named = { pattern: string; advice: Advice }
/**
 * A row becomes one entry for each of its codes: "ENOENT ENOTDIR" gives two with the same texts.
 * Two spaces in a row would produce an empty pattern, and that would do harm: adviceFor first asks
 * with the path, which is empty for many failures, and all of those would then get this row's
 * advice.
 */
const NAMED: Named[] = ROWS.flatMap(([codes, hint, hintEn]) =>
  codes.split(" ").map(pattern => ({ pattern, advice: { hint, hintEn } })),
)
/**
 * Starred patterns are in here too, but as plain keys, so they do not match by their star; that is
 * left to FAMILIES.
 */
const EXACT = new Map(NAMED.map(({ pattern, advice }) => [pattern, advice]))
/** The longest says the most. */
const FAMILIES = NAMED.filter(({ pattern }) => pattern.includes("*")).sort(
  (a, b) => b.pattern.length - a.pattern.length,
)

/**
 * A full name wins over a family, however long the family's pattern is: DOCUMENT_REQUIRED never
 * reaches DOCUMENT_*. Undefined means that no row fits, and lets adviceFor go on to its next clue.
 * An empty string fits nothing.
 */
function adviceOf(code: string): Advice | undefined {
  // The star is cut off at the end where it stands: *_BUSY compares the ending with _BUSY, CODE_*
  // the beginning with CODE_. A pattern with its star in the middle would lose its last letter
  // instead and miss its codes.
  const matches = ({ pattern }: Named) =>
    pattern.startsWith("*") ? code.endsWith(pattern.slice(1)) : code.startsWith(pattern.slice(0, -1))
  // FAMILIES is sorted by length, so the first match is also the closest one: for a code beginning
  // with CODE_FILE_, that family is tried before CODE_*.
  return EXACT.get(code) ?? FAMILIES.find(matches)?.advice
}

/** Many refusals carry no code; the catalogue of texts then knows them by their words. */
export function adviceFor(code: string, message: string, path = ""): Advice {
  // Answered ahead of the tables, because its text contains the folder of the workspace and cannot
  // be written down beforehand.
  if (code === "PATH_OUTSIDE_WORKSPACE") return stayInWorkspace()
  // From the closest clue to the vaguest. The path wins over the code: INVALID_ARGUMENT at
  // settings.theme.accent gets the advice about colours, not the general one about the schema. The
  // message is asked only when neither path nor code has a row, as with OPERATION_FAILED, the code
  // that actionableError gives to errors without one. Giving that code a row would cut off the
  // search by words.
  return adviceOf(path) ?? adviceOf(code) ?? adviceOf(errorCodeForMessage(message) ?? "") ?? GENERAL
}

/** One of several findings, with what it lacks. */
export function advised(finding: unknown): unknown {
  // Anything that is no record is passed back unchanged, so a list of mixed findings can be mapped
  // without checking first.
  if (!isRecord(finding)) return finding
  const { code, message, hint, hintEn } = finding
  // Without the ?? a missing code would be looked up as the word "undefined".
  const advice = adviceFor(String(code ?? ""), String(message ?? ""))
  // Answers a copy and leaves the finding itself as it was. An empty hint counts as missing here,
  // and each language is filled by itself, so a finding with its own hint can still get the
  // English one from the table.
  return { ...finding, hint: hint || advice.hint, hintEn: hintEn || advice.hintEn }
}

function stayInWorkspace(): Advice {
  // Asked for at each failure and not once at load, so the answer names the workspace in use at
  // that moment.
  const folder = workspaceDir()
  return {
    hint: `工作区是 ${folder}。把文件复制或写到其中，再传相对它的路径（如 works/tide）；用户自己工程里的文件不必搬，用 external 打开。`,
    hintEn: `The workspace is ${folder}. Copy or write the files there and pass the path relative to it, such as works/tide. \
A Remotion project of the user's stays where it is: open it with external.`,
  }
}
