// The light check of a compiled picture. What it sees in the frames is a hint and stops nothing.
import { dirname, join } from "node:path"
import type { VideoProject } from "../../../contracts/film/project.ts"
import { readJson } from "../../base/common.ts"
import { readPng } from "../../render/stills/png.ts"
import type { ContactSheetManifest } from "./contact-sheet.ts"
import { analyzeStillFrame } from "./still-frame.ts"
import { readWork } from "./work-files.ts"

export type CompiledFrameCheck = { pass: boolean; complete: false; issues: string[]; scope: string }

/**
 * The verdict and the hints come from different places: pass rests on the recorded status and the
 * scene list, while the findings from the frames are added to issues afterwards. A result may
 * therefore have pass true and issues that are not empty.
 */
export async function checkCompiledFrames(jobDir: string, sheet: ContactSheetManifest): Promise<CompiledFrameCheck> {
  const { status } = await readWork(jobDir)
  const { scenes } = await readJson<Partial<VideoProject>>(join(jobDir, "project.json"))
  const pass = status === "compiled" && Array.isArray(scenes) && scenes.length > 0
  const issues = pass ? [] : ["画面尚未成功编译，请重新生成画面"]
  for (const { file, sceneIndex, timeSeconds } of sheet.samples) {
    // A sample's file is relative to the folder of the contact sheet, whose own path is relative
    // to the work.
    const found = analyzeStillFrame(await readPng(join(jobDir, dirname(sheet.contactSheet), file)))
    // Scene numbers start at 1, so a falsy one can only be the null of the closing point.
    const place = sceneIndex ? `第 ${sceneIndex} 幕` : "片尾"
    issues.push(...found.map(issue => `${place}（${timeSeconds} 秒）：${issue}`))
  }
  return { pass, complete: false, issues, scope: "编译结果与抽样静帧；未检查连续播放、音轨或 MP4" }
}
