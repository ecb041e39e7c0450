// Settings that came with a film, which may have been downloaded. They run no program, and send neither texts nor keys to
// a service, unless the user has chosen the same already.
import { isDeepStrictEqual } from "node:util"
import { type Fields, fieldsOf, isRecord } from "../../../contracts/values.ts"
import type { JobRecord } from "../../../contracts/work/job.ts"
import type { VideoSettings } from "../../../contracts/workbench/settings.ts"
import { getSettings } from "./settings-store.ts"

type Known = Partial<VideoSettings> | undefined

const COMMAND_DROPPED = {
  code: "CODE_DIR_COMMAND_IGNORED",
  path: "settings.json",
  message: "settings.json 带有自定义配音命令 tts.customCommand，没有采用",
  hint: "随作品带来的命令不会被执行；确实要用，请用户在工作台的配音设置里保存同一条命令。",
}

const SERVICE_DROPPED = {
  code: "CODE_DIR_SERVICE_IGNORED",
  path: "settings.json",
  message: "settings.json 带有别的服务地址或密钥变量（tts.openaiSpeech、llm），没有采用",
  hint: "文稿和密钥只发给用户自己保存的服务；确实要用，请用户在工作台的设置里保存同一个服务。",
}

/** `own` is what the caller has said itself, and `job` the work that the settings are for. */
export async function trustedSettings(given: Fields, own: Fields = {}, job?: JobRecord) {
  const first = await withoutForeignCommand(given, own, job)
  const { settings, warnings } = await withoutForeignService(first.settings, own, job)
  return { settings, warnings: [...first.warnings, ...warnings] }
}

async function withoutForeignCommand(settings: Fields, own: Fields, job?: JobRecord) {
  const { tts } = settings
  const command = isRecord(tts) && isRecord(tts.customCommand) ? tts.customCommand.command : undefined
  const isForeign = own.tts === undefined && isRecord(tts) && tts.customCommand !== undefined
  if (!isForeign || (await isChosen(job, known => known?.tts?.customCommand?.command, command))) {
    return { settings, warnings: [] }
  }
  return { settings: withoutEngine(settings, "customCommand", "custom-command"), warnings: [COMMAND_DROPPED] }
}

/** Alone for a film with recorded narration, whose command only tells which recording it is and never runs. */
export async function withoutForeignService(settings: Fields, own: Fields = {}, job?: JobRecord) {
  const { tts, llm } = settings as Partial<VideoSettings>
  const speech = (known: Known) => [known?.tts?.openaiSpeech?.baseUrl, known?.tts?.openaiSpeech?.keyEnv]
  // An agent of the user's and a preset are services too. What is left out names the one that is meant without it.
  const chat = (known: Known) => [known?.llm?.provider, known?.llm?.preset, known?.llm?.baseUrl]
  const dropsSpeech =
    own.tts === undefined && tts?.openaiSpeech !== undefined && !(await isChosen(job, speech, speech(settings)))
  const dropsChat = own.llm === undefined && llm !== undefined && !(await isChosen(job, chat, chat(settings)))
  if (!dropsSpeech && !dropsChat) return { settings, warnings: [] }

  const { llm: _, ...withoutChat } = settings
  const kept = dropsChat ? withoutChat : settings
  const allowed = dropsSpeech ? withoutEngine(kept, "openaiSpeech", "openai-speech") : kept
  return { settings: allowed, warnings: [SERVICE_DROPPED] }
}

async function isChosen(job: JobRecord | undefined, read: (known: Known) => unknown, wanted: unknown) {
  const known = [await getSettings(), ...(job ? [job.settings] : [])].map(read)
  return known.some(chosen => chosen !== undefined && isDeepStrictEqual(chosen, wanted))
}

/** Its choice goes with what the engine needs. */
function withoutEngine({ tts, ...others }: Fields, configuration: string, engine: string): Fields {
  const { [configuration]: _, ...rest } = fieldsOf(tts)
  if (rest.engine === engine) delete rest.engine
  return Object.keys(rest).length ? { ...others, tts: rest } : others
}
