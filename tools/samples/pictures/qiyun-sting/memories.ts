// The photos of the album, 800 by 800. What matters lies in the middle 600: prints crop the rest.
import { between, blob, box, fill, form, glow, ink, leaf, oval, place, puff, times } from "../../paint/brush.ts"
import { figure, limb } from "../../paint/figure.ts"
import { child, DAD, GIRL, GRANDMA, layers, MUM } from "./people.ts"

const whole = box(0, 0, 800, 800)

/** Three walk home along the water. */
export function beach(): string {
  // The origin is the ground between the feet, so heights are negative. The step sets the stride:
  // 18 puts the feet at 30.6 and -27, and a negative one swaps the legs. What comes in as more is
  // painted last and scales with the walker.
  const walker = (x: number, size: number, colour: string, step: number, more = "") =>
    place(
      { x, y: 640, size },
      ink(`0 -96 26, ${step} -44 18, ${step * 1.7} 0 12`, colour),
      ink(`0 -96 26, ${-step} -44 18, ${-step * 1.5} 0 12`, colour),
      fill(blob("-26 -196!, 26 -196!, 30 -80, -30 -80"), colour),
      fill(oval(0, -224, 25, 28), colour),
      ink("0 -204 15, 0 -186 20", colour),
      more,
    )
  const dress = fill(blob("-24 -180!, 24 -180!, 50 -56!, -50 -56!"), "#3b2c50") + fill(oval(-4, -256, 13), "#3b2c50")
  // The sea starts at 440 and hides the lowest 26 pixels of the sun (392 + 74 = 466). The glints
  // on the water keep to the sun's x of 400, in rows 15 apart. The linked arms at the end are in
  // page coordinates, since they join two walkers of different size, so they don't follow when a
  // walker is moved.
  return [
    fill(whole, ["#5b5f9c", "#c9708c", "#f79a6c", "#ffd28a"]),
    fill(oval(400, 392, 74), "#fff0bc"),
    times(5, i =>
      fill(
        blob(
          `${60 + i * 170} ${120 + (i % 3) * 60}, ${170 + i * 170} ${104 + (i % 3) * 60}, ${250 + i * 170} ${130 + (i % 3) * 60}, ${150 + i * 170} ${144 + (i % 3) * 60}`,
        ),
        "#ffc0a0",
        0.5,
      ),
    ),
    fill(box(0, 440, 800, 180), ["#f49a78", "#8a6a9c", "#5a5a94"]),
    times(11, i =>
      ink(
        `${400 - 70 + between(-30, 30)} ${452 + i * 15} 2, ${400 + between(-20, 20)} ${452 + i * 15} ${5 + i * 0.5}, ${400 + 80 + between(-30, 50)} ${452 + i * 15} 2`,
        "#fff0bc",
        0.8,
      ),
    ),
    fill(blob("-20 600!, 200 586, 460 612, 820 580!, 820 820!, -20 820!"), ["#d99a78", "#a86a68"]),
    ink("-20 604 3, 200 590 9, 460 616 7, 820 584 9", "#fff4dc", 0.9),
    times(3, i => ink(`${300 + i * 86} 646 10, ${250 + i * 74} 720 20, ${210 + i * 66} 790 6`, "#6c4560", 0.4)),
    walker(306, 0.92, "#3b2c50", 18, dress),
    walker(392, 0.6, "#4a2c4c", 15),
    walker(480, 1, "#33284a", -18),
    ink("322 506 8, 352 552 8, 384 556 7", "#3b2c50"),
    ink("398 556 7, 432 552 8, 464 496 9", "#33284a"),
  ].join("")
}

