// The catalogue as its makers change it: several of them at once, each his own line.
import { readJson } from "../../service/base/common.ts"
import { withFileLock } from "../../service/base/disk/file-lock.ts"
import { unlessMissing } from "../../service/base/disk/unless-missing.ts"
import type { SampleEntry } from "../../service/scenes/catalog/catalog.ts"
import { catalogueFile, writeSampleCatalogue } from "../../service/scenes/catalog/catalogue-file.ts"

export type Catalogue = { version?: number; videoRoot?: string; samples: SampleEntry[] }

/** Lays each change over the entry of its number, or makes that entry; a field that is null is taken out. */
export function changeEntries(changes: { no: string; [field: string]: unknown }[], file = catalogueFile()) {
  return withFileLock(`${file}.lock`, async () => {
    const catalogue = (await unlessMissing(readJson<Catalogue>(file))) ?? { samples: [] }
    const { samples } = catalogue
    const changed = changes.map(change => {
      const at = samples.findIndex(({ no }) => no === change.no)
      const fields = Object.entries({ ...samples[at], ...change })
      const entry = Object.fromEntries(fields.filter(([key]) => !(key in change) || change[key] != null)) as SampleEntry
      const before = samples.filter(({ no }) => Number(no.slice(1)) < Number(change.no.slice(1))).length
      if (at < 0) samples.splice(before, 0, entry)
      else samples[at] = entry
      return entry
    })
    await writeSampleCatalogue(catalogue, file)
    return changed
  })
}

export const changeEntry = async (no: string, fields: object) => (await changeEntries([{ no, ...fields }]))[0]
