// From the lectern: a hall that looks up.
import { blob, box, fill, glow, ink, place, soft, times } from "../../paint/brush.ts"
import { listener } from "./people.ts"

/** Back to front: how many sit in the row, how high their heads are, and how large. */
const ROWS = [
  [13, 930, 0.44],
  [11, 990, 0.54],
  [9, 1068, 0.68],
  [7, 1172, 0.88],
  [5, 1318, 1.2],
] as const

export function stage(): string {
  const beam = (x: number, to: number) =>
    soft(24, fill(blob(`${x - 14} 120!, ${x + 14} 120!, ${to + 190} 1240!, ${to - 190} 1240!`), "#cfe8ff", 0.11))
  const row = ([count, y, size]: (typeof ROWS)[number], r: number) =>
    times(count, i =>
      place(
        {
          x: 540 + (i - (count - 1) / 2) * 226 * size + (r % 2 ? 10 : -8),
          y: y + ((i * 7 + r * 3) % 5) * 4 * size,
          size,
        },
        listener(i * 5 + r * 3 + (i % 2)),
      ),
    ) + fill(box(0, y + 70 * size, 1080, 1920), ["rgba(16,22,52,0)", `rgba(16,22,52,${0.34 - r * 0.07})`])
  return [
    fill(box(0, 0, 1080, 1920), ["#0e1432", "#1c2450", "#34386e", "#20244a"]),
    // The back wall and a gallery.
    fill(box(0, 560, 1080, 420), ["#2c3266", "#40467e"]),
    fill(box(0, 600, 1080, 40), "#1c2250"),
    ...[200, 400, 680, 880].map(x => glow(x, 130, 150, "#e8f4ff", 0.9) + beam(x, 540 + (x - 540) * 1.3)),
    fill(box(0, 84, 1080, 22), "#0a0e22"),
    ...[200, 400, 680, 880].map(x => fill(box(x - 34, 96, 68, 46), "#0a0e22")),
    ...ROWS.map(row),
    // The edge of the stage and the lectern with its microphone.
    fill(blob("0 1560!, 1080 1560!, 1080 1920!, 0 1920!"), ["#7a4a3c", "#3c2228"]),
    ink("-10 1562 12, 1090 1562 12", "#f0b078"),
    fill(blob("250 1650!, 830 1650!, 900 1920!, 180 1920!"), ["#c88a5c", "#7a4a38"]),
    ink("250 1652 14, 830 1652 14", "#ffd29a"),
    ink("700 1700 12, 690 1560 12, 640 1480 12", "#1a1c2a"),
    ink("640 1486 40, 612 1440 44", "#2a2e40"),
    ink("632 1470 6, 606 1428 8", "#8a92a8"),
  ].join("")
}
