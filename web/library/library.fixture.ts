// For tests: the real workbench with a catalogue of a hundred made-up samples. Each plays a template's example.
import type { Page } from "playwright-core"
import type { Column, Sample } from "../samples/sample-types.ts"

const CATEGORIES = ["儿童故事", "诗词文化", "产品宣传", "科普讲解", "数据报告"]
/**
 * Runs alongside the categories by position; every fifth sample has no scenario.
 */
const SCENARIOS = ["kids", "poetry", "launch", "science", undefined]
/**
 * Stands in a title and in a recipe, where the tests expect to read it back as plain text.
 */
export const HOSTILE = '<img src=x onerror="alert(1)">'

/**
 * What sets single samples apart: these fields are spread last and replace the generated ones.
 */
const SPECIAL: Record<string, Partial<Sample>> = {
  S001: {
    title: "一杯茶",
    language: "zh",
    languages: ["zh", "en"],
    titles: { zh: "一杯茶", en: "A cup of tea" },
    minutesToAdapt: 5,
    prompt: { text: "Make a film about tea.", language: "en" },
    recipeView: { summary: "Three minutes.", sections: [{ title: "Change", body: `1. **Words**\n2. ${HOSTILE}` }] },
    howMade: { tools: [{ step: "code", tool: "Editor", where: "local" }], rounds: ["Tea", "Slower"] },
  },
  S002: { title: HOSTILE, heavy: true },
  S004: { title: "Topic 3", group: "S003", ratio: "9:16" },
  S097: { language: "zh", title: "只有中文" },
  S098: { defaultHidden: true },
  S099: { category: "早期样片" },
}

/**
 * Position 4, for example, gives S005 with the fifth category, no scenario, 115.6 seconds,
 * narration and no template.
 */
export const SAMPLES = Array.from({ length: 100 }, (_, at): Sample => {
  const no = `S${String(at + 1).padStart(3, "0")}`
  return {
    no,
    group: no,
    title: `Topic ${at + 1}`,
    description: "A short film to copy and change.",
    language: "en",
    ratio: "16:9",
    category: CATEGORIES[at % 5],
    scenario: SCENARIOS[at % 5],
    approxSeconds: 119.6 - at,
    narration: at % 2 === 0,
    templates: at < 3 ? [{ no: "T01" }] : [],
    ...SPECIAL[no],
  }
})

const titles = (en: string) => ({ zh: "茶", en })
/**
 * The first series mixes in S097, in Chinese alone, and S098, hidden by default, so its episode
 * numbers differ from the places in this list.
 */
export const COLUMNS: Column[] = [
  {
    key: "tea",
    titles: titles("Tea time"),
    intros: { en: "Short films for a break." },
    series: [
      { id: "first", titles: titles("First cups"), episodes: ["S097", "S001", "S098", "S003"] },
      { id: "later", titles: titles("Later cups"), episodes: ["S005", "S006", "S007", "S008", "S009", "S010"] },
    ],
  },
]

export async function serveSamples(page: Page): Promise<void> {
  await page.route(/\/api\/samples\?/, async route => {
    const { templates } = await (await route.fetch()).json()
    // Agrees with the three samples, S001 to S003, that name T01.
    templates[0].samples = 3
    await route.fulfill({ json: { samples: SAMPLES, columns: COLUMNS, templates } })
  })
  // S005 comes before S001, an order the tests' place labels rely on.
  await page.route(/\/api\/samples\/reel/, route => route.fulfill({ json: { samples: [SAMPLES[4], SAMPLES[0]] } }))
  // The server knows no made-up numbers, so /S003/live goes on as /T01/live. The page does not
  // notice the change, and a test can still match requests by the sample's number.
  await page.route(/\/api\/samples\/S\d+\/(live|copy)/, route =>
    route.continue({ url: route.request().url().replace(/S\d+/, "T01") }),
  )
}
