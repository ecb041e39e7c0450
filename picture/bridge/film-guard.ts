// A film never fails for one scene's sake. A scene that holds a frame for ever, names a picture that is not there or
// takes the page apart loses its own picture, and the frame is drawn again with a card in its place.
import type { SceneCodeFailureCode } from "../../contracts/code/scene-code.ts"
import type { DrawnFrame, FilmPage } from "../../engine/timeline/film-page.ts"
import { cancelRender } from "../../engine/timeline/index.ts"
import { writeErrorLine } from "./console-lines.ts"
import { keepInPlace } from "./film-place.ts"
import { keepDocument } from "./keep-document.ts"
import { installQuenlomirBridge, lastSceneSign } from "./quenlomir.ts"

type Failure = { code: SceneCodeFailureCode; message: string }

/** A scene that lets the film wait this long is not asked again. */
const PATIENCE_MS = 5000

/** Scenes say themselves how long a frame may be held. Without a sign of work it ends before the whole film is given up. */
const LONGEST_HOLD_MS = 45_000

// Taken before any scene runs.
const { setInterval, clearInterval } = globalThis

/** Scenes whose code belongs to the frame that is being drawn. */
const drawn = new Set<string>()
const heldBack = new Map<string, Failure & { forGood: boolean }>()

/** Why the scene's code does not run in this frame. */
export function heldBackScene(sceneId: string): Failure | undefined {
  drawn.add(sceneId)
  return heldBack.get(sceneId)
}

export function guardFilm(film: FilmPage, host: Element): FilmPage {
  const wasTakenApart = keepInPlace(host)
  keepDocument(stack => authorsIn(stack)[0] ?? installQuenlomirBridge().active)

  const drawWhole = async (frame: number): Promise<DrawnFrame> => {
    wasTakenApart()
    drawn.clear()
    const startedAt = performance.now()
    const timer = setInterval(() => {
      if (performance.now() - Math.max(startedAt, lastSceneSign()) < LONGEST_HOLD_MS) return
      cancelRender(Error(`画面等了 ${LONGEST_HOLD_MS / 1000} 秒仍未完成（delayRender 之后没有 continueRender）`))
    }, 1000)
    const picture = await film.draw(frame).finally(() => clearInterval(timer))
    if (wasTakenApart()) throw Error("画面代码移走了影片所在的页面元素")
    return picture
  }

  const draw = async (frame: number): Promise<DrawnFrame> => {
    const startedAt = performance.now()
    try {
      return await drawWhole(frame)
    } catch (error) {
      const { message, stack = "" } = error instanceof Error ? error : Error(String(error))
      const failure: Failure = { code: "CODE_SCENE_RENDER_ERROR", message }
      const forGood = performance.now() - startedAt > PATIENCE_MS
      const authors = authorsIn(stack)
      const scenes = [...drawn].filter(sceneId => !heldBack.has(sceneId))
      // Without a trace each scene is left out alone first, so that none answers for another.
      const groups = authors.length ? [authors] : scenes.map(sceneId => [sceneId])
      if (groups.length > 1) groups.push(scenes)

      for (const group of groups) {
        for (const sceneId of group) heldBack.set(sceneId, { ...failure, forGood })
        const picture = await (authors.length ? draw(frame) : drawWhole(frame)).catch(() => null)
        if (picture) {
          for (const sceneId of group) writeErrorLine({ sceneId, ...failure, stack })
          return picture
        }
        for (const sceneId of group) heldBack.delete(sceneId)
      }
      throw error
    }
  }

  return {
    ...film,
    async draw(frame) {
      try {
        return await draw(frame)
      } finally {
        // The next frame tries again: no frame depends on the one before.
        for (const [sceneId, { forGood }] of heldBack) if (!forGood) heldBack.delete(sceneId)
      }
    },
  }
}

/** The scenes whose code an error comes from, as far as its trace tells. */
function authorsIn(stack: string): string[] {
  const modules = Object.entries(installQuenlomirBridge().modules)
  return modules
    .filter(([address, sceneId]) => stack.includes(`${address}:`) && !heldBack.has(sceneId))
    .map(([, sceneId]) => sceneId)
}
