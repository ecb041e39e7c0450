import { errorSaying } from "../../../contracts/failure.ts"

/** A review's failures never reach a page as they are: their code is their whole message. */
export const refusal = (code: string) => errorSaying(code, { code })
