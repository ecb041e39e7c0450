// The rules of one declared scene parameter: whether a value agrees with it, and whether it is a valid declaration.
import type { ParamSpec } from "../../../contracts/code/scene-code.ts"
import { isFilled, isRecord } from "../../../contracts/values.ts"

/** For the author of a scene, in Chinese; the figures are for the sentence in other languages. */
type ParamIssue = [code: string, problem: string, advice: string, figures?: Record<string, string | number>]

/**
 * paramIssue has a case for each of these. A type added only here would be a valid declaration
 * whose values are never checked.
 */
const TYPES = ["text", "longtext", "color", "number", "select", "boolean", "list"]
/**
 * problemsOf reports any other key in a declaration as unknown, so a new property of a parameter
 * has to be added here too.
 */
const KEYS = [
  "label",
  "type",
  "default",
  "min",
  "max",
  "step",
  "options",
  "maxLength",
  "help",
  "group",
  "item",
  "locales",
]
/**
 * Three, six or eight hexadecimal digits in either case; the four-digit form is refused.
 */
const COLOR = /^#(?:[0-9a-f]{3}|[0-9a-f]{6}|[0-9a-f]{8})$/i
/**
 * The first part must be in lower case: zh and zh-CN match, ZH does not.
 */
const LANGUAGE_TAG = /^[a-z]{2,3}(?:-[A-Za-z0-9]{2,8})*$/

/** The first way in which a value disagrees with its declaration. */
export function paramIssue(spec: ParamSpec, value: unknown): ParamIssue | null {
  // An unknown type yields no issue with the value; it is reported by problemsOf as a fault of the
  // declaration.
  switch (spec.type) {
    case "text":
    case "longtext":
      return textIssue(value, spec.maxLength)
    case "number":
      // The type test must come before the range test: NaN is neither below a minimum nor above a
      // maximum, so isOutside alone would let it through.
      return (
        numberIssue(value) ??
        (isOutside(value as number, spec)
          ? [
              "PARAM_RANGE",
              `超出 ${rangeText(spec)}`,
              "模板会按自己的规则截断或忽略，建议写在范围内",
              { range: rangeSigns(spec) },
            ]
          : null)
      )
    case "boolean":
      if (typeof value === "boolean") return null
      return ["PARAM_TYPE", "应为 true 或 false", "写 true 或 false，不加引号"]
    case "color":
      if (typeof value === "string" && COLOR.test(value)) return null
      return ["PARAM_TYPE", "应为 #RRGGBB 颜色", "写成如 #E4572E 的十六进制颜色"]
    case "select": {
      const options = records(spec.options)
      // The comparison is strict, so the number 1 does not match an option "1".
      if (options.some(option => option.value === value)) return null
      const choices = options.map(option => `${option.value}（${option.label}）`).join("、")
      return ["PARAM_OPTION", "不在可选值里", `可选：${choices}`]
    }
    case "list":
      return listIssue(spec, value)
    default:
      return null
  }
}

/** A work's own module may declare anything. */
const records = <Entry>(entries: readonly Entry[] | undefined): Entry[] =>
  Array.isArray(entries) ? (entries.filter(isRecord) as Entry[]) : []

/**
 * Both bounds are themselves allowed, and a missing one sets no limit. It serves for the value of
 * a number and for the length of a list.
 */
const isOutside = (amount: number, { min = -Infinity, max = Infinity }: ParamSpec) => amount < min || amount > max

const rangeText = ({ min = 0, max }: ParamSpec) => `${min}～${max ?? "不限"}`
/**
 * The form for other languages: min 2 with max 5 gives "2–5", and min 2 alone gives "≥ 2".
 */
const rangeSigns = ({ min = 0, max }: ParamSpec) => (max === undefined ? `≥ ${min}` : `${min}–${max}`)

function textIssue(value: unknown, maxLength = Infinity): ParamIssue | null {
  if (typeof value !== "string") return ["PARAM_TYPE", "应为文字", "改成字符串"]
  // Spreading counts code points, not UTF-16 units, so an emoji stored as a surrogate pair counts
  // as one. A text of exactly maxLength passes.
  const length = [...value].length
  if (length <= maxLength) return null
  return [
    "PARAM_TOO_LONG",
    `${length} 字，超过建议的 ${maxLength} 字`,
    `缩短到 ${maxLength} 字以内；模板可能截断、换行或溢出`,
    { count: length, limit: maxLength },
  ]
}

function numberIssue(value: unknown): ParamIssue | null {
  // Number.isFinite does not convert, so the text "5" is refused, as are NaN and Infinity.
  return Number.isFinite(value) ? null : ["PARAM_TYPE", "应为数字", "写成数字，不加引号或单位"]
}

