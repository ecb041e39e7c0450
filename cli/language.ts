// The command speaks Chinese to those who read it, and English to everybody else.
import { readFileSync } from "node:fs"
import { settingsFile } from "../service/base/disk/paths.ts"

let language: string | undefined

export function speaksChinese(): boolean {
  language ??= chosenLanguage() ?? systemLanguage()
  return /^zh/i.test(language)
}

export const say = (chinese: string, english: string): string => (speaksChinese() ? chinese : english)

/** As set in the workbench. Settings that can't be read are told of by the commands that need them. */
function chosenLanguage(): string | undefined {
  try {
    const { uiLanguage } = JSON.parse(readFileSync(settingsFile(), "utf8"))
    return typeof uiLanguage === "string" && uiLanguage && uiLanguage !== "system" ? uiLanguage : undefined
  } catch {
    return undefined
  }
}

function systemLanguage(): string {
  const { LC_ALL, LC_MESSAGES, LANG } = process.env
  return LC_ALL || LC_MESSAGES || LANG || Intl.DateTimeFormat().resolvedOptions().locale
}

/** To hundredths, which is finer than any frame: 12.5, never 12.533333333333333. */
export const shownSeconds = (seconds: unknown): number => Math.round(Number(seconds) * 100) / 100
