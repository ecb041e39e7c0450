import { errorSaying } from "../../../contracts/failure.ts"
import type { SceneCodeDiagnostic } from "./scene-code.ts"

/** All findings of one run. They stand in the message too, for borders between processes pass on nothing else. */
export function sceneCodeInvalid(errors: SceneCodeDiagnostic[]): Error {
  const code = "SCENE_CODE_INVALID"
  return errorSaying(`${code}: ${JSON.stringify({ code, errors })}`, { code, errors, status: 400 })
}

/** The findings out of such a message; none out of another, or of one that was cut short. */
export function findingsInMessage(message: string): SceneCodeDiagnostic[] {
  const [, json] = /^SCENE_CODE_INVALID: (.*)$/s.exec(message) ?? []
  try {
    return json ? JSON.parse(json).errors : []
  } catch {
    return []
  }
}
