import { failure } from "../service/base/messages/failure.ts"

/** A command that was called in a way it cannot be; the program ends with 2 then, not with 1. */
export const WRONG_USAGE = "WRONG_USAGE"

export const wrongUsage = (message: string, english: string) => failure(message, { code: WRONG_USAGE, english })
