// For tests: tiny pictures, clips and sounds, made by FFmpeg.
import { writeFileSync } from "node:fs"
import { join } from "node:path"
import { run } from "../base/common.ts"

export function mediaMaker(folder: string) {
  /** `source` is a filter graph, such as "color=red:s=16x16:d=1". */
  async function make(name: string, source: string, ...options: string[]): Promise<string> {
    await run("ffmpeg", ["-v", "error", "-y", "-f", "lavfi", "-i", source, ...options, join(folder, name)])
    return join(folder, name)
  }
  function write(name: string, content: string | Uint8Array): string {
    writeFileSync(join(folder, name), content)
    return join(folder, name)
  }
  const picture = (name: string, size = "16x8", colour = "red") =>
    make(name, `color=${colour}:s=${size}`, "-frames:v", "1")
  return { make, write, picture }
}
