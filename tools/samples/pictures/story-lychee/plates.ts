// The plates, in the order of the film.
import {
  between,
  blob,
  box,
  dry,
  fill,
  form,
  glow,
  ink,
  leaf,
  oneOf,
  oval,
  type Placing,
  place,
  soft,
  times,
} from "../../paint/brush.ts"
import { figure, limb, whole } from "../../paint/figure.ts"
import { gouache, hill, lampOver, shadow, sheet, sky, smoke } from "../../paint/landscape.ts"
import { bunch, CLERK, EXILE, GRAFTER, LADY, lychee, rider } from "./people.ts"

/**
 * `pine` reads the first three by index, so the list must keep at least three entries and their
 * order shows there. `tree` picks from all four at random.
 */
const LEAVES = ["#3f7a40", "#5c9448", "#2f5c38", "#7aa850"]
/**
 * The common daylight, built anew at each call. Plates call it after their painting so that it
 * falls on everything; where there is a `shade`, that comes later still, or the light would wash
 * over the dark patch made for the writing.
 */
const DAY = () => lampOver(1300, 200, "#b4a8b4", 1.2, ["#fff8e4", "#fff0d4"])

/** Where light writing stands on a bright picture: a soft shade over the finished plate. */
const shade = (x: number, y: number, rx: number, ry: number, colour: string, strength = 0.66) =>
  soft(80, fill(oval(x, y, rx, ry), colour, strength))

/** A hall with a curved roof, standing on the origin, 300 wide. */
function hall(at: Placing, wall = "#a8382c", roof = "#3c4a50", lit = false): string {
  // Pillars stand 40 apart and are 12 wide, so the first ends at -114 and the next begins at -86;
  // a lit window from -108 to -88 fits that gap. Seven pillars leave six windows. The roof follows
  // the wall and hides the pillar tops, and its 13 tile lines spread from 18 apart at the ridge to
  // 23 at the eaves.
  return place(
    at,
    fill(box(-150, -26, 300, 26), "#c8b89c"),
    fill(box(-130, -120, 260, 96), "#6a2a24"),
    times(7, i => fill(box(-126 + i * 40, -120, 12, 96), wall)),
    lit ? times(6, i => fill(box(-108 + i * 40, -100, 20, 60), "#ffd08a")) : "",
    fill(blob("-196 -112!, -160 -132, -120 -186!, 120 -186!, 160 -132, 196 -112!, 120 -122, -120 -122"), roof),
    times(13, i => ink(`${-108 + i * 18} -184 2, ${-138 + i * 23} -124 3`, "#1e282c", 0.6)),
    ink("-124 -188 9, 124 -188 9", "#5c6a70"),
    fill(leaf(-122, -188, 26, -130, 12), "#5c6a70") + fill(leaf(122, -188, 26, -50, 12), "#5c6a70"),
  )
}

/** Somebody small on a hill, for the crowd and the fields. */
const walker = (x: number, y: number, size: number, cloth: string) =>
  place(
    { x, y, size },
    fill(blob("-14 -58!, 14 -58!, 22 0!, -22 0!"), cloth),
    fill(oval(0, -70, 10, 11), "#e8b488"),
    fill(blob("-24 -74!, 0 -94!, 24 -74!"), "#d0aa60"),
  )

/** The rider keeps to the left: a translation stands between him and the verse. The palace is where he is going. */
export const dust = () =>
  sheet(
    sky(["#8a5a54", "#d88a5c", "#f6c88a"], 560, "#f6b488"),
    glow(420, 420, 620, "#ffd08a", 0.8),
    hill("0 520, 400 420, 860 520, 1300 400, 1920 500", ["#a87060", "#c08a6c"]),
    hill("0 660, 600 620, 1200 660, 1920 600", ["#b8804c", "#8a5a38"], 60, 640, 60, ["#7a5a3c", "#94703e"]),
    gouache(
      hall({ x: 1000, y: 762, size: 0.44 }),
      hall({ x: 1260, y: 762, size: 0.44 }),
      hall({ x: 1130, y: 770, size: 0.74 }, "#b83c30", "#33484c", true),
    ),
    smoke(160, 800, -500, -160, 420, "#c8684c"),
    smoke(300, 860, -700, -60, 380, "#d88a64"),
    shadow(420, 955, 270, 20),
    rider({ x: 400, y: 958, size: 1.05 }),
    smoke(170, 940, -420, -90, 240, "#e0a078"),
    gouache(fill(blob("-20 1100!, -20 1000, 600 960, 1300 980, 1940 950!, 1940 1100!"), ["#a86a44", "#6a4028"])),
    lampOver(700, 520, "#a8788a", 1.1),
  )

/**
 * The seven fruits of the bunch use each place in its position table once; an eighth would start a
 * second round 76 lower. At size 1.6 the lowest fruit ends near y 690, clear of the table edge at
 * about 800, so the bunch hangs while the three loose fruits lie on the wood.
 */
