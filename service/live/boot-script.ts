// What a player page starts with, as the script that hands it over.
import type { LiveBoot } from "../../contracts/workbench/live-protocol.ts"
import { sha256 } from "../base/disk/digest.ts"
import { audioFingerprints, musicOnlyTrack } from "./live-audio.ts"

type Payload = Omit<LiveBoot, "revision">

export type LiveRegistration = Omit<Payload, "audio" | "controls"> & {
  jobId: string
  /** A small window that only its host drives. */
  preview?: boolean
  /** The token of the caller's present session. */
  session?: unknown
  /** Replaces the server's own test of the scene modules. */
  wasm?: boolean
}

export type SessionContent = {
  boot: string
  /** The digest of the script. */
  content: string
  /** The same without any sound. */
  picture: string
}

export async function sessionContent(
  work: LiveRegistration,
  publicRoot: string,
  allows: (path: string) => boolean,
): Promise<SessionContent> {
  const { jobId, sourcePath, notes, project, brandOutroRender, parentOrigin, paramSpecsByModule, title } = work
  const fingerprinted = audioFingerprints(publicRoot, allows)
  const [mix, musicOnly] = await Promise.all([
    typeof project.timelineAudioSrc === "string" ? fingerprinted(project.timelineAudioSrc) : project.timelineAudioSrc,
    musicOnlyTrack(project, jobId, publicRoot).then(track => track && fingerprinted(track)),
  ])
  const payload: Payload = {
    jobId,
    sourcePath,
    notes,
    project: mix === project.timelineAudioSrc ? project : { ...project, timelineAudioSrc: mix },
    brandOutroRender: brandOutroRender ?? {},
    parentOrigin,
    audio: { musicOnly },
    ...(Object.keys(paramSpecsByModule ?? {}).length > 0 && { paramSpecsByModule }),
    ...(typeof title === "string" && title !== "" && { title }),
    ...(work.preview && { controls: false }),
  }
  const boot = bootScript(payload)
  return { boot, content: sha256(boot), picture: sha256(bootScript(withoutSound(payload))) }
}

function withoutSound({ project, ...payload }: Payload): object {
  const scenes = project.scenes.map(scene => ({ ...scene, audioSrc: undefined }))
  return { ...payload, audio: undefined, project: { ...project, timelineAudioSrc: undefined, scenes } }
}

/** Parsed, not written as a literal: there a key "__proto__" would mean something else than in the export. */
export function bootScript(payload: object): string {
  return `window.__zrLive = JSON.parse(${JSON.stringify(JSON.stringify(payload))});\n`
}
