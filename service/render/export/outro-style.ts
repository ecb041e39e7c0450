// The style of the product's outro. Works take turns when they are created; the turn is recorded with the work, so that
// playback, export and cache keys agree on it.
import { mkdir, readFile } from "node:fs/promises"
import { dirname, join } from "node:path"
import {
  inferOutroLocale,
  type OutroRenderOptions,
  type OutroTextSource,
  outroLocaleOf,
} from "../../../contracts/film/outro-render.ts"
import { type MadeWithStyle, madeWithStyles } from "../../../contracts/film/outro-variants.ts"
import { writeJson } from "../../base/common.ts"
import { sha256 } from "../../base/disk/digest.ts"
import { withFileLock } from "../../base/disk/file-lock.ts"
import { dataDir } from "../../base/disk/paths.ts"
import { readOutroConfig } from "../../base/outro-config.ts"

type Order = readonly MadeWithStyle[]
type Environment = Record<string, string | undefined>
type OutroConfig = { madeWith?: { style?: string; styles?: Record<string, unknown> } }
type StyleSettings = { outroStyle?: unknown }
type StyledJob = { id: string; outroStyleAssigned?: unknown }
type RotationOptions = { file?: string; order?: Order }

export const isMadeWithStyle = (value: unknown): value is MadeWithStyle => madeWithStyles.includes(value as never)

export function outroRotationOrder({ madeWith = {} }: OutroConfig = readOutroConfig()): MadeWithStyle[] {
  const listed = Object.keys(madeWith.styles ?? {}).filter(isMadeWithStyle)
  const order = listed.length ? listed : [...madeWithStyles]
  const first = Math.max(0, order.indexOf(madeWith.style as MadeWithStyle))
  return [...order.slice(first), ...order.slice(0, first)]
}

/** Works older than the rotation keep one style without a record of it. */
export function hashedOutroStyle(id: string, order: Order = outroRotationOrder()): MadeWithStyle {
  return order[Number.parseInt(sha256(id).slice(0, 8), 16) % order.length]
}

export const outroRotationFile = () => join(dataDir(), "outro-rotation.json")

/** Takes the next turn. Works that several processes create at the same moment never get the same one. */
export async function nextRotatedOutroStyle(options: RotationOptions = {}): Promise<MadeWithStyle> {
  const { file = outroRotationFile(), order = outroRotationOrder() } = options
  await mkdir(dirname(file), { recursive: true })
  return withFileLock(`${file}.lock`, async () => {
    const count = await turnsTaken(file)
    const last = order[count % order.length]
    await writeJson(file, { count: count + 1, last, updatedAt: new Date().toISOString() })
    return last
  })
}

async function turnsTaken(file: string): Promise<number> {
  const text = await readFile(file, "utf8").catch(error => {
    if (error.code === "ENOENT") return "{}"
    throw error
  })
  try {
    const count = JSON.parse(text)?.count
    return Number.isSafeInteger(count) && count >= 0 ? count : 0
  } catch {
    // A damaged counter starts the rotation again: no work may fail for it.
    return 0
  }
}

/** The style to record in a new work. */
export async function assignOutroStyle(
  settings: StyleSettings = {},
  options: RotationOptions = {},
): Promise<MadeWithStyle> {
  return isMadeWithStyle(settings.outroStyle) ? settings.outroStyle : nextRotatedOutroStyle(options)
}

export function jobOutroStyle({ id, outroStyleAssigned }: StyledJob, settings: StyleSettings = {}): MadeWithStyle {
  if (isMadeWithStyle(settings.outroStyle)) return settings.outroStyle
  return isMadeWithStyle(outroStyleAssigned) ? outroStyleAssigned : hashedOutroStyle(id)
}

/** Fills in the style where the options were stored before styles were. */
export function withJobOutroStyle<Render extends { style?: unknown }>(
  render: Render | null | undefined,
  job: StyledJob & { settings?: StyleSettings | null },
  env: Environment = process.env,
): Render & { style: MadeWithStyle } {
  if (isMadeWithStyle(render?.style)) return render as Render & { style: MadeWithStyle }
  const style = outroStyleOverride(env) ?? jobOutroStyle(job, job.settings ?? {})
  return { ...(render as Render), style }
}

/** For reviews: one style for every work. */
export function outroStyleOverride(env: Environment = {}): MadeWithStyle | undefined {
  const style = env.PXN_OUTRO_STYLE?.trim().toLowerCase()
  return isMadeWithStyle(style) ? style : undefined
}

export function outroRenderOptions(given: {
  language?: unknown
  sampleLanguage?: unknown
  board?: OutroTextSource | null
  env?: Environment
  style?: MadeWithStyle
}): OutroRenderOptions {
  const { language, sampleLanguage, board, env } = given
  const style = outroStyleOverride(env) ?? given.style
  const locale = outroLocaleOf(language) ?? outroLocaleOf(sampleLanguage) ?? inferOutroLocale(board ?? {})
  return { locale, ...(style && { style }) }
}
