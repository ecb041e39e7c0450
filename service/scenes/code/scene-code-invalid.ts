import type { SceneCodeDiagnostic } from "./scene-code.ts"

/** All findings of one run. They stand in the message too, for borders between processes pass on nothing else. */
export function sceneCodeInvalid(errors: SceneCodeDiagnostic[]): Error {
  const code = "SCENE_CODE_INVALID"
  return Object.assign(new Error(`${code}: ${JSON.stringify({ code, errors })}`), { code, errors, status: 400 })
}
