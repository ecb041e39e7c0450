// Where the Python environment of the neural voice and the aligner lies, and whether it is ready. Nothing here starts
// Python or downloads, and what cannot be read counts as absent.
import { existsSync, readdirSync } from "node:fs"
import { join, resolve } from "node:path"
import { isExecutable } from "../base/disk/is-file.ts"
import { appDir, dataDir, unpackedPath } from "../base/disk/paths.ts"

export const CUSTOM_VOICE_MODEL = "mlx-community/Qwen3-TTS-12Hz-0.6B-CustomVoice-8bit"

const pythonIn = (venv: string) => join(venv, "bin", "python")

/** An installed application cannot write into its own folder; a developer's may hold the environment. */
export function ttsVenvDir(): string {
  if (process.env.PXN_TTS_VENV) return resolve(process.env.PXN_TTS_VENV)
  const own = join(appDir(), ".venv-tts")
  return isExecutable(pythonIn(own)) ? own : join(dataDir(), "venv-tts")
}

export const ttsPython = () => pythonIn(ttsVenvDir())
export const ttsScript = (name: string) => unpackedPath(join(appDir(), "scripts", name))
export const ttsCacheDir = () => join(dataDir(), "tts")
export const ttsProcessEnv = (): NodeJS.ProcessEnv => ({ ...process.env, PXN_TTS_CACHE: ttsCacheDir() })

export const ttsPythonAvailable = () => isExecutable(ttsPython())

export function mlxAudioAvailable(): boolean {
  const lib = join(ttsVenvDir(), "lib")
  const holdsPackage = (python: string) => existsSync(join(lib, python, "site-packages", "mlx_audio", "__init__.py"))
  return namesIn(lib).some(name => name.startsWith("python3.") && holdsPackage(name))
}

/** Older versions kept their models inside the environment. */
export function modelCachedSync(repo: string): boolean {
  return [ttsCacheDir(), join(ttsVenvDir(), "cache")].some(cache => {
    const snapshots = join(cache, "huggingface", "hub", `models--${repo.replace("/", "--")}`, "snapshots")
    return namesIn(snapshots).some(name => namesIn(join(snapshots, name)).some(file => file.endsWith(".safetensors")))
  })
}

export const mlxVoiceReady = () => ttsPythonAvailable() && mlxAudioAvailable() && modelCachedSync(CUSTOM_VOICE_MODEL)

function namesIn(folder: string): string[] {
  try {
    return readdirSync(folder)
  } catch {
    return []
  }
}
