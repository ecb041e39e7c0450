// Renders of outside projects may load public resources. Every request of their pages is held until it is classified,
// and what was let through is written down for the render's report.
import { isAllowedExternalHttpsUrl } from "./network-policy.ts"

type Cdp = {
  send(method: string, params?: Record<string, unknown>): Promise<any>
  on(event: string, listener: (params: any) => void): void
  off(event: string, listener: (params: any) => void): void
}
/**
 * The parts of cdp are optional here because a page may come without them; canIntercept narrows
 * the type before anything is sent.
 */
type GuardedPage = { cdp?: Partial<Cdp>; close(): Promise<unknown>; isClosed(): boolean }
type GuardedBrowser<Page extends GuardedPage> = { newPage(): Promise<Page> }

type GuardOptions = {
  /** The render page's address with its token path. */
  serveUrl: string
  /**
   * Pictures and media from this port on localhost count as the page's own.
   */
  frameProxyPort: number
}

const SCOPE = "browser-page-requests"
const RESPONSE_OBSERVATION = "http-200-399-including-cache"
const LIMITATIONS = ["offthread-media-fetches-not-observed", "dns-aliases-not-filtered"]
const BOUNDARY =
  "domains 是页面发起且已放行的请求的域名；receivedDomains 是以 200–399 应答过的域名（含缓存），不代表下载完成；渲染器在页面之外取用的媒体不在其内。"

/**
 * Holds for one audit while it is filled and again for the merged report: two audits with 80
 * refusals each give 100 entries, not 160.
 */
const MAX_DENIED = 100
const MAX_ERRORS = 10

export type RenderNetworkAudit = ReturnType<typeof createRenderNetworkAudit>

/**
 * Each call makes new arrays, since the guard writes into them while pages run. One audit may
 * serve several pages.
 */
export function createRenderNetworkAudit(enabled = true) {
  return {
    enabled,
    scope: SCOPE,
    observation: "runtime-request-interception",
    pages: 0,
    allowedRequests: 0,
    domains: [] as string[],
    receivedDomains: [] as string[],
    responseObservation: RESPONSE_OBSERVATION,
    deniedRequests: [] as { origin: string; reason: "remote-navigation" | "network-policy" }[],
    errors: [] as string[],
    limitations: [...LIMITATIONS],
    boundary: BOUNDARY,
  }
}

/** Call it before the page navigates. Answers what removes the guard. */
export async function guardRenderPageNetwork(
  page: GuardedPage,
  options: GuardOptions,
  audit: RenderNetworkAudit,
): Promise<() => Promise<void>> {
  // This throws before anything is subscribed and leaves the page open; installRenderNetworkGuard
  // closes it.
  const { cdp } = page
  if (!canIntercept(cdp)) throw new Error("External render requires request interception")
  const pending = new Set<Promise<void>>()
  let removed = false

  const decide = async ({ requestId, request, resourceType }: PausedRequest) => {
    const kind = classify(request.url, resourceType, options)
    // The request is failed even when the list is full; only the entry is left out then.
    if (kind === "refused") {
      if (audit.deniedRequests.length < MAX_DENIED) audit.deniedRequests.push(refusal(request.url, resourceType))
      await cdp.send("Fetch.failRequest", { requestId, errorReason: "BlockedByClient" })
      return
    }
    // Counting comes after the answer, so a request whose release failed does not appear as
    // allowed.
    await cdp.send("Fetch.continueRequest", { requestId })
    if (kind === "own") return
    audit.allowedRequests++
    addDomain(audit.domains, request.url)
  }

  // The event does not wait for its listener, so the running decision is kept in pending, where
  // the remover can wait for it. The catch swallows every failure, so these promises do not
  // reject.
  const onPaused = (paused: PausedRequest) => {
    const handling: Promise<void> = decide(paused)
      .catch(async error => {
        const message = String(error?.message ?? error)
        // Commands that fail because the page has gone are part of a normal end and are not
        // reported.
        if (removed || page.isClosed() || /target closed|session closed/i.test(message)) return
        if (audit.errors.length < MAX_ERRORS) audit.errors.push(message.slice(0, 200))
        // A request that could not be answered would stay held, so the page is given up rather
        // than left waiting.
        await page.close().catch(() => {})
      })
      .finally(() => pending.delete(handling))
    pending.add(handling)
  }
  const onResponse = ({ response: { url, status } }: { response: { url: string; status: number } }) => {
    if (status >= 200 && status <= 399 && isAllowedExternalHttpsUrl(url)) addDomain(audit.receivedDomains, url)
  }
  const unsubscribe = () => {
    cdp.off("Fetch.requestPaused", onPaused)
    cdp.off("Network.responseReceived", onResponse)
  }

  try {
    // The listeners are in place before the domains are enabled, so the first paused request
    // already finds its handler.
    cdp.on("Fetch.requestPaused", onPaused)
    cdp.on("Network.responseReceived", onResponse)
    await cdp.send("Network.enable")
    await cdp.send("Fetch.enable", { patterns: [{ urlPattern: "*", requestStage: "Request" }] })
    // Counted only once both commands have succeeded, because the summary derives observed from
    // this number.
    audit.pages++
  } catch (error) {
    unsubscribe()
    await page.close().catch(() => {})
    throw error
  }
  return async () => {
    // Promise.all sees only the decisions present when it is called, and others may arrive
    // meanwhile, hence the loop. The flag is set afterwards, so errors during the wait are still
    // recorded.
    while (pending.size) await Promise.all(pending)
    removed = true
    unsubscribe()
  }
}

