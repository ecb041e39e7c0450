// Small preferences in the browser's storage. Where that is closed, full or damaged, they are just not remembered.
export type Store = Pick<Storage, "getItem" | "setItem">

export function browserStore(): Store | null {
  try {
    return localStorage
  } catch {
    return null
  }
}

/** Outlives a reload of this tab, and no other tab sees it. */
export function tabStore(): Store | null {
  try {
    return sessionStorage
  } catch {
    return null
  }
}

export function readStored(key: string, store: Store | null = browserStore()): unknown {
  try {
    return JSON.parse(store?.getItem(key) ?? "null")
  } catch {
    return null
  }
}

export function writeStored(key: string, value: unknown, store: Store | null = browserStore()): void {
  try {
    store?.setItem(key, JSON.stringify(value))
  } catch {
    // The preference holds for this visit.
  }
}

export function forgetStored(key: string): void {
  try {
    localStorage.removeItem(key)
  } catch {
    // Nothing can have been remembered.
  }
}
