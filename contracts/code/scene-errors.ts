// What goes wrong in a scene, in words that its author knows.
import { reactErrorsInWords } from "./react-errors.ts"

/** A page loads the work's files from an origin and a folder that exist only for it. */
const SERVED = /(?:https?:\/\/[\w.]+:\d+\/[\w-]+\/)?public\/jobs\/[\w-]+\/(external\/[\w-]+\/)?([^\s"')]+)/g

export const sceneErrorInWords = (message: string): string => reactErrorsInWords(message).replace(SERVED, fileName)

/** As it lies in the project that it belongs to; of an own work, in the workspace. */
function fileName(address: string, external: string | undefined, name: string): string {
  return external ? decoded(name) : decoded(address.slice(address.indexOf("public/jobs/")))
}

function decoded(name: string): string {
  try {
    return decodeURIComponent(name)
  } catch {
    return name
  }
}
