// A drawn settings form, and how its controls are found.
import type { Fields } from "../../../contracts/values.ts"

export type SettingsForm = HTMLElement & {
  /** A data URL. */
  customBrandLogo?: string
  musicRecommendation?: { libraryId?: string }
  /** By engine: the voice last chosen for it. */
  ttsVoices?: Record<string, string>
  /** Of the open work: what the controls held when they last agreed with its settings, and at their last event. */
  collected?: string
  noticed?: string
  /** What the form said then. Where the work is silent it names what will be used, which nobody has chosen. */
  said?: Fields
}

/** A select or a text area is used through what it shares with an input. */
export const part = <Found extends HTMLElement = HTMLInputElement>(form: HTMLElement, marker: string) =>
  form.querySelector(`[data-${marker}]`) as Found
export const setting = <Found extends HTMLElement = HTMLInputElement>(form: HTMLElement, key: string) =>
  part<Found>(form, `setting="${key}"`)
export const ttsSetting = (form: HTMLElement, key: string) => part(form, `tts-setting="${key}"`)

export const formIn = (container: HTMLElement) => container.querySelector<SettingsForm>(".settings-form")
export const isWorkForm = (form: HTMLElement) => form.closest("#projectSettings") !== null

/** A value that the select doesn't offer becomes one more option: what is stored is never silently replaced. */
export function selectValue(select: HTMLSelectElement, value: string, label = value): void {
  for (const extra of select.querySelectorAll("[data-stored]")) extra.remove()
  if (![...select.options].some(option => option.value === value)) {
    select.appendChild(new Option(label, value)).dataset.stored = ""
  }
  select.value = value
}

export const encodePath = (path: string) => path.split("/").map(encodeURIComponent).join("/")

export function showPreview(player: HTMLAudioElement, source: string): void {
  player.hidden = !source
  if (source === (player.getAttribute("src") ?? "")) return
  player.pause()
  if (source) player.src = source
  else player.removeAttribute("src")
}
