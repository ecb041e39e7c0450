// What `sorvane` can do. The works behind a command are loaded when it runs.
import type { ParseArgsConfig } from "node:util"
import { failure } from "../service/base/messages/failure.ts"

type Options = Record<string, string | boolean | undefined>
type Answer = { body: Record<string, unknown>; text: string }

export interface Command {
  /** In angle brackets what has to be given, in square ones what may be; other words stand as they are. */
  operands: string[]
  options?: ParseArgsConfig["options"]
  about: string
  run: (operands: string[], options: Options) => Promise<Answer>
}

const text = { type: "string" } as const
const flag = { type: "boolean" } as const

export const COMMANDS: Record<string, Command> = {
  import: {
    operands: ["<storyboard.json>"],
    options: { "with-code": text, source: text, settings: text },
    about: "导入分镜并编译成可播放的画面；scene.code 幕的代码取自 --with-code 目录，原文取自 --source 文件。",
    run: async ([storyboard = ""], options) =>
      (await import("./import-storyboard.ts")).importStoryboard({
        storyboard,
        codeDir: options["with-code"] as string | undefined,
        source: options.source as string | undefined,
        settings: options.settings as string | undefined,
      }),
  },
  export: {
    operands: ["<作品路径或编号>"],
    about: "把作品导出为 MP4。",
    run: async ([work = ""]) => (await import("./export-work.ts")).exportWork(work),
  },
  locate: {
    operands: ["<作品路径或编号>", "<秒>"],
    options: { png: flag },
    about: "说出某一秒是哪一幕、哪一句、哪个源文件；--png 同时画出这一帧。",
    run: async ([work = "", second = ""], { png }) =>
      (await import("./locate-second.ts")).locateSecond(work, second, Boolean(png)),
  },
  template: {
    operands: ["register", "<目录>"],
    options: { preview: flag },
    about: "把工作区里的幕模板目录登记为工作区模板。（--preview 还没有实现）",
    run: async ([, folder = ""], { preview }) => {
      if (preview) throw notThere("template register --preview")
      return (await import("./register-template.ts")).registerTemplate(folder)
    },
  },
  capabilities: {
    operands: [],
    about: "列出本机的可选能力和安装步骤。",
    run: async () => (await import("./list-capabilities.ts")).listCapabilities(),
  },
  open: later("open", ["<作品路径或编号>"], "在桌面应用里打开作品并定位到某一秒。", {
    at: text,
    app: flag,
    entry: text,
  }),
  review: later("review", ["<作品路径或编号>"], "打印作品的批注。"),
  mcp: later("mcp", [], "为智能体提供 MCP 服务。"),
  gaps: later(
    "gaps",
    ["<list|export|resolve>", "[文件或编号]", "[planned|done|wontfix]"],
    "查看、导出和处理能力缺口。",
  ),
}

function later(name: string, operands: string[], about: string, options?: Command["options"]): Command {
  const run = async () => {
    throw notThere(name)
  }
  return { operands, options, about: `${about}（还没有实现）`, run }
}

function notThere(name: string): Error {
  const message = `sorvane ${name} 还没有实现。`
  return failure(message, { code: "NOT_AVAILABLE", hint: "用 sorvane --help 查看已有的命令。" })
}

export function usageOf(name: string): string {
  const { operands = [], options = {} } = COMMANDS[name] ?? {}
  const switches = Object.entries(options).map(
    ([option, { type }]) => `[--${option}${type === "string" ? " <…>" : ""}]`,
  )
  return ["sorvane", name, ...operands, ...switches].join(" ")
}

export function help(): string {
  const lines = Object.entries(COMMANDS).map(([name, { about }]) => `${usageOf(name)}\n    ${about}`)
  return [
    "Sorvane：画面由代码写成的视频工作台。",
    ...lines,
    "每个命令都接受 --json（打印完整结果）和 --help。文件和目录都在工作区里（环境变量 PXN_WORKSPACE）。",
  ].join("\n\n")
}
