/*
 * Registers a folder as a scene template and returns the result as a JSON body and as text. A
 * preview is made only on request, and when it fails, the error gets a finding of its own before
 * it is thrown on.
 */
import { codeOf, errorSaying, sentenceOf } from "../contracts/failure.ts"
import { registerSceneTemplate, type TemplatePreview } from "../service/samples/forks/register-template.ts"
import { say } from "./language.ts"
import { namedFolder } from "./workspace-file.ts"

/**
 * The module is loaded at the first call, so registering without a preview never loads it.
 */
const preview: TemplatePreview = async template => (await import("./template-preview.ts")).previewTemplate(template)

export async function registerTemplate(folder: string, withPreview: boolean) {
  // The folder is resolved before the `.catch` is attached: withOwnWords sees errors of the
  // registration, not of a wrong folder name.
  const template = await registerSceneTemplate(await namedFolder(folder, "dir"), withPreview ? { preview } : {}).catch(
    withOwnWords,
  )
  const { no, title, module, next } = template
  return {
    body: { ok: true, ...template },
    text: [
      say(`已登记模板 ${no} ${title}`, `Registered template ${no}: ${title}`),
      ...(withPreview ? [say("预览图：", "Preview: ") + template.preview] : []),
      say(next, `A scene uses it with "module": "${module}" in its params.`),
    ].join("\n"),
  }
}

/** The findings alone would not say that nothing was registered. */
function withOwnWords(error: Error & { errors?: unknown[] }): never {
  const code = codeOf(error)
  if (code !== "TEMPLATE_PREVIEW_FAILED") throw error
  const { message, errors = [] } = error
  // Tied to no scene, and put first in the list, ahead of the findings that the preview brought.
  const own = { sceneId: null, path: "", code, message, ...sentenceOf(error) }
  throw errorSaying(message, { code, errors: [own, ...errors] })
}
