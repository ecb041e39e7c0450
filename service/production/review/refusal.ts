import { failure } from "../../base/messages/failure.ts"

/** A review's failures never reach a page as they are: their code is their whole message. */
export const refusal = (code: string) => failure(code, { code })