export const fruit = () =>
  sheet(
    gouache(fill(box(-20, -20, 1960, 1120), ["#5c3a34", "#3a2420"])),
    soft(50, fill(oval(960, 520, 760, 420), "#8a5040", 0.6)),
    gouache(
      form(
        blob("-20 860!, 500 800, 1400 810, 1940 850!, 1940 1100!, -20 1100!"),
        ["#8a5a38", "#5a3822"],
        times(14, i => ink(`0 ${850 + i * 18} 2, 1920 ${840 + i * 19} 3`, "#3a2414", 0.4)),
      ),
    ),
    shadow(1000, 880, 480, 40),
    bunch({ x: 980, y: 250, size: 1.6 }, 7),
    lychee({ x: 560, y: 800, size: 1.5 }),
    lychee({ x: 1430, y: 830, size: 1.4 }),
    lychee({ x: 1570, y: 790, size: 1.2 }),
    lampOver(1000, 420, "#84606c", 0.8),
  )

/**
 * Wall and roof are picked anew for each house, which keeps the many roofs from looking stamped.
 * The palace in `capital` calls `hall` directly and so has fixed colours that stand out.
 */
const city = (x: number, y: number, size: number, lit = false) =>
  hall({ x, y, size }, oneOf(["#a8382c", "#94402c", "#b04a34"]), oneOf(["#3c4a50", "#4a565a"]), lit)

/**
 * Painted from far to near: the rows of roofs, the avenue with the palace, five large halls, and
 * the street with its walkers. The shade for the writing comes after the daylight, so that the
 * light can't brighten it again.
 */
export const capital = () =>
  sheet(
    sky(["#7a88a8", "#e0b088", "#ffdc9c"], 460, "#ffe4c0"),
    glow(1340, 300, 620, "#ffd890", 0.8),
    hill("0 380, 500 300, 1000 370, 1500 290, 1920 340", ["#9a94a8", "#b8a498"]),
    gouache(fill(box(-20, 420, 1960, 700), ["#b09878", "#8a7258"])),
    gouache(
      times(70, i => {
        // Seventy houses make five rows of 14, numbered 0 to 4. Higher rows are nearer and are
        // painted later, so their roofs overlap those behind.
        const row = Math.floor(i / 14)
        // House 17 is the fourth of row 1: x is 3 * 150 - 40 + 70 = 480, give or take 16, y is 542
        // and the size 0.43. The shift of 70 in odd rows is about half a step, which puts roofs
        // before the gaps of the row behind.
        return city((i % 14) * 150 - 40 + (row % 2) * 70 + between(-16, 16), 480 + row * 62, 0.36 + row * 0.07)
      }),
    ),
    gouache(
      fill(blob("1100 800!, 1160 500!, 1240 500!, 1330 800!"), "#d8c09a"),
      hall({ x: 1200, y: 520, size: 1.2 }, "#b83c30", "#2f4a50"),
      ...[0, 1, 2, 3, 4].map(i => city(i * 480 - 60, 900, 1.3)),
    ),
    gouache(fill(box(-20, 930, 1960, 170), ["#a08868", "#6a543c"])),
    times(22, () =>
      walker(
        between(300, 1800),
        between(960, 1040),
        between(0.8, 1.2),
        oneOf(["#4f8078", "#b8404a", "#c89a4c", "#5a5a80"]),
      ),
    ),
    DAY(),
    shade(420, 300, 560, 230, "#2c2028", 0.78),
  )

/** The clerk at his desk, by lamplight; the left side is left free. */
export function desk(): string {
  // `figure` gives the parts separately, so that the desk can go between them. Mirrored and
  // scaled, the near hand's last point 170 250 lands at 1240 - 204 = 1036 and 420 + 300 = 720,
  // where the writing brush is painted. If the clerk moves, the brush must be moved by hand.
  const clerk = figure(CLERK, {
    at: { x: 1240, y: 420, size: 1.2, flip: true },
    face: { eyes: "lowered", mouth: "still", brows: 8, nod: 10 },
    near: { through: limb("-44 66, 30 230, 170 250"), hand: "closed", bend: 20 },
    far: { through: limb("54 60, 140 210, 230 230"), hand: "open", bend: 0 },
  })
  // The roll is one thick stroke of fixed length, and the pale end covers its right tip. Only the
  // colour of the roll varies.
  const scroll = (x: number, y: number, colour: string) =>
    ink(`${x} ${y} 36, ${x + 150} ${y - 6} 36`, colour) + fill(oval(x + 154, y - 6, 12, 18), "#f2e6cc")
  // Far arm, body and head come before the desk, which hides the lower body; paper and ink stone
  // follow, and then the near arm, so the hand lies over the page. On the shelves, `i / 2.8`
  // spreads 14 scrolls over rows 0 to 4, one row to each board: scroll 13 gives 4.64, hence row 4
  // and y 526, just above the board at 540.
  return sheet(
    gouache(
      fill(box(-20, -20, 1960, 1120), ["#5a4234", "#3a2a22"]),
      times(13, i => ink(`${i * 160} 0 9, ${i * 160} 760 9`, "#2a1c16", 0.6)),
    ),
    gouache(
      fill(box(1500, 120, 330, 520), "#4a3020"),
      times(5, i => fill(box(1512, 140 + i * 100, 306, 12), "#7a5434")),
    ),
    gouache(
      times(14, i =>
        scroll(1530 + (i % 2) * 130, 126 + Math.floor(i / 2.8) * 100, oneOf(["#d8c49a", "#b89a68", "#8a6a4c"])),
      ),
    ),
    clerk.far,
    clerk.body,
    clerk.head,
    gouache(
      form(
        blob("560 770!, 1900 760!, 1960 1100!, 480 1100!"),
        ["#8a5a36", "#5a3620"],
        times(12, i => ink(`560 ${790 + i * 24} 2, 1900 ${786 + i * 25} 3`, "#3a2212", 0.4)),
      ),
    ),
    gouache(
      fill(blob("880 800!, 1250 790!, 1280 880!, 860 892!"), "#f2e6cc"),
      times(9, i => ink(`${910 + i * 36} 806 4, ${904 + i * 37} 874 4`, "#3a2a24", 0.7)),
    ),
    gouache(
      scroll(1340, 830, "#d8c49a"),
      scroll(1560, 880, "#b89a68"),
      fill(oval(760, 836, 62, 24), "#2a2226") + fill(oval(760, 830, 44, 14), "#100c0e"),
    ),
    clerk.near,
    ink("1050 700 7, 1022 800 6, 1016 826 2", "#2a1c16"),
    gouache(
      ink("660 790 16, 660 690 12", "#8a6a34"),
      fill(oval(660, 792, 46, 14), "#8a6a34"),
      fill(oval(660, 686, 30, 12), "#c89a4c"),
    ),
    fill(blob("660 630!, 674 664, 660 684, 646 664"), "#fff0c0"),
    glow(660, 656, 360, "#ffb860", 0.9),
    lampOver(860, 640, "#5a4650", 0.72),
  )
}

