// The tools that help an agent write a film. What they do is loaded when one is first used.
import * as z from "zod"
import { type McpContext, type McpTools, tool } from "../mcp/mcp-tool.ts"
import * as field from "./tool-fields.ts"

/**
 * Shared by two tools. The module loader keeps what it has loaded, so a second call gets the same
 * module instance.
 */
const catalogue = () => import("../resources/catalogue.ts")
/**
 * Checks for a string alone. An id that the catalogue does not have passes here, and is left to
 * whoever looks it up.
 */
const catalogueId = z.string().describe('A catalogue number such as "T02", "S100" or "U1", or a template\'s id.')

/**
 * Takes forkTemplate alone from the context, and hands each call's input to the module behind it.
 * Only fork_template is marked as writing. An import that fails rejects that one call and not the
 * listing of the tools, since nothing is loaded while this object is built.
 */
export function authoringTools({ forkTemplate }: McpContext): McpTools {
  return {
    get_scene_runtime: tool({
      description: `Read this before you write a scene. A scene is one TSX module whose default export draws a frame from \
its input alone. Tells that input, the helpers of @quenlomir/scene, what may be imported and what is forbidden.`,
      schema: z.strictObject({}),
      readOnly: true,
      run: async () => (await import("../resources/scene-contract.ts")).sceneRuntime(),
    }),

    list_templates: tool({
      description: `Lists the built-in components, scene templates and sample films; with id, one of them with its props \
and an example. A template is used without any code, as the module of a scene: \
{"id":"scene.code","params":{"module":"<its id>","props":{…}}}.`,
      schema: z.strictObject({
        id: catalogueId.optional(),
        language: z.string().optional().describe('Only what is in this language: "zh", "en" or "neutral".'),
        locale: z.string().optional().describe('What suits a user of this language: "zh" or "en".'),
      }),
      readOnly: true,
      // Apart from id, whatever was given becomes the filter: {id: "T02", language: "zh"} calls
      // listTemplates("T02", {language: "zh"}), and an empty input calls it with undefined and {}.
      run: async ({ id, ...filter }) => (await catalogue()).listTemplates(id, filter),
    }),

    fork_template: tool({
      description: `Copies a template or a sample film into a new folder of the workspace, with its code and a \
storyboard.json. Edit the copy, then make_video({codeDir}) with the codeDir of the answer.`,
      schema: z.strictObject({
        id: catalogueId,
        name: z.string().optional().describe("The new folder's name: lower-case letters, digits and hyphens."),
        language: z.string().optional().describe('Of a sample in several languages: "zh" or "en".'),
      }),
      readOnly: false,
      // The catalogue is loaded before forkTemplate starts, because the callee is evaluated ahead
      // of its argument. Should the import fail, no folder has been made yet.
      run: async request => (await catalogue()).withSamplePrompt(await forkTemplate(request)),
    }),

    preview_scene: tool({
      description: `Draws one frame into a PNG (framePath): open it and look before you say that a picture is right. One of:
- {jobId, atSeconds}: the compiled film at a second, with the scene and sentence that stand there.
- {jobId, text}: finds where a text is said or shown.
- {jobId, module, frame}: a scene of the work as its file is now, without compiling.
- {module, codeDir, props, frame}: a module that is in no work yet, in a scene of 90 frames; without codeDir, a template.`,
      schema: z
        .strictObject({
          jobId: field.jobId,
          atSeconds: z.number().min(0).describe("A second of the whole film."),
          text: z.string().min(1),
          module: z.string().describe("The module's name, without .tsx."),
          frame: z.int().min(0).describe("Counted from the scene's start; 30 by default."),
          codeDir: z.string().describe("The workspace folder that holds <module>.tsx."),
          props: z.looseObject({}).describe("The module's props; props.narration serves as its narration."),
          sentences: z
            .array(z.union([z.string(), z.looseObject({ text: z.string() })]))
            .describe("The narration's sentences: texts, or {text, start, end} in seconds."),
          width: z.int().min(16).max(3840).describe("960 by default."),
          height: z.int().min(16).max(3840).describe("540 by default."),
        })
        .partial(),
      readOnly: true,
      // With every field optional, the schema lets through any mix of them, even none; telling the
      // four forms apart is left to previewScene. A misspelt key is still refused, since the
      // object stays strict.
      run: async input => (await import("./preview-scene.ts")).previewScene(input),
    }),

    estimate_duration: tool({
      description: `Tells how long a storyboard will play, scene by scene and with the outro, against \
settings.maxDurationSeconds or targetSeconds, and what to change when it is too long. Nothing is made.`,
      schema: z.strictObject({ storyboard: field.storyboard, settings: field.settings.optional() }),
      readOnly: true,
      async run({ storyboard, settings }) {
        const { estimateDuration } = await import("../../production/estimates/estimate-duration.ts")
        const { unknownSettings } = await import("./unknown-settings.ts")
        // Settings may be left out, so both functions must take undefined.
        const warnings = unknownSettings(settings)
        // Spreading 0 adds nothing, so the answer gets no warnings key from here when there are
        // none. Being spread last, the list would replace a key of that name in the estimate.
        return { ...(await estimateDuration(storyboard, settings)), ...(warnings.length && { warnings }) }
      },
    }),
  }
}
