import { errorSaying } from "../contracts/failure.ts"

/** A command that was called in a way it cannot be; the program ends with 2 then, not with 1. */
export const WRONG_USAGE = "WRONG_USAGE"

export const wrongUsage = (message: string, english: string) => errorSaying(message, { code: WRONG_USAGE, english })