function listIssue(spec: ParamSpec, value: unknown): ParamIssue | null {
  if (!Array.isArray(value)) return ["PARAM_TYPE", "应为列表", '写成数组，如 ["第一条", "第二条"]']
  // The count comes before the entries, so a list of the wrong length reports only that, even if
  // an entry is wrong as well.
  if (isOutside(value.length, spec)) {
    const problem = `${value.length} 项，模板按 ${rangeText(spec)} 项排版`
    const figures = { count: value.length, range: rangeSigns(spec) }
    return ["PARAM_COUNT", problem, "调整条数；多出的项可能不显示，太少时模板可能改用默认内容", figures]
  }
  for (const [index, entry] of value.entries()) {
    const issue = entryIssue(spec, entry)
    // The code, advice and figures of the entry's issue are kept and its position, counted from
    // one, is put before the problem. A number as second entry of a text list gives "第 2 项应为文字".
    if (issue) return [issue[0], `第 ${index + 1} 项${issue[1]}`, issue[2], issue[3]]
  }
  return null
}

function entryIssue({ item, maxLength }: ParamSpec, entry: unknown): ParamIssue | null {
  // An item of "number" means plain numbers, an array of fields means records, and anything else
  // means texts, with maxLength applying to each entry.
  if (item === "number") return numberIssue(entry)
  if (!Array.isArray(item)) return textIssue(entry, maxLength)
  const fields = records(item)
  if (!isRecord(entry)) return ["PARAM_TYPE", "应为对象", `每项写成 {${fields.map(({ key }) => key).join(", ")}}`]
  for (const { key, type } of fields) {
    const value = Object.hasOwn(entry, key) ? entry[key] : undefined
    // A field may be missing from an entry. One declared without a type takes a number as well as
    // a text, while type "text" refuses the number.
    if (value === undefined || (!type && typeof value === "number")) continue
    const issue = type === "number" ? numberIssue(value) : textIssue(value, maxLength)
    if (issue) return issue
  }
  return null
}

/** What is wrong with the declaration of the parameter `key`. */
export function specProblems(key: string, spec: unknown): string[] {
  return problemsOf(spec).map(problem => `${key}：${problem}`)
}

function problemsOf(spec: unknown): string[] {
  // A bare string is a full declaration as long as it says something; it has no type or default to
  // check.
  if (typeof spec === "string") return spec.trim() ? [] : ["说明为空"]
  if (!isRecord(spec)) return ["应为字符串或 ParamSpec"]
  const { label, type, options, item, locales } = spec
  // The translations of the parameter, its options and its item fields are gathered so that one
  // test covers them. Absent ones are undefined, which isTranslation accepts.
  const translated = [locales, ...localesOf(options), ...localesOf(item)]
  const problems = Object.keys(spec)
    .filter(name => !KEYS.includes(name))
    .map(name => `未知字段 ${name}`)
  if (!isFilled(label)) problems.push("缺少 label")
  if (!TYPES.includes(type as string)) problems.push(`type 应为 ${TYPES.join("/")}`)
  if (!translated.every(isTranslation)) problems.push("locales 应为语言代码到非空 label/help 译文的映射")
  if (type === "select" && !isOptions(options)) problems.push("select 需要 options [{value, label}]")
  if (item !== undefined && item !== "number" && !isFields(item)) problems.push("item 应为 'number' 或字段数组")
  // The default is tried only on a declaration without problems, because paramIssue relies on its
  // shape. A number from 1 to 10 with default 12 then gives "默认值超出 1～10".
  if (problems.length || spec.default === undefined) return problems
  const issue = paramIssue(spec as ParamSpec, spec.default)
  return issue ? [`默认值${issue[1]}`] : []
}

const localesOf = (entries: unknown) => records(entries as ParamSpec["options"]).map(entry => entry.locales)

function isTranslation(locales: unknown): boolean {
  // Translations are optional, but a given one may hold only label and help, both filled; one
  // wrong tag or text fails the whole set.
  if (locales === undefined) return true
  if (!isRecord(locales)) return false
  return Object.entries(locales).every(
    ([tag, texts]) =>
      LANGUAGE_TAG.test(tag) &&
      isRecord(texts) &&
      Object.entries(texts).every(([name, text]) => (name === "label" || name === "help") && isFilled(text)),
  )
}

function isOptions(options: unknown): boolean {
  const isOption = (option: unknown) =>
    isRecord(option) && typeof option.value === "string" && typeof option.label === "string"
  // An empty list is refused, since a select without options would reject every value.
  return Array.isArray(options) && options.length > 0 && options.every(isOption)
}

function isFields(item: unknown): boolean {
  const isField = (field: unknown) =>
    isRecord(field) &&
    typeof field.key === "string" &&
    typeof field.label === "string" &&
    [undefined, "text", "number"].includes(field.type as string | undefined)
  // Unlike options, an empty array passes here; entryIssue then only asks that each entry be a
  // record.
  return Array.isArray(item) && item.every(isField)
}
