// What the viewer of HTML works needs of the page.
import type { JobRecord } from "../../../contracts/work/job.ts"
import type { RouteCall } from "../../notes/review-note.ts"

export type ViewerHost = {
  api<Answer = any>(...request: Parameters<RouteCall>): Promise<Answer>
  post<Answer = any>(url: string, body: object): Promise<Answer>
  toast(text: string): void
  copy(text: string): unknown
  /** Makes the panel that tells whether the source is followed, and offers a copy. */
  sourcePanel(post: ViewerHost["post"]): { panel: HTMLElement; update(job: JobRecord): void }
  onImported?(job: JobRecord): unknown
  onClosed?(): void
}
