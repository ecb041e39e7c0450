// 歌词与节拍：歌词一行行滚到中央，唱到哪里亮到哪里；圆环随节拍扩散，底部频谱随音量起伏。
// title 歌名、artist 歌手；歌词与节拍来自歌曲，没有歌曲时跟着旁白与匀速节拍走。
import {
  audioFeatures,
  clamp,
  ease,
  easeInOut,
  noise2d,
  type SceneInput,
  type Sentence,
  useScene,
} from "@quenlomir/scene"

export const meta = {
  params: {
    title: { label: "歌名", type: "text", default: "", maxLength: 30, help: "左上角的小字；没有歌词的幕放在画面中央" },
    artist: { label: "歌手", type: "text", default: "", maxLength: 30, help: "跟在歌名后面，留空不画" },
  },
}

export default function MvLyricPulse(input: SceneInput) {
  const { frame, durationInFrames, width, height, theme, sentences, params } = input
  const { t, seconds, box } = useScene(input)
  const title = word(params.title)
  const artist = word(params.artist)
  const beats = beatTimes(params, seconds)
  // A beat lifts kick to 1 as it lands, then fades as e^(-6 * age): 0.55 after 0.1 seconds, 0.05
  // after 0.5. The newest past beat wins, so the list need not be sorted. Beats still ahead count
  // 0, and the leading 0 keeps an empty list from giving -Infinity.
  const kick = Math.max(0, ...beats.map(beat => (beat <= t ? Math.exp((beat - t) * 6) : 0)))
  // Type follows the box's area, so portrait and landscape boxes of equal area get the same sizes:
  // 1600 by 900 gives 1200 / 100 = 12.
  const unit = Math.sqrt(box.width * box.height) / 100

  return (
    <div
      style={{
        position: "absolute",
        inset: 0,
        overflow: "hidden",
        background: theme.background,
        color: theme.text,
        opacity: 1 - ease((frame - (durationInFrames - 10)) / 10),
      }}
    >
      <Pulse input={input} beats={beats} kick={kick} />
      <Spectrum input={input} kick={kick} />
      {sentences.length > 0 ? (
        <>
          <div
            style={{
              position: "absolute",
              left: box.left,
              top: box.top,
              fontSize: unit * 2.6,
              fontWeight: 600,
              color: theme.muted,
              opacity: ease(t / 0.8),
            }}
          >
            {[title, artist].filter(Boolean).join(" · ")}
          </div>
          <Lyrics input={input} unit={unit} kick={kick} />
        </>
      ) : (
        <div
          style={{
            position: "absolute",
            left: box.left,
            top: box.centerY,
            width: box.width,
            textAlign: "center",
            textWrap: "balance",
            opacity: ease((t - 0.2) / 1.2),
            transform: `translateY(-50%) scale(${1 + kick * 0.02})`,
          }}
        >
          <div style={{ fontSize: fittingSize(title, box.width, unit * 14), fontWeight: 800, lineHeight: 1.2 }}>
            {title}
          </div>
          <div style={{ marginTop: unit * 2.4, fontSize: unit * 3.6, color: theme.muted }}>{artist}</div>
        </div>
      )}
      <div
        style={{
          position: "absolute",
          left: 0,
          bottom: 0,
          height: Math.max(3, height / 240),
          width: width * songProgress(params, t, seconds),
          background: theme.accent,
        }}
      />
    </div>
  )
}

const word = (value: unknown) => String(value ?? "").trim()

const numbers = (value: unknown): number[] => (Array.isArray(value) ? value.filter(Number.isFinite) : [])

/** In scene seconds. Without a song the picture breathes at an even pace. */
function beatTimes({ beats, bpm }: SceneInput["params"], seconds: number): number[] {
  const known = numbers(beats)
  if (known.length) return known
  // An absent, zero or unreadable bpm becomes 72. The range holds the step between 0.25 and 2
  // seconds: 120 bpm gives 0.5, so a 10-second scene gets 20 beats, from 0 to 9.5.
  const step = 60 / clamp(Number(bpm) || 72, 30, 240)
  return Array.from({ length: Math.ceil(seconds / step) }, (_, i) => i * step)
}

