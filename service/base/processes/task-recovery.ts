// Work on a dead session's record goes through a chain of claim files beside it: one live session proceeds, and holders
// that died meanwhile are passed by.
import { randomUUID } from "node:crypto"
import { readFile, rm } from "node:fs/promises"
import { setTimeout as delay } from "node:timers/promises"
import { failure } from "../../../contracts/failure.ts"
import { createWhole, processRecordFile } from "./process-record.ts"
import { currentProcessOwner, isProcessIdentity, ownerAlive, type ProcessIdentity } from "./process-table.ts"

interface Claim {
  owner: ProcessIdentity
  token: string
}

const WAIT_MS = 10_000
const RETRY_MS = 25
const MAX_DEAD_HOLDERS = 64

export async function withTaskRecovery<T>(id: string, action: () => Promise<T> | T): Promise<T> {
  const root = `${processRecordFile(id)}.recovery`
  const own: Claim = { owner: currentProcessOwner(), token: randomUUID() }
  const deadline = performance.now() + WAIT_MS
  for (;;) {
    if (performance.now() > deadline) throw failure("TASK_RECOVERY_BUSY", { status: 409 })
    const first = (await readClaim(root)) ?? createClaim(root, root, own)
    if (!first) continue
    const { holder, successors } = await followClaims(root, first, own, deadline)
    if (holder.token !== own.token) {
      await delay(RETRY_MS)
      continue
    }
    if ((await readClaim(root))?.token !== first.token) {
      // The generation that this claim follows has ended: a successor is nothing without its root.
      const last = successors.at(-1)
      if (last) await rm(last, { force: true })
      continue
    }
    try {
      return await action()
    } finally {
      // The root first: whoever still walks this chain must not claim it while a new root is active.
      for (const file of [root, ...successors]) await rm(file, { force: true })
    }
  }
}

/** Walks past dead holders to a live one, or to the own claim behind the last dead one. */
async function followClaims(root: string, first: Claim, own: Claim, deadline: number) {
  const passed = new Set<string>()
  const successors: string[] = []
  let holder = first
  while (holder.token !== own.token && !ownerAlive(holder.owner)) {
    if (passed.has(holder.token) || passed.size >= MAX_DEAD_HOLDERS || performance.now() > deadline) {
      throw failure("TASK_RECOVERY_TANGLED", { code: "TASK_RECOVERY_UNAVAILABLE", status: 409 })
    }
    const file = `${root}.${holder.token}`
    const next = (await readClaim(file)) ?? createClaim(root, file, own)
    if (!next) continue
    passed.add(holder.token)
    successors.push(file)
    holder = next
  }
  return { holder, successors }
}

/** The own claim under that name, or nothing when another claimant was first. */
function createClaim(root: string, file: string, own: Claim): Claim | undefined {
  return createWhole(file, JSON.stringify(own), `${root}.${own.token}.tmp`) ? own : undefined
}

async function readClaim(file: string): Promise<Claim | undefined> {
  const text = await readFile(file, "utf8").catch(error => {
    if (error.code === "ENOENT") return undefined
    throw error
  })
  if (text === undefined) return undefined
  try {
    const claim = JSON.parse(text)
    const hasToken = typeof claim?.token === "string" && /^[a-zA-Z0-9-]{1,100}$/.test(claim.token)
    if (hasToken && isProcessIdentity(claim.owner)) return claim
  } catch {
    // Falls through to the refusal: an unreadable claim may be a live one.
  }
  throw failure("TASK_RECOVERY_UNAVAILABLE", { status: 409 })
}
