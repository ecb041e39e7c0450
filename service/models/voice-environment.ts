// Where the Python environment of the local neural voice and its models lie. Looking starts and fetches nothing.
import { accessSync, constants, existsSync, readdirSync } from "node:fs"
import { join, resolve } from "node:path"
import { appDir, dataDir, unpackedPath } from "../base/disk/paths.ts"

export const CUSTOM_VOICE_MODEL = "mlx-community/Qwen3-TTS-12Hz-0.6B-CustomVoice-8bit"

/** An installed application's own folder cannot be written to, so new environments go to the data folder. */
export function ttsVenvDir(): string {
  if (process.env.PXN_TTS_VENV) return resolve(process.env.PXN_TTS_VENV)
  const development = join(appDir(), ".venv-tts")
  return isExecutable(join(development, "bin", "python")) ? development : join(dataDir(), "venv-tts")
}

export const ttsPython = () => join(ttsVenvDir(), "bin", "python")
export const ttsScript = (name: string) => unpackedPath(join(appDir(), "scripts", name))
export const ttsCacheDir = () => join(dataDir(), "tts")
export const ttsProcessEnv = (): NodeJS.ProcessEnv => ({ ...process.env, PXN_TTS_CACHE: ttsCacheDir() })

export const ttsPythonAvailable = () => isExecutable(ttsPython())

export function mlxAudioAvailable(): boolean {
  const lib = join(ttsVenvDir(), "lib")
  const holdsIt = (name: string) => existsSync(join(lib, name, "site-packages", "mlx_audio", "__init__.py"))
  return namesIn(lib).some(name => name.startsWith("python3.") && holdsIt(name))
}

/** Also where older versions put it. */
export function modelCachedSync(repo: string): boolean {
  return [ttsCacheDir(), join(ttsVenvDir(), "cache")].some(cache => {
    const snapshots = join(cache, "huggingface", "hub", `models--${repo.replace("/", "--")}`, "snapshots")
    return namesIn(snapshots).some(snapshot =>
      namesIn(join(snapshots, snapshot)).some(name => name.endsWith(".safetensors")),
    )
  })
}

export const mlxVoiceReady = () => ttsPythonAvailable() && mlxAudioAvailable() && modelCachedSync(CUSTOM_VOICE_MODEL)

function isExecutable(file: string): boolean {
  try {
    accessSync(file, constants.X_OK)
    return true
  } catch {
    return false
  }
}

function namesIn(folder: string): string[] {
  try {
    return readdirSync(folder)
  } catch {
    return []
  }
}
