// What storyboards are made of, and the ways in and out of them.
import { compileProjectTransitions } from "../../../contracts/film/compile-transitions.ts"
import type { VideoProject } from "../../../contracts/film/project.ts"

export { COMPONENTS, inferStyle } from "./components.ts"
export {
  editView,
  type RenderBoard,
  type RenderSettings,
  renderBoard,
  sceneSentences,
} from "./render-board.ts"
export { type MigratedStoryboard, migrateStoryboard, REMOVED_L1_IDS } from "./storyboard-migration.ts"
export { FALLBACK_VISUAL } from "./template-alias.ts"

/** The project with its transitions placed; captions that run into one stay warnings. */
export const compileRegisteredTransitions = (project: VideoProject) => compileProjectTransitions(project)
