// The operating system's own voice.
import { rm, writeFile } from "node:fs/promises"
import { extname } from "node:path"
import { failure } from "../../../contracts/failure.ts"
import { assertCan } from "../../base/channel.ts"
import { run as runProgram } from "../../base/common.ts"
import { kanjiCommand, linuxCommand, linuxPassages, linuxSpeakers, otherSpeakers } from "./linux-voice.ts"
import { NORMAL_RATE, oneByOne, SPEECH_ENCODING } from "./tts-audio.ts"
import type { SpeechSettings, TtsItem } from "./types.ts"

/**
 * Two minutes for each run of a speaking program. On Linux every passage of a sentence has that
 * time to itself.
 */
const SENTENCE_LIMIT_MS = 120_000

/** All that follows -Command is read as code, so the values come through the environment. */
const WINDOWS_SCRIPT = [
  "$ErrorActionPreference = 'Stop'",
  "Add-Type -AssemblyName System.Speech",
  "$speech = New-Object System.Speech.Synthesis.SpeechSynthesizer",
  "try { if ($env:PXN_SPEECH_VOICE) { $speech.SelectVoice($env:PXN_SPEECH_VOICE) }",
  "$speech.Rate = [Math]::Max(-10, [Math]::Min(10, [int][Math]::Round(([double]$env:PXN_SPEECH_RATE - 200) / 20)))",
  "$speech.SetOutputToWaveFile($env:PXN_SPEECH_OUTPUT)",
  "$speech.Speak([IO.File]::ReadAllText($env:PXN_SPEECH_TEXT, [Text.Encoding]::UTF8)) } finally { $speech.Dispose() }",
].join("; ")

type Sentence = {
  text: string
  voice: string
  rate: number
  run: typeof runProgram
  /** A name for a file that is removed afterwards. */
  temporary(ending: string): string
}

/** Each answers the files that hold the sentence, in order. */
const SPEAKERS: Record<string, (sentence: Sentence) => Promise<string[]>> = {
  // The sentence goes through a file, so one that begins with a hyphen cannot be taken for an
  // option. Without a voice -v is left out and say uses its own default.
  async darwin({ text, voice, rate, run, temporary }) {
    const [textFile, sound] = [temporary(".txt"), temporary(".say.wav")]
    await writeFile(textFile, text)
    const args = [...(voice ? ["-v", voice] : []), "-r", String(rate), "-f", textFile, "-o", sound]
    await run("say", [...args, "--file-format=WAVE", "--data-format=LEI16"], { timeout: SENTENCE_LIMIT_MS })
    return [sound]
  },
  async win32({ text, voice, rate, run, temporary }) {
    const [textFile, sound] = [temporary(".txt"), temporary(".system.wav")]
    await writeFile(textFile, text)
    const values = { PXN_SPEECH_TEXT: textFile, PXN_SPEECH_OUTPUT: sound, PXN_SPEECH_VOICE: voice }
    // The script turns the rate into the scale from -10 to 10 that Windows uses: 200 becomes 0,
    // 300 becomes 5, and 500 would be 15 but is held at 10. An empty voice skips SelectVoice.
    const env = { ...process.env, ...values, PXN_SPEECH_RATE: String(rate) }
    await run("powershell.exe", ["-NoProfile", "-Command", WINDOWS_SCRIPT], { timeout: SENTENCE_LIMIT_MS, env })
    return [sound]
  },
  async linux({ text, voice, rate, run, temporary }) {
    const sounds: string[] = []
    // A sentence may be split into passages for different speakers. They are spoken one after
    // another, and the order of the sounds is the order in which they are joined.
    for (const passage of linuxPassages(text, voice)) {
      const sound = temporary(`.system-${sounds.length}.wav`)
      const reader = kanjiCommand(passage)
      // Where a passage has a kanji command, that program's output is what gets spoken; otherwise
      // the passage's own text is.
      const read = reader ? (await run(reader.program, reader.args, { input: reader.input })).stdout : passage.text
      const { args, input } = linuxCommand({ ...passage, text: read }, rate, sound)
      await run(passage.program, args, { timeout: SENTENCE_LIMIT_MS, input })
      sounds.push(sound)
    }
    return sounds
  },
}

export function createSystemTtsProvider(
  settings: SpeechSettings,
  { run = runProgram, remove = rm, platform = process.platform as string } = {},
) {
  // Asked when the provider is made and again before each sentence.
  assertCan("systemTts")
  const { voice: chosen = "", speechRate: rate = NORMAL_RATE } = settings

  async function synthesizeOne({ text, output, voice = chosen }: TtsItem): Promise<void> {
    assertCan("systemTts")
    if (!Object.hasOwn(SPEAKERS, platform)) throw failure("SYSTEM_SPEECH_UNSUPPORTED", { params: { platform } })
    // The output without its ending: "a/one.wav" gives "a/one", and the temporary files lie beside
    // it as "a/one.txt" or "a/one.say.wav", names that differ from the output's own.
    const stem = output.slice(0, output.length - extname(output).length)
    const made: string[] = []
    const temporary = (ending: string) => {
      // Noted before the file exists, so it is cleaned up even when the program that should write
      // it fails halfway.
      made.push(stem + ending)
      return stem + ending
    }
    try {
      const sounds = await SPEAKERS[platform]({ text, voice, rate, run, temporary })
      const inputs = sounds.flatMap(file => ["-i", file])
      // Every platform's sound passes through ffmpeg, which gives the output the shared encoding
      // and overwrites an older file.
      await run("ffmpeg", ["-y", "-v", "error", ...inputs, ...joining(sounds.length), ...SPEECH_ENCODING, output])
    } finally {
      // Runs after failures too; with force, a name whose file was never written is no error.
      await Promise.all(made.map(file => remove(file, { force: true })))
    }
  }

  // "macOS" is in the keys of all that has been voiced so far.
  const isLinux = platform === "linux"
  // Linux has the speakers behind the chosen voice in its key, and a pronunciation key that
  // depends on the text.
  return {
    name: "system",
    key: isLinux ? ["Linux", chosen, ...linuxSpeakers(chosen)] : ["macOS", chosen],
    ...(isLinux && { pronunciationKey: (text: string) => otherSpeakers(text, chosen) }),
    synthesizeOne,
    synthesizeBatch: oneByOne(synthesizeOne),
  }
}

/** Every passage begins and ends with a silence, which would tear the sentence apart. */
function joining(count: number): string[] {
  // A single sound needs no filter and keeps its silences.
  if (count === 1) return []
  const trim = "silenceremove=start_periods=1:start_threshold=-45dB:start_silence=0.04"
  const labels = Array.from({ length: count }, (_, i) => `[p${i}]`)
  // The filter trims silence at the start only, so the sound is reversed, trimmed again and turned
  // back. About 0.04 seconds stay at each end. All passages are brought to one sample rate first,
  // because concat needs them alike.
  const chains = labels.map((label, i) => `[${i}:a]aresample=48000,${trim},areverse,${trim},areverse${label}`)
  // For two passages the chains end in [p0] and [p1], followed by "[p0][p1]concat=n=2:v=0:a=1",
  // which gives one audio stream and no video.
  return ["-filter_complex", [...chains, `${labels.join("")}concat=n=${count}:v=0:a=1`].join(";")]
}
