// The markup of one parameter's control. Every label, value and placeholder is escaped.
import type { ParamSpec } from "../../contracts/code/scene-code.ts"
import { escapeHtml } from "../common/markup.ts"
import { currentLocale, formatNumber, t } from "../text/i18n.ts"
import { localizedParamSpec } from "../text/param-text.ts"
import { type InspectorSpec, itemFields, listText } from "./scene-params.ts"

/**
 * Null and undefined become an empty text, while 0 and false are kept as "0" and "false".
 */
const text = (value: unknown) => escapeHtml(String(value ?? ""))

/** Letters take about a third of the room of these, which the built-in templates count. */
const WIDE = /[\p{sc=Han}\p{sc=Hira}\p{sc=Kana}\p{sc=Hang}]/u

/** How much fits of what stands in the field, or would be written there. */
function longest({ maxLength = 0, label }: InspectorSpec, value: unknown): number {
  // What stands in the field decides, and the language of the page only when the field is empty.
  // The value is turned into JSON so that letters inside lists and objects are found too.
  const isWide = WIDE.test(JSON.stringify(value ?? "")) || (!value && /^(zh|ja|ko)/.test(currentLocale()))
  // A label in wide letters means that maxLength counts wide letters. With a maxLength of 20 such
  // a field reports 20 for wide text and 60 for other text; with any other label it reports 20 for
  // both.
  return isWide || !WIDE.test(label) ? maxLength : 3 * maxLength
}

/**
 * Parts that are missing, empty or 0 are dropped, so no separator is left hanging.
 */
function hintOf(spec: InspectorSpec, length: string | 0 | undefined): string {
  const labels = itemFields(spec)?.map(({ label }) => label)
  const list = labels ? t("app.workListHintFields", { fields: labels.join(" | ") }) : t("app.workListHint")
  return [spec.type === "list" && list, length, spec.help].filter(Boolean).join(" · ")
}

/**
 * A colour input accepts just the form #rrggbb. So #ABC becomes #aabbcc, #11223344 loses its last
 * two digits, and a colour name or a missing value becomes #000000.
 */
function sixDigitColour(value: unknown): string {
  const digits = /^#([\da-f]{6}|[\da-f]{3}$)/i.exec(String(value))?.[1] ?? "000000"
  return `#${digits.length === 3 ? digits.replace(/./g, "$&$&") : digits}`.toLowerCase()
}

/**
 * A colour input cannot be empty, so an unset parameter shows its default there. The data-unset
 * mark and the text beside it tell that apart from a colour that was chosen.
 */
function colourControl(key: string, spec: InspectorSpec, value: unknown): string {
  const set = typeof value === "string"
  return `<span class="row">
    <input type="color" data-param="${text(key)}" value="${sixDigitColour(set ? value : spec.default)}"${set ? "" : ' data-unset="1"'}>
    <button type="button" class="text-button small" data-param-reset="${text(key)}">${text(t("app.workFollowTheme"))}</button>
    <span class="hint" data-param-state>${text(set ? value : t("app.workFollowingTheme"))}</span>
  </span>`
}

function selectOptions(spec: InspectorSpec, value: unknown): string {
  const shown = value ?? spec.default
  const options = [...(spec.options ?? [])]
  // Compared as text, so a stored 2 matches an option "2".
  const isShown = (option: { value: unknown }) => shown !== undefined && String(option.value) === String(shown)
  // A value that the list does not offer gets an option of its own. Without it the browser would
  // show the first option as if that were the value.
  if (shown !== undefined && !options.some(isShown)) {
    options.push({ value: String(shown), label: t("app.workUnknownOption", { value: String(shown) }) })
  }
  // Without a default there must be a way to choose nothing. Standing first, this option is also
  // what the browser shows when no option is marked as selected.
  if (spec.default === undefined) options.unshift({ value: "", label: t("app.workFollowDefault") })
  return options
    .map(
      option =>
        `<option value="${text(option.value)}"${isShown(option) ? " selected" : ""}>${text(option.label)}</option>`,
    )
    .join("")
}

function control(key: string, spec: InspectorSpec, value: unknown): string {
  const marker = `data-param="${text(key)}"`
  // The default goes into the placeholder and not into the value, so an unset field stays empty
  // and can be told from one that was set to the default.
  const filled = `value="${text(value)}" placeholder="${text(spec.default)}"`
  // The parser drops a text area's first line break, so one is given to it.
  const area = (rows: number, content: unknown, placeholder: unknown) =>
    `<textarea ${marker} rows="${rows}" placeholder="${text(placeholder)}">\n${text(content)}</textarea>`
  switch (spec.type) {
    case "longtext":
      return area(2, value, spec.default)
    case "list":
      return area(3, listText(spec, value), listText(spec, spec.default))
    case "number": {
      // A limit of 0 is kept, because the test is for undefined and not for a falsy value.
      const limits = (["min", "max", "step"] as const).filter(name => spec[name] !== undefined)
      return `<input type="number" ${marker} ${limits.map(name => `${name}="${text(spec[name])}"`).join(" ")} ${filled}>`
    }
    case "boolean":
      // The default counts only when the value is null or undefined, so a stored false stays off.
      // Just the boolean true switches it on, not the text "true" or the number 1.
      return `<input type="checkbox" class="switch" role="switch" ${marker}${(value ?? spec.default) === true ? " checked" : ""}>`
    case "color":
      return colourControl(key, spec, value)
    case "select":
      return `<select ${marker}>${selectOptions(spec, value)}</select>`
    default:
      return `<input type="text" ${marker} ${filled}>`
  }
}

/**
 * Two versions of the description are in use: the localized one for what the user reads and for
 * the control, the declared one for the length hint, because longest judges the unit of maxLength
 * by the letters of the declared label.
 */
export function paramControl(key: string, declared: InspectorSpec, value: unknown): string {
  const spec: InspectorSpec = localizedParamSpec(key, declared as ParamSpec)
  const label = spec.paramIndex ? `${spec.label} ${formatNumber(spec.paramIndex)}` : spec.label
  const hint = hintOf(spec, declared.maxLength && t("app.workMaxLengthHint", { count: longest(declared, value) }))
  const words = `<span>${text(label)}${hint && `<span class="hint"> · ${text(hint)}</span>`}</span>`
  const wide = spec.type === "longtext" || spec.type === "list" ? " wide" : ""
  // The label element wraps the control and so names it without needing an id.
  return `<label class="${spec.type === "boolean" ? "choice" : "field"}${wide}">${words}${control(key, spec, value)}</label>`
}
