// What the processes of the application find: its own media tools first, and the user's agent tools.
import { delimiter } from "node:path"
import { appDir } from "../../service/base/disk/paths.ts"
import {
  mediaToolEnvironment,
  resolveRenderPaths,
  usesElectronRenderer,
} from "../../service/render/renderer/render-paths.ts"
import type { Shell } from "../shell/types.ts"
import { installOfflineGuard, isOffline } from "./offline-guard.ts"
import { packagedStart, wrapProcessStart } from "./process-start.ts"
import { extendPathFromLoginShell } from "./shell-path.ts"

export async function configureRuntimePaths(
  app: Pick<Shell, "packaged" | "on" | "addBrowserSwitch">,
  { agentCli, root = appDir() }: { agentCli: boolean; root?: string },
): Promise<void> {
  if (app.packaged) await preparePackagedRuntime(root, agentCli)
  if (isOffline()) await installOfflineGuard(app)
}

async function preparePackagedRuntime(root: string, agentCli: boolean): Promise<void> {
  const { env, platform } = process
  if (usesElectronRenderer(root)) env.QUENLOMIR_RENDERER = "electron"
  const binaries = resolveRenderPaths(root).binariesDirectory!
  // An unset PATH is filtered out, or the joined text would end in a delimiter.
  env.PATH = [binaries, env.PATH].filter(Boolean).join(delimiter)
  if (platform === "darwin") env.DYLD_LIBRARY_PATH = binaries
  // The binaries are named again because the login shell's folders are merged in ahead of the
  // present PATH; without `keepFirst` a user's tool of the same name would win. On Windows
  // `enabled` is false and PATH stays as set above.
  await extendPathFromLoginShell({ enabled: agentCli && ["darwin", "linux"].includes(platform), keepFirst: [binaries] })
  preferOwnMediaTools(root)
  wrapProcessStart(start => packagedStart(start, root))
}

export function preferOwnMediaTools(root: string): void {
  // A variable that already has a value is kept, so a setting from outside wins; an empty one
  // counts as unset.
  for (const [name, tool] of Object.entries(mediaToolEnvironment(root))) process.env[name] ||= tool
}
