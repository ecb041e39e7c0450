// Loaded first in a task process of the packaged application, and in every one while the application is offline.
import { existsSync } from "node:fs"
import { join } from "node:path"
import { appDir, isPackagedApp, unpackedPath } from "../../service/base/disk/paths.ts"
import { guardThisProcess, isOffline } from "./offline-guard.ts"
import { packagedStart, wrapProcessStart } from "./process-start.ts"
import { preferOwnMediaTools } from "./runtime-paths.ts"

wrapProcessStart(packagedStart)

// The bundler reads this when it is loaded.
const bundlerPackage = join(unpackedPath(appDir()), "node_modules", "@esbuild", `${process.platform}-${process.arch}`)
const bundler = join(bundlerPackage, process.platform === "win32" ? "esbuild.exe" : "bin/esbuild")
if (existsSync(bundler)) process.env.ESBUILD_BINARY_PATH ||= bundler

if (isPackagedApp()) preferOwnMediaTools(appDir())
if (isOffline()) guardThisProcess()
