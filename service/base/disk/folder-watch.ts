/** What is asked of a watcher of files, so that a test can stand in for it. */
export interface FolderWatch {
  on(event: string, listener: (...args: any[]) => void): unknown
  close(): unknown
}
