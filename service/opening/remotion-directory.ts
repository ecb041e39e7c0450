import { failure } from "../base/messages/failure.ts"

/** Lets the user choose a project folder; nothing when they changed their mind. No picker can be shown yet. */
export async function selectExternalRemotionDirectory(): Promise<string | undefined> {
  throw failure("暂时无法打开文件夹选择器，请输入工程文件夹的完整路径", {
    code: "EXTERNAL_DIRECTORY_PICKER_UNAVAILABLE",
  })
}
