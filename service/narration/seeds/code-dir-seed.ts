import { existsSync } from "node:fs"
import { join } from "node:path"
import type { Fields } from "../../../contracts/values.ts"

export type CodeDirSeed = {
  narrationSeed?: Fields
  seedId?: string
  /** The voice that the recording was made with. */
  settings?: Fields
  warning?: { code: string; path: string; message: string; hint: string }
}

/** The recorded narration that comes with a code folder. None can be played yet, and a folder that has one is told so. */
export async function codeDirNarrationSeed(
  folder: string,
  _storyboard: unknown,
  settings: Fields,
): Promise<CodeDirSeed | undefined> {
  if (settings.narration !== true || !existsSync(join(folder, "narration"))) return undefined
  const message = "这个版本还不能使用目录里的旁白种子"
  const hint = "画面照常编译；请如实告诉用户预置配音没有用上。"
  return { warning: { code: "NARRATION_SEED_UNUSED", path: "codeDir.narration", message, hint } }
}
