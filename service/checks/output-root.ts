// Where a check leaves its evidence: never in the application's own folder, which is read-only once it is installed.

import { accessSync, constants } from "node:fs"
import { tmpdir } from "node:os"
import { dirname, join, relative, resolve, sep } from "node:path"
import { codeOf } from "../../contracts/failure.ts"
import { appDir, isPackagedApp, resolveDataDir } from "../base/disk/paths.ts"

/** `label` names `base` in reports, which hold no private path. */
type OutputRoot = { root: string; base: string; label: string }

type OutputRootOptions = {
  env?: NodeJS.ProcessEnv
  /** The application's folder. */
  root?: string
  tmp?: string
  isWritable?: (folder: string) => boolean
}

/** Creates nothing. */
export function checkOutputRoot(name: string, options: OutputRootOptions = {}): OutputRoot {
  const { env = process.env, root = appDir(), tmp = tmpdir(), isWritable = canBeWritten } = options
  const below = (base: string, label: string) => ({ root: join(base, name), base, label })
  const data = resolveDataDir({ env, root })
  if (!isPackagedApp(data) && isWritable(data)) return below(data, "PXN_DATA")
  const workspace = env.PXN_WORKSPACE && resolve(env.PXN_WORKSPACE)
  if (workspace && !isPackagedApp(workspace)) return below(join(workspace, ".cache"), "PXN_WORKSPACE/.cache")
  return below(join(tmp, "quenlomir-checks"), "TMPDIR/quenlomir-checks")
}

/** The nearest folder that exists decides. */
function canBeWritten(folder: string): boolean {
  try {
    accessSync(folder, constants.W_OK)
    return true
  } catch (error) {
    return codeOf(error) === "ENOENT" && dirname(folder) !== folder && canBeWritten(dirname(folder))
  }
}

export function evidencePath({ base, label }: { base: string; label?: string }, folder: string): string {
  const path = relative(base, folder).replaceAll(sep, "/")
  return label ? `${label}/${path}` : path
}
