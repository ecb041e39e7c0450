import { failure } from "../base/messages/failure.ts"

export const documentTooLong = (): Error =>
  failure("当前版本每次处理最多 6 万字符，请先选取需要讲解的章节。原文没有被静默截断。", {
    code: "DOCUMENT_TEXT_TOO_LONG",
    canRepair: false,
  })
