// Runs in every frame of a render page before its scripts: closes the ways out and writes down who tried one.
import { closeWaysOut } from "../../../../contracts/workbench/ways-out.ts"

declare const given: { prefix: string }

const write = console.error.bind(console)
const { stringify } = JSON

function activeScene() {
  try {
    return (top as any).__quenlomir.active
  } catch {
    return null
  }
}

closeWaysOut((directive, address) => {
  const { stack = "" } = Error()
  // A scene's module has the scene in its address.
  const author = /[?&]scene=([^&#:\s)]+)/.exec(stack)
  const sceneId = author ? decodeURIComponent(author[1]) : activeScene()
  const message = `${directive} 拒绝 ${address.slice(0, 120)}`
  write(given.prefix + stringify({ sceneId, code: "CODE_SCENE_PERMISSION_DENIED", message, directive, stack }))
})