function songProgress({ songStart, songDuration }: SceneInput["params"], t: number, seconds: number): number {
  // A missing length turns into NaN, which is not above 0, so the bar then follows the scene
  // alone. With a song it shows the place in the whole track: songStart 60, t 30 and songDuration
  // 240 give 0.375.
  const length = Number(songDuration)
  return clamp(length > 0 ? ((Number(songStart) || 0) + t) / length : t / seconds)
}

/** Every beat sends out a ring that thins as it grows. */
function Pulse({ input, beats, kick }: { input: SceneInput; beats: number[]; kick: number }) {
  const { frame, fps, width, height, theme } = input
  const { box } = useScene(input)
  const { rms } = audioFeatures(input)
  const reach = Math.hypot(width, height) * 0.42
  const glow = 0.13 + 0.07 * kick + 0.3 * clamp(rms * 2)
  // Age runs from 0 to 1 over 2.4 seconds and comes from the frame alone, so frames can be drawn
  // in any order. Beats ahead and finished rings drop out here. A beat 1.2 seconds old has age
  // 0.5: half the stroke width, and an opacity of about 0.18.
  const ages = beats.map(beat => (frame / fps - beat) / 2.4).filter(age => age >= 0 && age < 1)
  return (
    <svg width={width} height={height} fill="none" style={{ position: "absolute", inset: 0 }}>
      <defs>
        <radialGradient id={`lyric-glow-${input.seed}`}>
          <stop offset="0" stopColor={theme.accent} stopOpacity={glow} />
          <stop offset="1" stopColor={theme.accent} stopOpacity={0} />
        </radialGradient>
      </defs>
      <circle cx={box.centerX} cy={box.centerY} r={reach * 1.1} fill={`url(#lyric-glow-${input.seed})`} />
      {ages.map(age => (
        <circle
          key={age}
          cx={box.centerX}
          cy={box.centerY}
          r={reach * (0.2 + 0.8 * ease(age))}
          stroke={theme.accent}
          strokeWidth={(width / 400) * (1 - age)}
          strokeOpacity={0.5 * (1 - age) ** 1.5}
        />
      ))}
    </svg>
  )
}

const BARS = 48

/** Low tones stand in the middle, high ones at the edges. */
function Spectrum({ input, kick }: { input: SceneInput; kick: number }) {
  const { frame, fps, width, height, theme, seed } = input
  const { bands } = audioFeatures(input)
  const noise = noise2d(seed)
  const gap = width / BARS
  return (
    <svg width={width} height={height} style={{ position: "absolute", inset: 0 }}>
      {Array.from({ length: BARS }, (_, i) => {
        // About 0.02 for the two middle bars and 0.98 for the outermost. It stays below 1, so
        // fromMiddle * 3 floors to 0, 1 or 2, the first three bands.
        const fromMiddle = Math.abs(i - (BARS - 1) / 2) / (BARS / 2)
        const level = clamp(3 * (bands[Math.floor(fromMiddle * 3)] ?? 0))
        const sway = 0.5 + 0.5 * noise(i * 0.35, (frame / fps) * 1.4)
        // The 0.4 keeps the bars swaying in silence and between beats, while kick adds most in the
        // middle.
        const tall = height * (0.012 + 0.16 * level * sway + 0.075 * (kick * (1 - fromMiddle) + 0.4) * sway)
        return (
          <rect
            key={i}
            x={gap * (i + 0.25)}
            y={height - tall}
            width={gap * 0.5}
            height={tall}
            rx={gap * 0.12}
            fill={theme.accent}
            fillOpacity={0.16 + 0.3 * (1 - fromMiddle)}
          />
        )
      })}
    </svg>
  )
}

