// What an agent is told where it has changed the same as the user, whose edit stays.
import type { EditConflict } from "../../../contracts/board/merge-edits.ts"
import type { Fields } from "../../../contracts/values.ts"

export function keptWarning(jobId: string, codeDir: string, { path, mine, theirs }: EditConflict): Fields {
  const [part, module] = path
  const isCode = part === "modules"
  const place = isCode ? `${module}.tsx` : path.join(".")
  return {
    code: "USER_EDIT_KEPT",
    path: place,
    message: `${place} 在作品里也被改过，保留了作品里的内容，没有采用你的`,
    messageEn: `${place} was changed in the work too. The work keeps its own; yours was not taken.`,
    // Code is long, and stands in the files.
    kept: isCode ? `jobs/${jobId}/scenes/${place}` : (mine ?? null),
    yours: isCode ? `${codeDir}/${place}` : (theirs ?? null),
    hint: "先告诉用户。确实要用你的内容，就写进作品自己的文件（get_job 的 editable），设置用 settings 传，再调用 make_video({jobId})。",
    hintEn:
      "Tell the user. To have yours, write it into the work's own files (editable in get_job), or pass it in settings, and call make_video({jobId}).",
  }
}
