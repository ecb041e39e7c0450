import { readFileSync } from "node:fs"
import { join } from "node:path"
import type { VideoProject } from "../../../contracts/film/project.ts"
import { isPathInside } from "../../base/disk/mcp-paths.ts"

const LIBRARIES = ["three", "@react-three/fiber", "@remotion/three"]

/** Whether the browser needs a software WebGL: scenes ask for it through a library, or by name in their own code. */
export function usesWebGl({ scenes = [] }: Partial<Pick<VideoProject, "scenes">>, publicRoot: string): boolean {
  const codes = scenes.flatMap(scene => scene.code ?? [])
  if (codes.some(({ libraries = [] }) => libraries.some(name => LIBRARIES.includes(name)))) return true
  return [...new Set(codes.map(({ src }) => src))].some(src => {
    if (typeof src !== "string") return false
    const file = join(publicRoot, ...src.split("/"))
    return isPathInside(publicRoot, file) && /webgl/i.test(textOf(file))
  })
}

function textOf(file: string): string {
  try {
    return readFileSync(file, "utf8")
  } catch {
    return ""
  }
}
