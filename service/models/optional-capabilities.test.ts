/*
 * Follows optional capabilities through inspection, refusal, installation and removal, then tests
 * the installer that runs one job at a time and the routes' refusals. The tests share one
 * temporary data folder, where empty files play the part of installed programs and models. In the
 * first test the order of steps matters, as later assertions build on files put there earlier.
 * Install commands are replaced by a function that creates the file the next check looks for.
 */
import assert from "node:assert/strict"
import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { after, test } from "node:test"
import { setImmediate as turn } from "node:timers/promises"
import { capabilitiesRoute, createCapabilityInstaller } from "./capability-installer.ts"
import {
  type InspectOptions,
  inspectOptionalCapabilities,
  installOptionalCapability,
  removeOptionalCapability,
} from "./optional-capabilities.ts"
import { CUSTOM_VOICE_MODEL, mlxVoiceReady } from "./voice-environment.ts"

const data = mkdtempSync(join(tmpdir(), "sorvane-capabilities-"))
// The static imports have already been evaluated here, so the tests rely on the folder being
// looked up at call time.
process.env.PXN_DATA = data
after(() => rmSync(data, { recursive: true }))

/**
 * Fixes the platform and lets only `uv` be found, so the result does not depend on the programs of
 * the machine running the tests. The options come last and may override this.
 */
const onMac = (options: InspectOptions = {}) =>
  inspectOptionalCapabilities({ platform: "darwin", arch: "arm64", hasCommand: name => name === "uv", ...options })
const statuses = async (options?: InspectOptions) => (await onMac(options)).map(({ status }) => status).join(" ")
const put = (path: string) => {
  mkdirSync(dirname(join(data, path)), { recursive: true })
  writeFileSync(join(data, path), "", { mode: 0o755 })
  return join(data, path)
}
/**
 * A repository "a/b" is cached under "models--a--b".
 */
const snapshot = (repo: string) =>
  `tts/huggingface/hub/models--${repo.replace("/", "--")}/snapshots/a/model.safetensors`

test("a capability is installed step by step, after its prerequisite and only with consent", async () => {
  assert.equal(await statuses(), "missing missing needs-prerequisite missing")
  assert.equal(await statuses({ platform: "win32" }), "unsupported missing unsupported unsupported")
  // Consent is given here, so the refusal shows that prerequisites are checked before it.
  await assert.rejects(installOptionalCapability("word-aligner", { inspect: onMac, yes: true }), /前置能力：mlx-voice/)
  put("venv-tts/bin/python")
  await assert.rejects(installOptionalCapability("mlx-voice", { inspect: onMac }), {
    code: "CONSENT_REQUIRED",
    message: /约下载 2.40 GB：安装 mlx-audio 0.5.3 → 下载配音模型/,
  })
  // Each command takes the next path off this list, so the order must follow that of the install
  // steps. The inspection afterwards finds both files and reports "installed".
  const made = ["venv-tts/lib/python3.12/site-packages/mlx_audio/__init__.py", snapshot(CUSTOM_VOICE_MODEL)]
  const runImpl = async () => ({ stdout: put(made.shift()!), stderr: "" })
  assert.equal(
    (await installOptionalCapability("mlx-voice", { inspect: onMac, yes: true, runImpl })).status,
    "installed",
  )
  assert.ok(mlxVoiceReady())

  const store = { channel: "mas" } as const
  assert.equal(await statuses(store), "channel-unsupported missing channel-unsupported channel-unsupported")
  await assert.rejects(installOptionalCapability("mlx-voice", { ...store, yes: true }), { code: "CHANNEL_UNSUPPORTED" })
  // Removing the aligner must delete its snapshot and leave the voice model beside it.
  const aligner = put(snapshot("mlx-community/Qwen3-ForcedAligner-0.6B-8bit"))
  await removeOptionalCapability("word-aligner")
  assert.deepEqual([existsSync(aligner), mlxVoiceReady()], [false, true])
})

test("one install runs at a time, and ends as it went", async () => {
  const installer = createCapabilityInstaller({
    async install(id, { signal, onProgress }) {
      onProgress!("下载 40%")
      // "slow" never ends by itself; only the abort from `cancel` rejects it.
      if (id === "slow") await new Promise((_, reject) => signal!.addEventListener("abort", reject))
      if (id === "broken") throw new Error("坏".repeat(400))
    },
  })
  assert.equal(installer.start("slow").message, "准备中")
  assert.equal(installer.state()?.message, "下载 40%")
  assert.throws(() => installer.start("other"), { code: "BUSY" })
  await assert.rejects(installer.remove("other"), { code: "BUSY" })
  // `cancel` only sends the signal. The outcome shows after a turn of the event loop, which is why
  // the loop below waits first.
  installer.cancel()
  const ends = []
  // Each round records how the previous job ended and then starts the next: the first sees "slow"
  // cancelled, the second sees the 400-character error cut to 300. The last "good" is started but
  // its end is not looked at.
  for (const next of ["broken", "good", "good"]) {
    await turn()
    ends.push(`${installer.state()?.phase} ${installer.state()?.error?.length}`)
    installer.start(next)
  }
  assert.deepEqual(ends, ["cancelled undefined", "error 300", "done undefined"])
})

test("the routes refuse with a status and a code", async () => {
  // The text "true" is not consent; only the boolean is.
  const cases = [
    ["install", { id: "kokoro-voice", yes: "true" }, 400, "CONSENT_REQUIRED"],
    ["install", { id: "none", yes: true }, 404, undefined],
    ["install", { id: "pdf-text", yes: true }, 409, "installed"],
    ["remove", { id: "pdf-text" }, 409, "NOT_REMOVABLE"],
    ["remove", { id: "none" }, 404, undefined],
    ["remove", { id: "kokoro-voice" }, 200, undefined],
  ] as const
  for (const [action, body, status, code] of cases) {
    const answer = await capabilitiesRoute(`POST /api/capabilities/${action}`, body)
    assert.deepEqual([answer.status, (answer.body as { code?: string }).code], [status, code])
  }
})
