// Writes the JSON Schema of the open notes file: npm run review-schema [-- --docs | <output file>]
import { mkdir, writeFile } from "node:fs/promises"
import { dirname, join, resolve } from "node:path"
import { videoReviewJsonSchema } from "../../contracts/notes/video-review.ts"
import { appDir } from "../../service/base/disk/paths.ts"

const USAGE = "usage: npm run review-schema [-- --docs | <output file>]"

/**
 * Creates the folder if needed, replaces an existing file and returns the path, which main prints.
 */
export async function exportVideoReviewSchema(file = join(appDir(), "config", "video-review.schema.json")) {
  await mkdir(dirname(file), { recursive: true })
  await writeFile(file, `${JSON.stringify(videoReviewJsonSchema(), null, 2)}\n`)
  return file
}

export async function main(args: string[]) {
  if (args.length > 1) {
    console.error(USAGE)
    return 2
  }
  const [output] = args
  const docs = join(appDir(), "docs", "spec", "video-review-0.1.schema.json")
  // Without an argument the value is undefined, which selects the default path in config. A
  // relative output file is resolved against the current working directory.
  console.log(await exportVideoReviewSchema(output === "--docs" ? docs : output && resolve(output)))
  return 0
}