/** The moment before the candles are blown out. */
export function cake(): string {
  const girl = child(GIRL, {
    at: { x: 384, y: 470, size: 1.12 },
    face: { eyes: "laughing", mouth: "laugh", nod: 6, brows: 4 },
    near: { through: limb("-74 60, -124 190, -60 262"), hand: "hidden" },
    far: { through: limb("76 60, 140 180, 110 260"), hand: "hidden" },
  })
  // Five candles stand 70 apart, from x 262 to 542. Each reaches down to 614, ten pixels below the
  // upper edge of the icing, so it has to be painted after the icing to seem to stand on it.
  const candle = (i: number) => {
    const x = 262 + i * 70
    return (
      fill(box(x - 7, 548, 14, 66), i % 2 ? "#7fd0e8" : "#ff9ab0") +
      fill(leaf(x, 546, 40, -90, 18), "#ffd24a") +
      fill(leaf(x, 542, 22, -90, 9), "#fffbe0")
    )
  }
  const balloon = (x: number, y: number, colour: string) =>
    ink(`${x} ${y + 70} 2, ${x + 14} ${y + 190} 2, ${x - 6} ${y + 320} 2`, "#fff", 0.6) +
    fill(oval(x, y, 58, 70), colour) +
    fill(oval(x - 20, y - 26, 11, 17), "#fff", 0.55)
  // The balloons are behind the girl. The glow comes after her, so that the candlelight falls on
  // her, and before the table and the cake, which cover the lower part of her.
  return [
    fill(whole, ["#5a8fc0", "#9cc6e0"]),
    balloon(110, 190, "#ff8a7a"),
    balloon(214, 96, "#ffd05a"),
    balloon(690, 150, "#7adcc0"),
    balloon(600, 66, "#b79af0"),
    layers(girl),
    glow(400, 540, 330, "#ffd98a", 0.5),
    fill(box(0, 730, 800, 70), "#fff6e6"),
    form(box(186, 612, 428, 150), "#fff2dc", ink("186 690 26, 614 690 26", "#ff9ab0")),
    fill(
      blob(
        "186 604!, 614 604!, 614 648, 580 676, 548 646, 512 640, 478 682, 440 648, 400 640, 364 676, 330 646, 290 640, 256 684, 222 650, 186 644",
      ),
      "#ff8aa4",
    ),
    times(5, candle),
  ].join("")
}

