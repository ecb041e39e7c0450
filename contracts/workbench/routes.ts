// The one table of the workbench's routes: both front doors serve exactly these, and the desktop window reaches no other.

/** The method groups of the desktop window's page bridge. */
export type BridgeMethod = "listJobs" | "getJob" | "createJob" | "render" | "cancel" | "settings" | "voices"

/**
 * The text in `route` is also the row's name: `findRoute` compares it as a whole when a request
 * names its route, so rewording a parameter changes the name that callers must give.
 */
export type Route = Readonly<{
  /** Verb and path: "POST /api/jobs/:id/render". A segment with a colon stands for one segment of the address. */
  route: string
  /** Between the page bridge and the desktop's main process; every route has its own. */
  channel: string
  /**
   * `matchRoute` looks only at rows of the group that was asked, so moving a row to another group
   * takes it away from callers of the old one.
   */
  method: BridgeMethod
}>

/**
 * Each row is frozen by itself because freezing the table protects only the list, not the objects
 * in it. A row without a third argument belongs to `settings`.
 */
const row = (route: string, channel: string, method: BridgeMethod = "settings"): Route =>
  Object.freeze({ route, channel, method })

/**
 * Order counts where two patterns fit one address, since the first fitting row wins. A row `GET
 * /api/jobs/recent` placed after `GET /api/jobs/:id` in the same group would never be reached by
 * its address: `recent` would be taken for an id.
 */
export const routes: readonly Route[] = Object.freeze([
  row("GET /api/state", "jobs:list", "listJobs"),
  row("GET /api/briefs", "briefs:list"),
  row("POST /api/briefs", "briefs:create"),
  row("POST /api/briefs/pick", "briefs:pick"),
  row("DELETE /api/briefs/:id", "briefs:delete"),
  row("POST /api/jobs/:id/reveal", "jobs:reveal"),
  row("GET /api/pronunciation", "pronunciation:get"),
  row("PUT /api/pronunciation", "pronunciation:save"),
  row("POST /api/jobs/:id/storyboard/stop", "jobs:storyboard-stop", "cancel"),
  row("GET /api/assets", "assets:list"),
  row("GET /api/assets/library", "assets:library"),
  row("POST /api/assets/library", "assets:library-import"),
  row("POST /api/assets/folders", "assets:folder-create"),
  row("GET /api/assets/brand", "assets:brand"),
  row("POST /api/assets/brand", "assets:brand-save"),
  row("POST /api/assets/:id/update", "assets:update"),
  row("POST /api/assets/:id/delete", "assets:delete"),
  row("POST /api/assets/:id/reveal", "assets:reveal"),
  row("POST /api/assets/:id/use", "assets:use"),
  row("POST /api/assets", "assets:import"),
  row("POST /api/assets/video", "assets:video-import"),
  row("POST /api/videos/open", "videos:open", "createJob"),
  row("GET /api/icons", "icons:search"),
  row("POST /api/assets/icon", "assets:icon-import"),
  row("POST /api/assets/:id/pin", "assets:pin"),
  row("GET /api/templates", "templates:list"),
  row("GET /api/samples", "samples:list"),
  row("GET /api/samples/reel", "samples:reel"),
  row("POST /api/samples/:no/live", "samples:live"),
  row("POST /api/samples/:no/copy", "samples:copy"),
  row("POST /api/samples/:no/source/reveal", "samples:source-reveal"),
  row("GET /api/scene-templates", "scene-templates:list"),
  row("POST /api/scene-templates/fork", "scene-templates:fork"),
  row("GET /api/describe", "describe:config"),
  row("POST /api/describe", "describe:submit", "createJob"),
  row("POST /api/describe/:id/repair", "describe:repair", "createJob"),
  row("POST /api/describe/:id/playable", "describe:playable"),
  row("POST /api/jobs/text", "jobs:create-text", "createJob"),
  row("GET /api/doctor", "doctor:check"),
  row("GET /api/capabilities", "capabilities:list"),
  row("POST /api/capabilities/install", "capabilities:install"),
  row("POST /api/capabilities/cancel", "capabilities:cancel"),
  row("POST /api/capabilities/remove", "capabilities:remove"),
  row("GET /api/voices", "voices:list", "voices"),
  row("GET /api/music", "music:list"),
  row("GET /music/library/index.json", "music:library"),
  row("POST /api/settings", "settings:update"),
  row("POST /api/music", "music:import"),
  row("POST /api/jobs", "jobs:create", "createJob"),
  row("POST /api/jobs/batch", "jobs:create-batch", "createJob"),
  row("GET /api/jobs/:id", "jobs:get", "getJob"),
  row("GET /api/jobs/:id/versions", "jobs:versions"),
  row("POST /api/jobs/:id/versions/:versionId/restore", "jobs:version-restore"),
  row("GET /api/jobs/:id/locate", "jobs:locate"),
  row("GET /api/jobs/:id/presentation", "jobs:presentation"),
  row("POST /api/preview/open", "preview:path-open"),
  row("POST /api/external/html", "external:html-open"),
  row("POST /api/import/external", "external:import"),
  row("POST /api/jobs/:id/copy-external", "jobs:copy-external"),
  row("POST /api/external/html/:id/live", "external:html-live"),
  row("POST /api/jobs/:id/live", "jobs:live"),
  row("POST /api/jobs/:id/live/export", "jobs:live-export", "render"),
  row("POST /api/jobs/:id/storyboard", "jobs:storyboard-save", "render"),
  row("POST /api/jobs/:id/render", "jobs:render", "render"),
  row("POST /api/jobs/:id/retry", "jobs:retry", "render"),
  row("POST /api/jobs/:id/cancel", "jobs:cancel", "cancel"),
  row("GET /api/llm-presets", "llm:presets"),
  row("POST /api/llm-presets/docs", "llm:preset-docs"),
  row("GET /api/llm/providers", "llm:providers"),
  row("GET /api/llm/browsers", "llm:browsers"),
  row("POST /api/llm/login/open", "llm:login-open"),
  row("POST /api/llm/install", "llm:install"),
  row("POST /api/llm/install/input", "llm:install-input"),
  row("POST /api/llm/login/input", "llm:login-input"),
  row("POST /api/llm/login", "llm:login"),
  row("POST /api/storyboards/import", "storyboards:import", "createJob"),
  row("GET /api/jobs/:id/timeline", "jobs:timeline"),
  row("POST /api/jobs/:id/review-batch", "jobs:review-batch"),
  row("GET /api/jobs/:id/review", "jobs:review"),
  row("POST /api/jobs/:id/review", "jobs:review-add"),
  row("POST /api/jobs/:id/review/:noteId", "jobs:review-update"),
  row("POST /api/jobs/:id/agent-run", "jobs:agent-run"),
  row("POST /api/jobs/:id/agent-run/cancel", "jobs:agent-run-cancel"),
  row("POST /api/jobs/:id/agent-run/undo", "jobs:agent-run-undo"),
])

