/*
 * Two tests of one shared module state. The first writes small locale files below the scratch root
 * and passes that root as the folder, so it sees only its own texts and leaves the current ones
 * untouched. The second takes the default folder, switches the language through the saved settings
 * and then builds whole menus from the texts that are current by then.
 */
import assert from "node:assert/strict"
import { mkdirSync, writeFileSync } from "node:fs"
import { dirname, join } from "node:path"
import { test } from "node:test"
import { scratchWorkspace } from "../service/api/http/server.fixture.ts"
import { updateSettings } from "../service/workspace/settings/settings-store.ts"
import { loadDesktopLocale, refreshDesktopLocale, subscribeDesktopLocale, t } from "./i18n.ts"
import { desktopMenuTemplate } from "./menu.ts"

const root = scratchWorkspace()

test("dictionaries stand in the order of asking, the desktop's entries over the application's", async () => {
  // German has both files, English lacks app.json and the Chinese file is no valid JSON. The last
  // two cases must cost only that one file, so Chinese ends as {}.
  const files = {
    "index.json": JSON.stringify({
      locales: ["zh-CN", "en", "de"].map(code => ({ code })),
      source: "zh-CN",
      fallback: "en",
    }),
    "de/app.json": '{"a": "App", "b": "App"}',
    "de/desktop.json": '{"a": "Schreibtisch"}',
    "en/desktop.json": '{"c": "desktop"}',
    "zh-CN/desktop.json": "{broken",
  }
  for (const [name, text] of Object.entries(files)) {
    mkdirSync(dirname(join(root, "web/locales", name)), { recursive: true })
    writeFileSync(join(root, "web/locales", name), text)
  }
  const { locale, dictionaries } = await loadDesktopLocale(["de-AT", "en"], "system", root)
  assert.deepEqual([locale, dictionaries], ["de", [{ a: "Schreibtisch", b: "App" }, { c: "desktop" }, {}]])
})

test("the saved language wins, and every label of every menu has a text", async () => {
  const seen: string[] = []
  // The listener runs inside the refresh, when the new texts already stand. The inherited app is
  // no own property, so the placeholder stays unfilled.
  subscribeDesktopLocale(() => seen.push(t("desktop.menuQuit", Object.create({ app: "inherited" }))))
  await refreshDesktopLocale(["en-GB"])
  await updateSettings({ uiLanguage: "zh-CN" })
  await refreshDesktopLocale(["en-GB"])
  assert.deepEqual(seen, ["Quit {app}", "退出 {app}"])
  // The prefix sends the key to the error texts, which have no menuQuit; the key itself comes
  // back.
  assert.equal(t("errors.menuQuit"), "errors.menuQuit")

  const menus = (platform: string, packaged: boolean) =>
    JSON.stringify(desktopMenuTemplate(platform, "A", [{}], packaged, () => {}))
  // A label without a text would show its key, which begins with "desktop.".
  assert.doesNotMatch(menus("darwin", false) + menus("linux", false), /desktop\.|\{app/)
  assert.doesNotMatch(menus("linux", true), /forceReload|toggleDevTools/)
})