/** South at (1262, 792), capital at (700, 214), on old paper. */
export function map(): string {
  // `x y` is the middle of the foot and `s` half the width. All offsets are multiples of `s`, so a
  // peak keeps its form at any size, but the pen widths don't scale with it. The fill is partly
  // transparent and lets the paper through.
  const peak = (x: number, y: number, s: number) =>
    fill(
      blob(
        `${x - s} ${y}!, ${x - s * 0.3} ${y - s * 0.9}, ${x} ${y - s * 1.1}, ${x + s * 0.4} ${y - s * 0.6}, ${x + s} ${y}!`,
      ),
      "#a8946c",
      0.65,
    ) +
    ink(`${x - s} ${y} 3, ${x - s * 0.2} ${y - s} 5, ${x + s} ${y} 3`, "#5c4a34", 0.8) +
    ink(`${x} ${y - s} 2, ${x + s * 0.2} ${y - s * 0.4} 4`, "#5c4a34", 0.6)
  // The loop that draws these counts to 14, the length of the list: a shorter list would fail on a
  // missing pair, and a fifteenth pair would stay undrawn until the count is raised. Each pair
  // becomes three peaks, the middle one of size 34 and one of size 26 on either side, 44 away and
  // 10 lower.
  const ranges = [
    [420, 420],
    [560, 330],
    [850, 520],
    [900, 640],
    [1000, 620],
    [1330, 620],
    [1420, 560],
    [760, 720],
    [600, 620],
    [460, 700],
    [1080, 330],
    [1240, 300],
    [500, 200],
    [880, 180],
  ]
  // The lighter stroke follows the same course at width 2. The pattern catches the last number of
  // each point, the one before a comma or the end, so "140 190 5, 420 260 7" becomes "140 190 2,
  // 420 260 2". Widths must be whole numbers with no space after them; 7.5 would be left as it is.
  const river = (points: string) =>
    ink(points, "#6f9aa4", 0.9) + ink(points.replace(/ (\d+)(?=,|$)/g, " 2"), "#d8e4dc", 0.7)
  // The sea is laid before the rivers, so their mouths stay visible, and the mountains come over
  // the rivers. Frame and paper folds go over all the drawing, followed by the light and the dark
  // patch for the writing. The third river starts at 1262 800, right by the southern place, so a
  // change to that place concerns the river too.
  return sheet(
    gouache(fill(box(-20, -20, 1960, 1120), ["#dcc698", "#cbb07c"])),
    dry(
      30,
      times(22, () =>
        fill(
          oval(between(0, 1920), between(0, 1080), between(60, 260), between(30, 120)),
          oneOf(["#a8864c", "#ecdcb4"]),
          0.35,
        ),
      ),
    ),
    gouache(
      form(
        blob(
          "1940 120!, 1700 200, 1640 340, 1700 470, 1620 620, 1560 760, 1420 850, 1300 900, 1120 930, 980 1010, 900 1110!, 1960 1110!",
        ),
        ["#a8bcb0", "#88a4a0"],
        times(46, () => {
          // This range is larger than the sea, and a point such as 1000 200 is on land. The
          // ripples are therefore given to `form` as details of the sea's outline and not laid
          // loose on the sheet.
          const [x, y] = [between(1000, 1900), between(200, 1060)]
          // One ripple is 46 wide and swings 7 up and 5 down, with thin ends.
          return ink(`${x - 22} ${y} 1, ${x - 8} ${y - 7} 3, ${x + 8} ${y + 5} 3, ${x + 24} ${y - 2} 1`, "#5c7c80", 0.7)
        }),
      ),
    ),
    river("140 190 5, 420 260 7, 560 150 8, 720 240 9, 900 230 9, 1100 180 10, 1400 230 12, 1680 250 14"),
    river("160 560 5, 460 540 7, 700 470 8, 930 440 9, 1160 480 11, 1380 430 13, 1660 470 16"),
    river("1262 800 11, 1200 700 9, 1150 610 7, 1100 560 4"),
    gouache(
      times(14, i =>
        [-1, 0, 1]
          .map(k => peak(ranges[i][0] + k * 44, ranges[i][1] + Math.abs(k) * 10, 34 - Math.abs(k) * 8))
          .join(""),
      ),
    ),
    gouache(fill(box(676, 168, 48, 30), "#a8382c"), fill(blob("660 172!, 700 144!, 740 172!"), "#3c4a50")),
    `<rect x="44" y="44" width="1832" height="992" fill="none" stroke="#7a5a34" stroke-width="7"/><rect x="62" y="62" width="1796" height="956" fill="none" stroke="#7a5a34" stroke-width="2"/>`,
    dry(
      18,
      ink("960 0 6, 964 540 8, 958 1080 6", "#8a6a40", 0.5),
      ink("0 540 6, 960 544 8, 1920 538 6", "#8a6a40", 0.4),
    ),
    lampOver(900, 480, "#b89c84", 1),
    shade(1550, 320, 380, 190, "#2e1e12", 0.72),
  )
}

