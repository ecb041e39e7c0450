// Turns an issue of the storyboard schema into a message and advice that its author understands.
import { COMPONENT_NAMES, componentIds, REMOVED_FIELDS } from "./storyboard.ts"

/** An issue of the schema library, with the details that its kind has. */
export type StoryboardIssue = {
  code: string
  path: PropertyKey[]
  message: string
  expected?: unknown
  /**
   * What may be chosen: `textOf` reads `values` for invalid_value, and `options` for a union that
   * has a discriminator.
   */
  values?: unknown[]
  discriminator?: string
  options?: unknown[]
  origin?: string
  minimum?: number | bigint
  maximum?: number | bigint
  inclusive?: boolean
  keys?: string[]
}

type Text = { message: string; hint: string }
/** The sentence for readers of any language, as far as one is more exact than that of SCHEMA_INVALID. */
type Sentence = { errorKey?: string; params?: Record<string, string> }

/**
 * Keyed by type names as issues give them and by those that `typeOf` returns, so the value an
 * author wrote has a name here too. An entry without an example is described by its name in
 * `wrongType`.
 */
const TYPES: Record<string, { name: string; example?: string }> = {
  string: { name: "文字", example: '带双引号的文字，例如 "这里填写内容"' },
  number: { name: "数字", example: "不带引号的数字，例如 3" },
  int: { name: "整数", example: "不带引号的整数，例如 3" },
  boolean: { name: "布尔值（true 或 false）", example: "true 或 false（不加引号）" },
  object: { name: "对象", example: "用花括号包住的对象，例如 {}，并补齐其中的必填字段" },
  array: { name: "数组", example: "用方括号包住的数组，例如 []，并填写所需条目" },
  undefined: { name: "未填写" },
  null: { name: "空值" },
  bigint: { name: "大整数" },
  symbol: { name: "符号" },
  function: { name: "函数" },
}

/**
 * Searched from the top for words that the message of a custom issue contains; the first hit gives
 * the hint. A message reworded without these words falls back on the general advice in `textOf`.
 */
const CUSTOM_HINTS: [words: string, hint: string][] = [
  ["编号重复", "把本幕 id 改成与其他幕不同的编号。"],
  ["节点数", "按提示的数量补充或删减 component.params.nodes 中的节点。"],
  ["节点编号必须唯一", "修改重复的节点 id，并同步修改引用它的连线。"],
  ["fixed 时长需要 seconds", "在 duration.seconds 填写大于 0 的秒数。"],
  ["视频出点", "把 clip.endSeconds 改为大于 clip.startSeconds 的秒数。"],
]

/**
 * Searched like CUSTOM_HINTS, but without a fallback: a message with none of these words gets an
 * empty Sentence.
 */
const CUSTOM_SENTENCES: [words: string, errorKey: string][] = [
  ["场景编号重复", "SCHEMA_SAME_ID"],
  ["请使用 2～", "SCHEMA_SCENE_COUNT"],
]

/** `path` is the issue's path as it is shown, `board` the whole input. */
export function storyboardIssueText(issue: StoryboardIssue, board: unknown, path: string): Text & { detail: string } {
  // An issue about the whole input has an empty path, so 内容 stands where a field name would.
  // `detail` keeps the schema's own message beside the rewritten one.
  return { ...textOf(issue, valueAt(board, issue.path), path || "内容"), detail: issue.message }
}

/**
 * Returns a key and the values to fill in, where `storyboardIssueText` returns finished sentences.
 * The order of the tests counts: an absent value can arrive as invalid_type or with a list of
 * choices, so it is settled before either of them.
 */
