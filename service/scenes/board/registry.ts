// What storyboards are made of, and the ways in and out of them.
import { compileProjectTransitions } from "../../../contracts/compile-transitions.ts"
import type { VideoProject } from "../../../contracts/project.ts"

export { COMPONENTS, type ComponentRecord, inferStyle } from "./components.ts"
export {
  type AssetSelection,
  editView,
  type RenderBoard,
  type RenderSettings,
  renderBoard,
  type SceneSentence,
  sceneSentences,
} from "./render-board.ts"
export { type MigratedStoryboard, migrateStoryboard, REMOVED_L1_IDS } from "./storyboard-migration.ts"
export { FALLBACK_VISUAL } from "./template-alias.ts"

/** The project with its transitions placed; captions that run into one stay warnings. */
export const compileRegisteredTransitions = (project: VideoProject) => compileProjectTransitions(project)