/** The cat has found the sun. */
export function cat(): string {
  const fur = "#f0a050"
  const stripe = (points: string) => ink(points, "#c8702c", 0.9)
  // One ear serves for both sides: flip mirrors it about the middle of the head, which is why its
  // points are given from x 0.
  const ear = (flip: boolean) =>
    place(
      { x: 0, y: 0, flip },
      fill(blob("26 -74!, 92 -140!, 106 -34!"), fur),
      fill(blob("48 -76!, 86 -118!, 92 -50!"), "#ffc4a8"),
    )
  // Built around its own middle and placed as a whole. The ears come first, so the face covers
  // their roots. The stripes are marks on the face, while the whiskers are painted outside it,
  // because they reach to 130 and the cheeks end at 116.
  const head = place(
    { x: 330, y: 420, size: 1.12 },
    ear(false),
    ear(true),
    form(
      blob("0 -92, 82 -70, 116 0, 84 66, 0 88, -84 66, -116 0, -82 -70"),
      fur,
      fill(oval(0, 62, 66, 48), "#fff3e0"),
      ...[
        "-20 -96 6, -16 -54 14",
        "20 -96 6, 16 -54 14",
        "0 -100 6, 0 -44 14",
        "-120 0 4, -80 6 12",
        "120 0 4, 80 6 12",
      ].map(stripe),
    ),
    ...[-46, 46].map(x => ink(`${x - 24} -4 2, ${x - 8} 10 8, ${x + 8} 10 8, ${x + 24} -4 2`, "#4a2a24")),
    fill(blob("-13 24!, 13 24!, 0 40"), "#e0686a"),
    ink("0 38 3, -10 54 5, -28 50 2", "#4a2a24"),
    ink("0 38 3, 10 54 5, 28 50 2", "#4a2a24"),
    ...[-1, 1].flatMap(side =>
      [0, 14].map(dy => ink(`${side * 56} ${36 + dy} 2, ${side * 130} ${26 + dy * 2} 1`, "#fff", 0.9)),
    ),
  )
  // The view comes first, then the window frame, the curtain and the sill, which covers the foot
  // of the frame. The tail is painted before the body and the paws before the head, so each joint
  // is hidden by the next part. The pale beam comes last and lies over the cat and the plant
  // alike.
  return [
    fill(whole, ["#8cc8ec", "#d4eef8"]),
    fill(puff(180, 250, 130, 44, 7), "#fff", 0.9),
    fill(puff(610, 150, 110, 38, 7), "#fff", 0.9),
    fill(blob("-20 460!, 160 390, 360 440, 560 380, 820 450!, 820 700!, -20 700!"), ["#8cc07c", "#5f9c68"]),
    fill(box(384, 0, 26, 620), "#fff8ec"),
    fill(box(0, 0, 800, 26), "#fff8ec"),
    fill(blob("-20 0!, 130 0!, 110 260, 60 420, 30 620!, -20 620!"), ["#f7d8b0", "#e8b888"]),
    times(3, i => ink(`${20 + i * 34} 0 3, ${14 + i * 26} 300 8, ${4 + i * 10} 600 3`, "#c99668", 0.6)),
    fill(box(0, 600, 800, 200), ["#fff4e0", "#e8cfa8"]),
    fill(oval(440, 624, 290, 26), "#b08a68", 0.45),
    ink("640 590 50, 720 560 46, 730 480 40, 690 450 26", fur),
    form(
      blob("250 610!, 250 480, 330 420, 470 400, 610 450, 670 550, 650 624!, 300 630"),
      fur,
      fill(oval(340, 600, 90, 60), "#fff3e0"),
      ...["470 400 8, 480 470 22", "540 410 8, 546 490 22", "610 440 8, 606 520 22"].map(stripe),
    ),
    ink("280 612 44, 250 618 46, 220 620 40", "#fff3e0"),
    ink("390 618 44, 360 622 46, 336 624 40", "#fff3e0"),
    head,
    form(blob("628 330!, 772 330!, 752 440!, 648 440!"), "#e2785c"),
    ...[-130, -105, -80, -55, -150].map((turn, i) =>
      fill(leaf(700, 336, 150 + (i % 2) * 34, turn, 44), i % 2 ? "#4f9a6a" : "#70b47c"),
    ),
    fill(blob("0 0!, 360 0!, 640 800!, 200 800!"), "#fff6c8", 0.16),
  ].join("")
}

/** Arm's length, above the lake. */
export function summit(): string {
  const mum = figure(MUM, {
    at: { x: 250, y: 500, size: 1.12 },
    face: { eyes: "laughing", mouth: "laugh", nod: 5, brows: 4 },
    near: { through: limb("-74 66, -120 200, -60 330"), hand: "hidden" },
    far: { through: limb("70 60, 120 190, 110 330"), hand: "hidden" },
  })
  // Mirrored by flip, the near arm reaches out to the right: 300 * 1.16 = 348 pixels from 540,
  // past the picture's edge at 800. That makes it the arm that seems to hold the camera.
  const dad = figure(DAD, {
    at: { x: 540, y: 486, size: 1.16, flip: true },
    face: { eyes: "open", mouth: "laugh", nod: 4, brows: 3 },
    near: { through: limb("-78 66, -190 150, -300 110"), hand: "hidden" },
    far: { through: limb("70 60, 120 190, 110 330"), hand: "hidden" },
  })
  // Each snow cap starts at the point of a peak in the ridge (330 130, 120 210 and 590 190), so a
  // peak can't be moved alone. The lake hides the foot of the mountains, and the meadow the near
  // shore. The father is painted first, so the mother is in front where they overlap.
  return [
    fill(whole, ["#5fb0e4", "#c8ecf6"]),
    fill(puff(640, 120, 120, 40, 8), "#fff", 0.95),
    fill(puff(130, 90, 90, 30, 7), "#fff", 0.9),
    fill(blob("-20 420!, 120 210!, 210 300!, 330 130!, 470 310!, 590 190!, 820 420!, 820 560!, -20 560!"), [
      "#7c98c4",
      "#a8c4d8",
    ]),
    ...[
      "330 130!, 372 188!, 344 206!, 330 182!, 304 216!, 276 204!",
      "120 210!, 154 248!, 126 262!, 96 254!",
      "590 190!, 640 230!, 604 248!, 566 236!, 548 222!",
    ].map(snow => fill(blob(snow), "#fff")),
    fill(box(0, 470, 800, 130), ["#4a9cc0", "#7cc8d4"]),
    fill(blob("-20 540!, 200 510, 420 560, 820 520!, 820 820!, -20 820!"), ["#7cb46c", "#4f8c5c"]),
    layers(dad),
    layers(mum),
  ].join("")
}

