// The lines by which a render page tells its supervisor what its scenes do. Each is one text: a prefix, a space and one
// JSON object.
import { sceneErrorInWords } from "../../contracts/code/scene-errors.ts"

// Taken before any scene runs: a scene that replaces the page's console must not swallow or forge what is said of it.
const log = globalThis.console?.log?.bind(globalThis.console) ?? (() => {})
const error = globalThis.console?.error?.bind(globalThis.console) ?? (() => {})

const line = (prefix: string, fields: object) => `${prefix} ${JSON.stringify(fields)}`

export function writeEventLine(fields: object): void {
  log(line("QUENLOMIR_SCENE_EVENT", fields))
}

type ErrorFields = {
  sceneId: string | null
  code: string
  message: string
  stack?: string
  directive?: string
  attributedBy?: "script" | "active"
}

export function writeErrorLine(fields: ErrorFields): void {
  error(line("QUENLOMIR_SCENE_CODE_ERROR", { ...fields, message: sceneErrorInWords(fields.message) }))
}

export function writeShimLine(fields: { api: string; sceneId: string | null }): void {
  console.warn(line("QUENLOMIR_SCENE_CODE_SHIM", fields))
}