/** Trees full of fruit; the right side is left free. */
const tree = (x: number, y: number, size: number, fruits = 26) =>
  place(
    { x, y, size },
    gouache(
      ink("0 10 44, -10 -120 34, 20 -230 22", "#6a4a30"),
      ink("0 -130 22, 90 -220 12", "#6a4a30"),
      ink("-4 -150 20, -100 -230 12", "#5a3c26"),
    ),
    gouache(
      times(60, () =>
        fill(leaf(between(-190, 190), between(-400, -190), between(60, 100), between(0, 360), 30), oneOf(LEAVES)),
      ),
    ),
    gouache(
      times(fruits, () =>
        fill(oval(between(-180, 180), between(-370, -170), 13), oneOf(["#d8404a", "#b4283a", "#e8685c"])),
      ),
    ),
  )

/**
 * The three small trees belong to the far slopes and come before the last hill; the two large ones
 * stand on it and come after. The clerk can be drawn with `whole`, since nothing has to pass
 * between his arms and body. The nine fruits run from x 640 to 792, within the mouth of the
 * basket, and are painted after it.
 */
export const orchard = () =>
  sheet(
    sky(["#6fb0d0", "#c8e0d8", "#fff0b8"], 460, "#fffae8"),
    hill("0 430, 400 340, 860 420, 1300 320, 1920 400", ["#8ab09c", "#a8bc8c"], 80, 420, 60, LEAVES),
    hill("0 560, 600 520, 1200 550, 1920 500", ["#9ab458", "#6f9440"], 60, 560, 60, LEAVES),
    tree(320, 700, 0.7),
    tree(720, 680, 0.62),
    tree(1130, 690, 0.6),
    hill("0 740, 900 710, 1920 740", ["#a8a850", "#6f8a3c", "#4f6a30"]),
    tree(150, 960, 1.3, 40),
    tree(930, 930, 1.06, 36),
    whole(CLERK, {
      at: { x: 560, y: 560, size: 0.62 },
      face: { eyes: "open", mouth: "smile" },
      near: { through: limb("-44 66, -10 190, 110 90"), hand: "closed" },
      far: { through: limb("54 60, 140 30, 170 -90"), hand: "closed" },
    }),
    gouache(
      fill(blob("610 1000!, 630 900!, 800 900!, 820 1000!"), ["#c89a58", "#8a6434"]),
      times(9, i => ink(`${626 + i * 21} 902 4, ${620 + i * 23} 998 4`, "#6a4a24", 0.6)),
    ),
    times(9, i => lychee({ x: 640 + i * 19, y: 894 - (i % 3) * 14, size: 0.34 })),
    lampOver(1500, 160, "#d8b484", 1.2, ["#fff8dc", "#ffe8b0"]),
    shade(1480, 530, 430, 210, "#14301c", 0.8),
  )

/** The clerk among his jars and baskets; the right side is left free. */
export function trials(): string {
  // The near hand's last point 120 230 lands at about 774 658. The single lychee at 842 606 is
  // placed by hand just beyond it, so pose and fruit have to be moved together.
  const clerk = figure(CLERK, {
    at: { x: 640, y: 400, size: 1.12 },
    face: { eyes: "steady", mouth: "sad", brows: 14, nod: 8 },
    near: { through: limb("-44 66, -20 230, 120 230"), hand: "closed" },
    far: { through: limb("54 60, 130 210, 210 180"), hand: "open", bend: -10 },
  })
  // The origin is the middle of the foot, so `y` says where the jar stands, and its mouth is 150 *
  // s above that. The dark oval comes last and rounds off the straight upper edge of the body.
  const jar = (x: number, y: number, s: number, colour: string) =>
    place(
      { x, y, size: s },
      gouache(
        form(
          blob("-40 -150!, 40 -150!, 46 -126, 90 -70, 78 0!, -78 0!, -90 -70, -46 -126"),
          colour,
          dry(8, ink("-60 -80 20, -56 -20 20", "#e8d8b4", 0.6)),
        ),
        fill(oval(0, -150, 42, 12), "#3a2a22"),
      ),
    )
  // The table is painted over the clerk's body, and jars, basket and pale blocks over the table.
  // The near arm follows these, and the lychee comes after the hand so that it isn't covered. The
  // table ends at x 1290, and past it are only sky, hills and ground, which keeps the right side
  // free.
  return sheet(
    sky(["#7a9cb4", "#d0d0b8", "#f4dca8"], 420, "#f8ecd0"),
    hill("0 420, 500 350, 1000 420, 1500 340, 1920 400", ["#8aa88c", "#9cb080"], 90, 420, 60, LEAVES),
    gouache(fill(box(-20, 640, 1960, 480), ["#b89864", "#8a6c44"])),
    tree(140, 700, 0.9, 30),
    clerk.far,
    clerk.body,
    clerk.head,
    gouache(
      form(
        blob("60 830!, 1240 820!, 1290 1100!, 0 1100!"),
        ["#9a6a40", "#6a4628"],
        times(9, i => ink(`60 ${850 + i * 26} 2, 1250 ${846 + i * 27} 3`, "#4a2e18", 0.5)),
      ),
    ),
    jar(220, 850, 1, "#7a8a84"),
    jar(400, 860, 0.84, "#a8744c"),
    jar(1090, 850, 1.06, "#6a5a58"),
    gouache(fill(blob("520 900!, 540 820!, 720 820!, 740 900!"), ["#c89a58", "#8a6434"])),
    times(7, i => lychee({ x: 556 + i * 25, y: 812 - (i % 2) * 12, size: 0.42 })),
    times(6, i =>
      place(
        { x: 800 + i * 34, y: 880 - (i % 2) * 12 },
        gouache(fill(blob("-16 -14!, 14 -18!, 20 8!, -10 16!"), ["#eef6f8", "#b8ccd4"])),
      ),
    ),
    clerk.near,
    lychee({ x: 842, y: 606, size: 0.6 }),
    DAY(),
  )
}

