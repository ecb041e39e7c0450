/**
 * Keeps the pictures that a document refers to beside the work's copy of it, and answers their paths. No figures are
 * taken out of documents yet, so there is nobody to keep them for.
 */
export async function snapshotDocumentImages(_document: string, _folder: string): Promise<string[]> {
  return []
}
