const blobs = new Map<string, string>()

/** Strict policies let media elements play blobs but no data addresses, though both are bytes that the page has. */
export function playableAddress(src: string): string {
  if (typeof window === "undefined" || !/^data:/i.test(src.slice(0, 5))) return src
  const address = blobs.get(src) ?? URL.createObjectURL(blobOf(src))
  blobs.set(src, address)
  return address
}

function blobOf(address: string): Blob {
  const comma = address.indexOf(",")
  const head = address.slice("data:".length, comma)
  const body = address.slice(comma + 1).replace(/%([0-9a-f]{2})/gi, (_, hex) => String.fromCharCode(Number(`0x${hex}`)))
  try {
    const bytes = /;\s*base64\s*$/i.test(head) ? atob(body) : body
    return new Blob([Uint8Array.from(bytes, byte => byte.charCodeAt(0))], { type: head.split(";")[0] })
  } catch {
    // Whoever plays it says that it is no medium.
    return new Blob([])
  }
}
