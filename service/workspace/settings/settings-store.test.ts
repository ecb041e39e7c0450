/*
 * Runs the settings store against real files in a temporary folder. The tests share that folder
 * and depend on their order: the first needs it to be untouched, and the later ones start from
 * what was saved before. The last one only validates records in memory and checks the wording and
 * paths of its errors.
 */
import assert from "node:assert/strict"
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { after, test } from "node:test"
import { settingsFile } from "../../base/disk/paths.ts"
import { getSettings, updateSettings, validateSettings } from "./settings-store.ts"

const root = mkdtempSync(join(tmpdir(), "sorvane-settings-"))
// Imports are evaluated before these assignments, so the paths have to be looked up when they are
// used, not when the modules load.
process.env.PXN_DATA = join(root, "data")
process.env.PXN_WORKSPACE = join(root, "workspace")
after(() => rmSync(root, { recursive: true }))

const saved = () => JSON.parse(readFileSync(settingsFile(), "utf8"))

test("the installed defaults are valid, and a refused change creates nothing", async () => {
  assert.deepEqual(validateSettings(await getSettings()), await getSettings())
  await assert.rejects(updateSettings({ fps: 7 }), { code: "SETTINGS_INVALID" })
  await assert.rejects(updateSettings({ reviewConfigured: "yes" }), { message: "审片选择记录须为布尔值", status: 400 })
  // Proves that validation comes before the folder is made.
  assert.equal(existsSync(process.env.PXN_DATA!), false)
})

test("a change keeps every other key, clears what is null, and leaves out what belongs to one work", async () => {
  await updateSettings({ brandOutroCustom: { name: "云杉" }, sceneHolds: { opening: 2 }, uiLanguage: "en" })
  assert.equal(saved().brandOutroCustom.name, "云杉")
  // A key that belongs to one work is dropped silently; the rest of the change is still saved.
  assert.ok(!("sceneHolds" in saved()))
  const settings = await updateSettings({ brandOutroCustom: null, fps: 60 })
  assert.ok(!("brandOutroCustom" in saved()))
  assert.deepEqual([saved().fps, saved().uiLanguage], [60, "en"])
  // What an update returns must equal what a fresh read gives.
  assert.deepEqual(await getSettings(), settings)
})

test("an explicit choice of review stays explicit", async () => {
  await updateSettings({ review: "off", reviewConfigured: false })
  // The false flag marks the review value as an untouched form control, so it does not count as a
  // choice. The record may be false or absent, hence the loose check.
  assert.notEqual(saved().reviewConfigured, true)
  // Without the flag, the same key counts as a choice, and the next update can no longer undo it.
  await updateSettings({ review: "auto" })
  await updateSettings({ review: "off", reviewConfigured: false })
  assert.deepEqual([saved().review, saved().reviewConfigured], ["off", true])
})

test("saves at the same moment all stay", async () => {
  // Each change touches a different key. If an update merged into settings read before it held the
  // lock, a later write would drop an earlier one's key.
  const changes = [
    { fps: 24 },
    { musicVolume: 0.3 },
    { direction: "慢一点" },
    { tutorialSeen: true },
    { concurrency: 3 },
  ]
  await Promise.all(changes.map(updateSettings))
  // Laying a change over the saved record must alter nothing, which shows that its key survived.
  for (const change of changes) assert.deepEqual({ ...saved(), ...change }, saved())
})

test("a damaged file reads as none and is put aside by the next save", async () => {
  // An empty file, unfinished JSON and valid JSON that is no record must all be treated alike.
  // Each round also replaces the copy put aside by the round before.
  for (const text of ["", "{", "[]"]) {
    writeFileSync(settingsFile(), text)
    assert.equal((await getSettings()).fps, 30)
    await updateSettings({ fps: 25 })
    assert.equal(saved().fps, 25)
    assert.equal(readFileSync(`${settingsFile()}.damaged`, "utf8"), text)
  }
})

test("what a refusal says", async () => {
  const defaults = await getSettings()
  const refusal = (change: object) => {
    try {
      validateSettings({ ...defaults, ...change })
    } catch (error) {
      return error as Error & {
        code?: string
        path?: string
        hint?: string
        errorKey?: string
        params?: Record<string, unknown>
        status: number
        errors: { hint: string }[]
      }
    }
    // Stands outside the try block, so an unexpectedly accepted change fails the test instead of
    // being returned as a refusal.
    throw new Error(`accepted ${JSON.stringify(change)}`)
  }
  // With two faulty fields, the message, path and hint of the whole error follow the first issue,
  // and both stay in its list.
  const two = refusal({ fps: 7, voice: "" })
  const hint = "按 sorvane://schema/settings 中的 fps 类型、可选值与范围修改。"
  assert.ok(two.message.startsWith("fps："))
  assert.deepEqual([two.path, two.hint, two.errors.map(error => error.hint)], ["settings.fps", hint, [hint, hint]])
  assert.deepEqual([two.errorKey, two.params?.choices], ["SCHEMA_CHOICE", "24, 25, 30, 60"])
  assert.match(refusal({ sceneHolds: { a: 9 } }).message, /^场景额外停留时间：/)
  assert.equal(refusal({ sceneHolds: { a: 9 } }).path, "settings.sceneHolds.a")
  // The language is checked before nulls are dropped, so null is refused here instead of clearing
  // the key.
  for (const uiLanguage of ["xx", null, "__proto__"]) assert.equal(refusal({ uiLanguage }).path, "settings.uiLanguage")
  const music = refusal({ musicFile: "library:nowhere" })
  assert.deepEqual(
    [music.message, music.code, music.path],
    ["请选择随包曲库中存在的音乐", "SETTINGS_INVALID", "settings.musicFile"],
  )
  // In the third case a model is given, but the "custom" preset supplies no address.
  const llm: [object, string][] = [
    [{ preset: "openai", provider: "codex-cli" }, "云端预设需要 openai-compatible Provider"],
    [{ provider: "openai-compatible" }, "openai-compatible 需要填写 model 和 baseUrl"],
    [{ preset: "custom", model: "m" }, "openai-compatible 需要填写 model 和 baseUrl"],
  ]
  for (const [value, message] of llm)
    assert.deepEqual([refusal({ llm: value }).message, refusal({ llm: value }).status], [message, 400])
  assert.throws(() => validateSettings("text"), { code: "SETTINGS_INVALID" })
  // A preset alone is enough here, since it fills in both the address and the model.
  assert.equal(validateSettings({ ...defaults, uiLanguage: "system", llm: { preset: "openai" } }).uiLanguage, "system")
})
