// What happens before the application proper is even loaded: its folders, the one instance, and how it starts processes.
import { mkdirSync } from "node:fs"
import { dirname, join, resolve } from "node:path"
import { capabilitiesFor } from "../service/base/channel.ts"
import { brandDir, resolveDataDir, resolveWorkspaceDir } from "../service/base/disk/paths.ts"
import { installDesktopPlayEndpoint, type PlayEndpoint } from "./opening/deep-links.ts"
import { configureRuntimePaths } from "./processes/runtime-paths.ts"
import { createShell } from "./shell/shell.ts"
import type { Shell } from "./shell/types.ts"
import { MAIN_WINDOW } from "./window-frame.ts"

/** True once this process is the running application. In every other case the process is about to end. */
export async function launch(args: string[]): Promise<boolean> {
  const shell = createShell(args)
  let endpoint: PlayEndpoint | undefined
  try {
    const data = prepareFolders(shell)
    if (!(await shell.lockInstance())) {
      shell.quit()
      return false
    }
    endpoint = installDesktopPlayEndpoint({ app: shell, directory: data, argv: args })
    quitOnSignals(shell)
    await configureRuntimePaths(shell, { agentCli: capabilitiesFor().agentCli })
    await installProcessStarts(shell)
    // The browser starts while the services load.
    const [{ start }] = await Promise.all([import("./start.ts"), shell.start(MAIN_WINDOW)])
    describeShell(shell)
    await start(shell, endpoint)
    return true
  } catch (error) {
    endpoint?.dispose()
    console.error(error)
    shell.exit(1)
    return false
  }
}

/** Answers the data folder. Task processes inherit all of it. */
function prepareFolders(shell: Shell): string {
  const { env } = process
  const { documents, appData } = shell.paths
  env.PXN_WORKSPACE = resolve(env.PXN_WORKSPACE || (shell.packaged ? brandDir(documents) : resolveWorkspaceDir()))
  env.PXN_DATA = resolve(env.PXN_DATA || (shell.packaged ? brandDir(appData) : resolveDataDir()))
  const temp = join(env.PXN_DATA, "tmp")
  for (const folder of [env.PXN_WORKSPACE, temp]) mkdirSync(folder, { recursive: true })
  shell.configure({ data: env.PXN_DATA, temp })
  Object.assign(env, { TMPDIR: temp, TMP: temp, TEMP: temp, PYTHONDONTWRITEBYTECODE: "1" })
  return env.PXN_DATA
}

function describeShell({ versions, packaged }: Shell): void {
  process.env.QUENLOMIR_ELECTRON_VERSION = versions.shell
  process.env.QUENLOMIR_CHROMIUM_VERSION = versions.chromium
  if (packaged && process.platform === "darwin") {
    process.env.SORVANE_APP_BUNDLE = resolve(dirname(process.execPath), "..", "..")
  }
}

async function installProcessStarts(shell: Shell): Promise<void> {
  if (process.env.QUENLOMIR_RENDERER === "electron")
    (await import("./processes/render-host.ts")).installRenderHost(shell)
  if (capabilitiesFor().taskProcess === "utility-process") {
    ;(await import("./processes/utility-process.ts")).installUtilityLauncher(shell)
  }
}

/** The first asks like every quit. Who signals again has no patience for that: the next start recovers the tasks. */
function quitOnSignals(shell: Shell): void {
  let askedAt: number | undefined
  const onSignal = () => {
    askedAt ??= Date.now()
    // npm passes Ctrl-C on to a process that has got it from the terminal already.
    if (Date.now() - askedAt > 300) shell.exit(130)
    else shell.quit()
  }
  for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"]) process.on(signal, onSignal)
}
