import { failure } from "../../base/messages/failure.ts"
import type { SceneCodeDiagnostic } from "./scene-code.ts"

/** All findings of one run. They stand in the message too, for borders between processes pass on nothing else. */
export function sceneCodeInvalid(errors: SceneCodeDiagnostic[]): Error {
  const code = "SCENE_CODE_INVALID"
  return failure(`${code}: ${JSON.stringify({ code, errors })}`, { code, errors, status: 400 })
}