/**
 * Three tiers go up from the ground, each narrower than the one below. The first has its tip at
 * 0.86 * s and the second its foot at 0.58 * s, so they overlap and the later one hides the tip
 * beneath. The whole tree is 1.38 * s high, or 414 for s = 300, and the trunk ends inside the
 * tiers.
 */
const pine = (x: number, y: number, s: number) =>
  gouache(
    ink(`${x} ${y} ${s * 0.12}, ${x} ${y - s * 0.5} ${s * 0.1}`, "#4a3626"),
    times(3, i =>
      fill(
        blob(
          `${x - s * (0.42 - i * 0.1)} ${y - s * (0.3 + i * 0.28)}!, ${x} ${y - s * (0.86 + i * 0.26)}!, ${x + s * (0.42 - i * 0.1)} ${y - s * (0.3 + i * 0.28)}!`,
        ),
        LEAVES[i],
      ),
    ),
  )

/** The post road, in plain light: the scenes give it its weather. */
export const postRoad = () =>
  sheet(
    sky(["#86b0cc", "#c8dcdc", "#f4e8c4"], 460, "#fffaf0"),
    hill("0 430, 360 300, 760 420, 1180 280, 1560 400, 1920 300", ["#8ea4ac", "#a8b4a8"]),
    hill("0 560, 460 460, 980 560, 1460 450, 1920 540", ["#6f9060", "#86a068"], 150, 540, 100, LEAVES),
    hill("0 700, 700 650, 1300 690, 1920 630", ["#8aa054", "#5c7c3c", "#3f5c2c"], 40, 700, 60, LEAVES),
    gouache(
      ink("1180 640 14, 1060 700 34, 1200 780 70, 1080 900 150, 820 1120 320", "#c8a470"),
      ink("1180 640 4, 1060 700 10, 1200 780 20, 1080 900 44, 820 1120 90", "#e0c490", 0.6),
    ),
    pine(220, 880, 300),
    pine(420, 800, 220),
    pine(1640, 860, 320),
    pine(1820, 960, 380),
    pine(1460, 760, 180),
    shadow(930, 950, 220, 16),
    rider({ x: 930, y: 950, size: 0.86 }),
    DAY(),
  )

/**
 * The stars are scattered down to y 420, and the hill painted after them covers those below its
 * crest. The lanterns repeat the x of the two posts, 650 and 1750, so both lists must change
 * together. Each lantern has its glow directly after it, while the posts are already painted. The
 * second rider is lower on the sheet, slightly larger and painted later, hence nearer.
 */
export const station = () =>
  sheet(
    sky(["#0e1632", "#24345c", "#4a4a70"], 560, "#3c4a74"),
    times(80, () => fill(oval(between(0, 1920), between(0, 420), between(1, 2.4)), "#fff", between(0.3, 0.9))),
    hill("0 500, 500 420, 1000 500, 1500 400, 1920 470", ["#2a3452", "#242c44"]),
    gouache(fill(box(-20, 640, 1960, 480), ["#5a4434", "#3a2c24"])),
    gouache(hall({ x: 1180, y: 700, size: 2.1 }, "#8a4030", "#2a343a", true)),
    glow(1180, 560, 620, "#ffa850", 0.7),
    gouache(ink("650 860 16, 650 560 14", "#3a2a20"), ink("1750 880 16, 1750 580 14", "#3a2a20")),
    ...[650, 1750].map(
      x =>
        gouache(
          form(oval(x, 540, 36, 44), ["#ff8a50", "#c8323c"], ink(`${x - 12} 500 3, ${x - 12} 580 3`, "#8a1c28")),
        ) + glow(x, 540, 300, "#ff9a50", 0.8),
    ),
    shadow(760, 950, 220, 16),
    rider({ x: 760, y: 950, size: 0.9 }, "#5a3a2c"),
    rider({ x: 1420, y: 970, size: 0.94 }, "#8a6a50", "#3f6a8a"),
    lampOver(1150, 640, "#5c5070", 0.9),
  )

