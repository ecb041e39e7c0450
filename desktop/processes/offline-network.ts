// The ways in which node itself reaches the network, each held to loopback.
import dgram from "node:dgram"
import dns from "node:dns"
import { syncBuiltinESMExports } from "node:module"
import { isIP, Socket } from "node:net"
import { blocked, isLocalUrl, isLoopback } from "./offline-attempts.ts"

type Check = (...args: any[]) => void

function before(owner: any, name: string, check: Check): void {
  const original = owner[name]
  const guarded = function (this: unknown, ...args: unknown[]) {
    check(...args)
    return original.apply(this, args)
  }
  // `promisify` reads from the function how its answer is named.
  owner[name] = Object.defineProperties(guarded, Object.getOwnPropertyDescriptors(original))
}

/** For operations whose failure is a rejection. */
function beforeAsync(owner: any, name: string, check: Check): void {
  const original = owner[name]
  owner[name] = async (...args: unknown[]) => {
    check(...args)
    return original(...args)
  }
}

const checkConnection: Check = (...given) => {
  // Node's own callers pass their arguments as one list.
  const [first, second] = Array.isArray(given[0]) ? given[0] : given
  const isOptions = typeof first === "object" && first !== null
  const host = isOptions ? !first.path && first.host : typeof second === "string" && second
  if (host && !isLoopback(host)) throw blocked("tcp", host)
}

const checkLookup: Check = name => {
  if (name && !isIP(name) && !isLoopback(name)) throw blocked("dns", name)
}

const checkDatagram: Check = (_message, ...rest) => {
  const host = rest.find(argument => typeof argument === "string")
  if (!host || !isLoopback(host)) throw blocked("udp", host || "unspecified")
}

const checkRequest: Check = input => {
  const url = String(input?.url ?? input)
  if (!isLocalUrl(url)) throw blocked("fetch", url)
}

export function guardNetwork(): void {
  before(Socket.prototype, "connect", checkConnection)
  before(dns, "lookup", checkLookup)
  beforeAsync(dns.promises, "lookup", checkLookup)
  before(dgram.Socket.prototype, "send", checkDatagram)
  beforeAsync(globalThis, "fetch", checkRequest)
  syncBuiltinESMExports()
}
