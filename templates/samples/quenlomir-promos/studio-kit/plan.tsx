// The mock work that the film edits: its third scene, a sentence with a weekday over five tiles.
import { clamp, hexOf, lerp, mix } from "./kit.tsx"

/** `marker` stands before a weekday where it is written as a numeral; elsewhere weekdays are words. */
export type Week = { marker: string; days: { short: string; full: string }[]; due: string; size: number }

/** The earliest weekday that a sentence names, or -1. */
export function dayOf(text: string, { marker, days }: Week): number {
  // Without a marker a weekday must be a whole word between spaces, so one with a comma attached
  // is not found.
  const words = text.split(" ")
  // Earliest means first in the order of days, not in the sentence: a text that names days 3 and 1
  // gives 1.
  return days.findIndex(({ full }) => (marker ? text.includes(marker + full) : words.includes(full)))
}

/** About where the middle of the weekday stands in the picture: letters are a little over half as wide as they are high. */
export function dayX(text: string, week: Week): number {
  // With no weekday this is empty, and the result falls back to 150, the left edge of the
  // sentence.
  const full = week.days[dayOf(text, week)]?.full ?? ""
  // Steps over the marker, so the position is that of the weekday alone.
  const start = full ? text.indexOf(week.marker + full) + week.marker.length : 0
  // With words, a six-letter day at index 10 and size 100 gives 150 + 13 * 56 = 878. With a marker
  // each character counts as a full size wide.
  return 150 + (start + full.length / 2) * week.size * (week.marker ? 1 : 0.56)
}

type SentenceProps = { text: string; day: number; week: Week; accent: string; glow?: number }

/** The weekday is in the accent colour, and underlined where `glow` is given. */
function Sentence({ text, day, week, accent, glow }: SentenceProps) {
  // A day of -1 gives undefined, which matches no word, so the sentence is drawn without an
  // accent.
  const full = week.days[day]?.full
  const type = { fontSize: week.size, fontWeight: 800 }
  if (!week.marker) {
    // The glow becomes two hex digits behind the accent, which therefore has to be a six-digit hex
    // colour.
    const line =
      glow === undefined
        ? {}
        : { textDecoration: `underline 12px ${accent}${hexOf(255 * glow)}`, textUnderlineOffset: 18 }
    return (
      <text x={150} y={400} fill="#F2F3EF" {...type} style={{ whiteSpace: "pre" }}>
        {text.split(" ").map((word, i) => (
          <tspan key={i}>
            {i ? " " : ""}
            {word === full ? (
              <tspan fill={accent} style={line}>
                {word}
              </tspan>
            ) : (
              word
            )}
          </tspan>
        ))}
      </text>
    )
  }
  const characters = [...text]
  // Counted in whole characters, as in the list above, because indexOf counts UTF-16 units and the
  // two differ after a character that takes two. One character alone is coloured, and the
  // underline steps 124 pixels per character, which fits a size of 124.
  const at = full ? [...text.slice(0, text.indexOf(week.marker + full) + week.marker.length)].length : -1
  return (
    <>
      <text x={150} y={400} fill="#F2F3EF" {...type}>
        {characters.map((character, i) => (
          <tspan key={i} fill={i === at ? accent : undefined}>
            {character}
          </tspan>
        ))}
      </text>
      {glow !== undefined && at >= 0 && (
        <rect x={150 + 124 * at - 6} y={424} width={136} height={12} rx={6} fill={accent} opacity={glow} />
      )}
    </>
  )
}

type PlanProps = {
  text: string
  t: number
  accent: string
  font: string
  title: string
  week: Week
  /** The highlight comes from here. */
  oldDay?: number
  slide?: number
}

/**
 * Tiles are 232 wide with 30 between them. Fractions are welcome: the sliding highlight passes
 * them.
 */
const tileX = (i: number) => 150 + 262 * i

/**
 * With oldDay the highlight travels from that tile to the named one; without it the highlight
 * stands still and small bars grow in the other tiles.
 */
export function PlanFilm({ text, t, accent, font, title, week, oldDay, slide = 1 }: PlanProps) {
  const named = dayOf(text, week)
  const isSliding = oldDay !== undefined
  // While sliding, an unnamed day counts as the first tile, so there is somewhere to land.
  // Otherwise -1 stays and the highlight is left out.
  const day = isSliding ? Math.max(0, named) : named
  const from = Math.max(0, oldDay ?? day)
  const label = (i: number) => week.marker + week.days[i].short
  // The label changes halfway, when the highlight is as near to the new tile as to the old.
  const shown = slide > 0.5 ? day : from
  // From tile 3 to tile 1 at half way, the position is 2 and x is 674.
  const x = tileX(lerp(from, day, slide))
  return (
    <svg
      viewBox="0 0 1600 900"
      width="100%"
      height="100%"
      preserveAspectRatio="xMidYMid slice"
      fontFamily={font}
      style={{ display: "block" }}
    >
      <rect width={1600} height={900} fill={mix("#0B1012", accent, 0.08)} />
      <text x={150} y={170} fontSize={44} fill="#8A9691">
        {title}
      </text>
      <Sentence
        text={text}
        day={named}
        week={week}
        accent={accent}
        glow={isSliding ? 0.5 + 0.5 * Math.abs(Math.sin(4 * t)) : undefined}
      />
      {week.days.map((_, i) => (
        <g key={i}>
          <rect x={tileX(i)} y={520} width={232} height={250} rx={22} fill="#1A2426" stroke="#2C383A" strokeWidth={3} />
          <text x={tileX(i) + 116} y={610} fontSize={48} fontWeight={700} textAnchor="middle" fill="#8A9691">
            {label(i)}
          </text>
          {!isSliding && i !== day && (
            <rect x={tileX(i) + 56} y={680} width={120 * clamp(t / 2 - 0.1 * i)} height={10} rx={5} fill="#2C383A" />
          )}
        </g>
      ))}
      {day >= 0 && (
        <g fill="#0B1012" textAnchor="middle">
          <rect x={x} y={520} width={232} height={250} rx={22} fill={accent} stroke={accent} strokeWidth={3} />
          <text x={x + 116} y={610} fontSize={48} fontWeight={700}>
            {label(shown)}
          </text>
          <text x={x + 116} y={700} fontSize={40} fontWeight={800}>
            {week.due}
          </text>
        </g>
      )}
    </svg>
  )
}
