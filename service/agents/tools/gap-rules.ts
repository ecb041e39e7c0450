// What a record of a capability gap may say. It names an effect, never a person, a document or a place on the disk.
import * as z from "zod"
import { type ErrorKey, failure, refusal } from "../../../contracts/failure.ts"

export const GAP_KINDS = ["component", "scene-code", "asset", "timing", "layout", "other"] as const
export const GAP_GENRES = ["explainer", "fable", "product", "data", "other"] as const
export const GAP_STATUSES = ["open", "planned", "done", "wontfix"] as const
/**
 * The id becomes a file name in gaps.ts, so both anchors matter: no slash, dot or link name gets
 * past them. recordGap fills the thirteen digits with padded milliseconds and the six hex digits
 * with three random bytes.
 */
export const GAP_ID_PATTERN = /^gap-\d{13}-[0-9a-f]{6}$/

/** The limit counts UTF-16 code units, however the schema library counts its own. */
const text = (max: number) =>
  z
    .string()
    .min(1)
    .max(max)
    .refine(value => value.length <= max)

/**
 * Strict at each object level, so an extra field fails instead of being dropped. A caller may send
 * status "open", but recordGap sets it anyway.
 */
export const gapInputSchema = z.strictObject({
  need: text(200),
  context: z.strictObject({
    genre: z.enum(GAP_GENRES),
    ratio: z.enum(["16:9", "9:16", "1:1"]),
    jobId: z
      .string()
      .regex(/^[a-zA-Z0-9_-]{1,100}$/)
      .optional(),
  }),
  tried: z
    .array(z.strictObject({ componentId: z.string().regex(/^[a-zA-Z0-9][a-zA-Z0-9._-]{0,99}$/), why: text(120) }))
    .max(20),
  missing: z.strictObject({ kind: z.enum(GAP_KINDS), name: text(80), description: text(200) }),
  workaround: text(200).optional(),
  reporter: z.enum(["agent", "user"]),
  status: z.literal("open").optional(),
})

/**
 * createdAt must come back unchanged from toISOString: "2024-05-05" parses, yet fails because its
 * ISO form carries a time. listGaps relies on that one form when it sorts the times as text.
 */
const gapRecordSchema = gapInputSchema.omit({ status: true }).extend({
  id: z.string().regex(GAP_ID_PATTERN),
  createdAt: z.string().refine(time => !Number.isNaN(Date.parse(time)) && new Date(time).toISOString() === time),
  status: z.enum(GAP_STATUSES),
  note: text(200).optional(),
})

type GapInput = z.infer<typeof gapInputSchema>
export type Gap = z.infer<typeof gapRecordSchema>

export const checkedGapInput = (value: unknown): GapInput => checked(gapInputSchema, value)
export const checkedGap = (value: unknown): Gap => checked(gapRecordSchema, value)

/**
 * The schema runs before the privacy check, so a stray `path` field is reported as GAP_INVALID and
 * not as a private field.
 */
function checked<Value>(schema: z.ZodType<Value>, value: unknown): Value {
  const result = schema.safeParse(value)
  if (!result.success) {
    const hint = "检查必填字段、枚举与长度：need/description/workaround/note ≤200 字，why ≤120 字；删除多余字段。"
    throw failure("GAP_INVALID", { status: 400, hint })
  }
  refusePrivateContent(result.data)
  return result.data
}

/**
 * The last pattern wants a start, space, quote, bracket, equals sign or colon before the slash, so
 * "A/B" passes and "：/srv" does not. A web address is caught by the first, which reads "s:/" as a
 * drive.
 */
const PATHS = [
  /[a-z]:[\\/]/i,
  /~[\\/]/,
  /\\\\/,
  /\/(?:Users|home|private|tmp|var|Volumes)\//i,
  /(?:^|[\s"'(=:：])\/[\p{L}\p{N}_.-]/u,
]
const PRIVATE_KEY = /^(?:username|user_name|author|sourceText|content|document|filePath|path)$/i
const MAX_LINES = 3

/**
 * Arrays are walked too, with their indexes as keys. Numbers, booleans and null pass.
 */
export function refusePrivateContent(value: unknown): void {
  if (typeof value === "string") refusePrivateText(value)
  if (typeof value !== "object" || value === null) return
  for (const [key, member] of Object.entries(value)) {
    refusePrivateText(key)
    if (PRIVATE_KEY.test(key)) throw privateContent("GAP_PRIVATE_FIELD", "仅保留效果、能力参数摘要和 jobId。")
    refusePrivateContent(member)
  }
}

function refusePrivateText(text: string): void {
  if (PATHS.some(path => path.test(text))) {
    const hint = "删除路径、用户名和素材位置；关联作品只填写 jobId，用自己的话概括效果。"
    throw privateContent("GAP_PRIVATE_PATH", hint)
  }
  // "\r\n" stands first so that it counts as one break: "a\r\nb\nc" has three lines and passes.
  if (text.split(/\r\n|[\r\n\u2028\u2029]/).length > MAX_LINES) {
    throw privateContent("GAP_TOO_MANY_LINES", "压缩为一句效果描述，不粘贴文档正文。")
  }
}

const privateContent = (key: ErrorKey, hint: string) => refusal(key, { code: "GAP_PRIVATE_CONTENT", hint })