/**
 * Wall, battlements, gatehouse, arch and halls overlap in that order; the arch has to follow the
 * stones, or they would show in the opening. The 34 battlements are 36 wide and 58 apart, and the
 * last starts at 1904, so they span the sheet. The walkers stand at x 120 to 600 and 1400 to 1840,
 * which leaves the road in the middle to the rider.
 */
export const gate = () =>
  sheet(
    sky(["#8a7a9a", "#e0a078", "#ffd494"], 520, "#ffcfa0"),
    glow(960, 420, 700, "#ffd890", 0.8),
    hill("0 480, 600 420, 1300 470, 1920 410", ["#a08a94", "#b89a8c"]),
    gouache(
      form(
        box(-20, 470, 1960, 330),
        ["#a89478", "#7c6850"],
        times(200, () => fill(box(between(0, 1900), between(480, 790), 42, 15), oneOf(["#8a765c", "#bca88a"]), 0.5)),
      ),
      times(34, i => fill(box(i * 58 - 10, 440, 36, 40), "#9a866a")),
      form(
        box(640, 380, 640, 420),
        ["#b09c7e", "#84705a"],
        times(90, () => fill(box(between(640, 1240), between(390, 790), 42, 15), oneOf(["#8a765c", "#c4b092"]), 0.5)),
      ),
      fill(blob("840 800!, 840 620, 900 540, 960 520, 1020 540, 1080 620, 1080 800!"), "#1c1410"),
      hall({ x: 960, y: 390, size: 1.9 }, "#b83c30", "#33484c"),
      hall({ x: 960, y: 150, size: 1.2 }, "#b83c30", "#33484c"),
      fill(box(880, 430, 160, 66), "#2a3c5c"),
      ink("900 464 10, 1020 464 10", "#e8b65c", 0.9),
    ),
    gouache(
      fill(blob("-20 800!, 1940 800!, 1940 1100!, -20 1100!"), ["#b08c60", "#7a5c3c"]),
      fill(blob("850 800!, 1070 800!, 1500 1100!, 420 1100!"), "#cbaa78"),
    ),
    shadow(900, 1010, 240, 18),
    rider({ x: 900, y: 1010, size: 0.9 }),
    times(12, () =>
      walker(between(120, 600), between(850, 960), between(1, 1.5), oneOf(["#4f8078", "#b8404a", "#c89a4c"])),
    ),
    times(9, () =>
      walker(between(1400, 1840), between(850, 960), between(1, 1.5), oneOf(["#4f8078", "#8a5a80", "#c89a4c"])),
    ),
    lampOver(960, 480, "#a08494", 1.1),
  )

/** A peeled lychee shines at (740, 480); the lady is on the right. */
export function palace(): string {
  // She is mirrored, so her near arm reaches left: its last point 190 190 lands at 1360 - 285 =
  // 1075 and y 845, over the table. That is why `palace` paints this arm after the table and the
  // fruit.
  const lady = figure(LADY, {
    at: { x: 1360, y: 560, size: 1.5, flip: true },
    face: { eyes: "laughing", mouth: "smile", brows: 8, nod: -4 },
    near: { through: limb("-44 66, 40 220, 190 190"), hand: "open", bend: -14 },
    far: { through: limb("54 60, 130 230, 100 300"), hand: "hidden" },
  })
  // `x` is the left edge of the shaft, 90 wide. The capital overhangs it by 14 on both sides, from
  // x - 14 to x + 104, and the gold line below uses the same two ends.
  const column = (x: number) =>
    form(box(x, -20, 90, 900), ["#a8302c", "#7a1f22"], ink(`${x + 20} 0 12, ${x + 20} 880 12`, "#e07a60", 0.6)) +
    fill(box(x - 14, 0, 118, 40), "#3f6a6a") +
    ink(`${x - 14} 42 8, ${x + 104} 42 8`, "#e8b65c")
  // Six bars 200 apart close the window exactly, from 420 to 1420. The fruit is stacked by index:
  // five below from x 520 in steps of 108, then four shifted by half a step, 54, and 62 higher.
  // Both rows centre on 736, so the peeled fruit at 740 sits on the top of the heap; another count
  // or step would leave it off centre.
  return sheet(
    gouache(fill(box(-20, -20, 1960, 1120), ["#6a3a30", "#8a5040", "#4a2a24"])),
    gouache(
      fill(box(420, 80, 1000, 560), ["#e0b070", "#b07c48"]),
      times(6, i => ink(`${420 + i * 200} 80 9, ${420 + i * 200} 640 9`, "#7a3a28")),
      ink("420 360 9, 1420 360 9", "#7a3a28"),
    ),
    gouache(column(240), column(1020), column(1740)),
    glow(760, 360, 700, "#ffd890", 0.6),
    lady.far,
    lady.body,
    lady.head,
    gouache(
      form(
        blob("280 760!, 1180 740!, 1260 1100!, 200 1100!"),
        ["#7a2a24", "#4a1a18"],
        ink("290 778 9, 1180 758 9", "#e8b65c"),
      ),
    ),
    shadow(740, 800, 330, 30),
    gouache(
      form(
        blob("430 640, 560 690!, 920 690!, 1050 640!, 990 760, 860 800, 620 800, 490 760"),
        ["#a8d0b8", "#6a9c88"],
        dry(10, ink("500 670 16, 600 760 20", "#e4f4e8", 0.8)),
      ),
      fill(oval(740, 642, 310, 54), "#c4e0cc"),
    ),
    times(9, i =>
      lychee({ x: 520 + (i % 5) * 108 + Math.floor(i / 5) * 54, y: 628 - Math.floor(i / 5) * 62, size: 1.14 }),
    ),
    lychee({ x: 740, y: 480, size: 1.6 }, true),
    lady.near,
    lampOver(800, 420, "#8a6470", 0.95),
  )
}

