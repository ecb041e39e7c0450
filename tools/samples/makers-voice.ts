// The neural voice that films are recorded with. It speaks in this process: the command in a film's settings is only its
// name, and no such program exists.
import { existsSync } from "node:fs"
import { rm } from "node:fs/promises"
import { join, resolve } from "node:path"
import { run } from "../../service/base/common.ts"
import type { ProviderFactory } from "../../service/narration/sentence-router.ts"
import { customCommandCacheIdentity } from "../../service/providers/speech/custom-command.ts"
import { getTtsProvider } from "../../service/providers/speech/selection.ts"
import { importRuntime, kokoroConfiguration } from "../../service/providers/speech/sherpa-kokoro.ts"
import { SPEECH_ENCODING } from "../../service/providers/speech/tts-audio.ts"
import type { TtsItem } from "../../service/providers/speech/types.ts"
import { loudness } from "./scores/kit/record.ts"

/** The number is raised whenever the sound changes, as a recording is kept under the command alone. */
const PROGRAM = "kokoro-1"
const MODEL = "Kokoro 1.0"
/** In LUFS; music is mixed against it. */
const LEVEL = -18.6

/** In the order of the model's numbers. */
const SPEAKERS = (
  "af_alloy af_aoede af_bella af_heart af_jessica af_kore af_nicole af_nova af_river af_sarah af_sky " +
  "am_adam am_echo am_eric am_fenrir am_liam am_michael am_onyx am_puck am_santa bf_alice bf_emma bf_isabella bf_lily " +
  "bm_daniel bm_fable bm_george bm_lewis ef_dora em_alex ff_siwis hf_alpha hf_beta hm_omega hm_psi if_sara im_nicola " +
  "jf_alpha jf_gongitsune jf_nezumi jf_tebukuro jm_kumo pf_dora pm_alex pm_santa " +
  "zf_xiaobei zf_xiaoni zf_xiaoxiao zf_xiaoyi zm_yunjian zm_yunxi zm_yunxia zm_yunyang"
).split(" ")

const WHERE =
  "This film speaks with Kokoro: name the folder of its model with --model FOLDER or SORVANE_VOICE_MODEL. It is the " +
  "archive kokoro-multi-lang-v1_0 of https://github.com/k2-fsa/sherpa-onnx/releases/tag/tts-models"

/** What the player tells of the voice. */
export const voiceName = ([program, speaker]: string[]) => (program === PROGRAM ? `${MODEL}, ${speaker}` : program)

/** The model is loaded once, when the first sentence is spoken. Other engines answer as ever. */
export function makersVoice({
  folder = process.env.SORVANE_VOICE_MODEL,
  loadRuntime = importRuntime,
}: {
  folder?: string
  loadRuntime?: typeof importRuntime
}): ProviderFactory {
  let loading: ReturnType<typeof load> | undefined

  async function load() {
    const model = ["model.int8.onnx", "model.onnx"].find(name => folder && existsSync(join(folder, name)))
    if (!folder || !model) throw new Error(folder ? `There is no voice model in ${folder}. ${WHERE}` : WHERE)
    const runtime = await loadRuntime()
    return { runtime, speech: await runtime.OfflineTts.createAsync(kokoroConfiguration(resolve(folder), model)) }
  }

  return (settings, catalog) => {
    const [program, speaker] = settings.tts?.customCommand?.command ?? []
    if (settings.tts?.engine !== "custom-command" || program !== PROGRAM) return getTtsProvider(settings, catalog)

    async function synthesizeOne({ text, output }: TtsItem): Promise<void> {
      const sid = SPEAKERS.indexOf(speaker)
      if (sid < 0) throw new Error(`Kokoro has no speaker ${speaker}, only ${SPEAKERS.join(", ")}`)
      loading ??= load()
      const { runtime, speech } = await loading
      // Slower, it would add syllables: the speech rate is reached by stretching.
      const { samples, sampleRate } = await speech.generateAsync({ text, sid, speed: 1 })
      const peak = samples.reduce((highest, sample) => Math.max(highest, Math.abs(sample)), 0)
      if (!(peak > 0)) throw new Error(`Kokoro says nothing for "${text}"`)

      const loud = `${output}.loud.wav`
      try {
        runtime.writeWave(loud, { samples: samples.map(sample => sample / peak), sampleRate })
        const gain = Math.min(0, LEVEL - (await loudness(loud)).lufs)
        await run("ffmpeg", ["-y", "-v", "error", "-i", loud, "-af", `volume=${gain}dB`, ...SPEECH_ENCODING, output])
      } finally {
        await rm(loud, { force: true })
      }
    }
    return { ...customCommandCacheIdentity(settings), synthesizeOne }
  }
}
