// The tools that bring material in: storyboards, assets, music, and what a film needed and did not find.

import { basename } from "node:path"
import * as z from "zod"
import { failure } from "../../../contracts/failure.ts"
import { hexColorSchema } from "../../../contracts/keys.ts"
import type { PresentedAsset } from "../../../contracts/workbench/library-asset.ts"
import { workspacePath } from "../../base/disk/mcp-paths.ts"
import { type McpContext, type McpTools, tool } from "../mcp/mcp-tool.ts"
import { gapInputSchema, gapSummary, listGaps, recordGap } from "./gaps.ts"
import { importStoryboardTool } from "./import-storyboard.ts"
import { workspaceFile } from "./work-intake.ts"

/**
 * Both modules are loaded by the first tool call that needs them, not when the tools are
 * registered. Later calls get the same module instance from the runtime's module cache.
 */
const library = () => import("../../assets/library/asset-library.ts")
const media = () => import("../../assets/media-service.ts")

/**
 * Every field is optional here, so the rule that a file or an icon must be given is checked in
 * importAsset. The object is loose: unknown keys are not refused but travel on with the metadata
 * to importLibraryAsset. The 30 fps default is also applied there, not by this schema.
 */
const assetSchema = z
  .looseObject({
    filePath: z.string().describe("A picture, SVG, video, sound or font inside the workspace."),
    icon: z.string().describe("Instead of a file: a name from search_icons."),
    color: hexColorSchema.describe("Of the icon, as #RRGGBB; #F5F4EC by default."),
    sourceUrl: z.url({ protocol: /^https?$/ }).describe("Where the file came from. It is recorded, never fetched."),
    fps: z.literal([24, 25, 30, 60]).describe("The frame rate that a video is brought to; 30 by default."),
    title: z.string(),
    credit: z.string(),
    license: z.string().describe("Under which terms it may be used. Never make one up."),
    description: z.string(),
  })
  .partial()

/**
 * The fields of a record are made optional because mode "list" needs none of them, so a record
 * with missing fields passes this schema and reaches recordGap as it is. An empty call becomes {
 * mode: "record", limit: 20 }.
 */
const gapSchema = gapInputSchema.partial().extend({
  mode: z.enum(["record", "list"]).default("record"),
  status: z.string().optional().describe("For the list: open, planned, done or wontfix."),
  limit: z.int().min(1).default(20).describe("For the list."),
})

export function importTools(context: McpContext): McpTools {
  return {
    import_storyboard: importStoryboardTool(context),

    import_asset: tool({
      description: `Imports a file or a built-in icon into the user's asset library and answers its assetId, which a \
scene names in assets:[{slot, assetId}] or in clip. Give filePath or icon.`,
      schema: assetSchema,
      readOnly: false,
      run: importAsset,
    }),

    import_music: tool({
      description: `Imports an audio file as background music; then make_video({jobId, settings:{musicFile}}). The music \
that comes with Sorvane needs no import: see sorvane://music.`,
      schema: z.strictObject({ filePath: z.string().describe("An MP3, M4A, WAV, AAC, OGG or FLAC in the workspace.") }),
      readOnly: false,
      run: importMusic,
    }),

    search_icons: tool({
      description: "Searches the built-in icons, best match first. Take one with import_asset({icon}).",
      schema: z.strictObject({ query: z.string(), limit: z.int().default(20).describe("1 to 50.") }),
      readOnly: true,
      run: async ({ query, limit }) => ({ icons: await (await media()).findIcons(query, limit) }),
    }),

    report_gap: tool({
      description: `Records on this machine an effect that a film needed and Sorvane could not give. Needs need, context, \
tried, missing and reporter, in your own words: no paths, names or passages of the user's documents. mode:"list" lists \
the records.`,
      schema: gapSchema,
      readOnly: false,
      run: reportGap,
    }),
  }
}

/**
 * Two routes end in the same view: an icon is made into an asset by the media service and then
 * adopted, while a file is resolved in the workspace and imported with its metadata. The icon
 * route uses the color alone; title, credit, sourceUrl and fps have no effect on it.
 */
async function importAsset({ filePath, icon, color, sourceUrl, fps = 30, ...metadata }: z.output<typeof assetSchema>) {
  // Equal answers mean that both or neither were given: true === true for an empty call, false ===
  // false for two sources. Past this line exactly one is defined, which lets the icon branch use
  // icon without a further test.
  if ((filePath === undefined) === (icon === undefined)) {
    throw failure("ASSET_INPUT", { status: 400 })
  }
  // The returned path is not used. The call stands first so that a failure to resolve the folder
  // ends the import before any file or icon is touched.
  await workspacePath("public/assets", { mustExist: false })
  const { adoptLibraryAsset, importLibraryAsset } = await library()
  if (filePath === undefined)
    return assetView(await adoptLibraryAsset(await (await media()).importIcon(icon, { color })))
  const file = await workspaceFile(filePath)
  const origin = sourceUrl ? { url: sourceUrl, kind: "web" } : { kind: "local" }
  // An empty title counts as none: "pictures/logo.png" without a title is named "logo.png". The
  // origin is spread after the metadata in the next call, so a url or kind that came in through
  // the loose schema cannot replace the one derived here.
  const name = metadata.title || basename(file)
  return assetView(await importLibraryAsset(file, { ...metadata, ...origin }, { name, fps }))
}

function assetView({ id: assetId, type, format, width, height, durationSeconds, fallback, ...video }: PresentedAsset) {
  // Sound and video are told by their format and return early; only what is left is sorted by
  // type. A sound therefore carries no size, and a video alone reports hasAudio, orientation and
  // fps.
  if (format === "wav") return { assetId, kind: "audio", durationSeconds }
  if (format === "mp4") {
    const { hasAudio, orientation, fps } = video
    return { assetId, kind: "video", durationSeconds, width, height, hasAudio, orientation, fps }
  }
  const kind = type === "font" ? "font" : format === "svg" ? "svg" : "image"
  return { assetId, kind, width, height, ...(Boolean(fallback) && { pngFallback: true }) }
}

async function importMusic({ filePath }: { filePath: string }) {
  const file = await workspaceFile(filePath)
  await workspacePath("public/music", { mustExist: false })
  const { name: musicFile, sha256, durationSeconds, reused } = await (await media()).importUserMusic(file)
  // The proposed call has no jobId, because the import is not tied to a work; the agent adds the
  // one it is working on.
  const nextActions = [{ tool: "make_video", arguments: { settings: { musicFile }, compileOnly: true } }]
  return { musicFile, sha256, durationSeconds, reused, nextActions }
}

async function reportGap({ mode, status, limit, ...input }: z.output<typeof gapSchema>) {
  // The status filter is applied before the cut, so limit counts matching records: with 30 open
  // gaps and limit 20, the first 20 of them are answered. When recording, mode, status and limit
  // have already been taken out of input.
  if (mode === "list") return { gaps: (await listGaps({ status })).slice(0, limit).map(gapSummary) }
  const { id, missing } = await recordGap(input)
  // The advice depends on the kind in the stored record. If scene code itself lacks the ability,
  // trying scene code again would lead nowhere, so the agent is told to note a workaround; for
  // other kinds scene code is the first thing to try.
  const next =
    missing.kind === "scene-code"
      ? "幕代码运行时尚缺此能力：记录 workaround，并如实告知用户；不要把静态替代声称为已实现原效果。"
      : "先试 scene.code：读 get_scene_runtime 直接为本幕写 TSX；仍不能满足时用 workaround 并在结束消息里如实说明。"
  return { id, next }
}