export function storyboardIssueSentence(issue: StoryboardIssue, board: unknown, path: string): Sentence {
  const { code, origin, minimum, maximum, inclusive, message } = issue
  const value = valueAt(board, issue.path)
  const choices = issue.values ?? issue.options
  if (value === undefined && (code === "invalid_type" || choices)) return { errorKey: "SCHEMA_MISSING" }
  if (code === "invalid_type") return { errorKey: "SCHEMA_TYPE" }
  if (choices) {
    // The ids come from `componentIds` here, not from the issue. `shown` shortens each choice but
    // the list stays whole, unlike the four names in `unknownChoice`.
    const named = path === "component.id" ? componentIds : choices
    return { errorKey: "SCHEMA_CHOICE", params: { value: shown(value), choices: named.map(shown).join(", ") } }
  }
  if (code === "too_small" || code === "too_big") {
    // Any origin besides text and list, or none at all, counts as a number.
    const errorKey = { string: "SCHEMA_TEXT_LENGTH", array: "SCHEMA_LIST_LENGTH" }[origin ?? ""] ?? "SCHEMA_NUMBER"
    // An inclusive minimum of 40 becomes "≥ 40", an exclusive maximum of 5 becomes "< 5"; without
    // `inclusive` the bound is exclusive.
    const [sign, limit] = code === "too_small" ? [inclusive ? "≥" : ">", minimum] : [inclusive ? "≤" : "<", maximum]
    return { errorKey, params: { bound: `${sign} ${limit}` } }
  }
  if (code === "unrecognized_keys") return { errorKey: "SCHEMA_UNKNOWN_FIELD" }
  const errorKey = CUSTOM_SENTENCES.find(([words]) => message.includes(words))?.[1]
  return errorKey ? { errorKey, params: { value: shown(value) } } : {}
}

function textOf(issue: StoryboardIssue, value: unknown, field: string): Text {
  switch (issue.code) {
    case "invalid_type":
      return wrongType(typeNamed(issue.expected), value, field)
    case "invalid_value":
      return unknownChoice(issue.values, value, field)
    case "invalid_union":
      return issue.discriminator ? unknownChoice(issue.options, value, field) : unfit(field)
    case "too_small":
    case "too_big":
      return wrongSize(issue, field)
    case "unrecognized_keys":
      return unknownKeys(issue.keys ?? [])
    case "invalid_format":
      return { message: `${field} 的格式不正确`, hint: `修改 ${field}：${formatAdvice(field)}` }
    case "custom":
      // A message with a Chinese character is kept as it is, any other is replaced by a general
      // sentence. The hint is looked up in the original message either way.
      return {
        message: /[\u3400-\u9fff]/.test(issue.message) ? issue.message : `${field} 不符合填写要求`,
        hint:
          CUSTOM_HINTS.find(([words]) => issue.message.includes(words))?.[1] ?? `修改 ${field}，满足上面说明的条件。`,
      }
    default:
      return unfit(field)
  }
}

function unfit(field: string): Text {
  return {
    message: `${field} 的内容或类型不符合要求`,
    hint: `检查 ${field} 的文字、数字或对象结构，改成该字段示例中的形式。`,
  }
}

function wrongType(expected: { name: string; example?: string }, value: unknown, field: string): Text {
  const example = expected.example ?? expected.name
  if (value === undefined) {
    return { message: `缺少 ${field}（需要是${expected.name}）`, hint: `补上 ${field}，填写${example}。` }
  }
  const actual = typeNamed(typeOf(value))
  return { message: `${field} 应该是${expected.name}，现在是${actual.name}`, hint: `把 ${field} 改为${example}。` }
}

function typeOf(value: unknown) {
  if (value === null) return "null"
  return Array.isArray(value) ? "array" : typeof value
}

/**
 * Looks at own keys alone, so a name such as "constructor" gets the general wording and not
 * something inherited from Object.
 */
function typeNamed(type: unknown) {
  return typeof type === "string" && Object.hasOwn(TYPES, type) ? TYPES[type] : { name: "符合要求的值" }
}

function unknownChoice(allowed: unknown[] = [], value: unknown, field: string): Text {
  const isComponent = field === "component.id"
  const names = isComponent ? componentChoices() : allowed.map(shown)
  // Of twelve names four are listed and 8 are counted as further ones. With four or fewer, `rest`
  // is not positive and the count is left out.
  const rest = names.length - 4
  const choices = names.slice(0, 4).join("、") + (rest > 0 ? ` …（另有 ${rest} 种）` : "")
  const missing = value === undefined
  const message = missing ? `缺少 ${field}；可用：${choices}` : `${field} 不认识：${shown(value)}；可用：${choices}`
  if (isComponent) {
    return {
      message,
      hint: "把 component.id 改成可用的画面类型，并填写该类型对应的 component.params；自己写画面代码可用 scene.code，并在 params.module 填写模块名。",
    }
  }
  return { message, hint: `把 ${field} ${missing ? "补为" : "改为"}一个可用值：${choices}。` }
}

