// What the commands of the sample library have in common.
import { spawnSync } from "node:child_process"
import { mkdirSync } from "node:fs"
import { createRequire } from "node:module"
import { messageOf } from "../../service/base/common.ts"
import { appDir, dataDir, workspaceDir } from "../../service/base/disk/paths.ts"
import { enterFoldersIn, scratchFolder } from "../../service/base/disk/scratch.fixture.ts"

/** The exit status; a failure is told by its message alone. */
export async function statusOf(command: () => Promise<unknown>): Promise<number> {
  try {
    await command()
    return 0
  } catch (error) {
    console.error(messageOf(error))
    return 1
  }
}

/** For the rest of this process: a film is made as in a fresh installation, and never among the maker's own works. */
export function enterScratchWorkspace(): void {
  const root = scratchFolder("sorvane-film-")
  enterFoldersIn(root)
  for (const folder of [workspaceDir(), dataDir()]) mkdirSync(folder, { recursive: true })
  delete process.env.PXN_LOCK_DIR
}

/** What a command writes among the sources is held to the same format as they are. */
export function formatted(name: string, source: string): string {
  const biome = createRequire(import.meta.url).resolve("@biomejs/biome/bin/biome")
  const args = [biome, "format", "--vcs-enabled=false", `--stdin-file-path=${name}`]
  const options = { input: source, cwd: appDir(), encoding: "utf8", maxBuffer: 2 ** 26 } as const
  const { status, stdout, stderr } = spawnSync(process.execPath, args, options)
  if (status !== 0) throw new Error(`${name} could not be formatted: ${stderr}`)
  return stdout
}
