/*
 * Ties the shared labels for interrupted work to the service's own texts.
 */
import { workInterruptionLabels } from "../../contracts/work-status.ts"
import { sourceStatusText } from "../api/source-status.ts"

export const { CONNECTION_INTERRUPTED_NOTE, RESTART_WORK_LABEL } = workInterruptionLabels(sourceStatusText)
