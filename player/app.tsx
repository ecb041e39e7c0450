// Keeps the player on the session's newest picture and sound, without loading the page again.
import { useLayoutEffect, useState } from "react"
import { createRoot } from "react-dom/client"
import type { LiveBoot, ZrLive } from "../contracts/workbench/live-protocol.ts"
import { Live, type LiveProps } from "./live.tsx"
import { trace } from "./page-globals.ts"
import { loadProject, preload } from "./preload.ts"
import { senderOf, sendState } from "./state-message.ts"
import { playerText } from "./text.ts"

export async function mountPlayer(root: HTMLElement, boot: LiveBoot): Promise<void> {
  await preload(boot.project, boot.paramSpecsByModule)
  trace("react:mount")
  createRoot(root).render(<App first={boot} />)
}

function App({ first }: { first: LiveBoot }) {
  const [state, setState] = useState<LiveProps>({ boot: first, revision: 0 })

  useLayoutEffect(() => {
    let latest = 0
    let isUp = true

    async function update(revision: number, isSoundOnly: boolean, message: ZrLive) {
      const isCurrent = () => isUp && revision === latest
      try {
        trace("reload:received")
        const record = await loadProject(revision)
        // When the session has moved on, the workbench asks again.
        if (!isCurrent() || record?.revision !== revision || !Array.isArray(record.project?.scenes)) return
        if (isSoundOnly) {
          return setState(state => ({
            ...state,
            boot: withSound(state.boot, record),
            revision,
            audioRevision: revision,
          }))
        }
        await preload(record.project, record.paramSpecsByModule)
        if (!isCurrent()) return
        trace("react:update")
        setState({ boot: { ...record, parentOrigin: first.parentOrigin }, revision, restore: positionOf(message) })
      } catch {
        const message = playerText("reloadFailed", "新画面没载入，请重新打开即时播放")
        if (isCurrent()) sendState({ kind: isSoundOnly ? "media-warning" : "error", message })
      }
    }

    function onMessage(event: MessageEvent<ZrLive>) {
      if (senderOf(event) !== "parent") return
      const { updateAudioProject, reloadProject } = event.data
      const isSoundOnly = typeof updateAudioProject === "number"
      const revision = isSoundOnly ? updateAudioProject : reloadProject
      if (revision === undefined || !Number.isInteger(revision) || revision <= latest) return
      latest = revision
      void update(revision, isSoundOnly, event.data)
    }

    window.addEventListener("message", onMessage)
    return () => {
      isUp = false
      window.removeEventListener("message", onMessage)
    }
  }, [first])

  return <Live {...state} />
}

function positionOf({ restoreSeconds = 0, restorePlaying, deferPlayback }: ZrLive) {
  const seconds = Number.isFinite(restoreSeconds) ? restoreSeconds : 0
  return { seconds, playing: restorePlaying === true, deferPlayback: deferPlayback === true }
}

/** Everything that is seen stays the same object, so that nothing is drawn anew. */
function withSound(boot: LiveBoot, { audio, project: newer }: LiveBoot): LiveBoot {
  const sounds = new Map(newer.scenes.map(({ id, audioSrc }) => [id, audioSrc]))
  const scenes = boot.project.scenes.map(scene => ({ ...scene, audioSrc: sounds.get(scene.id) ?? "" }))
  return { ...boot, audio, project: { ...boot.project, timelineAudioSrc: newer.timelineAudioSrc, scenes } }
}
