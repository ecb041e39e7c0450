import { isAbsolute, relative, sep } from "node:path"

/** By the names alone; a folder lies inside itself. */
export const isInside = (folder: string, path: string) => {
  const way = relative(folder, path)
  return way !== ".." && !way.startsWith(`..${sep}`) && !isAbsolute(way)
}