/** From now on every new page of the browser is guarded before anybody gets it. */
export async function installRenderNetworkGuard<Page extends GuardedPage>(
  browser: GuardedBrowser<Page>,
  options: GuardOptions,
  audit: RenderNetworkAudit = createRenderNetworkAudit(),
): Promise<{ audit: RenderNetworkAudit; close(): Promise<void> }> {
  // Kept so that close can put it back; it is called with the browser as its this.
  const { newPage } = browser
  const removers: (() => Promise<void>)[] = []
  browser.newPage = async () => {
    const page = await newPage.call(browser)
    try {
      removers.push(await guardRenderPageNetwork(page, options, audit))
    } catch (error) {
      // The guard may have closed the page already, so a second failure here must not hide the
      // first error.
      await page.close().catch(() => {})
      throw error
    }
    return page
  }
  return {
    audit,
    async close() {
      browser.newPage = newPage
      // One remover that fails does not keep the others from running.
      await Promise.allSettled(removers.map(remove => remove()))
    },
  }
}

export function summarizeRenderNetwork(records: readonly ({ network?: RenderNetworkAudit | null } | null)[]) {
  // Records that are null or have no audit vanish here, so sessions counts audits, not records.
  const audits = records.flatMap(record => record?.network ?? [])
  const union = (key: "domains" | "receivedDomains") => [...new Set(audits.flatMap(audit => audit[key]))].sort()
  return {
    scope: SCOPE,
    observed: audits.some(({ pages }) => pages > 0),
    sessions: audits.length,
    allowedRequests: audits.reduce((sum, { allowedRequests }) => sum + allowedRequests, 0),
    domains: union("domains"),
    receivedDomains: union("receivedDomains"),
    responseObservation: RESPONSE_OBSERVATION,
    deniedRequests: audits.flatMap(({ deniedRequests }) => deniedRequests).slice(0, MAX_DENIED),
    errors: audits.flatMap(({ errors }) => errors).slice(0, MAX_ERRORS),
    limitations: [...LIMITATIONS],
    boundary: BOUNDARY,
  }
}

type PausedRequest = { requestId: string; request: { url: string }; resourceType: string }

/**
 * Document is not among them, so neither a navigation nor a framed document can go to a public
 * address.
 */
const REMOTE_TYPES = new Set(["Script", "Stylesheet", "Font", "Image", "Media", "XHR", "Fetch", "Other"])
const EMBEDDED = new Set(["data:", "blob:", "about:"])

function canIntercept(cdp?: Partial<Cdp>): cdp is Cdp {
  return [cdp?.send, cdp?.on, cdp?.off].every(operation => typeof operation === "function")
}

function classify(address: string, type: string, { serveUrl, frameProxyPort }: GuardOptions) {
  if (!URL.canParse(address)) return "refused"
  const url = new URL(address)
  const served = new URL(serveUrl)
  if (url.origin === served.origin && url.pathname.startsWith(served.pathname)) return "own"
  const isPicture = type === "Image" || type === "Media"
  // Going through URL gives both sides the same form; for port 80, for instance, the origin
  // carries no port.
  if (isPicture && url.origin === new URL(`http://localhost:${frameProxyPort}`).origin) return "own"
  if (EMBEDDED.has(url.protocol)) return "own"
  return REMOTE_TYPES.has(type) && isAllowedExternalHttpsUrl(address) ? "remote" : "refused"
}

/**
 * Only the origin is kept, so paths and queries of refused requests do not get into the report.
 */
function refusal(address: string, type: string) {
  return {
    origin: URL.canParse(address) ? new URL(address).origin : "invalid-url",
    reason: type === "Document" ? ("remote-navigation" as const) : ("network-policy" as const),
  }
}

/**
 * The address must parse, or URL throws. Sorting in place makes the list independent of the order
 * in which requests arrive.
 */
function addDomain(domains: string[], address: string): void {
  const { hostname } = new URL(address)
  if (!domains.includes(hostname)) domains.push(hostname)
  domains.sort()
}
