// What the pages of outside projects may load: their own files and public HTTPS addresses, nothing on this computer or
// in private networks.

const RESOURCE_DIRECTIVES = new Set(["script-src", "style-src", "font-src", "img-src", "media-src", "connect-src"])

/** Widens the resource directives that a content security policy holds by public HTTPS. */
export function externalResourceCsp(policy: string): string {
  return policy
    .split(";")
    .map(rule => widenRule(rule.trim()))
    .join("; ")
}

function widenRule(rule: string): string {
  const [directive, ...listed] = rule.split(/\s+/)
  if (!RESOURCE_DIRECTIVES.has(directive)) return rule
  const sources = listed.filter(source => source !== "'none'")
  if (directive === "connect-src" && !sources.includes("'self'")) sources.push("'self'")
  if (!sources.includes("https:")) sources.push("https:")
  return [directive, ...sources].join(" ")
}

type ExternalMark = { kind?: unknown } | null
type MarkedProject = { external?: ExternalMark; scenes?: readonly { external?: ExternalMark }[] }

/** Own works and films that mix both kinds of scenes stay offline. */
export function isExternalRemotionProject({ external, scenes = [] }: MarkedProject): boolean {
  const isRemotion = (mark?: ExternalMark) => mark?.kind === "remotion"
  return isRemotion(external) && scenes.length > 0 && scenes.every(scene => isRemotion(scene.external))
}

/** A policy cannot exclude addresses, so requests are tested one by one. Only the text counts: no name is resolved. */
export function isAllowedExternalHttpsUrl(address: string): boolean {
  if (!URL.canParse(address)) return false
  const { protocol, username, password, hostname } = new URL(address)
  return protocol === "https:" && !username && !password && isPublicHost(hostname)
}

export function isAllowedExternalRequest(address: string, origins: readonly string[]): boolean {
  if (!URL.canParse(address)) return false
  return origins.includes(new URL(address).origin) || isAllowedExternalHttpsUrl(address)
}

/** The URL parser has brought every way of writing an IP address into one form. */
function isPublicHost(hostname: string): boolean {
  const host = hostname.toLowerCase().replace(/\.$/, "")
  if (host.startsWith("[")) return isPublicIpv6(host.slice(1, -1))
  return !/(^|\.)local(host)?$/.test(host) && !isPrivateIpv4(host)
}

function isPublicIpv6(host: string): boolean {
  if (host === "::" || host === "::1") return false
  const mapped = /^::ffff:([0-9a-f]{1,4}):([0-9a-f]{1,4})$/.exec(host)
  if (mapped) return !isPrivateIpv4(ipv4Of(mapped[1], mapped[2]))
  return !/^f([cd]|e[89ab])/.test(host)
}

function ipv4Of(...groups: string[]): string {
  return groups
    .map(group => Number.parseInt(group, 16))
    .flatMap(group => [group >> 8, group & 255])
    .join(".")
}

function isPrivateIpv4(host: string): boolean {
  const parts = host.split(".")
  if (parts.length !== 4) return false
  const [first, second] = parts.map(part => (/^\d+$/.test(part) ? Number(part) : Number.NaN))
  if (first === 0 || first === 10 || first === 127) return true
  if (first === 172) return second >= 16 && second <= 31
  return (first === 192 && second === 168) || (first === 169 && second === 254)
}
