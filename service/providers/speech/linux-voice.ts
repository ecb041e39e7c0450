// Linux has no voice of its own. espeak-ng speaks in its place, and flite, which is far clearer, speaks English.
import { execFileSync } from "node:child_process"
import { commandAvailable } from "../../base/processes/find-command.ts"
import { isJapanese, languageOfLetter } from "./other-scripts.ts"
import { isNeural, SYSTEM_VOICES, voiceCatalog } from "./sentence-voice.ts"
import { NORMAL_RATE } from "./tts-audio.ts"

export const LINUX_SPEECH_PROGRAM = "espeak-ng"

/** Plain "cmn" reads the tones as English numbers. */
const CHINESE = "cmn-latn-pinyin"

/** espeak-ng knows no reading of a Japanese word in Chinese characters; kakasi, where it is installed, writes it out. */
const JAPANESE = "ja"
const KANJI_READER = "kakasi"

type Speaker = { program: "flite" | "espeak-ng"; voice: string }
type Passage = Speaker & { text: string }

const espeak = (voice: string): Speaker => ({ program: "espeak-ng", voice })
const english = (): Speaker => (commandAvailable("flite") ? { program: "flite", voice: "rms" } : espeak("en-us"))

/** The two voices of the automatic choice, none at all, and the default of works that was meant for another engine. */
const followsLanguage = (voice: string) =>
  ["", "auto", SYSTEM_VOICES.zh, SYSTEM_VOICES.en].includes(voice) || voiceCatalog.voices.some(isNeural(voice))

/** For the cache key: a sentence is voiced anew once flite has been installed. */
export const linuxSpeakers = (voice: string): Speaker[] =>
  followsLanguage(voice) ? [espeak(CHINESE), english()] : [espeak(voice)]

let installed: Set<string> | undefined

function hasVoice(name: string): boolean {
  if (!installed && !commandAvailable(LINUX_SPEECH_PROGRAM)) return false
  installed ??= new Set(
    parseLinuxVoices(execFileSync(LINUX_SPEECH_PROGRAM, ["--voices"], { encoding: "utf8" })).map(({ name }) => name),
  )
  return installed.has(name)
}

/** No voice can say another's language, so a mixed sentence changes its speaker where its script changes. */
export function linuxPassages(text: string, voice: string): Passage[] {
  if (!followsLanguage(voice)) return [{ ...espeak(voice), text }]
  const [latin, han] = [english(), espeak(isJapanese(text) && canReadKanji() ? JAPANESE : CHINESE)]
  const speakerOf = (letter: string): Speaker | undefined => {
    if (/\p{sc=Latin}/u.test(letter)) return latin
    if (/\p{sc=Han}/u.test(letter)) return han
    const language = languageOfLetter(letter, text)
    return language && hasVoice(language) ? espeak(language) : undefined
  }
  const passages: Passage[] = []
  for (const part of text.match(/^\P{L}*\p{L}\P{L}*|\p{L}\P{L}*/gu) ?? []) {
    const speaker = speakerOf(/\p{L}/u.exec(part)![0])
    const last = passages.at(-1)
    if (last && (!speaker || speaker.voice === last.voice)) last.text += part
    else passages.push({ ...(speaker ?? han), text: part })
  }
  return passages.length ? passages : [{ ...(voice === SYSTEM_VOICES.en ? latin : han), text }]
}

/** For the cache key of a sentence that others than the two usual speakers have a part in. */
export function otherSpeakers(text: string, voice: string): string[] {
  const usual = linuxSpeakers(voice).map(({ voice }) => voice)
  const speakers = linuxPassages(text, voice).flatMap(one => [one.voice, kanjiCommand(one)?.program ?? []].flat())
  return speakers.every(name => usual.includes(name)) ? [] : speakers
}

const canReadKanji = () => commandAvailable(KANJI_READER) && hasVoice(JAPANESE)

export const kanjiCommand = ({ voice, text }: Passage) =>
  voice === JAPANESE && /\p{sc=Han}/u.test(text) && commandAvailable(KANJI_READER)
    ? { program: KANJI_READER, args: ["-i", "utf8", "-o", "utf8", "-JH"], input: text }
    : undefined

/** The text goes in through standard input, so that none of it can be taken for an option. */
export function linuxCommand({ program, voice, text }: Passage, rate: number, output: string) {
  if (program === "espeak-ng") {
    return { args: ["--stdin", "-b", "1", "-v", voice, "-s", String(rate), "-w", output], input: text }
  }
  const pace = `duration_stretch=${NORMAL_RATE / rate}`
  return { args: ["-voice", voice, "--setf", pace, "-f", "-", "-o", output], input: inAscii(text) }
}

/** flite spells out the bytes of everything else. */
const inAscii = (text: string) =>
  text
    .normalize("NFKD")
    .replace(/\p{M}/gu, "")
    .replace(/[‘’]/g, "'")
    .replace(/\s*[—–、。]+\s*/g, ", ")
    .replace(/[^ -~]/gu, " ")

/** A line of `espeak-ng --voices` reads " 5  en-gb   --/M   English_(Great_Britain)   gmw/en". */
export function parseLinuxVoices(listing: string): { name: string; label: string; locale: string }[] {
  const own = listing.split("\n").flatMap(line => {
    const [, name, label] = /^\s*\d+\s+(\S+)\s+\S+\s+(\S+)/.exec(line) ?? []
    return name ? [{ name, label: label.replaceAll("_", " ").trim(), locale: localeOf(name) }] : []
  })
  if (!own.length) return []
  const automatic = [
    { name: SYSTEM_VOICES.zh, label: SYSTEM_VOICES.zh, locale: "zh_CN" },
    { name: SYSTEM_VOICES.en, label: SYSTEM_VOICES.en, locale: "en_US" },
  ]
  return [...automatic, ...new Map(own.map(voice => [voice.name, voice])).values()]
}

function localeOf(name: string): string {
  const [language, region = ""] = name.split("-")
  return region.length === 2 ? `${language}_${region.toUpperCase()}` : language
}
