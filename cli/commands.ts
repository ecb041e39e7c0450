// What `sorvane` can do. The works behind a command are loaded when it runs.
import { say } from "./language.ts"

/**
 * An option that takes a value arrives as text, a switch as a boolean, and one that was left out
 * as undefined. The type can't tell which kind a name is, so each `run` narrows its own options
 * with `textOf` or `!!`.
 */
type Options = Record<string, string | boolean | undefined>
/**
 * The order is that of the parameters of `say`, so a pair can be spread straight into it, as
 * `helpOf` does. Swapping the two would show each reader the other language.
 */
type Words = readonly [chinese: string, english: string]
/** None from a command whose standard output belongs to somebody else. */
type Answer = { body: Record<string, unknown>; text: string } | undefined

/**
 * One entry serves both running and help: `usageOf` prints the strings of `operands` and `options`
 * as they stand here, so a placeholder is also what the user reads.
 */
export interface Command {
  /** What has to be given, in this order. */
  operands: string[]
  /** By its name, what an option takes; null for a switch. */
  options?: Record<string, string | null>
  about: Words
  /**
   * The commands take their operands by position and don't look at how many came, so as many
   * values as `operands` names must be there before this is called.
   */
  run: (operands: string[], options: Options) => Promise<Answer>
}

const WORK = "<work>"
/**
 * This is a cast and checks nothing: a boolean would pass through as if it were text. Use it only
 * for options whose entry in `options` names a value; switches are read with `!!`, which also
 * turns a missing one into false.
 */
const textOf = (value: Options[string]) => value as string | undefined

/** A name of two words is one action of a group. */
export const COMMANDS: Record<string, Command> = {
  open: {
    operands: [WORK],
    options: { at: "seconds", app: null, entry: "file" },
    about: [
      "在桌面应用或浏览器工作台里打开作品、视频或工程，定位到 --at 那一秒，并等播放器确认；改过的作品先重新编译。--app 只用桌面应用；--entry 指定 Remotion 工程的入口文件。",
      "Opens a work, a video or a project in the application or in a browser, goes to the second of --at and waits for the player to confirm it. A work that was edited is compiled first. --app: only the application. --entry: the entry file of a Remotion project.",
    ],
    // The second of `--at` is handed on as the text that was typed; nothing has parsed it at this
    // point.
    run: async ([work], { at, app, entry }) =>
      (await import("./open/open-work.ts")).openWork(work, { at: textOf(at), appOnly: !!app, entry: textOf(entry) }),
  },
  review: {
    operands: [WORK],
    about: ["打印作品未处理的批注，可以直接交给 Agent。", "Prints a work's open notes, ready to hand to an agent."],
    run: async ([work]) => (await import("./review-work.ts")).reviewWork(work),
  },
  export: {
    operands: [WORK],
    about: ["把作品导出为 MP4。", "Exports a work as an MP4."],
    run: async ([work]) => (await import("./export-work.ts")).exportWork(work),
  },
  import: {
    operands: ["<storyboard.json>"],
    options: { "with-code": "folder", source: "file", settings: "file" },
    about: [
      "把分镜导入为作品，编译并检查每一幕；scene.code 幕的代码取自 --with-code 目录，原文取自 --source 文件。",
      "Makes a work of a storyboard, compiles it and tries every scene. Scene modules are copied from --with-code; --source is the text that the scenes quote.",
    ],
    // The option names become the field names of `importStoryboard`. What was left out must arrive
    // as undefined and not as an empty string, because that function tests for undefined to know
    // whether a file was given.
    run: async ([storyboard], options) =>
      (await import("./import-storyboard.ts")).importStoryboard({
        storyboard,
        codeDir: textOf(options["with-code"]),
        source: textOf(options.source),
        settings: textOf(options.settings),
      }),
  },
  locate: {
    operands: [WORK, "<seconds>"],
    options: { png: null },
    about: [
      "说出某一秒是哪一幕、哪一句、哪个源文件；--png 同时画出这一帧。",
      "Tells the scene, sentence and source file of a second; --png also draws its frame.",
    ],
    // The second stays text here, since `locateSecond` itself turns it into a number and answers
    // wrong input with a usage error.
    run: async ([work, second], { png }) => (await import("./locate-second.ts")).locateSecond(work, second, !!png),
  },
  mcp: {
    operands: [],
    about: [
      "通过标准输入输出为 Agent 提供 MCP 服务，并备好播放用的浏览器工作台。",
      "Serves MCP to a coding agent over standard input and output, with a browser workbench to play in.",
    ],
    // MCP over standard input and output keeps standard output for protocol messages, so a line of
    // plain text printed there would disturb the client.
    run: async () => (await import("./serve-mcp.ts")).serveMcp(),
  },
  "template list": {
    operands: [],
    about: ["列出幕模板和题材模板。", "Lists the scene templates with their parameters, and the topic templates."],
    run: async () => (await import("./copy-template.ts")).showTemplates(),
  },
  "template fork": {
    operands: ["<number>"],
    options: { name: "folder", language: "language" },
    about: [
      "把模板或样片复制到工作区，供你修改；--language 选样片的另一种语言（zh、en）。",
      "Copies a template or a sample into the workspace, for you to change; --language picks another language of a sample (zh, en).",
    ],
    run: async ([id], { name, language }) =>
      (await import("./copy-template.ts")).copyTemplate(id, { name: textOf(name), language: textOf(language) }),
  },
  "template register": {
    operands: ["<folder>"],
    options: { preview: null },
    about: [
      "把工作区里的幕模板目录登记为工作区模板；--preview 先画出它的预览图。",
      "Registers a folder of the workspace as a scene template; --preview draws its picture first.",
    ],
    run: async ([folder], { preview }) => (await import("./register-template.ts")).registerTemplate(folder, !!preview),
  },
  capabilities: {
    operands: [],
    about: ["列出本机的可选能力和安装步骤。", "Lists this machine's optional capabilities and how to install them."],
    run: async () => (await import("./list-capabilities.ts")).listCapabilities(),
  },
  "gaps list": {
    operands: [],
    options: { status: "status", kind: "kind", since: "date" },
    about: ["列出记下的能力缺口。", "Lists the recorded capability gaps: what a film needed and could not have."],
    // This command has no operands, so the list is ignored. Filters that were not given are passed
    // on as undefined.
    run: async (_, { status, kind, since }) =>
      (await import("./manage-gaps.ts")).showGaps({ status: textOf(status), kind: textOf(kind), since: textOf(since) }),
  },
  "gaps export": {
    operands: ["<file.json>"],
    about: ["把能力缺口写成 JSON 和一份 Markdown 汇总。", "Writes the gaps as JSON, with a summary in Markdown."],
    run: async ([file]) => (await import("./manage-gaps.ts")).writeGaps(file),
  },
  "gaps resolve": {
    operands: ["<id>", "<planned|done|wontfix>"],
    options: { note: "text" },
    about: ["记下一个缺口的处理结果。", "Records what became of a gap."],
    // The status isn't compared with the words of its placeholder here; it goes on as typed, and
    // `resolveGap` receives it unchanged.
    run: async ([id, status], { note }) => (await import("./manage-gaps.ts")).settleGap(id, status, textOf(note)),
  },
}

