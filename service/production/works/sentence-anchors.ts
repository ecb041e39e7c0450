// Pauses and range colours hang on sentence ids, which follow from the sentences' text. When narration was edited, they
// move to the sentences that took the place of theirs, but only where that can be proved; nothing is guessed.

import { sceneSentences } from "../../scenes/board/registry.ts"
import { splitNarration } from "../../scenes/board/split.ts"

type Scene = { id: string; narration?: string | null }
type Board = { scenes: readonly Scene[] }
type CompiledScene = { id: string; sentences?: readonly { id: string }[] }
/** The editor's rows by scene id: the sentence that was shown, and what its text has become. */
type EditedBoard = { sentences?: Record<string, readonly unknown[]> | null }
type Pauses = Record<string, number>

export type SentenceEdit = {
  originalBoard: Board
  editedBoard: EditedBoard
  savedBoard: Board
  compiledScenes?: readonly CompiledScene[] | null
}
/** An old sentence id, and the ids of the sentences that it became, in order. */
type Move = readonly [old: string, current: string[]]
type EditedScene = { id: string; own: string[]; rows?: readonly unknown[]; moves?: Move[] }

const idsOf = ({ narration }: Scene) => sceneSentences(narration).map(({ id }) => id)
const rowOf = (row: unknown) => (row ?? {}) as { id?: unknown; text?: unknown }

/** Rows are present when the scene still exists and was open in the editor, moves when they are proved. */
function editedScenes({ originalBoard, editedBoard, savedBoard, compiledScenes }: SentenceEdit): EditedScene[] {
  const sentences = editedBoard.sentences ?? {}
  return originalBoard.scenes.map(original => {
    const { id } = original
    const own = idsOf(original)
    const saved = savedBoard.scenes.find(scene => scene.id === id)
    const rows = Object.hasOwn(sentences, id) ? sentences[id] : undefined
    if (!saved || !Array.isArray(rows)) return { id, own }
    // After a save without a compile, the editor may still show the sentences of the last picture.
    const compiled = compiledScenes?.find(scene => scene.id === id)
    const shown = [own, ...(compiled ? [(compiled.sentences ?? []).map(sentence => sentence.id)] : [])]
    return { id, own, rows, moves: provedMoves(rows, shown, saved) }
  })
}

function provedMoves(rows: readonly unknown[], shown: string[][], saved: Scene): Move[] | undefined {
  const isShown = (ids: string[]) =>
    ids.length === rows.length && rows.map(rowOf).every(({ id, text }, i) => id === ids[i] && typeof text === "string")
  const old = shown.find(isShown)
  if (!old) return undefined

  const parts = rows.map(row => splitNarration(String(rowOf(row).text)))
  const current = sceneSentences(saved.narration)
  const texts = parts.flat()
  if (texts.length !== current.length || texts.some((text, i) => text !== current[i].text)) return undefined
  let next = 0
  return parts.map(({ length }, i) => {
    const from = next
    next += length
    return [old[i], current.slice(from, next).map(({ id }) => id)]
  })
}

/** What every proved sentence became, for the anchors of range colours. */
export function sentenceIdMoves(edit: SentenceEdit): Map<string, string[]> {
  const moves = new Map<string, string[]>()
  const disputed = new Set<string>()
  for (const [old, current] of editedScenes(edit).flatMap(scene => scene.moves ?? [])) {
    const known = moves.get(old)
    if (known && known.join() !== current.join()) disputed.add(old)
    moves.set(old, current)
  }
  // Scenes with the same sentence share its id. Where only one was edited, the colours of the others must not follow it.
  for (const old of disputed) moves.delete(old)
  return moves
}

export function reanchorSentencePauses({
  sentencePauses,
  ...edit
}: SentenceEdit & { sentencePauses?: Pauses | null }): { sentencePauses: Pauses; notices: string[] } {
  const pauses: Pauses = { ...sentencePauses }
  const notices = new Set<string>()
  const hasPause = (id: string) => Object.hasOwn(pauses, id)
  const scenes = editedScenes(edit)
  const destinations = pauseDestinations(scenes, hasPause, notices)

  const senders = new Map<string, string[]>()
  for (const [old, targets] of destinations) {
    if (!hasPause(old)) continue
    for (const target of targets) senders.set(target, [...(senders.get(target) ?? []), old])
  }
  const blocked = blockedPauses(pauses, destinations, senders)
  if (blocked.size) {
    notices.add("有多句旁白共享同一个停顿编号但设置不同，已保留原停顿；请更新画面后重新确认，避免把停顿移到其他句。")
  }

  const current = new Set(edit.savedBoard.scenes.flatMap(idsOf))
  for (const { id, own } of scenes) {
    if (!own.some(old => hasPause(old) && !destinations.has(old) && !current.has(old))) continue
    notices.add(`第 ${id} 幕的已保存停顿无法与旧播放页句子编号核对，已保留原停顿；请更新画面后重新确认这句后的停顿。`)
  }

  const moved = { ...pauses }
  for (const old of destinations.keys()) if (!blocked.has(old)) delete moved[old]
  for (const [target, olds] of senders) {
    const sender = olds.find(old => !blocked.has(old))
    if (sender !== undefined && !blocked.has(target)) moved[target] = pauses[sender]
  }
  return { sentencePauses: moved, notices: [...notices] }
}

/** Where the pause after each old sentence belongs now: after the last sentence that it became, or where it was. */
function pauseDestinations(
  scenes: EditedScene[],
  hasPause: (id: string) => boolean,
  notices: Set<string>,
): Map<string, Set<string>> {
  const destinations = new Map<string, Set<string>>()
  const send = (old: string, target: string) => destinations.set(old, (destinations.get(old) ?? new Set()).add(target))

  for (const { id, own, rows, moves } of scenes) {
    if (moves) {
      for (const [old, current] of moves) {
        send(old, current.at(-1) ?? old)
        if (current.length || !hasPause(old)) continue
        notices.add(`第 ${id} 幕的一句旁白已清空，已保留原停顿；请确认要把停顿放在哪句之后。`)
      }
      continue
    }
    const shown = (rows ?? []).flatMap(row => {
      const { id: old } = rowOf(row)
      return typeof old === "string" ? old : []
    })
    const kept = [...own, ...shown]
    for (const old of kept) send(old, old)
    if (!rows || !kept.some(hasPause)) continue
    notices.add(`第 ${id} 幕的句间停顿定位无法核对，已保留原停顿；请更新画面后重新确认这句后的停顿。`)
  }
  return destinations
}

/** Pauses of different length that meet on one sentence stay where they are, and so does all that would follow them. */
function blockedPauses(
  pauses: Pauses,
  destinations: Map<string, Set<string>>,
  senders: Map<string, string[]>,
): Set<string> {
  const differ = (olds: string[]) => olds.some(old => pauses[old] !== pauses[olds[0]])
  const blocked = new Set([...senders.values()].filter(differ).flat())
  const paused = [...destinations].filter(([old]) => Object.hasOwn(pauses, old))
  for (let size = -1; size !== blocked.size; ) {
    size = blocked.size
    for (const [old, targets] of paused) {
      if ([...targets].some(target => blocked.has(target))) blocked.add(old)
    }
  }
  return blocked
}
