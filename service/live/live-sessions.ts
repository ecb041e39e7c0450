// The works that the live player's server serves now, each under a token that nobody can guess.
import { randomBytes } from "node:crypto"
import { publicDir } from "../base/disk/paths.ts"
import { isExternalRemotionProject } from "../render/sandbox/network-policy.ts"
import { projectUsesWasm, publicAllowlist } from "../render/sandbox/scene-server.ts"
import { type LiveRegistration, type SessionContent, sessionContent } from "./boot-script.ts"
import { type HtmlRegistration, type HtmlSession, registerHtmlSession } from "./html-session.ts"
import { livePlayerCsp, workbenchOrigin } from "./live-policy.ts"

export type LiveSession = SessionContent & {
  type: "project"
  jobId: string
  parentOrigin: string
  csp: string
  /** Whether a path of the public folder is served. */
  allows(path: string): boolean
  /** The last change in place left the picture as it was. */
  audioOnly?: boolean
  /**
   * This and externalNetwork are fixed for the life of a session, because the policy in csp was
   * built from them.
   */
  wasm: boolean
  externalNetwork: boolean
  /**
   * Starts at 1 and grows by one with each change of content; registering the same content again
   * leaves it.
   */
  revision: number
  createdAt: number
}

/** By token, the one that was registered longest ago first. */
export type SessionTable = Map<string, LiveSession | HtmlSession>

export type SessionAnswer = { token: string; revision: number; hot: boolean; unchanged: boolean; audioOnly?: boolean }

export type SessionOptions = { publicRoot?: string; maxSessions?: number }

export function createLiveSessions({ publicRoot = publicDir(), maxSessions = 8 }: SessionOptions = {}) {
  const sessions: SessionTable = new Map()
  // By the session that was asked for, the last registration in its line. An entry goes away when
  // its line is empty.
  const turns = new Map<unknown, Promise<unknown>>()

  async function registerNow(work: LiveRegistration): Promise<SessionAnswer> {
    const { jobId, project } = work
    const parentOrigin = workbenchOrigin(work.parentOrigin)
    const externalNetwork = isExternalRemotionProject(project)
    const { allows } = publicAllowlist(project, jobId)
    const [wasm, content] = await Promise.all([
      work.wasm ?? projectUsesWasm(project, publicRoot),
      sessionContent(work, publicRoot, allows),
    ])

    const asked = typeof work.session === "string" ? work.session : ""
    const known = sessions.get(asked)
    const isSameWork = known?.type === "project" && known.jobId === jobId && known.parentOrigin === parentOrigin
    // A loaded page keeps the policy it was served with. If the work now needs another one,
    // updating in place would not be enough, so it gets a new token and with it a new page.
    if (isSameWork && known.wasm === wasm && known.externalNetwork === externalNetwork) {
      // Even an unchanged work moves to the end of the table, which keeps works in use from being
      // dropped first.
      keep(asked, known)
      return { token: asked, hot: true, ...update(known, content, allows) }
    }

    // 18 random bytes make 24 characters that need no escaping in a URL.
    const token = randomBytes(18).toString("base64url")
    const csp = livePlayerCsp(parentOrigin, { wasm, externalNetwork })
    const fixed = { jobId, parentOrigin, csp, wasm, externalNetwork, createdAt: Date.now() }
    keep(token, { type: "project", ...fixed, ...content, allows, revision: 1 })
    return { token, revision: 1, hot: false, unchanged: false }
  }

  function keep(token: string, session: LiveSession) {
    // A Map leaves an existing key in its old place when it is set again; deleting it first moves
    // it to the end.
    sessions.delete(token)
    sessions.set(token, session)
    // The size is checked anew for each key. With a limit of 8 and nine sessions, the first key is
    // deleted and the others stay.
    for (const oldest of sessions.keys()) if (sessions.size > maxSessions) sessions.delete(oldest)
  }

  return {
    sessions,

    /** Those for one session take turns: an older picture that took longer must not replace a newer one. */
    register(work: LiveRegistration): Promise<SessionAnswer> {
      const { session } = work
      if (typeof session !== "string") return registerNow(work)
      // With nothing to wait for, this starts at once. The stored turn handles success and failure
      // alike, so a registration that fails rejects for its own caller but doesn't block the next.
      const answer = Promise.resolve(turns.get(session)).then(() => registerNow(work))
      // Only the last in line clears the entry. If A finished while B was waiting and removed it,
      // a third registration would find no turn and overtake B.
      const leave = () => turns.get(session) === turn && turns.delete(session)
      const turn: Promise<unknown> = answer.then(leave, leave)
      turns.set(session, turn)
      return answer
    },

    registerHtml(work: HtmlRegistration): Promise<SessionAnswer> {
      const csp = (parentOrigin: string) => livePlayerCsp(parentOrigin, { externalNetwork: true })
      return registerHtmlSession(sessions, work, { maxSessions, csp })
    },
  }
}

function update(session: LiveSession, next: SessionContent, allows: LiveSession["allows"]) {
  // With equal content nothing is assigned, so the answer repeats the revision and audioOnly of
  // the last real change.
  const unchanged = session.content === next.content
  if (!unchanged) {
    // Has to be compared before the assignment below overwrites the old picture. New sound under
    // the same picture turns revision 3 into 4 with audioOnly true.
    const audioOnly = session.picture === next.picture
    Object.assign(session, next, { allows, audioOnly, revision: session.revision + 1 })
  }
  return { revision: session.revision, unchanged, audioOnly: session.audioOnly === true }
}
