/*
 * Builds the shared interruption labels from the zh-CN status texts at import.
 */
import { workInterruptionLabels } from "../../../contracts/work/work-status.ts"
import { sourceStatusText } from "./source-status.ts"

export const { CONNECTION_INTERRUPTED_NOTE, RESTART_WORK_LABEL } = workInterruptionLabels(sourceStatusText)