/**
 * Everything may be left out: without `url` the path is `/`, and without `method` the verb is GET.
 */
export type RouteRequest = {
  url?: string
  /**
   * Upper and lower case are the same here; `post` finds a POST row.
   */
  method?: string
  /** A route by its name: then neither verb nor path is compared, and the parameters are the request's own. */
  route?: string
  /**
   * Read only together with `route`. They are handed on as given, neither decoded nor compared
   * with the names in the pattern; otherwise the parameters come from the address.
   */
  params?: Record<string, string>
}

/**
 * Made by spreading a row, so it is a new object that isn't frozen, and changing it leaves the
 * table as it was.
 */
type RouteMatch = Route & { url: URL; params: Record<string, string> }

const PAGE_ORIGIN = "quenlomir://app"

/** The first row of a method group that serves the request. */
export function matchRoute(method: BridgeMethod, request: RouteRequest, table = routes): RouteMatch | undefined {
  // Filtering comes before the search, so it also binds requests that name their route: the name
  // of a row in another group gives `undefined`.
  const group = table.filter(row => row.method === method)
  return findRoute(request, group)
}

/** The first row that serves the request. Fails for an address of any other origin. */
export function findRoute(request: RouteRequest, table: readonly Route[] = routes): RouteMatch | undefined {
  // This runs for named routes too, so their address must also be parseable and of the right
  // origin, although its path isn't compared.
  const url = new URL(request.url ?? "/", PAGE_ORIGIN)
  // Scheme and host are compared one by one because `URL.origin` is the text "null" for a scheme
  // of one's own. The host check also stops `//example.org/x`, which keeps the scheme of the base
  // but replaces its host.
  if (url.protocol !== "quenlomir:" || url.host !== "app") throw new Error("Invalid API origin")
  const verb = (request.method ?? "GET").toUpperCase()
  for (const row of table) {
    // A named route never falls back to the address: rows with another name are skipped, and an
    // unknown name ends in `undefined`.
    if (request.route !== undefined) {
      if (row.route === request.route) return { ...row, url, params: request.params ?? {} }
      continue
    }
    const params = matchPath(row.route, verb, url.pathname)
    // A route without parameters gives an empty object, which counts as true; only `undefined`
    // means that the row doesn't fit.
    if (params) return { ...row, url, params }
  }
  return undefined
}

/**
 * Compares segment by segment and returns the decoded parameters, or `undefined` for no match. The
 * query plays no part, since the caller passes only the pathname.
 */
function matchPath(route: string, verb: string, path: string): Record<string, string> | undefined {
  const [routeVerb, pattern] = route.split(" ")
  // Both lists begin with an empty text from the leading slash, so equal positions belong
  // together: `/api/jobs/:id` gives "", `api`, `jobs`, `:id`.
  const expected = pattern.split("/")
  const given = path.split("/")
  // The lengths must be equal because the next check walks only the pattern's parts; a longer path
  // would otherwise pass by its beginning. A slash at the end adds an empty segment, so
  // `/api/jobs/` doesn't fit `/api/jobs`.
  if (routeVerb !== verb || given.length !== expected.length) return undefined
  // Fixed parts are compared with the path as it is written, still encoded and with upper and
  // lower case distinct.
  const isMatch = expected.every((part, index) => (part.startsWith(":") ? given[index] !== "" : part === given[index]))
  if (!isMatch) return undefined
  // Decoding comes after the split, so an encoded slash stays inside its segment: `a%2Fb` is one
  // id and arrives as `a/b`. An escape that can't be decoded, such as `%zz`, makes
  // `decodeURIComponent` throw instead of giving no match.
  const entries = expected.flatMap((part, index) =>
    part.startsWith(":") ? [[part.slice(1), decodeURIComponent(given[index])]] : [],
  )
  return Object.fromEntries(entries)
}

/** What a page hands to a method group of the bridge. */
export type BridgeRequest = RouteRequest & { body?: unknown; query?: Record<string, string>; requestId?: string }
export type BridgeAnswer = { status: number; body: any }

/** The global `api` of the desktop window's pages. A text in place of a request is the id of a work. */
export type PageBridge = Record<BridgeMethod, (request?: BridgeRequest | string) => Promise<BridgeAnswer>> & {
  subscribe(callback: (event: unknown) => void): () => void
}
