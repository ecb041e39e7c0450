// Arguments that several tools take. Their descriptions are what an agent learns them from.
import * as z from "zod"
import { MAX_REPLY } from "../../notes/note-model.ts"

// Ids, boards and settings pass here in any form: those who use them say much better what is wrong with one.
export const jobId = z.string().describe("The id of a work, from make_video or from get_job without arguments.")

/**
 * Any object passes, even an empty one, and unknown keys are kept. The backslashes at the line
 * ends join the text, so an agent reads the description as one line.
 */
export const storyboard = z.looseObject({}).describe(
  `{"contractVersion":3,"title":"…","scenes":[scene, …]} with at least two scenes. A scene: {"id":"intro",\
"title":"at most 32 characters","narration":"spoken and captioned text, or empty",\
"duration":{"mode":"fixed","seconds":4},"component":{"id":"scene.code","params":{"module":"intro","props":{}}}}. \
Without duration it lasts as long as its narration. module names <module>.tsx in codeDir, in the work's scenes folder, \
or a template of list_templates. All fields: sorvane://schema/storyboard.`,
)

/**
 * As loose as the storyboard: a misspelt key passes here, and unknownSettings can still find it
 * and name it.
 */
export const settings = z.looseObject({}).describe(
  `Only what is to change; null clears a key. For example aspectPreset ("16:9", "9:16", "1:1"), fps (24, 25, 30, 60), \
theme {background, accent, text, muted} as #RRGGBB, narration (true: spoken), language ("zh", "en"), musicFile \
(sorvane://music), brandOutro ("off": no closing outro), maxDurationSeconds (a longer film is refused). \
All fields: sorvane://schema/settings.`,
)

export const sourceText = z.string().describe("The text that the storyboard rests on; quotes are looked up in it.")

/**
 * An empty id has to be refused here. submitWork makes up an id only for a missing one, so ""
 * would count as a real id, shared by every call that sends it.
 */
export const requestId = z
  .string()
  .min(1)
  .max(200)
  .describe("Makes a retry safe: the same id with the same content is done once. Take a new id for changed content.")

/**
 * A misspelt key is refused, not ignored. Both fields are optional by themselves, so the
 * refinement turns {} away; it compares with undefined because second 0 is a valid place. Giving
 * both passes. A sceneId is trimmed before it is measured, so one of blanks alone is refused.
 */
export const focus = z
  .strictObject({
    atSeconds: z.number().min(0).optional().describe("A second of the whole film, after the change."),
    sceneId: z.string().trim().min(1).max(100).optional().describe("The start of this scene."),
  })
  .refine(({ atSeconds, sceneId }) => atSeconds !== undefined || sceneId !== undefined, {
    message: "focus 需要 {atSeconds（改后全片秒）或 sceneId}",
  })
  .describe("Where your change can be seen: the user's player goes there. Give atSeconds or sceneId.")

/**
 * The length of a reply, and the need for one with wontfix, are told to the agent in the
 * description but not checked by this schema.
 */
export const notes = z
  .array(
    z.strictObject({
      id: z.string().describe('As in review.notes of get_job({jobId, detail:true}), such as "n1".'),
      status: z.enum(["open", "queued", "working", "done", "wontfix"]).optional(),
      agentReply: z
        .string()
        .optional()
        .describe(`One sentence for the user, in their language, 1 to ${MAX_REPLY} characters. wontfix needs one.`),
      focus: focus.optional(),
    }),
  )
  .describe("Your answers to the user's notes on this work. Needs jobId.")

/**
 * The defaults named in these descriptions are not filled in by the schema: a call without `mode`
 * arrives with it undefined. Unknown keys are refused at this level, while `props` takes any,
 * since they belong to the user's project.
 */
export const external = z
  .strictObject({
    dir: z.string().describe("The absolute path of the project folder."),
    entry: z.string().optional().describe("The file that registers the root, relative to dir."),
    composition: z.string().optional(),
    defaultComposition: z.literal("first").optional().describe("Take the first when there are several."),
    props: z.looseObject({}).optional(),
    mode: z.enum(["in-place", "copied"]).optional().describe("in-place (default) follows the folder's changes."),
  })
  .describe("Opens a Remotion project of the user's as a work. Goes with no other source.")

/**
 * Required as it stands, and the default is only described. A tool where it may be left out has to
 * say so itself and apply "compiled".
 */
export const waitFor = z
  .enum(["compiled", "verified"])
  .describe("compiled (default): the picture plays. verified: every scene has also been run once; see runtimeErrors.")

/** An empty text is given too: it gets a refusal of its own, and is not taken for a missing argument. */
export const anyGiven = (...values: unknown[]) => values.some(value => value !== undefined)
