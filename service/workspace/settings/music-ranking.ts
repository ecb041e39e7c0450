// Which track of the library fits what a film wants, and why.
export type Mood = keyof typeof MOOD_NAMES
export type Energy = keyof typeof ENERGY_NAMES

/**
 * Entries come from a JSON index that is not checked against this type when it is loaded, which is
 * why the scoring below tests several fields at run time.
 */
export interface MusicTrack {
  id: string
  /** Below the library's folder. */
  file: string
  sha256: string
  title: string
  author?: string
  sourceUrl?: string
  license?: string
  licenseUrl?: string
  attribution?: string
  attributionRequired?: boolean
  modifications?: string
  vocal?: boolean
  /** "low": withdrawn, for the reason in `qualityNote`. */
  quality?: string
  qualityNote?: string
  uses?: string[]
  mood?: Mood
  energy?: Energy
  /** Beats a minute, or "slow", "medium" or "fast". */
  tempo?: number | string
  durationSeconds?: number
  loopFriendly?: boolean
  /** The length of the phrase to loop by. */
  minLoopSeconds?: number
}

export interface MusicIntent {
  genre?: string
  mood?: Mood | null
  energy?: Energy | null
  tempo?: number | null
  durationSeconds?: number
}

type MusicCandidate = { track: MusicTrack; score: number; reasons: string[] }

const MOOD_NAMES = { calm: "沉稳", bright: "明朗", tense: "紧张" }
const ENERGY_NAMES = { flat: "平稳", rise: "逐渐上扬", "build-drop": "铺垫后释放" }
/**
 * A tempo given as a word is scored as if it were this many beats a minute.
 */
const TIERS: Record<string, number> = { slow: 72, medium: 100, fast: 136 }
/**
 * Each row supplies the mood, energy and tempo for an intent that names the genre but leaves them
 * open. The id must equal an entry in a track's uses exactly.
 */
const GENRES: [id: string, name: string, mood: Mood, energy: Energy, tempo: number][] = [
  ["explainer.techProject", "技术讲解", "calm", "flat", 80],
  ["explainer.science", "科普教学", "bright", "rise", 104],
  ["product.intro", "产品介绍", "bright", "rise", 108],
  ["data.brief", "数据播报", "calm", "flat", 100],
  ["notice.announcement", "通知公告", "calm", "flat", 80],
  ["fable.readAlong", "故事跟读", "calm", "rise", 76],
  ["poetry", "诗词国风", "calm", "flat", 64],
  ["lifestyle", "生活日常", "bright", "flat", 108],
]

/**
 * Both levels are frozen because every importer shares the same objects.
 */
export const GENRE_MUSIC_DEFAULTS = Object.freeze(
  Object.fromEntries(GENRES.map(([id, , mood, energy, tempo]) => [id, Object.freeze({ mood, energy, tempo })])),
)

/**
 * Only "low" excludes a track; one without a quality stays in.
 */
export const recommendable = (track: Pick<MusicTrack, "quality">) => track.quality !== "low"

/** The best first. */
export function rankMusicCandidates(given: MusicIntent, tracks: readonly MusicTrack[]): MusicCandidate[] {
  if (typeof given !== "object" || given === null) throw new TypeError("music input must be an object")
  if (!Array.isArray(tracks)) throw new TypeError("music tracks must be an array")
  const intent = checkedIntent(given)
  return tracks
    .filter(track => track.vocal === false && recommendable(track))
    .map(track => {
      const verdicts = judge(track, intent)
      // Rounding to three decimals comes before the sort, so scores that differ only by
      // floating-point noise tie and are ordered by id. For example, 5 × 50 / 60 becomes 4.167.
      const score = Number(verdicts.reduce((sum, [points]) => sum + points, 0).toFixed(3))
      return { track, score, reasons: verdicts.map(([, reason]) => reason) }
    })
    .sort((a, b) => b.score - a.score || a.track.id.localeCompare(b.track.id, "en"))
}

/**
 * Null means that the filter left no track. A low score is no reason for null: even a track with 0
 * points can be the best.
 */
export const selectMusic = (intent: MusicIntent, tracks: readonly MusicTrack[]): MusicCandidate | null =>
  rankMusicCandidates(intent, tracks)[0] ?? null

