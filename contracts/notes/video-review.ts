// The open notes file beside a user's own project or video. Any tool may read and answer it, so every object keeps the
// fields that it does not declare.
import * as z from "zod"
import { toJsonSchema } from "../json-schema.ts"
import { NOTE_STATUSES } from "./note-status.ts"
import { NOTE_KINDS } from "./review-note.ts"

/**
 * Reading does not compare with this constant: the pattern in openReviewSchema also takes later
 * minor versions, such as 0.2.
 */
export const VIDEO_REVIEW_SPEC = "video-review/0.1"

const nonEmpty = z.string().min(1)
const seconds = z.number().min(0)
/**
 * A time must carry its zone, as Z or as an offset like +08:00. Without one it would mean a
 * different moment to each reader.
 */
const dateTime = z.iso.datetime({ offset: true })

const personSchema = z.looseObject({
  type: z.enum(["human", "agent"]),
  name: nonEmpty.optional(),
  model: nonEmpty.optional(),
})

export const reviewMediaSchema = z.looseObject({
  uri: nonEmpty,
  sha256: nonEmpty.optional(),
  duration: seconds.optional(),
  fps: z.number().positive().optional(),
  width: z.int().positive().optional(),
  height: z.int().positive().optional(),
  render: nonEmpty.optional().describe("批注所针对的那次渲染"),
})

/**
 * Extra fields pass, but an extra `kind` does not: a tool outside this list has to use "other" or
 * "unknown".
 */
export const reviewSourceSchema = z.looseObject({
  kind: z.enum(["remotion", "hyperframes", "html", "manim", "motion-canvas", "ffmpeg", "other", "unknown"]),
  root: nonEmpty.optional(),
  entry: nonEmpty.optional(),
  composition: nonEmpty.optional(),
})

/**
 * Each time is checked by itself here. That the end does not precede the start is checked in
 * openReviewSchema, so parsing with this schema alone does not cover it.
 */
export const reviewTimeSchema = z.looseObject({ start: seconds, end: seconds }).describe("秒；起止相同表示一个时刻")

/**
 * A region needs some width and height, hence gt(0). Each number is bounded on its own and the
 * sums are not: x 1 with w 1 passes.
 */
export const reviewRegionSchema = z
  .looseObject({
    x: z.number().min(0).max(1),
    y: z.number().min(0).max(1),
    w: z.number().gt(0).max(1),
    h: z.number().gt(0).max(1),
  })
  .describe("占画面宽高的比例，从左上角量起")

/** Hints of every type pass; whoever knows a type judges its fields when reading them. */
export const reviewHintSchema = z.looseObject({ type: nonEmpty })

/**
 * Every part is optional, so a note may point at nothing in particular. `fragment` is taken as any
 * string and is not compared with `time` or `region`.
 */
const targetSchema = z.looseObject({
  time: reviewTimeSchema.optional(),
  region: reviewRegionSchema.optional(),
  fragment: z.string().optional().describe("W3C Media Fragments 写法的同一时间与区域"),
  images: z
    .looseObject({
      frame: nonEmpty.optional(),
      crop: nonEmpty.optional(),
      before: nonEmpty.optional(),
      after: nonEmpty.optional(),
    })
    .optional(),
  hints: z.array(reviewHintSchema).optional(),
})

const replySchema = z.looseObject({
  by: personSchema.optional(),
  at: dateTime.optional(),
  message: z.string().optional(),
  before: nonEmpty.optional(),
  focus: z.looseObject({ time: seconds.optional() }).optional(),
  changes: z
    .array(
      z.looseObject({
        path: nonEmpty,
        startLine: z.int().positive().optional(),
        endLine: z.int().positive().optional(),
      }),
    )
    .optional(),
  media: z.looseObject({ sha256: nonEmpty.optional() }).optional(),
})

/**
 * The pattern asks for one character that is not white space: " \n" has a length of 2 and is still
 * refused.
 */
export const openReviewNoteSchema = z.looseObject({
  id: nonEmpty,
  body: z.string().regex(/\S/, "body 需要批注原话"),
  status: z.enum(NOTE_STATUSES),
  kind: z.enum(NOTE_KINDS).optional(),
  created: dateTime.optional(),
  author: personSchema.optional(),
  target: targetSchema.optional(),
  reply: replySchema.optional(),
})

export const openReviewSchema = z
  .looseObject({
    spec: z.string().regex(/^video-review\/0\.[1-9]\d*$/),
    media: reviewMediaSchema,
    source: reviewSourceSchema.optional(),
    notes: z.array(openReviewNoteSchema),
  })
  .superRefine(({ notes }, ctx) => {
    // These rules span several fields or notes, which the field schemas above cannot express.
    // Issues are collected, so one pass can report several.
    const ids = new Set<string>()
    for (const [index, { id, target, reply }] of notes.entries()) {
      // Paths are given relative to the note; the prefix turns them into places in the file, such
      // as notes.1.id.
      const refuse = (path: (string | number)[], message: string) =>
        ctx.addIssue({ code: "custom", path: ["notes", index, ...path], message })
      if (ids.has(id)) refuse(["id"], "id 在文件内必须唯一")
      ids.add(id)
      if (target?.time && target.time.end < target.time.start) {
        refuse(["target", "time", "end"], "end 须大于或等于 start")
      }
      for (const [change, { startLine, endLine }] of (reply?.changes ?? []).entries()) {
        // Line numbers are positive, so testing for truth only asks whether both are there. A
        // change with one of them has no order to check.
        if (startLine && endLine && endLine < startLine) {
          refuse(["reply", "changes", change, "endLine"], "endLine 须大于或等于 startLine")
        }
      }
    }
  })

export type OpenReview = z.infer<typeof openReviewSchema>

/**
 * Taking `$schema` out and putting it back first keeps it at the head, with the comment right
 * after it. The result must equal the file in config, so even a new wording of the comment means
 * generating that file again.
 */
export function videoReviewJsonSchema() {
  const { $schema, ...schema } = toJsonSchema(openReviewSchema)
  const $comment =
    "生成物：npm run review-schema。读者兼容同一主版本的更高次版本；未知字段与 hints 必须保留。id 唯一和时间/行号顺序由运行时校验；读取兼容旧人工 wontfix 无回复，Agent 回写须说明原因。0.x 字段仍可能变化。"
  return { $schema, $comment, ...schema }
}
