import { registerSceneTemplate } from "../service/samples/forks/register-template.ts"
import { namedFolder } from "./workspace-file.ts"

export async function registerTemplate(folder: string) {
  const template = await registerSceneTemplate(await namedFolder(folder, "dir"))
  return { body: { ok: true, ...template }, text: `已登记模板 ${template.no} ${template.title}\n${template.next}` }
}
