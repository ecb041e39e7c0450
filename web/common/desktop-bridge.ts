import type { PageBridge } from "../../contracts/workbench/routes.ts"

/** Nothing in a plain browser, where the global `api` may be an element of that id. */
export function desktopBridge(): PageBridge | undefined {
  const { api } = globalThis as { api?: PageBridge }
  return typeof api?.subscribe === "function" ? api : undefined
}
