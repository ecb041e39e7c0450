import { errorSaying } from "../../contracts/failure.ts"

const HINT = "请删除这个链接，或把它指向的文件直接放进来。"

/** `errorKey` and `params` are the sentence for the reader, whatever code the failure has by the time it is shown. */
export const unusableLink = (message: string, name: string, code = "PROJECT_LINK_UNUSABLE") =>
  errorSaying(message, {
    code,
    status: 422,
    errorKey: "PROJECT_LINK_UNUSABLE",
    params: { name },
    hint: HINT,
    // The English sentence says it already.
    englishHint: "",
  })