/** What the relay left on the road. */
export const costRoad = () =>
  sheet(
    sky(["#7c8490", "#a8a8a0", "#c8bca4"], 460, "#b8b8b0"),
    hill("0 450, 500 360, 1000 440, 1500 350, 1920 420", ["#848a8c", "#94948a"]),
    hill("0 640, 700 590, 1300 630, 1920 570", ["#8a8464", "#6a644a"], 40, 630, 50, ["#5c5c48", "#74704e"]),
    gouache(ink("900 620 16, 800 720 50, 900 860 130, 640 1120 330", "#a08a6a")),
    shadow(560, 900, 320, 24),
    place(
      { x: 560, y: 905, turn: 6 },
      gouache(
        form(
          blob(
            "-250 -30, -220 -90, -120 -120, 20 -116, 120 -96, 190 -70, 260 -60!, 320 -40, 346 -14, 320 4, 250 -4, 170 -10, 60 0, -160 4",
          ),
          "#7a5a44",
          dry(10, ink("-180 -90 22, 40 -100 24", "#a8886a"), ink("-160 -10 24, 120 -14 20", "#3c2a20")),
        ),
        ink("-180 -10 26, -260 30 16, -330 24 12", "#5a4030") +
          ink("-120 -6 26, -160 50 16, -230 64 12", "#7a5a44") +
          ink("80 -6 24, 130 44 15, 200 56 11", "#7a5a44"),
        ink("-240 -60 12, -320 -30 18, -370 10 3", "#3c2a20"),
        ink("276 -34 1, 286 -30 4, 298 -34 1", "#1c1210"),
      ),
    ),
    whole(GRAFTER, {
      at: { x: 1000, y: 640, size: 0.72, turn: 14, flip: true },
      face: { eyes: "closed", mouth: "sad", brows: 16, nod: 22 },
      near: { through: limb("-44 66, 10 220, 120 260"), hand: "closed" },
      far: { through: limb("54 60, 120 210, 160 250"), hand: "hidden" },
    }),
    lampOver(800, 400, "#8c8a98", 1.1, ["#f4f0e4", "#dcd6c8"]),
  )

/**
 * Sky and lamp have the same values as in `costRoad`, and the hills begin with the same colours,
 * so the two plates look like one grey day. A change of tone belongs in both.
 */
export const costOrchard = () => {
  // The origin lies at the ground under the trunk, and the roots spread a little below it. The cut
  // is three nested ovals, painted from the largest to the smallest, because each would hide a
  // smaller one painted before it.
  const stump = (x: number, y: number, s: number) =>
    place(
      { x, y, size: s },
      gouache(
        form(
          blob("-50 -60!, 50 -60!, 66 10!, 90 20!, -90 20!, -64 10!"),
          "#6a4e38",
          ink("-20 -50 4, -24 10 6", "#3a2a1e"),
        ),
        fill(oval(0, -60, 50, 18), "#c8a478"),
        fill(oval(0, -60, 30, 10), "#a8804c"),
        fill(oval(0, -60, 12, 4), "#c8a478"),
      ),
    )
  // The stumps are painted in list order, so the small far ones must stay ahead of the three large
  // ones. The felled trunk shows its cut end at 512 982 and thins towards 1180 950, where the heap
  // of leaves begins; the leaves follow the trunk and cover its thin end. The scattered fruit
  // comes after both.
  return sheet(
    sky(["#7c8490", "#a8a8a0", "#c8bca4"], 460, "#b8b8b0"),
    hill("0 450, 500 380, 1000 450, 1500 370, 1920 430", ["#848a8c", "#94948a"]),
    hill("0 600, 700 560, 1300 590, 1920 540", ["#8a8464", "#6a644a", "#4c4836"]),
    ...[
      [180, 680, 0.6],
      [460, 660, 0.55],
      [760, 690, 0.62],
      [1080, 670, 0.58],
      [1420, 690, 0.6],
      [320, 820, 0.95],
      [900, 840, 1],
      [1500, 850, 1],
    ].map(([x, y, s]) => stump(x, y, s)),
    gouache(
      ink("520 980 60, 900 940 50, 1180 950 36", "#6a4e38"),
      fill(oval(512, 982, 20, 32), "#c8a478"),
      times(40, () =>
        fill(
          leaf(between(1040, 1360), between(880, 1000), between(50, 90), between(0, 360), 26),
          oneOf(["#6a7c48", "#8a8c50", "#54643c"]),
        ),
      ),
    ),
    times(9, () => lychee({ x: between(980, 1400), y: between(950, 1030), size: 0.36 })),
    lampOver(800, 400, "#8c8a98", 1.1, ["#f4f0e4", "#dcd6c8"]),
  )
}

