// Writes what a real archive measures into the model manifest: node tools/run.mjs model-manifest kokoro <archive>
import { stat } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join, resolve } from "node:path"
import { writeJson } from "../../service/base/common.ts"
import { sha256OfFile } from "../../service/base/disk/digest.ts"
import { inTemporaryFolder } from "../../service/base/disk/pending.ts"
import { measureTree, runSystemTar, validateArchiveListing } from "../../service/models/model-archive.ts"
import { MANIFEST_FILE, type ModelRecord, manifest } from "../../service/models/model-manifest.ts"
import { getModel } from "../../service/models/store.ts"

export async function measureModel(model: ModelRecord, archive: string): Promise<ModelRecord> {
  // The list of names is checked before the archive is unpacked.
  validateArchiveListing((await runSystemTar(["-tjf", archive])).stdout, model.archiveRoot)
  return inTemporaryFolder(join(tmpdir(), "sorvane-model-"), async folder => {
    await runSystemTar(["-xjf", archive, "-C", folder])
    const root = join(folder, model.archiveRoot)
    const { files: extractedFileCount, bytes: unpackedSizeBytes } = await measureTree(root)
    const requiredFileSizes: Record<string, number> = {}
    // A required path that is missing makes stat throw and ends the measurement. One that is a
    // folder passes, but gets no size.
    for (const path of Object.values(model.requiredFiles)) {
      const found = await stat(join(root, path))
      if (found.isFile()) requiredFileSizes[path] = found.size
    }
    // Size and digest belong to the packed archive, while the file count and unpacked size come
    // from the extracted tree.
    const whole = { sizeBytes: (await stat(archive)).size, sha256: await sha256OfFile(archive) }
    // The measured values come last and so replace the old ones; the model's other fields are
    // carried over.
    return { ...model, ...whole, extractedFileCount, unpackedSizeBytes, requiredFileSizes }
  })
}

export async function main([id, archive]: string[]): Promise<number> {
  if (!archive) {
    console.error("usage: node tools/run.mjs model-manifest <model id> <archive.tar.bz2>")
    return 2
  }
  // Only this model's record is replaced. The manifest is written after the measurement has
  // succeeded, so a failed one leaves it untouched.
  const models = { ...manifest.models, [id]: await measureModel(getModel(id), resolve(archive)) }
  await writeJson(MANIFEST_FILE, { ...manifest, models })
  console.log(`written ${MANIFEST_FILE}; check the size in config/optional-capabilities.json`)
  return 0
}
