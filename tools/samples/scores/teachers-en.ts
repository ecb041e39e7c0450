/*
 * Composes the music of the English cut from its own storyboard, with the second chapter's voice
 * ending at second 18.
 */
import board from "../../../templates/samples/quenlomir-promos/teachers-en/storyboard.json"
import { compose } from "./teachers.ts"

export default compose(board, "黑板 Chalkboard (English cut)", 18)
