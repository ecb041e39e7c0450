import type { SceneLimits, SceneWatch, StopCause } from "../scene-watch.ts"
import type { PageProbes } from "./page-probe.ts"

/** Soon after this the engine gives up a page that does not answer, and with it the whole film. */
const LAST_CHANCE_MS = 20_000

/** The scene that keeps a page from going on. Code that is found running counts before the scene that is being drawn. */
export async function stalledScene(
  watch: SceneWatch,
  probes: PageProbes,
  limits: SceneLimits,
): Promise<StopCause | null> {
  const stuck = watch.stuck(limits)
  if (stuck) {
    // A frame that only crawls is its own scene's, whoever happens to run at this moment.
    if (stuck.trigger !== "scene-stall") return stuck
    const running = watch.stalledScene((await probes.of(stuck.page)?.runningScene()) ?? null, stuck.page)
    return running && running.sceneId !== stuck.sceneId ? { ...running, since: stuck.since } : stuck
  }
  for (const probe of probes.all()) {
    // What a scene does outside its frames may take as long as a frame.
    const { own, wall } = probe.blockedFor()
    if (own <= (wall > LAST_CHANCE_MS ? limits.stallMs : limits.frameMs)) continue
    const running = watch.stalledScene(await probe.runningScene(), probe.name())
    if (!running) continue
    // Its own open frame tells more.
    const open = watch.stuck(limits)
    return open?.sceneId === running.sceneId ? open : running
  }
  return null
}
