// What a supervised render page may load and run.
import { failure } from "../../../contracts/failure.ts"
import { connectionAllowlist } from "../../../contracts/workbench/ways-out.ts"
import { HELPER_PAGES } from "../../../engine/render/index.ts"
import { externalResourceCsp } from "./network-policy.ts"

const SCRIPTS = "script-src 'self' 'report-sample'"
const IMAGES = "img-src 'self' data: blob:"
const MEDIA = "media-src 'self' blob:"

/** Refused scripts report their beginning, by which the page tells a library's harmless probe from evaluated code. */
export const SCENE_RUNNER_CSP = [
  "default-src 'none'",
  SCRIPTS,
  "style-src 'self' 'unsafe-inline'",
  IMAGES,
  MEDIA,
  "font-src 'self' data:",
  "connect-src 'none'",
  "worker-src 'none'",
  "object-src 'none'",
  "frame-src 'none'",
  "base-uri 'none'",
  "form-action 'none'",
].join("; ")

type PolicyOptions = { wasm?: boolean; externalNetwork?: boolean }

/** Pictures out of videos come from the engine's frame proxy; scripts still connect to nothing. */
export function sceneRunnerCsp(port: number, options: PolicyOptions = {}): string {
  if (!Number.isInteger(port) || port < 1 || port > 65535) throw failure("FRAME_PROXY_PORT_INVALID")
  const proxy = `http://localhost:${port}`
  const policy = SCENE_RUNNER_CSP.replace(IMAGES, `${IMAGES} ${proxy}`).replace(MEDIA, `${MEDIA} ${proxy}`)
  return withExtras(policy, options)
}

/** The policy with what a film's own modules or an outside project need. */
export function withExtras(policy: string, { wasm = false, externalNetwork = false }: PolicyOptions): string {
  const own = wasm ? policy.replace(SCRIPTS, `${SCRIPTS} 'wasm-unsafe-eval'`) : policy
  return externalNetwork ? externalResourceCsp(own) : own
}

/** The header by which the browser refuses what the policy has no words for: windows, navigation and peers. */
export function sceneConnections(proxyPort: number | undefined, { externalNetwork = false }: PolicyOptions) {
  const proxy = proxyPort ? [`http://localhost:${proxyPort}/*`] : []
  return connectionAllowlist([...HELPER_PAGES, ...proxy, ...(externalNetwork ? ["https://*:*/*"] : [])])
}
