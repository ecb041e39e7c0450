// Who reads PDF files, and who could on this machine.
import { refusal } from "../../../contracts/failure.ts"
import { assertCan } from "../../base/channel.ts"
import { commandAvailable } from "../../base/processes/find-command.ts"
import {
  extractPdfLayoutWithRadicalFallback,
  extractWithPdftotext,
  PDF_LIBRARY_MISSING,
  type PdfEngines,
  pdfLibraryFolder,
} from "./pdf.ts"

/**
 * The tuple gives the Engine type its two names, and its order is the order of the report's
 * providers, which are also picked by index.
 */
const ENGINES = ["pdftotext", "pdflayout"] as const
type Engine = (typeof ENGINES)[number]

type ExtractProvider = { name: Engine; extractPdf(file: string): Promise<string> }

type Refusal = { code: string; capability: string; reason: string; hint: string; nextActions: unknown[] }
type ExtractReport = { current: string; providers: ({ name: Engine; available: boolean } & Partial<Refusal>)[] }

/**
 * An empty string counts as no choice, both in the argument and in the environment, so the next
 * source is asked.
 */
const chosen = (engine?: string) => engine || process.env.PXN_PDF_ENGINE || "pdftotext"

/**
 * An unknown engine is refused here, before a file is touched. The channel is asked now and again
 * in extractPdf, because a provider can be kept for longer than the answer holds.
 */
export function getExtractProvider(options: PdfEngines & { engine?: string } = {}): ExtractProvider {
  assertCan("pdfImport")
  const name = chosen(options.engine)
  if (name !== "pdftotext" && name !== "pdflayout") throw refusal("PDF_PROVIDER_UNKNOWN", { params: { name } })
  return {
    name,
    async extractPdf(file) {
      assertCan("pdfImport")
      if (name === "pdflayout") return extractPdfLayoutWithRadicalFallback(file, options)
      return (options.pdftotextExtract ?? extractWithPdftotext)(file)
    },
  }
}

interface ExtractProbes {
  hasCommand?: (name: string) => boolean | Promise<boolean>
  hasPdfLibrary?: () => boolean | Promise<boolean>
  engine?: string
}

/**
 * Reports instead of throwing when the channel forbids the import: both engines then carry the
 * same refusal, and neither probe is run. The current name is passed on unchecked, so it can be
 * one that getExtractProvider refuses.
 */
export async function inspectExtractProviders(probes: ExtractProbes = {}): Promise<ExtractReport> {
  const { hasCommand = commandAvailable, hasPdfLibrary = isLibraryInstalled } = probes
  const current = chosen(probes.engine)
  try {
    assertCan("pdfImport")
  } catch (error) {
    const { code, capability, reason, hint, nextActions } = error as Refusal
    const refusal = { available: false, code, capability, reason, hint, nextActions }
    return { current, providers: ENGINES.map(name => ({ name, ...refusal })) }
  }
  const hasLibrary = await hasPdfLibrary()
  return {
    current,
    providers: [
      { name: "pdftotext", available: await hasCommand("pdftotext") },
      { name: "pdflayout", available: hasLibrary, ...(!hasLibrary && { reason: PDF_LIBRARY_MISSING }) },
    ],
  }
}

/**
 * Finding the library's folder throws when it is not installed, which here is an answer and no
 * error. The library itself is not loaded.
 */
function isLibraryInstalled(): boolean {
  try {
    return Boolean(pdfLibraryFolder())
  } catch {
    return false
  }
}