/** The lamp in the tent, and all those stars. */
export function camp(): string {
  // Three tiers, each 56 lower than the last and 16 wider to each side: 44, 60, 76. A lower tier
  // is painted over the one above it. The last ends at 8, just below the pine's own y.
  const pine = (x: number, y: number, size: number) =>
    place(
      { x, y, size },
      ...[0, 1, 2].map(i =>
        fill(
          blob(`0 ${-210 + i * 56}!, ${44 + i * 16} ${-104 + i * 56}!, ${-44 - i * 16} ${-104 + i * 56}!`),
          i ? "#1c3c4c" : "#24485a",
        ),
      ),
    )
  // The stars are scattered down to y 380, so the ridge, whose highest peak is at 290, has to come
  // after them. The pines come before the ground, which covers the feet that reach below its edge.
  // In the tent the pale opening is painted first and the head and body over it, so that somebody
  // sits dark against the lamp.
  return [
    fill(whole, ["#141c48", "#3a3f80", "#8a6aa4", "#f0a890"]),
    times(70, () => fill(oval(between(0, 800), between(0, 380), between(1.4, 4)), "#fff8e0", between(0.4, 1))),
    fill(blob("634 100!, 584 108, 562 152, 584 196, 632 200, 664 172!, 622 168, 608 134"), "#fff4d0"),
    fill(blob("-20 470!, 150 330!, 280 430!, 440 290!, 620 440!, 720 380!, 820 460!, 820 620!, -20 620!"), [
      "#4a4a84",
      "#6a5a8c",
    ]),
    times(9, i => pine(20 + i * 96, 560 + (i % 3) * 14, 0.75 + (i % 2) * 0.3)),
    fill(blob("-20 580!, 260 552, 560 572, 820 550!, 820 820!, -20 820!"), ["#2c4a50", "#16303c"]),
    fill(oval(400, 690, 330, 60), "#f8b860", 0.3),
    form(
      blob("400 380!, 640 690!, 160 690!"),
      ["#ffd880", "#f79a4c"],
      fill(blob("400 380!, 640 690!, 500 690!"), "#e07a40", 0.7),
    ),
    fill(blob("392 440!, 454 690!, 300 690!"), "#fff2c0"),
    fill(oval(372, 640, 20), "#7a4a44"),
    ink("372 660 40, 368 690 50", "#7a4a44"),
    ink("400 376 7, 392 440 4", "#7a4030"),
    ink("640 690 3, 720 726 3", "#ffe0a0"),
    ink("160 690 3, 80 726 3", "#ffe0a0"),
  ].join("")
}