/**
 * The name must be a key of `COMMANDS`; for any other the destructuring throws a TypeError. For
 * "locate" the result is `sorvane locate <work> <seconds> [--png]`.
 */
export function usageOf(name: string): string {
  const { operands, options = {} } = COMMANDS[name]
  // A null value marks a switch and adds no placeholder: `app` becomes `[--app]`, while `at` with
  // "seconds" becomes `[--at <seconds>]`. They appear in the order in which the entry declares
  // them.
  const switches = Object.entries(options).map(([option, value]) => `[--${option}${value ? ` <${value}>` : ""}]`)
  return ["sorvane", name, ...operands, ...switches].join(" ")
}

export const helpOf = (name: string): string => `${usageOf(name)}\n    ${say(...COMMANDS[name].about)}`

/**
 * The commands are listed in the order of `COMMANDS`, so a new entry there shows up here without
 * further work. Blank lines part the blocks, because each one already holds a line break between
 * usage and description.
 */
export function help(): string {
  return [
    say("Sorvane：画面由代码写成的视频工作台。", "Sorvane: a video workbench whose pictures are code."),
    ...Object.keys(COMMANDS).map(helpOf),
    say(
      "<work> 是作品的编号或路径。每个命令都接受 --json（打印完整结果）和 --help。要导入的文件须在工作区里（环境变量 PXN_WORKSPACE）。\n退出码：0 成功，1 失败，2 用法不对。",
      "<work> is a work's id or path. Every command takes --json (the whole answer) and --help. Files to import lie in the workspace (PXN_WORKSPACE).\nExit codes: 0 success, 1 failure, 2 wrong usage.",
    ),
  ].join("\n\n")
}
