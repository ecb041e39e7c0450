// The version controls stand on the work page, and show the open work's.
import { byId } from "../../common/elements.ts"
import { api, jsonPost } from "../../common/page-api.ts"
import { report, toast } from "../../common/toast.ts"
import { refresh } from "../../refresh.ts"
import { openedWork } from "../../session/session.ts"
import { createVersions, type Versions } from "./versions.ts"

/**
 * Undefined until installVersions has run, which is why updateProjectStatus reaches it through
 * `?.`.
 */
export let versions: Versions | undefined

export function installVersions(): void {
  versions = createVersions({
    root: byId("workVersions"),
    feedback: byId("workLiveFeedback"),
    api,
    post: jsonPost,
    toast,
    async canRestore() {
      try {
        // With no open work the await settles on undefined and the answer is true.
        await openedWork()?.save()
        return true
      } catch (error) {
        report(error as Error)
        return false
      }
    },
    onRestore() {
      const work = openedWork()
      // Must precede the refresh: resumeAfterOwnCompile returns at once while resumeAt is null, so
      // the restored film would not resume where the user was.
      if (work) work.resumeAt = work.reviewPosition
      return refresh().catch(report)
    },
  })
}
