import type { NoteFocus } from "./note-model.ts"

export interface SidecarWatchOptions {
  /** The works folder. */
  root: string
  onChanged: (jobId: string) => void
  onFocus: (jobId: string, focus: NoteFocus & { noteIds: string[] }) => void
}

/** Follows the open notes files beside users' sources. None is written yet, so there is none to follow. */
export function createReviewSidecarWatch(_options: SidecarWatchOptions) {
  return {
    ready: Promise.resolve(),
    register(_jobId: string) {},
    changed(_path: string) {},
    reviewed(_jobId: string) {},
    files: () => new Map<string, string>(),
    async close() {},
  }
}
