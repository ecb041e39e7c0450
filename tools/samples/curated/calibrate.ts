// Brings a film to its target length: by the speech rate first, and what is then left by equal holds.
import type { VideoSettings } from "../../../contracts/workbench/settings.ts"
import { makeTimedScenes, type SpeechCollaborators } from "../../../service/narration/timed-scenes.ts"
import { runSettings } from "../../../service/production/run-settings.ts"
import { getTimelinePlan } from "../../../service/production/timing.ts"
import { renderBoard } from "../../../service/scenes/board/registry.ts"

const PASSES = 4
const [SLOWEST, FASTEST] = [120, 360]
const LONGEST_HOLD = 8

type Work = { id: string; settings: VideoSettings }

/**
 * Returns the rate and holds without changing the work's settings. Holds start out empty, so that
 * only narration and outro are measured.
 */
export async function calibrated(id: string, storyboard: object, work: Work, collaborators: SpeechCollaborators = {}) {
  const { targetSeconds: target } = work.settings
  const { board, settings: drawn } = renderBoard(storyboard, work.settings)
  const settings = { ...runSettings(work.settings, {}), ...drawn, sceneHolds: {} }
  let total = 0
  for (let pass = 1; board.scenes.length; pass++) {
    const plan = getTimelinePlan(await makeTimedScenes(board, settings, work.id, collaborators), settings)
    total = plan.totalSeconds
    // The last pass stops before the rate changes, so the returned rate is the one that `total`
    // was measured with.
    if (Math.abs(total - target) < 1 || pass === PASSES) break
    // Only the content scales with speech, so the outro is taken off the target: 33 seconds at
    // rate 220, for a target of 30 with an outro of 3, gives 220 × 33 / 27, or 269.
    const fitting = Math.round((settings.speechRate * plan.contentSeconds) / (target - plan.outroSeconds))
    const rate = Math.min(FASTEST, Math.max(SLOWEST, fitting))
    if (rate === settings.speechRate) break
    settings.speechRate = rate
  }
  if (!board.scenes.length) throw new Error(`${id}: no timed scenes`)

  // A film of 24 seconds with three scenes and a target of 30 gets 2 seconds per scene. One that
  // is too long gets no hold, as holds cannot shorten it.
  const hold = Math.max(0, (target - total) / board.scenes.length)
  if (hold > LONGEST_HOLD || total > target * 1.1 - 0.2) {
    throw new Error(`${id}: narration cannot fit duration band; revise the sample text`)
  }
  const sceneHolds = Object.fromEntries(board.scenes.map(scene => [scene.id, Number(hold.toFixed(4))]))
  return { speechRate: settings.speechRate, sceneHolds }
}
