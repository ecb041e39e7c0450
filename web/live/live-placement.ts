// The player is one set of elements, which moves between the live dialog and the work page.
import { byId } from "../common/elements.ts"

const EMBEDDED = {
  workLiveStage: ["liveStage"],
  workLiveControls: ["liveControls"],
  workVoiceInfo: ["liveVoiceNote"],
  workLiveFeedback: ["liveStatus", "liveFeedback", "liveStaleNote", "liveUpdate", "liveCompare"],
}

const homes = new Map<HTMLElement, Comment>()

export function placeLivePlayer(embedded: boolean): void {
  for (const [moved, home] of homes) home.replaceWith(moved)
  homes.clear()
  if (!embedded) return
  for (const [place, ids] of Object.entries(EMBEDDED)) {
    for (const id of ids) {
      const moved = byId(id)
      const home = document.createComment(`home:${id}`)
      moved.before(home)
      homes.set(moved, home)
      byId(place).append(moved)
    }
  }
}