/** The line that is sung stands in the middle; its neighbours wait above and below. */
function Lyrics({ input, unit, kick }: { input: SceneInput; unit: number; kick: number }) {
  const { sentences, theme } = input
  const { t, box } = useScene(input)
  // A fractional line number: each line after the first adds a share that goes from 0 to 1 between
  // 0.25 seconds before its start and 0.25 after, so lines glide instead of jumping. This needs
  // easeInOut to hold 0 before that span and 1 after it.
  const position = sentences.slice(1).reduce((sum, { start }) => sum + easeInOut((t - start + 0.25) / 0.5), 0)
  const step = Math.min(unit * 27, box.height * 0.36)
  return sentences.map((sentence, i) => {
    const away = i - position
    const distance = Math.abs(away)
    // The opacity below reaches 0 at this same distance, so lines come and go without a jump;
    // change both numbers together.
    if (distance > 1.6) return null
    // 1 in the middle, 0 from one line away. It drives the scale and not the font size, so a line
    // keeps its breaks while it grows.
    const near = clamp(1 - distance)
    return (
      <div
        key={sentence.id}
        style={{
          position: "absolute",
          left: box.left,
          top: box.centerY + away * step,
          width: box.width,
          textAlign: "center",
          textWrap: "balance",
          fontSize: fittingSize(sentence.text, box.width, unit * 10.5),
          fontWeight: 800,
          lineHeight: 1.25,
          color: theme.muted,
          opacity: (0.3 + 0.7 * near) * clamp((1.6 - distance) / 0.6) * ease(t / 0.6),
          transform: `translateY(-50%) scale(${0.62 + 0.38 * near + 0.025 * kick * near})`,
        }}
      >
        <Sung sentence={sentence} t={t} color={theme.text} />
      </div>
    )
  })
}

/** Characters light up as they are sung, by the measured words where there are any. */
function Sung({ sentence, t, color }: { sentence: Sentence; t: number; color: string }) {
  const { text, start, end, words } = sentence
  const total = [...text].filter(isSpoken).length
  // Runs on across all parts of the line, so they must be mapped in text order. Blanks do not
  // advance it; punctuation does.
  let index = -1
  return wordsOf(text).map((part, key) => (
    <span key={key} style={{ display: "inline-block", whiteSpace: "pre-wrap" }}>
      {[...part].map((character, i) => {
        if (isSpoken(character)) index++
        // The last measured word that begins at or before this character, so a word's characters
        // light together. Its index must count non-blank characters, and the words must be in
        // order.
        const spoken = words?.findLast(candidate => candidate.index <= index)
        // Without measured words the time is shared out evenly: start 2, end 4 and 8 characters
        // put index 4 at 3 seconds.
        const from = spoken?.start ?? start + ((end - start) * index) / Math.max(1, total)
        const lit = clamp((t - from) / 0.18)
        return (
          <span key={i} style={{ color: `color-mix(in srgb, ${color} ${lit * 100}%, currentcolor)` }}>
            {character}
          </span>
        )
      })}
    </span>
  ))
}

const isSpoken = (character: string) => character.trim() !== ""

/** Lines break between words, also in Chinese; punctuation, particles and measure words stay with the one before. */
function wordsOf(text: string): string[] {
  const words: string[] = []
  for (const { segment, isWordLike } of new Intl.Segmenter("zh", { granularity: "word" }).segment(text)) {
    const last = words.at(-1) ?? ""
    const isCounted = segment.length === 1 && /[一两二三四五六七八九十几每]$/.test(last)
    // Segments are only appended, so the words joined together give back the text, which Sung
    // relies on for its count.
    if (last && (!isWordLike || isCounted || /^[的了着过地得们吗呢吧啊]$/.test(segment)))
      words[words.length - 1] += segment
    else words.push(segment)
  }
  return words
}

/** Text of up to two lines. */
function fittingSize(text: string, width: number, largest: number): number {
  const ems = [...text].reduce((sum, character) => sum + (character > "\u2e7f" ? 1 : 0.58), 0)
  // Text too wide for one line is sized to fill 1.7 lines, which leaves slack for uneven breaks:
  // width 1000, largest 100 and 20 Han characters give 1700 / 20 = 85. Eight characters fit one
  // line and stay at 100. The lower bound of 1 covers empty text.
  return Math.min(largest, (width * (ems * largest > width ? 1.7 : 1)) / Math.max(1, ems))
}
