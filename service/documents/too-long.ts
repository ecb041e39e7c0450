/*
 * Makes the error for overlong text; throwing is the caller's part.
 */
import { failure } from "../../contracts/failure.ts"

export const documentTooLong = (): Error => failure("DOCUMENT_TEXT_TOO_LONG", { status: 400, canRepair: false })
