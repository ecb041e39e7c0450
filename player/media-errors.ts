// Sounds and videos fail without the player noticing. The browser's own words may hold private addresses, so only a
// line of fixed fields leaves the page.

const MARKERS = [
  "DEMUXER_ERROR_COULD_NOT_OPEN",
  "DEMUXER_ERROR_NO_SUPPORTED_STREAMS",
  "PIPELINE_ERROR_DECODE",
  "PIPELINE_ERROR_NETWORK",
  "CHUNK_DEMUXER_ERROR_APPEND_FAILED",
  "DECODER_ERROR_NOT_SUPPORTED",
  "MEDIA_ERR_ABORTED",
  "MEDIA_ERR_NETWORK",
  "MEDIA_ERR_DECODE",
  "MEDIA_ERR_SRC_NOT_SUPPORTED",
]
const SCHEMES = ["http:", "https:", "blob:", "data:", "file:", "quenlomir:"]

/** Answers how to stop. */
export function observeNativeMediaErrors(
  root: EventTarget & ParentNode,
  report: (line: string, mediaType: "audio" | "video") => void,
  MediaElement: typeof HTMLMediaElement = HTMLMediaElement,
): () => void {
  const told = new WeakMap<HTMLMediaElement, { error: MediaError; source: string; line: string }>()

  function tell(element: HTMLMediaElement) {
    const { error } = element
    if (!error) return
    const source = element.currentSrc || element.getAttribute("src") || ""
    const line = diagnosticLine(element, error, source)
    const last = told.get(element)
    if (last?.error === error && last.source === source && last.line === line) return
    told.set(element, { error, source, line })
    report(line, element.tagName.toLowerCase() === "audio" ? "audio" : "video")
  }

  function listener({ type, target }: Event) {
    if (!(target instanceof MediaElement)) return
    if (type === "error") tell(target)
    else told.delete(target)
  }

  // These events don't bubble.
  const types = ["error", "loadstart", "emptied"]
  for (const type of types) root.addEventListener(type, listener, true)
  for (const element of root.querySelectorAll<HTMLMediaElement>("video, audio")) tell(element)
  return () => {
    for (const type of types) root.removeEventListener(type, listener, true)
  }
}

function diagnosticLine(element: HTMLMediaElement, { code, message }: MediaError, source: string): string {
  const upTo = (most: number, value: number) => (Number.isInteger(value) && value >= 0 && value <= most ? value : "?")
  return [
    element.tagName.toLowerCase(),
    "MediaError",
    `code=${upTo(4, code)}`,
    `message=${markerOf(message)}`,
    `src=${schemeOf(source.trim())}`,
    `readyState=${upTo(4, element.readyState)}`,
    `networkState=${upTo(3, element.networkState)}`,
  ].join(" ")
}

function markerOf(message: string): string {
  if (!message) return "empty"
  const words = message.split(/\W+/)
  return MARKERS.find(marker => words.includes(marker)) ?? "redacted"
}

function schemeOf(source: string): string {
  if (!source) return "none"
  const scheme = /^[a-z][a-z0-9+.-]*:/i.exec(source)?.[0].toLowerCase()
  if (!scheme) return "relative"
  return SCHEMES.includes(scheme) ? scheme : "other"
}
