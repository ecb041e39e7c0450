/*
 * Looks its texts up at each call, so a changed language needs a new call.
 */
import type { Translate } from "./environment-errors.ts"

export function workInterruptionLabels(t: Translate) {
  return {
    INTERRUPTED_WORK_LABEL: t("status.interrupted"),
    CONNECTION_INTERRUPTED_NOTE: t("status.connectionInterrupted"),
    RESTART_WORK_LABEL: t("status.restart"),
  }
}
