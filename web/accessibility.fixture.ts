// For tests: what of a page breaks the rules of accessibility (WCAG 2.2, levels A and AA).
import { readFileSync } from "node:fs"
import { join } from "node:path"
import type { Page } from "playwright-core"
import { appDir } from "../service/base/disk/paths.ts"

const AXE = readFileSync(join(appDir(), "node_modules/axe-core/axe.min.js"), "utf8")
const RULES = ["wcag2a", "wcag2aa", "wcag21a", "wcag21aa", "wcag22aa"]

export async function accessibilityFaults(page: Page): Promise<string[]> {
  // Colours are judged when they have arrived.
  await page.waitForFunction(() =>
    document.getAnimations().every(one => one.playState !== "running" || one.effect?.getTiming().iterations !== 1),
  )
  await page.evaluate(AXE)
  const options = JSON.stringify({ iframes: false, runOnly: { type: "tag", values: RULES } })
  const { violations } = await page.evaluate<any>(`axe.run(document, ${options})`)
  return violations.map(({ id, nodes }: any) => `${id} at ${nodes[0].html.slice(0, 160)}`)
}
