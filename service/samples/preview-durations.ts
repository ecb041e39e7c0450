import { type SampleLanguages, sampleLanguages } from "../scenes/catalog/sample-locale.ts"

/**
 * How long each language version plays on this machine, in seconds. Nothing can tell yet: the recorded narration that
 * the lengths follow from is not part of the application.
 */
export async function samplePreviewDurations(entry: SampleLanguages): Promise<Record<string, number | null>> {
  return Object.fromEntries(sampleLanguages(entry).map(language => [language, null]))
}
