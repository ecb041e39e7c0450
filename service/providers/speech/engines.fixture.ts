// For tests: a data folder of their own, and programs that speak in place of those that this machine lacks.
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { after } from "node:test"
import { CUSTOM_VOICE_MODEL, ttsCacheDir } from "../../models/voice-environment.ts"

/** Its name has a quote, as the names of people's folders do. */
export function speechFolder(): string {
  const root = mkdtempSync(join(tmpdir(), "sorvane-it's-"))
  process.env.PXN_WORKSPACE = join(root, "workspace")
  process.env.PXN_DATA = join(root, "data")
  process.env.PXN_TTS_VENV = join(root, "venv")
  after(() => rmSync(root, { recursive: true, force: true, maxRetries: 5 }))
  return root
}

export function writeProgram(file: string, text: string): void {
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, text, { mode: 0o755 })
}

/** The script has the sentence on its input, the output's path as $1 and the further arguments behind it. */
export function commandTts(script: string, { more = [] as string[], timeoutMs = 60_000, fallback = false } = {}) {
  const customCommand = { command: ["sh", "-c", script, "sh", "{out}", ...more], input: "stdin" as const, timeoutMs }
  return { engine: "custom-command" as const, customCommand, fallback }
}

export const tone = (seconds: number) => `ffmpeg -nostdin -y -v error -f lavfi -i sine=f=440:d=${seconds}:r=48000 "$1"`

export function installModel(repo = CUSTOM_VOICE_MODEL): string {
  const folder = join(ttsCacheDir(), "huggingface", "hub", `models--${repo.replace("/", "--")}`)
  writeProgram(join(folder, "snapshots", "a", "model.safetensors"), "")
  return folder
}

/** Our real scripts on the system's Python. Every sentence is one second long, and every word a tenth. */
export function installVoiceEnvironment(): void {
  const venv = process.env.PXN_TTS_VENV!
  const packages = join(venv, "lib", "python3.12", "site-packages")
  writeProgram(
    join(venv, "bin", "python"),
    `#!/bin/sh\necho "$1" >> "${venv}/runs"\nPYTHONPATH="${packages}" exec python3 "$@"\n`,
  )
  const files = {
    "__init__.py": "",
    "tts/utils.py": `from array import array
from types import SimpleNamespace as Record
def speak(text, speaker, language):
    if "坏" in text: raise RuntimeError("no breath")
    yield Record(audio=array("f", [0.25, -0.25] * 12000))
def load_model(folder): return Record(sample_rate=24000, generate_custom_voice=speak)
`,
    "stt/utils.py": `import re
from types import SimpleNamespace as Record
def align(audio, text, language):
    words = re.findall(r"[A-Za-z']+|\\w", text)
    return [Record(text=word, start_time=i / 10, end_time=(i + 1) / 10) for i, word in enumerate(words)]
def load_model(folder): return Record(generate=align)
`,
  }
  for (const [name, text] of Object.entries(files)) writeProgram(join(packages, "mlx_audio", name), text)
}
