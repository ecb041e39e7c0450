// What a film is written from when it begins with a sentence, and the form of the answer.

import { buildAiSchema } from "../../../contracts/board/storyboard.ts"
import { failure } from "../../../contracts/failure.ts"
import type { JsonSchema } from "../../../contracts/json-schema.ts"
import type { VideoSettings } from "../../../contracts/workbench/settings.ts"
import type { DocumentMaterials } from "../../documents/document-materials.ts"
import { SFX_KINDS } from "../../music/sfx-kinds.ts"
import { type Genre, getGenre } from "../../workspace/settings/genres.ts"
import type { Brief } from "../works/briefs.ts"

export interface DescriptionInput {
  description: string
  genre: string
  brief?: Brief
  /** The attached document, or one chapter of it. */
  sourceText?: string
  documentMaterials?: DocumentMaterials | null
  chapter?: { index: number; total: number; title: string; targetSeconds: number }
}

/** A draft that failed, and why. */
export interface RepairRequest {
  /** 1 or 2. */
  attempt: number
  errors?: unknown[]
  previousBoard?: unknown
  previousSceneFiles?: unknown[]
}

/** The request for a repair rides along with a work's settings, and is never stored with them. */
export type AuthoringSettings = Partial<VideoSettings> & { descriptionRepair?: RepairRequest }

const MAX_DESCRIPTION = 200

export async function validateDescriptionInput({ description, sourceText, genre }: DescriptionInput): Promise<Genre> {
  const length = typeof description === "string" ? [...description.trim()].length : 0
  if (!length || length > MAX_DESCRIPTION) {
    throw failure("DESCRIPTION_INVALID", { status: 400 })
  }
  if (sourceText !== undefined && (typeof sourceText !== "string" || !sourceText.trim())) {
    throw failure("DESCRIPTION_SOURCE_EMPTY", { status: 400 })
  }
  return getGenre(genre)
}

const text = () => ({ type: "string" })
const number = () => ({ type: "number" })
const oneOf = (values: readonly string[]) => ({ type: "string", enum: [...values] })
const arrayOf = (items: JsonSchema) => ({ type: "array", items })

function record(properties: Record<string, JsonSchema>, optional: string[] = []): JsonSchema {
  const required = Object.keys(properties).filter(name => !optional.includes(name))
  return { type: "object", properties, required, additionalProperties: false }
}

/** A model writes in the order of the fields: the film is planned before its scenes are. */
export function descriptionOutputSchema(): JsonSchema {
  const { $schema, ...storyboard } = buildAiSchema({ ids: ["scene.code"] })
  const cue = record({ kind: oneOf(SFX_KINDS), at: text(), offset: number() }, ["offset"])
  const beat = record(
    {
      sceneId: text(),
      seconds: number(),
      subject: text(),
      camera: text(),
      transition: text(),
      signature: { type: "boolean" },
      callback: text(),
      beats: arrayOf(text()),
      sfx: arrayOf(cue),
    },
    ["signature", "callback", "sfx"],
  )
  const request = record({ request: text(), status: oneOf(["done", "changed", "unavailable"]), how: text() })
  const sceneFiles = arrayOf(record({ module: text(), code: text() }))
  const answer = { beatSheet: arrayOf(beat), requestChecklist: arrayOf(request), storyboard, sceneFiles }
  return { $schema, ...record(answer, ["beatSheet", "requestChecklist"]) }
}
