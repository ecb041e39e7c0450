/*
 * Checks how a process learns its edition, and what it says about a capability that edition lacks.
 * The first test works in a throwaway app folder and rewrites one channel.json again and again, so
 * its steps must stay in order. The others pass the edition by hand and do not depend on that
 * folder.
 */
import assert from "node:assert/strict"
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import path from "node:path"
import { after, test } from "node:test"
import { assertCan, can, capabilitiesFor, channelCopy, readChannelConfig, unavailableCapabilities } from "./channel.ts"

const appPath = mkdtempSync(path.join(tmpdir(), "sorvane-channel-"))
after(() => rmSync(appPath, { recursive: true }))

test("a checkout takes its edition from the environment, a package only from its own file", () => {
  // An `env` is passed even when the variable is absent. Without it the reader would turn to
  // process.env, and the result would depend on the machine.
  const read = (isPackaged: boolean, QUENLOMIR_CHANNEL?: string) =>
    readChannelConfig({ appPath, isPackaged, env: QUENLOMIR_CHANNEL === undefined ? {} : { QUENLOMIR_CHANNEL } })
  assert.deepEqual(read(false), { channel: "direct" })
  assert.deepEqual(read(false, "mas"), { channel: "mas" })
  // An empty variable is not a missing one, so it does not fall back to "direct".
  assert.throws(() => read(false, ""), { code: "CHANNEL_INVALID" })
  assert.throws(() => read(true, "mas"), { code: "ENOENT" })

  mkdirSync(path.join(appPath, "desktop"))
  const write = (text: string) => writeFileSync(path.join(appPath, "desktop", "channel.json"), text)
  write('{"channel":"mas","buildVersion":"1.4.2"}')
  // Once the file exists it wins over the environment, in a checkout too.
  assert.deepEqual(read(false, "direct"), { channel: "mas", buildVersion: "1.4.2" })
  write('{"channel":"mas","buildVersion":"1.2.3.4"}')
  assert.throws(() => read(true), { message: "buildVersion 必须是 1–3 段数字字符串。" })
  write("{}")
  assert.throws(() => read(true), { code: "CHANNEL_INVALID" })
  write("{")
  // Only a missing file sends a checkout to the environment; a broken one is an error.
  assert.throws(() => read(false), SyntaxError)
})

test("refuses a missing capability with its reason and a way on", () => {
  assertCan("pdfImport", "direct")
  const { reason, hint } = channelCopy("pdfImport", "mas")
  assert.throws(() => assertCan("pdfImport", "mas"), {
    message: `${reason} ${hint}`,
    code: "CHANNEL_UNSUPPORTED",
    status: 400,
    capability: "pdfImport",
    nextActions: [{ action: "use-alternative", message: hint }],
    docs: "sorvane://environment",
  })
  // `mcp` holds a word rather than true or false, so `can` has no answer for it.
  assert.throws(() => can("mcp" as never, "mas"), { message: "请用 capabilitiesFor() 读取模式能力：mcp" })
  // A default parameter replaces undefined but not null, so null reaches the check.
  assert.throws(() => capabilitiesFor(null as never), { code: "CHANNEL_INVALID" })
})

test("every capability that an edition lacks has wording of its own", () => {
  // Every plain object inherits `constructor`. Getting the general wording shows that inherited
  // names are not taken for entries.
  const general = channelCopy("constructor", "mas")
  const missing = unavailableCapabilities("mas")
  const keys = ["agentCli", "apiKeyLlmUi", "optionalExecutables", "customCommandTts", "pdfImport", "autoUpdate"]
  assert.deepEqual(
    missing.map(({ key }) => key),
    [...keys, "crashUpload", "cli"],
  )
  // The key is passed as the message, so a failure names the capability without wording.
  for (const { key, reason } of missing) assert.notEqual(reason, general.reason, key)
  assert.deepEqual(unavailableCapabilities("direct"), [])
})
