/*
 * Checks in a real page, once per locale, that stored Chinese data reaches the reader in their
 * language or script. One warning and one film go into the page, where the modules that format
 * sizes, word warnings and choose titles are loaded, and the three results come back to be
 * compared.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { openTestPage } from "../../tools/test-page.ts"

test("what is stored in Chinese is shown in the reader's language and script", async () => {
  const warning = {
    code: "PARAM_RANGE",
    sceneId: "tea",
    path: "props.size",
    message: "超出 0～9",
    params: { range: "0–9" },
  }
  const film = { title: "乌鸦喝水", language: "zh", titles: { "zh-Hant": "烏鴉喝水" } }
  const cases: [locale: string, size: string, finding: RegExp, title: string][] = [
    ["fr-FR", "147 Mo", /^PARAM_RANGE\ntea · props\.size\nLe modèle .*0–9/, "乌鸦喝水"],
    ["zh-TW", "147 MB", /^PARAM_RANGE\ntea · props\.size\n數字/, "烏鴉喝水"],
  ]
  for (const [locale, size, finding, title] of cases) {
    const { page, close } = await openTestPage({ locale })
    const shown = await page.evaluate(
      async ([warning, film]) => {
        // Runs inside the page, so it can use only what is passed in as arguments.
        const load = (name: string) => import(`/${name}.js`)
        const { formatBytes } = await load("i18n")
        const { authorWarningText } = await load("work-warnings")
        const { localizeSample } = await load("sample-locale")
        return [formatBytes(147e6, 1), authorWarningText([warning]), localizeSample(film).title]
      },
      [warning, film] as const,
    )
    await close()
    // The formatter may put a no-break space before the unit; any white space is made a plain one.
    assert.equal(shown[0].replace(/\s/g, " "), size)
    assert.match(shown[1], finding)
    assert.equal(shown[2], title)
  }
})
