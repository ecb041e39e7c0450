// What has to be there before a picture is shown: a work's record, its scene modules and their fonts.

import type { TimedScene, VideoProject } from "../contracts/film/project.ts"
import { isRecord } from "../contracts/values.ts"
import type { DeclaredParams, LiveBoot } from "../contracts/workbench/live-protocol.ts"
import { staticFile } from "../engine/timeline/index.ts"
import { importSceneModule, loadHostLibraries } from "../picture/bridge/quenlomir.ts"
import type { LiveParamSpecs } from "./overrides.ts"
import { page, trace } from "./page-globals.ts"

/** The declared parameters of the scenes that were loaded last. */
export const paramSpecs: LiveParamSpecs = Object.create(null)

let preloads = 0

/** Never fails: the composition draws a card for a module that is not there. */
export async function preload(project: VideoProject, byModule = page.__zrLive?.paramSpecsByModule): Promise<void> {
  trace("preload:start")
  const turn = ++preloads
  const declared = await Promise.all(project.scenes.map(scene => loadScene(scene, byModule).catch(() => ({}))))
  // Text on a canvas would stay in a fallback face for as long as the frame stands.
  await Promise.allSettled([...document.fonts].filter(face => face.status === "loading").map(face => face.loaded))
  // Only now: the old picture goes on taking patches while the new one loads.
  if (turn === preloads) for (const [index, { id }] of project.scenes.entries()) paramSpecs[id] = declared[index]
  trace("preload:end")
}

async function loadScene({ id, code }: TimedScene, byModule: LiveBoot["paramSpecsByModule"]): Promise<DeclaredParams> {
  if (!code?.src || code.blocked) return {}
  await loadHostLibraries(code.libraries ?? [])
  const { meta } = await importSceneModule(staticFile(code.src), id)
  const own = isRecord(meta) && isRecord(meta.params) ? (meta.params as DeclaredParams) : {}
  return Object.keys(own).length ? own : (byModule?.[code.module] ?? {})
}

/** The session's record as it is now; its revision may be a later one. */
export function loadProject(revision: number): Promise<LiveBoot | undefined> {
  return new Promise((resolve, reject) => {
    const script = document.createElement("script")
    script.src = `project.js?rev=${revision}`
    script.onload = () => {
      trace("project:loaded")
      script.remove()
      resolve(page.__zrLive)
    }
    script.onerror = () => {
      script.remove()
      reject(Error("project.js"))
    }
    document.head.append(script)
  })
}
