// A brief as the agent reads it that is to make its film.
import { codeOf, refusal } from "../../../contracts/failure.ts"
import { workspacePath } from "../../base/disk/mcp-paths.ts"
import { readDocument } from "../../documents/document-text.ts"
import { type Brief, getBrief } from "../../production/works/briefs.ts"

export const BRIEF_START_GUIDE =
  "从简报开始：读 sorvane://briefs/<id> 与 source.path 完整原文；sourceNote是用户补充。options.style/sound/language/duration 中agent由Agent决定，auto随原文，其余是用户选择；options.budget与原话保留，未填不授权新增收费。reference只作创作参考，读详情经验，为新内容重新构思。make_video({compileOnly:true,briefId}) 后执行 play.open 并核对 get_job 的 presentation：current:true 且 level:positioned 才说已到秒，presented 且 current:true 只算新版已显示，不证明用户看到了；opened、confirmed、delivered、artifactDelivery 单独不足。未播放/试听如实说明。"

const UNREADABLE = "正文预读不可用；请用自己的文件读取工具读取 source.path，扫描文档可先 OCR。"
const MAX_TEXT = 4000

/**
 * A missing file and a 404 both become BRIEF_NOT_FOUND, which readResource turns into the
 * protocol's "resource not found". Other failures pass through unchanged.
 */
export function checkedBrief(id: string): Promise<Brief> {
  return getBrief(id).catch(error => {
    const isMissing = codeOf(error) === "ENOENT" || error.status === 404
    throw isMissing ? refusal("BRIEF_UNKNOWN", { code: "BRIEF_NOT_FOUND", path: "briefId", status: 404 }) : error
  })
}

export async function briefResource(id: string) {
  const brief = await checkedBrief(id)
  const { source } = brief
  const path = await workspacePath(source.path, { field: "source.path" })
  const isFile = source.kind === "file"
  // Text typed by the user is taken as it is. A file, or an empty text, is read from disk, and a
  // failed read gives null, which is kept apart from an empty document because only null adds the
  // warning.
  const text = (!isFile && source.text) || (await readDocument(path).catch(() => null))
  // For a file, the stored source.text is the user's note and not the content, so it moves to
  // sourceNote while text takes the document's beginning. The new source has to follow the spread
  // of brief to replace the stored one.
  return {
    ...brief,
    source: { ...source, path, text: (text ?? "").slice(0, MAX_TEXT) },
    recommendations: BRIEF_START_GUIDE,
    ...(isFile && source.text && { sourceNote: source.text }),
    ...(text === null && { warning: UNREADABLE }),
  }
}
