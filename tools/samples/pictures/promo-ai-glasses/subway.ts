// In a carriage everybody looks down, but for her.
import { blob, box, fill, glow, ink, oval, place, soft, times } from "../../paint/brush.ts"
import { figure, limb } from "../../paint/figure.ts"
import { WEARER } from "./people.ts"

/** Bent over a lit telephone. */
const bent = (x: number, y: number, size: number, flip: boolean, cloth: string, hair: string) =>
  place(
    { x, y, size, flip },
    fill(blob("-90 60, -40 10, 40 20, 96 90, 112 520!, -120 520!, -116 160"), cloth),
    fill(oval(34, -34, 58, 66), "#d9a98a"),
    fill(blob("-34 10!, -30 -70, 20 -112, 78 -92, 92 -50!, 60 -58, 20 -40, 4 10"), hair),
    ink("-40 120 56, 10 270 50, 92 236 34", cloth),
    fill(oval(110, 226, 24, 20), "#d9a98a"),
    place({ x: 128, y: 186, turn: -24 }, fill(box(-16, -44, 30, 86), "#10161c"), fill(box(-16, -40, 8, 78), "#bfe2ff")),
    glow(110, 150, 150, "#8cc4ff", 0.4),
  )

/**
 * The cord starts at 250, a little above the rail, which is painted before the straps. The handle
 * is an open triangle with its tip at the cord's end and its base 58 lower; without a fill, the
 * carriage shows through it.
 */
const strap = (x: number, y: number) =>
  ink(`${x} 250 9, ${x} ${y} 9`, "#c8d4d8") +
  `<path d="M${x - 34} ${y + 58}L${x} ${y}L${x + 34} ${y + 58}Z" fill="none" stroke="#f2b04c" stroke-width="12" stroke-linejoin="round"/>`

export function subway(): string {
  // The near hand closes at about x 541 - 166 * 1.94 = 219 and y 1008, which is on the pole at x
  // 226. Moving or resizing her means fitting this limb again. The far arm needs no hand, as it
  // ends below the picture.
  const her = figure(WEARER, {
    at: { x: 541, y: 1024, size: 1.94 },
    face: { nod: -11, mouth: "smile", brows: 3 },
    near: { through: limb("-90 62, -196 190, -166 -8"), hand: "closed" },
    far: { through: limb("96 70, 150 260, 150 620"), hand: "hidden" },
  })
  // The frame is painted last. Its stroke is 16 wide, so 8 of it lie inside the edge and hide the
  // rim of the glass, which is set in by 6. The blurred streaks, warm and cold in turn, are the
  // lights that rush past.
  const pane = (x: number, w: number) =>
    fill(box(x + 6, 476, w - 12, 548), ["#12263a", "#1c3c54", "#16303f"]) +
    times(5, i =>
      soft(5, fill(box(x + 10, 560 + i * 88, w - 20, i % 2 ? 5 : 10), i % 2 ? "#7fd8ff" : "#ffd28a", 0.5)),
    ) +
    fill(blob(`${x + w * 0.2} 470!, ${x + w * 0.5} 470!, ${x + w * 0.24} 1030!, ${x} 1030!`), "#e8fbff", 0.07) +
    `<rect x="${x}" y="470" width="${w}" height="560" rx="34" fill="none" stroke="#9fb4ba" stroke-width="16"/>`
  // The pole comes after the bent passengers and before her, so her near hand, the very last mark,
  // lies over it and seems to grip it.
  return [
    fill(box(0, 0, 1080, 1920), ["#30464f", "#5b7880", "#6f8c90", "#46606a"]),
    fill(blob("0 0!, 1080 0!, 900 250!, 180 250!"), ["#22343c", "#3a525b"]),
    fill(blob("440 0!, 640 0!, 590 250!, 490 250!"), "#dff6f4", 0.75),
    glow(540, 140, 420, "#c8fff4", 0.28),
    pane(-130, 400),
    pane(330, 420),
    pane(810, 400),
    fill(box(0, 1090, 1080, 830), ["#2d5a68", "#1c3b48"]),
    ink("0 1092 10, 1080 1092 10", "#a9c4c8"),
    ink("-20 262 16, 1100 262 16", "#d5e0e2"),
    strap(150, 420),
    strap(930, 430),
    bent(130, 930, 1.18, false, "#3f5a78", "#2a2228"),
    bent(968, 900, 1.24, true, "#6a4a66", "#4a3026"),
    ink("226 250 20, 226 1920 24", "#c9d6d8"),
    ink("222 250 5, 222 1920 6", "#ffffff", 0.8),
    glow(520, 760, 440, "#ffe0b0", 0.2),
    her.far,
    her.body,
    her.head,
    her.near,
  ].join("")
}
