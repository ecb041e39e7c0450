// What is asked of a page's request before any route sees it.
import { refuse } from "../../service/base/messages/route-results.ts"
import { t } from "../i18n.ts"
import type { Sender } from "../shell/types.ts"

export type Trusted = (sender: Sender) => boolean

export function assertTrusted(trusted: Trusted, sender: Sender): void {
  if (!trusted(sender)) throw new Error("Untrusted IPC sender")
}

export const refusedWhileQuitting = () => refuse(409, t("desktop.quitRetry"))
