// Closes the ways out of a render page that its policy leaves open, in every frame and before any script runs.
import { closeWaysOut } from "../../../contracts/ways-out.ts"
import type { RenderPage } from "../renderer/electron-renderer.ts"
import { ERROR_LINE } from "./scene-watch.ts"

/** Runs in the page. A scene's module has the scene in its address, so the stack tells who asked. */
function reporter(prefix: string) {
  const write = console.error.bind(console)
  const { stringify } = JSON
  const activeScene = () => {
    try {
      return (top as any).__quenlomir.active
    } catch {
      return null
    }
  }
  return (directive: string, address: string) => {
    const { stack = "" } = Error()
    const author = /[?&]scene=([^&#:\s)]+)/.exec(stack)
    const sceneId = author ? decodeURIComponent(author[1]) : activeScene()
    const message = `${directive} 拒绝 ${address.slice(0, 120)}`
    write(prefix + stringify({ sceneId, code: "CODE_SCENE_PERMISSION_DENIED", message, directive, stack }))
  }
}

export async function closeWaysOutOf({ cdp }: RenderPage): Promise<void> {
  const source = `(${closeWaysOut})((${reporter})(${JSON.stringify(ERROR_LINE)}))`
  await cdp.send("Page.addScriptToEvaluateOnNewDocument", { source })
}
