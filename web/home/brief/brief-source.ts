// The document of the brief: a file in the page, or the staging brief that the desktop's own picker made of one.
import { onDroppedFile } from "../../common/elements.ts"
import type { Brief } from "../../common/workbench-state.ts"
import { controlsOf, type NewVideoConfig } from "./brief-config.ts"

export type Source = { file?: File; picked?: Brief }

export const briefRoute = (id: string) => `/api/briefs/${encodeURIComponent(id)}`

export function createBriefSource(config: NewVideoConfig, on: { shown(): void; picked(): unknown }) {
  const { api, toast, isDesktop, doc } = config
  const control = controlsOf(doc)
  const input = control<HTMLInputElement>("briefFile")
  /** Staging briefs that this page has made and not yet deleted. */
  const staging = new Set<string>()
  const deleting = new Set<string>()
  let source: Source = {}
  let selection = 0
  /** The picked brief whose document is being submitted. */
  let held: string | undefined

  /** Deletes those that are no longer needed. One that resists stays hidden, and is tried again the next time. */
  async function cleanUp(): Promise<void> {
    const unused = [...staging].filter(id => id !== held && id !== source.picked?.id && !deleting.has(id))
    await Promise.allSettled(unused.map(remove))
  }

  async function remove(id: string): Promise<void> {
    deleting.add(id)
    try {
      await api(briefRoute(id), { method: "DELETE" })
      staging.delete(id)
    } finally {
      deleting.delete(id)
    }
  }

  function take(next: Source): Promise<void> {
    source = next
    selection++
    const name = control("briefFileName")
    name.title = name.textContent = next.file?.name ?? next.picked?.source?.name ?? ""
    control("briefFileRow").hidden = !next.file && !next.picked
    on.shown()
    return cleanUp()
  }

  async function pick(): Promise<void> {
    if (!isDesktop) {
      input.value = ""
      return input.click()
    }
    const { brief } = (await api("/api/briefs/pick", { method: "POST", body: {} })) ?? {}
    if (!brief) return
    staging.add(brief.id)
    await take({ picked: brief })
    await on.picked()
  }

  control("briefPick").addEventListener("click", () => pick().catch(error => toast(error.message)))
  input.addEventListener("change", () => input.files?.[0] && take({ file: input.files[0] }))
  onDroppedFile(control("briefDropzone"), file => take({ file }))
  control("briefRemoveFile").addEventListener("click", () => {
    input.value = ""
    control("briefPick").focus()
    void take({})
  })

  return {
    isStaging: (id: string) => staging.has(id),
    /** Changes with every choice; null without a document. */
    selection: () => (source.file || source.picked ? selection : null),
    /** The source as it is now, safe from deletion until it is released. */
    hold(): Source {
      held = source.picked?.id
      return source
    },
    /** The saved brief has a copy of the picked document, and stands for it from now on. */
    release(saved?: Brief): Promise<void> {
      if (saved && held && source.picked?.id === held) source = { picked: saved }
      held = undefined
      return cleanUp()
    },
  }
}