/** It flies! */
export function kite(): string {
  // The string, the kite and its tail are placed separately in page coordinates, so they have to
  // be moved together. The string starts at 352 472, where the raised hand ends: 296 + 54 * 1.1 =
  // 355 and 640 - 152 * 1.1 = 473. The kite is a red diamond with two opposite quarters painted
  // over in yellow, and all of it turns by 28 degrees. The flowers are painted before the child,
  // who stands in front of them.
  return [
    fill(whole, ["#58b4ec", "#bfe8f8", "#fdf4d8"]),
    fill(puff(150, 250, 130, 44, 8), "#fff", 0.95),
    fill(puff(620, 380, 150, 46, 8), "#fff", 0.95),
    fill(blob("-20 560!, 220 500, 480 560, 820 480!, 820 820!, -20 820!"), ["#9ccc6c", "#5fa45c"]),
    fill(blob("-20 660!, 260 600, 560 640, 820 700!, 820 820!, -20 820!"), ["#7cb85c", "#4a8c50"]),
    times(26, () =>
      place(
        { x: between(0, 800), y: between(690, 790) },
        fill(oval(0, 0, between(5, 10)), ["#fff", "#ffd24a", "#ff8a7a"][Math.floor(between(0, 3))]),
      ),
    ),
    ink("352 472 2.5, 450 380 2.5, 560 206 2.5", "#fff", 0.95),
    place(
      { x: 574, y: 180, turn: 28 },
      fill(blob("0 -112!, 78 0!, 0 112!, -78 0!"), "#ff6f5c"),
      fill(blob("0 -112!, 78 0!, 0 0!"), "#ffd24a"),
      fill(blob("0 112!, -78 0!, 0 0!"), "#ffd24a"),
    ),
    ink("530 272 7, 470 300 9, 506 350 9, 446 384 4", "#ff6f5c"),
    place(
      { x: 296, y: 640, size: 1.1 },
      ink("-8 -70 26, -44 -30 22, -76 -40 18", "#3f618c"),
      ink("6 -70 26, 28 -30 22, 20 10 18", "#3f618c"),
      form(
        blob("-32 -164!, 30 -164!, 38 -60, -36 -60"),
        "#f7c04a",
        ink("-50 -130 9, 50 -130 9", "#fff3d6"),
        ink("-50 -100 9, 50 -100 9", "#fff3d6"),
      ),
      ink("24 -152 18, 46 -150 16, 54 -152 14", "#f7c04a"),
      ink("-24 -150 18, -58 -130 16, -84 -146 12", "#f7c04a"),
      fill(oval(0, -204, 42, 44), "#f9d4b4"),
      fill(blob("-44 -200, -40 -244, 4 -258, 44 -236, 42 -214!, 6 -226, -18 -204!, -30 -186"), "#3b2a2a"),
      fill(oval(-56, -206, 18, 24), "#3b2a2a"),
      ink("10 -202 1, 15 -207 3, 21 -203 1", "#4a2a24"),
      ink("14 -184 1, 24 -179 5, 32 -187 1", "#c4534c"),
      fill(oval(4, -188, 8, 6), "#ec7f72", 0.5),
    ),
  ].join("")
}

