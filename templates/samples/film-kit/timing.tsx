// When the narration says what. A film's own `timing` adds the lead of its voice to `voiceOf`.
import type { SceneInput, SceneMeta, Sentence } from "@quenlomir/scene"

declare const meta: SceneMeta

export function defaultOf(key: string): unknown {
  const spec = (meta as SceneMeta).params?.[key]
  return typeof spec === "object" ? spec.default : undefined
}

/** An empty text stays empty. */
export function txt({ params }: SceneInput, key: string): string {
  const value = params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

export const HAN = /\p{Script=Han}/u
export const norm = (text: unknown) => String(text ?? "").replace(/[\s\p{White_Space}]/gu, "")

const entriesOf = ({ params }: SceneInput, key: string): string[] =>
  Array.isArray(params[key]) ? params[key].map(String) : []

/** Entries "numbers|sentence", by sentence. An edited sentence no longer finds its entry, and is estimated. */
export function measuredTable(props: SceneInput, key: string): Map<string, string> {
  const table = new Map<string, string>()
  for (const entry of entriesOf(props, key)) {
    const bar = entry.indexOf("|")
    if (bar >= 0) table.set(norm(entry.slice(bar + 1)), entry.slice(0, bar))
  }
  return table
}

/** Looks the phrase up in the entries "seconds|phrase|sentence". */
function measuredCue(props: SceneInput, phrase: string): number | undefined {
  for (const entry of entriesOf(props, "voiceCues")) {
    const [seconds, word, ...rest] = entry.split("|")
    if (word !== phrase || !Number.isFinite(Number(seconds))) continue
    const sentence = props.sentences.find(({ text }) => norm(text) === norm(rest.join("|")))
    if (sentence) return sentence.start + Number(seconds)
  }
}

/** A sentence's sound goes on for about this long after its last word. */
export const VOICE_TAIL = 0.35

/** In scene seconds: measured if it can be, else from word times, else estimated with `lead` seconds of silence first. */
export function voiceOf(props: SceneInput, lead: number) {
  const { sentences } = props
  const leads = measuredTable(props, "voiceLeads")

  function onset(sentence: Sentence): number {
    const measured = Number(leads.get(norm(sentence.text)))
    return sentence.start + (Number.isFinite(measured) ? measured : lead)
  }

  /** The voice's onset in sentence `i`. */
  function start(i: number, fallback: number): number {
    const sentence = sentences[i]
    return sentence ? (sentence.words?.[0]?.start ?? onset(sentence)) : fallback
  }

  const end = (i: number, fallback: number): number => sentences[i]?.end ?? fallback

  /** The first saying of a phrase. */
  function at(phrase: string | undefined, fallback: number): number {
    const wanted = norm(phrase)
    if (!wanted) return fallback
    const measured = measuredCue(props, wanted)
    if (measured !== undefined) return measured
    const sentence = sentences.find(({ text }) => norm(text).includes(wanted))
    if (!sentence) return fallback
    const text = norm(sentence.text)
    const position = [...text.slice(0, text.indexOf(wanted))].length
    const word = sentence.words?.find(one => one.index + [...one.text].length > position)
    const from = onset(sentence)
    return word?.start ?? from + ((sentence.end - VOICE_TAIL - from) * position) / [...text].length
  }

  return { t: props.frame / props.fps, dur: props.durationInFrames / props.fps, start, end, at }
}
