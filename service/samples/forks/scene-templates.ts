// The templates as the workbench's picker and the agents work with them: list, look at, copy and register.
import { builtinTemplates, resolveCatalogRef } from "../../scenes/catalog/catalog.ts"
import { forkSample, type SampleFork } from "./fork-sample.ts"
import { forkBuiltinTemplate, forkWorkspaceTemplate, type TemplateFork } from "./fork-template.ts"

export { templateExampleBoard } from "../../scenes/catalog/template-examples.ts"
export { registerSceneTemplate } from "./register-template.ts"
export type { SampleFork, TemplateFork }

export async function listSceneTemplates() {
  return (await builtinTemplates()).map(({ id, no, title, bestFor, aesthetic }) => ({
    id,
    no,
    title,
    bestFor,
    aesthetic,
  }))
}

export type ForkRequest = {
  /** A catalogue number or a template's id. */
  id: unknown
  /** The copy's folder name. */
  name?: string
  /** Of a sample with several languages. */
  language?: string
}

export async function forkSceneTemplate({ id, name, language }: ForkRequest): Promise<TemplateFork | SampleFork> {
  const item = await resolveCatalogRef(id)
  switch (item.kind) {
    case "sample":
      return forkSample(item.entry, name, language)
    case "user-template":
      return forkWorkspaceTemplate(item.entry, name)
    case "template":
      return forkBuiltinTemplate(item.entry, name)
  }
}