/** Her noodles. */
export function noodles(): string {
  // The steps differ along a strand (15, 17 and 13 pixels per strand), and the points are shifted
  // by chance, so the noodles don't run parallel.
  const strand = (i: number) =>
    ink(
      `${250 + between(0, 40)} ${330 + i * 15} 8, ${380 + between(-20, 20)} ${300 + i * 17 + between(-20, 20)} 10, ${520 + between(-20, 30)} ${340 + i * 13} 8`,
      i % 2 ? "#ffe09a" : "#f4c468",
    )
  // The bowl is four discs on one centre, each smaller than the last: 300, 282, 262 and 240. What
  // stays visible of the first three is a white, a blue and a white ring. The noodles are marks on
  // the broth, and the egg and the leaves lie over them. The onion rings are written as bare paths
  // with a stroke and no fill, so the broth shows through the middle.
  return [
    fill(whole, ["#c98a5c", "#a8683f"]),
    times(5, i => ink(`${-20} ${80 + i * 160} 3, 400 ${90 + i * 160} 5, 820 ${76 + i * 160} 3`, "#8a5030", 0.6)),
    fill(oval(420, 430, 306, 300), "#5a3020", 0.4),
    fill(oval(400, 404, 300), "#f6f8fa"),
    fill(oval(400, 404, 282), "#4a8cc0"),
    fill(oval(400, 404, 262), "#f6f8fa"),
    form(
      oval(400, 404, 240),
      ["#e8964a", "#c86c30"],
      times(15, strand),
      ...[
        [300, 290],
        [520, 530],
        [560, 470],
        [280, 500],
      ].map(([x, y]) => fill(oval(x, y, 12), "#ffd890", 0.7)),
    ),
    fill(oval(300, 450, 82, 72), "#fffaf0"),
    fill(oval(296, 446, 38), "#ffb52e"),
    fill(oval(286, 434, 10), "#fff0b0"),
    ...[
      [470, 300, 20],
      [520, 340, 60],
      [440, 350, -20],
    ].map(
      ([x, y, turn]) => fill(leaf(x, y, 120, turn, 46), "#4f9a4c") + fill(leaf(x, y, 90, turn + 30, 34), "#78bc60"),
    ),
    times(16, () =>
      place(
        { x: between(380, 560), y: between(420, 560) },
        `<path d="${oval(0, 0, 10)}" fill="none" stroke="#6cb458" stroke-width="6"/>`,
      ),
    ),
    ink("560 820 12, 800 420 20", "#5a2c1c"),
    ink("620 830 12, 840 440 20", "#5a2c1c"),
  ].join("")
}

/** Two of them love the same story. */
export function story(): string {
  const grandma = figure(GRANDMA, {
    at: { x: 262, y: 420, size: 1.16 },
    face: { eyes: "closed", mouth: "smile", nod: 10, brows: 4 },
    near: { through: limb("-76 66, -110 210, 60 282"), hand: "hidden" },
    far: { through: limb("74 60, 150 190, 180 260"), hand: "hidden" },
  })
  const girl = child(GIRL, {
    at: { x: 520, y: 540, size: 0.86, flip: true },
    face: { eyes: "open", mouth: "laugh", nod: 6, brows: 3 },
    near: { through: limb("-70 60, -110 170, 0 190"), hand: "hidden" },
    far: { through: limb("70 60, 120 150, 130 200"), hand: "hidden" },
  })
  // The two readers come after the sofa, and the blanket and the book after both, so the book lies
  // in front of them. Its pages mirror each other about x 390: 196 and 584, 300 and 480, 180 and
  // 600. Keep that sum of 780 when you change a page, or the book goes lopsided. The lines of text
  // rise to the right, as the page does.
  return [
    fill(whole, ["#3f5a78", "#6a7a94"]),
    fill(oval(640, 150, 250), "#ffd890", 0.25),
    fill(oval(640, 150, 150), "#ffd890", 0.35),
    ink("640 200 10, 640 420 12", "#7a5a44"),
    fill(blob("560 210!, 590 80!, 690 80!, 720 210!"), ["#fff0c0", "#ffd07a"]),
    fill(blob("-20 820!, -20 360, 60 300, 740 300, 820 360, 820 820!"), ["#d8745c", "#b0503f"]),
    layers(grandma),
    layers(girl),
    fill(blob("180 640!, 390 690!, 600 640!, 620 800!, 390 830!, 160 800!"), "#7adcc0"),
    fill(blob("196 626!, 300 632, 390 680!, 390 810!, 290 770, 180 780!"), "#fffaf0"),
    fill(blob("584 626!, 480 632, 390 680!, 390 810!, 490 770, 600 780!"), "#fff2dc"),
    fill(oval(290, 710, 40), "#ffd24a"),
    times(3, i => ink(`440 ${700 + i * 24} 5, 560 ${684 + i * 24} 5`, "#b8a898")),
  ].join("")
}
