/** Follows the video files that works were opened from. None can be opened yet, so there is none to follow. */
export function createVideoFileWatch(_options: { root: string }) {
  return { ready: Promise.resolve(), register(_jobId: string) {}, changed(_path: string) {}, async close() {} }
}
