/*
 * Shows which templates there are and copies one of them into the workspace. Both functions create
 * the workspace folder before they turn to the template services, and return a body with the full
 * data beside a text for the terminal.
 */
import { mkdir } from "node:fs/promises"
import { workspaceDir } from "../service/base/disk/paths.ts"
import { forkSceneTemplate } from "../service/samples/forks/scene-templates.ts"
import { builtinTemplates } from "../service/scenes/catalog/catalog.ts"
import { readRegistry } from "../service/scenes/catalog/template-registry.ts"
import { listTemplates } from "../service/workspace/settings/topic-templates.ts"
import { say } from "./language.ts"

export async function showTemplates() {
  // With `recursive` a folder that already exists is no error, so a first run and later ones take
  // the same path.
  await mkdir(workspaceDir(), { recursive: true })
  const [builtin, own, topics] = await Promise.all([builtinTemplates(), readRegistry(), listTemplates()])
  const scenes = [
    ...builtin.map(({ no, id, title, slots }) => ({ no, module: id, title, props: slots })),
    ...own.templates.map(({ no, module, title }) => ({ no, module, title, props: [] })),
  ]
  // English readers see the parameter names in place of the title. A registered template has empty
  // `props` here, so for them its line ends after the module.
  return {
    body: { ok: true, scenes, topics },
    text: [
      ...scenes.map(({ no, module, title, props }) => `${no}  ${module.padEnd(20)}${say(title, props.join(", "))}`),
      say("题材模板（templateId）：", "Topic templates (templateId): ") + topics.map(({ id }) => id).join(", "),
    ].join("\n"),
  }
}

export async function copyTemplate(id: string, options: { name?: string; language?: string }) {
  await mkdir(workspaceDir(), { recursive: true })
  const copy = await forkSceneTemplate({ id, ...options })
  return {
    body: { ok: true, ...copy },
    text: `${say("已复制到工作区：", "Copied into the workspace:")}\n${copy.directory}`,
  }
}
