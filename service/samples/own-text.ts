// The user's own sentence on two title cards, without any model.

import { shortened, titleWithin } from "../../contracts/board/short-title.ts"
import type { Storyboard } from "../../contracts/board/storyboard.ts"
import { refusal } from "../../contracts/failure.ts"

/** The marks that end a text's first clause. */
export const OWN_STOP = /[，,。！!？?；;：:]/

/** The marks in "1,000" and "9:30" end nothing. */
const CLAUSE_END = new RegExp(`(?!(?<=\\d)[,:]\\d)${OWN_STOP.source}`)

const SOURCE_NOTES = {
  zh: "（原文：你在首页写下的一句话。澄幕把它直接放进了样片画面，没有经过 AI 改写；配音与画面都在本机生成。）",
  en: "(Source: the sentence that you wrote on the home page. Sorvane put it into the sample's picture as it is, without AI; voice and picture are made on this computer.)",
}

const HEAD_LENGTH = 20
const CUT_LENGTH = 14
/** What a storyboard allows as its own title, with room for the number of a copy. */
const BOARD_TITLE_LENGTH = 56
/** Letters, digits and blanks: three take the place of one Han character, for which the lengths are made. */
const NARROW = /[ -\u052f\u1e00-\u1fff\u2019]/

const thirdsOf = (text: string) => [...text].reduce((sum, character) => sum + (NARROW.test(character) ? 1 : 3), 0)

/** A question stays one on the screen, and is spoken as one. The other marks only part the clauses. */
const KEPT_MARKS = /^[！!？?]+/

function firstClause(text: string): [head: string, rest: string] {
  const at = text.search(CLAUSE_END)
  if (at < 1) return [text, ""]
  const [kept = ""] = KEPT_MARKS.exec(text.slice(at)) ?? []
  return [
    text.slice(0, at + kept.length).trim(),
    text
      .slice(at)
      .replace(new RegExp(`^(?:\\s|${OWN_STOP.source})+`), "")
      .trim(),
  ]
}

/** In letters, that is, in a script whose sentences end with a point. */
const isAlphabetic = (text: string) => /\p{L}/u.test(text) && !/[\p{sc=Han}\p{sc=Hira}\p{sc=Kana}]/u.test(text)

/** The note also keeps a short sentence above the least length of a source. */
export const ownSourceText = (text: string) => `${text}\n\n${SOURCE_NOTES[isAlphabetic(text) ? "en" : "zh"]}`

function asSentence(piece: string, whole: string): string {
  if (isAlphabetic(whole)) return /[.。！!？?…]["'”’»)]*$/.test(piece) ? piece : `${piece}.`
  return /[。！!？?…]$/.test(piece) ? piece : `${piece}。`
}

/** `whole` is the text that the piece was cut from: "AI" in a Chinese sentence is Chinese too. */
export function ownTextCard(piece: string, whole = piece) {
  const [head, rest] = firstClause(piece)
  const isLong = thirdsOf(head) > 3 * HEAD_LENGTH
  return {
    title: isLong ? shortened(head, kept => thirdsOf(kept) <= 3 * CUT_LENGTH) : head,
    subtitle: isLong ? piece : rest,
    narration: asSentence(piece, whole),
    sourceQuote: piece,
  }
}

type Scene = Storyboard["scenes"][number]

function cardProps(scene?: Scene): Record<string, unknown> | undefined {
  const props = scene?.component?.id === "scene.code" ? scene.component.params?.props : undefined
  return typeof props?.title === "string" ? props : undefined
}

/** Changes the storyboard in place. */
export function seedOwnText(board: Storyboard, text: string): Storyboard {
  const [first, next] = board.scenes
  if (!cardProps(first)) throw refusal("OWN_TEXT_UNSUITED")
  const [clause, rest] = firstClause(text.replace(/\s+/g, " ").trim())
  const second = cardProps(next) && next.id !== first.id ? next : { ...structuredClone(first), id: `${first.id}-2` }
  const card = ownTextCard(clause, text)
  fill(first, card)
  if (rest) fill(second, ownTextCard(rest, text))
  else {
    fill(second, { ...card, subtitle: "", narration: "" })
    second.duration = { mode: "fixed", seconds: 2 }
    delete second.sourceQuote
  }
  board.scenes = [first, second]
  board.title = board.sourceTitle = titleWithin(card.title, BOARD_TITLE_LENGTH)
  const kept = [first.id, second.id, "__brandOutro__"]
  // Of an older form of storyboard.
  const older = board as { transitions?: { between?: string[] }[] }
  if (Array.isArray(older.transitions)) {
    older.transitions = older.transitions.filter(({ between = [] }) => between.every(id => kept.includes(id)))
  }
  return board
}

function fill(
  scene: Scene & { sentences?: unknown },
  { title, subtitle, ...spoken }: ReturnType<typeof ownTextCard>,
): void {
  const props = cardProps(scene)!
  Object.assign(props, { title, subtitle }, "kicker" in props && { kicker: "" })
  Object.assign(scene, { title: titleWithin(title) }, spoken)
  delete scene.sentences
}