function componentChoices() {
  // These two go first to survive the cut to four in `unknownChoice`. The Set keeps the order of
  // insertion, so their second appearance in `componentIds` changes nothing.
  const first = ["scene.code", "chart.metrics"] as const
  const ids = new Set([...first, ...componentIds])
  return [...ids].map(id => `${id}（${COMPONENT_NAMES[id]}）`)
}

function wrongSize({ code, origin, minimum, maximum, inclusive }: StoryboardIssue, field: string): Text {
  const tooSmall = code === "too_small"
  const [above, below] = inclusive ? ["至少", "最多"] : ["大于", "小于"]
  // Message and hint share this bound: for a list with an inclusive maximum of 5, both say 最多 5 项.
  const bound = tooSmall ? `${above} ${minimum}` : `${below} ${maximum}`
  if (origin === "string") {
    const verb = tooSmall ? "补写" : "缩短"
    return { message: `${field} ${bound} 个字`, hint: `${verb} ${field}，使文字${bound} 个字。` }
  }
  if (origin === "array") {
    const verb = tooSmall ? "补充" : "删减"
    return { message: `${field} ${bound} 项`, hint: `${verb} ${field} 的条目，使数组${bound} 项。` }
  }
  return { message: `${field} ${bound}`, hint: `调整 ${field} 的数字，使其${bound}。` }
}

/**
 * Field names come from the author, hence the test for own keys: a field called "constructor" has
 * to be reported as unknown, not looked up on the prototype.
 */
function unknownKeys(keys: string[]): Text {
  return {
    message: keys
      .map(key => (Object.hasOwn(REMOVED_FIELDS, key) ? REMOVED_FIELDS[key] : `不认识的字段：${key}`))
      .join("；"),
    hint: `删除多余字段 ${keys.join("、")}；提示了新位置的字段，请将内容移到对应位置。`,
  }
}

/**
 * Goes by the end of the path, so a module gets the same advice at any depth. For ids the dot
 * counts, which keeps out names that merely end in these letters.
 */
function formatAdvice(field: string) {
  if (field.endsWith("module")) return "模块名只能用小写字母、数字和连字符，长度为 1～64 个字符。"
  if (field.endsWith("assetId")) return "重新导入素材，并使用澄幕返回的 assetId，不要填写文件路径。"
  if (field === "id" || field.endsWith(".id")) return "编号只能用字母、数字、下划线或连字符，且不能使用保留名称。"
  if (field.startsWith("palette.")) return "颜色使用六位十六进制格式，例如 #336699。"
  return "对照这个字段的示例，修正字符和格式。"
}

/**
 * A step into null, plain text or nothing gives undefined instead of throwing, and so do the steps
 * after it. Callers read undefined as a missing field; an empty path gives the board itself.
 */
function valueAt(board: unknown, path: PropertyKey[]) {
  return path.reduce<unknown>(
    (value, key) =>
      typeof value === "object" && value !== null ? (value as Record<PropertyKey, unknown>)[key] : undefined,
    board,
  )
}

/**
 * Counts code points, so the cut after 60 cannot split a surrogate pair. Text appears without
 * quotes, other values as JSON, and what has no JSON as 未填写.
 */
export function shown(value: unknown) {
  const characters = [...(typeof value === "string" ? value : (jsonOf(value) ?? "未填写"))]
  return characters.length > 60 ? `${characters.slice(0, 60).join("")}…` : characters.join("")
}

/** Nothing for what JSON cannot hold: a function, a circle, a big integer. */
function jsonOf(value: unknown): string | undefined {
  // A circle or a big integer makes `stringify` throw, while a function makes it return undefined;
  // the caller gets one answer for both.
  try {
    return JSON.stringify(value)
  } catch {
    return undefined
  }
}