/**
 * Fills gaps from the genre's row, then checks the result. For mood, energy and tempo, null counts
 * as not given, so "poetry" with a null mood becomes calm. With an unknown genre they stay
 * undefined and are not scored.
 */
function checkedIntent(given: MusicIntent) {
  const { genre, durationSeconds } = given
  const usual = GENRES.find(([id]) => id === genre)
  const mood = given.mood ?? usual?.[2]
  const energy = given.energy ?? usual?.[3]
  const tempo = given.tempo ?? usual?.[4]
  // Unlike mood, a null genre is refused; only undefined means that there is none.
  if (genre !== undefined && (typeof genre !== "string" || !genre.trim())) {
    throw new TypeError("genre must be a nonempty string")
  }
  if (mood !== undefined && !Object.hasOwn(MOOD_NAMES, mood)) throw new TypeError("mood must be calm, bright or tense")
  if (energy !== undefined && !Object.hasOwn(ENERGY_NAMES, energy)) {
    throw new TypeError("energy must be flat, rise or build-drop")
  }
  // Both ends of the range are allowed. Number.isFinite also turns away numeric strings and NaN.
  if (tempo !== undefined && !(Number.isFinite(tempo) && tempo >= 40 && tempo <= 180)) {
    throw new TypeError("tempo must be 40–180 BPM")
  }
  if (durationSeconds !== undefined && !(Number.isFinite(durationSeconds) && durationSeconds > 0)) {
    throw new TypeError("durationSeconds must be positive")
  }
  return { genre, genreName: usual?.[1] ?? "当前", mood, energy, tempo, durationSeconds }
}

type Verdict = [points: number, reason: string]

/**
 * Each criterion that the intent names adds exactly one verdict, even for 0 points, so the reasons
 * also explain what is missing. A full match on all five gives 60 + 20 + 12 + 12 + 11 = 115.
 */
function judge(track: MusicTrack, intent: ReturnType<typeof checkedIntent>): Verdict[] {
  const { genre, genreName, mood, energy, tempo, durationSeconds } = intent
  const verdicts: Verdict[] = []
  if (genre) {
    const suits = Array.isArray(track.uses) && track.uses.includes(genre)
    verdicts.push(suits ? [60, `适合${genreName}题材`] : [0, `未标记为${genreName}题材`])
  }
  if (mood) verdicts.push(track.mood === mood ? [20, `情绪匹配${MOOD_NAMES[mood]}`] : [0, "情绪未完全匹配"])
  if (energy) {
    verdicts.push(track.energy === energy ? [12, `情绪曲线${ENERGY_NAMES[energy]}`] : [0, "情绪曲线未完全匹配"])
  }
  if (tempo) verdicts.push(judgeTempo(track, tempo))
  if (durationSeconds) verdicts.push(judgeLength(track, durationSeconds))
  return verdicts
}

function judgeTempo({ tempo }: MusicTrack, wanted: number): Verdict {
  const isTier = typeof tempo === "string"
  // An unknown word can give undefined, and one like "constructor" an inherited function; the cast
  // hides both, and the check below reports them as an unknown tempo.
  const bpm = (isTier ? TIERS[tempo] : tempo) as number
  if (!(Number.isFinite(bpm) && bpm > 0)) return [0, "节奏未知"]
  // Every 4 BPM of distance costs one point: 64 wanted and 88 found leaves 6. From 48 BPM apart
  // the score stays at 0.
  return [Math.max(0, 12 - Math.abs(wanted - bpm) / 4), `节奏约${bpm} BPM${isTier ? "（粗档估计）" : ""}`]
}

function judgeLength({ durationSeconds, loopFriendly, minLoopSeconds = 0 }: MusicTrack, wanted: number): Verdict {
  // An unknown length counts as 0 seconds, so such a track scores here only if it can be looped.
  const seconds = durationSeconds ?? 0
  if (seconds >= wanted) return [11, `原曲覆盖${Math.round(wanted)}秒`]
  // Asked after the full-length test, so a loopable track that is long enough still gets 11. The
  // last case stays below 5 points because the track is shorter than wanted, so looping ranks
  // above plain extension.
  if (loopFriendly === true && minLoopSeconds > 0) return [6, `可按${minLoopSeconds.toFixed(2)}秒乐句循环`]
  return [Math.max(0, (5 * seconds) / wanted), `原曲${Math.round(seconds)}秒，需延长`]
}