/** Watchtower, campfires and banners, in the snow; the right side is left free. */
export const frontier = () =>
  sheet(
    sky(["#10162c", "#2c3454", "#6a4a50"], 620, "#4a4a68"),
    glow(380, 640, 700, "#ff7a40", 0.5),
    hill("0 520, 400 380, 800 520, 1240 360, 1700 500, 1920 420", ["#3c4868", "#2c3650"]),
    hill("0 680, 700 620, 1400 680, 1920 610", ["#a8b0c4", "#6a748c", "#444c64"]),
    gouache(
      form(
        blob("1000 660!, 1030 330!, 1210 330!, 1240 660!"),
        ["#6a6470", "#46424e"],
        times(40, () => fill(box(between(1010, 1200), between(340, 640), 34, 13), oneOf(["#84808c", "#3a3642"]), 0.6)),
      ),
      times(4, i => fill(box(1016 + i * 56, 300, 36, 36), "#5c5864")),
      ink("1120 300 9, 1120 180 7", "#3a2c24"),
    ),
    smoke(1120, 290, 120, -220, 170, "#5a5464"),
    glow(1120, 300, 260, "#ff8a40", 1),
    fill(blob("1120 236!, 1146 280, 1120 312, 1094 280"), "#ffd890"),
    gouache(
      times(9, i => {
        // Nine banners stand 104 apart, from x 110 to 942, and every second one is 40 lower. The
        // last cloth ends near x 1032, so the row keeps to the left side of the plate.
        const [x, y] = [110 + i * 104, 760 + (i % 2) * 40]
        // The pole goes from 130 below the point to 170 above it, and the cloth hangs from its
        // upper end. The cloth is at most about 90 wide, less than the 104 to the next pole, so
        // neighbours stay apart.
        return (
          ink(`${x} ${y + 130} 8, ${x} ${y - 170} 6`, "#3a2a20") +
          fill(
            blob(`${x} ${y - 166}!, ${x + 84} ${y - 152}, ${x + 70} ${y - 120}, ${x + 90} ${y - 92}!, ${x} ${y - 84}!`),
            oneOf(["#b8323c", "#8a1f2c"]),
          )
        )
      }),
    ),
    ...[0, 1, 2, 3].map(i =>
      rider({ x: 150 + i * 215, y: 900 + (i % 2) * 46, size: 0.52 }, "#4a3a38", "#5a4a58", false),
    ),
    ...[200, 640, 980].map(
      x =>
        fill(blob(`${x} 960!, ${x + 24} 1000, ${x} 1024, ${x - 24} 1000`), "#ffc070") +
        glow(x, 1000, 190, "#ff8a40", 0.9),
    ),
    gouache(fill(blob("-20 1040!, 700 1010, 1400 1030, 1940 1000!, 1940 1100!, -20 1100!"), "#8a94ac")),
    lampOver(600, 700, "#5c6080", 1, ["#ffe4d0", "#d0a8a0"]),
    shade(1340, 880, 360, 50, "#141828", 0.7),
  )

/** After the rain, the clerk plants a lychee tree; the left side is left free. */
export function planting(): string {
  // `EXILE` stands here and not `CLERK`, so he wears the brown robe and the headband but keeps the
  // beard that makes him recognisable. The turn of 12 leans him towards the sapling.
  const clerk = figure(EXILE, {
    at: { x: 1120, y: 500, size: 0.98, turn: 12 },
    face: { eyes: "lowered", mouth: "smile", brows: 8, nod: 10 },
    near: { through: limb("-44 66, 60 230, 210 250"), hand: "closed", bend: 10 },
    far: { through: limb("54 60, 170 190, 262 210"), hand: "open", bend: 10 },
  })
  // The rainbow is three plain arcs. Their radii 760, 740 and 720 differ by the stroke width of
  // 20, so the bands touch without a gap; widths and radii must change together. The arcs come
  // after the sky and before the hills, which hide their ends. The sapling's leaves take angles
  // from -180 to 0, which all point upward, while those of `tree` go all round. The near arm
  // follows the mound, so the hand lies over the earth.
  return sheet(
    sky(["#8ab4c4", "#d0e0d0", "#fff0c8"], 460, "#ffffff"),
    `<path d="M240 620A760 760 0 0 1 1700 560" fill="none" stroke="#f4a8a0" stroke-width="20" opacity=".35"/><path d="M262 620A740 740 0 0 1 1680 566" fill="none" stroke="#f8e0a0" stroke-width="20" opacity=".35"/><path d="M284 620A720 720 0 0 1 1660 572" fill="none" stroke="#a0d0c8" stroke-width="20" opacity=".35"/>`,
    hill("0 470, 420 370, 900 460, 1380 350, 1920 440", ["#90b4a4", "#a4c09c"], 90, 460, 70, LEAVES),
    hill("0 640, 700 590, 1300 630, 1920 570", ["#8ab05c", "#5c8a40"], 70, 640, 60, LEAVES),
    tree(1720, 720, 0.7, 24),
    hill("0 820, 700 790, 1300 800, 1920 780", ["#a07c50", "#6a4c30"]),
    clerk.far,
    clerk.body,
    clerk.head,
    gouache(
      ink("1440 900 15, 1436 780 11, 1450 660 7", "#6a4a30"),
      times(16, () =>
        fill(leaf(between(1410, 1480), between(630, 740), between(60, 90), between(-180, 0), 28), oneOf(LEAVES)),
      ),
    ),
    gouache(fill(blob("1290 930!, 1350 880, 1440 862, 1540 884, 1600 932!"), ["#7a5434", "#54381f"])),
    clerk.near,
    DAY(),
    shade(400, 400, 520, 330, "#182628", 0.66),
  )
}
