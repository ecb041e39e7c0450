// Painting a landscape: ranges of mountains, mist, and the moon above a pine with its poem.
import { clamp, lerp, noise2d, type SceneInput, seeded } from "@quenlomir/scene"
import type { ReactNode } from "react"
import { type Box, emsOf, FONT, hasWords, seg, still } from "./ink.tsx"

export type Point = readonly [x: number, y: number]

/**
 * The painting's coordinate space. Boxes and filter regions below are given in these units, often
 * with a few units of overhang past the edges.
 */
export const W = 1920
export const H = 1080
/**
 * `MoonDisc` and `Cloud` take their boxes and shapes from this point, so moving it moves both
 * together; the mountains and the pine have fixed places of their own.
 */
export const MOON = { x: 1180, y: 300, r: 105 }

// The poem on the painting

/** Columns of characters; or, for a poem without Han characters, lines of words. */
export function poemLines(text: string): string[][] {
  // One character from this range anywhere sends the whole text to the column branch, even if the
  // rest is Latin words.
  if (!/[\u2e80-\ud7ff]/.test(text) && hasWords(text)) return wordLines(text)
  // Punctuation and spaces end a column and are dropped, as are digits. A column keeps its first 8
  // characters and the poem its first 4 columns; the rest is cut without notice. Text with no
  // letters gives an empty list.
  return text
    .split(/[，,。.、；;！!？?\s]+/u)
    .map(piece => (piece.match(/[\p{Script=Han}\p{L}]/gu) ?? []).slice(0, 8))
    .filter(line => line.length)
    .slice(0, 4)
}

/** A line ends with its phrase; long phrases are halved, and short ones share a line when there are more than four. */
export function wordLines(text: string): string[][] {
  // Counts characters with the joining spaces, which is what the limit of 40 below is measured in.
  const lengthOf = (line: string[]) => line.join(" ").length
  // Recursive, so a very long phrase may end in four or more parts. `Math.ceil` gives the extra
  // word to the first half: 7 words become 4 and 3. A single word is never split, however long,
  // and that also ends the recursion.
  const halved = (line: string[]): string[][] => {
    const middle = Math.ceil(line.length / 2)
    return lengthOf(line) <= 40 || line.length < 2
      ? [line]
      : [line.slice(0, middle), line.slice(middle)].flatMap(halved)
  }
  // The lookbehind leaves the punctuation on its phrase, while line breaks and slashes vanish:
  // "Old pond, a frog / splash" gives "Old pond,", "a frog" and "splash".
  const phrases = text.split(/(?<=[,.;!?])\s+|\s*[\n/]\s*/).filter(Boolean)
  const lines = phrases.flatMap(phrase => halved(phrase.split(/\s+/)))
  // Each pass joins one neighbouring pair, so the loop ends at four lines. A joined line is not
  // halved again and may be longer than 40 characters.
  while (lines.length > 4) {
    // Entry i is the combined length of lines i and i + 1. Lengths 10, 4, 6, 12, 9 give 14, 10,
    // 18, 21, so the second and third lines are joined. On a tie `indexOf` takes the earlier pair.
    const pairs = lines.slice(1).map((line, i) => lengthOf(lines[i]) + lengthOf(line))
    const at = pairs.indexOf(Math.min(...pairs))
    lines.splice(at, 2, [...lines[at], ...lines[at + 1]])
  }
  return lines
}

/** Whether the poem reads across. */
export const isAcross = (lines: string[][]) => lines.some(line => line.some(piece => [...piece].length > 1))

export type Place = { x: number; y: number; size: number }

/**
 * Centres a line on `middle` and returns the centre of each word, which suits text anchored in its
 * middle. With size 10, a line of 6 ems and middle 100, the left edge is 70 and a first word of 2
 * ems is centred at 80.
 */
export function linePlaces(words: string[], middle: number, y: number, size: number): Place[] {
  const left = middle - (size * emsOf(words.join(" "))) / 2
  // Measures the whole line up to and including the word, then steps back half a word, so the
  // spaces before it are counted in.
  return words.map((word, i) => ({
    x: left + size * (emsOf(words.slice(0, i + 1).join(" ")) - emsOf(word) / 2),
    y,
    size,
  }))
}

/** Where the poem ends up: small, at the top right of the painting. */
export function inscribedPlaces(lines: string[][]): Place[][] {
  return lines.map((line, l) => {
    // Columns run from right to left, 62 apart, with 54 between characters: the fifth character of
    // the third column is at x 1676, y 334.
    if (!isAcross(lines)) return line.map((_, i) => ({ x: 1800 - 62 * l, y: 118 + 54 * i, size: 46 }))
    // The widest line sets one size for the whole poem, so that it fits in 500 units: 20 ems give
    // size 25, while short lines stop at 34.
    const size = Math.min(34, 500 / Math.max(...lines.map(line => emsOf(line.join(" ")))))
    // The middle passed here is half a line width left of 1840, so that lines of different lengths
    // end flush at that right edge.
    return linePlaces(line, 1840 - (size * emsOf(line.join(" "))) / 2, 104 + 1.4 * size * l, size)
  })
}

/**
 * `character` may be a whole word when the poem reads across. `k` prefixes the filter's id, so
 * `Definitions` has to be rendered with the same `k`.
 */
export type PoemCharacterProps = { k: string; character: string; size: number; color: string }

/** Its baseline is at 0. */
export const PoemCharacter = still(
  ({ character, size }: PoemCharacterProps) => {
    // The spread counts code points, so a rare Han character stored as a surrogate pair still
    // counts as one. A word gets 0.2 ems of room on either side. For one character at size 46 the
    // box is 64.4 wide and reaches 18.4 below the baseline.
    const width = size * ([...character].length > 1 ? emsOf(character) + 0.4 : 1.4)
    return { x: -width / 2, y: -1.1 * size, width, height: 1.5 * size }
  },
  ({ k, character, size, color }) => (
    <g filter={`url(#${k}dry)`}>
      <text x={0} y={0} textAnchor="middle" fontFamily={FONT} fontWeight={700} fontSize={size} fill={color}>
        {character}
      </text>
    </g>
  ),
)

/** Words in a column lie on their side, as on the spine of a book. */
export const Downwards = ({ text, x, top, size }: { text: string; x: number; top: number; size: number }) => (
  <g transform={`translate(${x - 0.33 * size} ${top + (size * emsOf(text)) / 2}) rotate(90)`}>
    <text fontSize={size}>{text}</text>
  </g>
)

// Paper, filters and washes

export const RICE = { paper: "#EEE6D3", ink: "#15130F" }

/**
 * The theme's colours as the pieces use them; `red` is the theme's accent, whatever its hue.
 */
export type Pal = {
  paper: string
  ink: string
  red: string
  muted: string
  /** A grey of the rice paper as it lies between this paper and this ink. */
  g: (color: string) => string
}

/**
 * Greys in this file are written for rice paper. On exactly that paper and ink `g` returns them
 * untouched; for other themes they are remixed, so drawing code should pass its greys through `g`.
 */
export function inkPalette({ background, text, accent, muted }: SceneInput["theme"]): Pal {
  const isRice = background.toUpperCase() === RICE.paper && text.toUpperCase() === RICE.ink
  const g = (color: string) => (isRice ? color : greyBetween(color, background, text))
  return { paper: background, ink: text, red: accent, muted, g }
}

/**
 * Expects "#RRGGBB": "#EEE6D3" gives 238, 230, 211. Other notations give wrong numbers or NaN,
 * which is why both places that take colours from outside test the form first.
 */
export const channels = (color: string) => [1, 3, 5].map(at => Number.parseInt(color.slice(at, at + 2), 16))
/**
 * The weights add up to 1, so the result stays within 0 to 255; the rice paper comes to about 230
 * and its ink to about 19.
 */
export const luminance = ([r, g, b]: number[]) => 0.3 * r + 0.59 * g + 0.11 * b

/**
 * Finds how far a grey lies on the way from rice paper to rice ink, then goes equally far between
 * the given pair. "#4A463E" has luminance 70.3, a share of about 0.76, so white paper with black
 * ink turns it into "#3E3E3E". The grey's own tint is lost, since luminance alone is measured.
 */
export function greyBetween(color: string, paper: string, ink: string): string {
  // If one of the three is not six-digit hex, the mix can't be computed and the colour passes
  // through unchanged.
  if (![color, paper, ink].every(one => /^#[0-9a-f]{6}$/i.test(one))) return color
  const lightest = luminance(channels(RICE.paper))
  const share = (lightest - luminance(channels(color))) / (lightest - luminance(channels(RICE.ink)))
  // A colour about as light as the rice paper, or lighter, keeps its own value instead of becoming
  // the new paper.
  if (share < 0.03) return color
  const to = channels(ink)
  // A colour darker than the rice ink has a share above 1; the inner clamp stops it at the new ink
  // instead of overshooting.
  const mixed = channels(paper).map((from, i) => clamp(Math.round(lerp(from, to[i], clamp(share))), 0, 255))
  // `padStart` keeps each channel at two digits: 10 has to become "0A", or the colour would be too
  // short.
  return `#${mixed.map(value => value.toString(16).padStart(2, "0")).join("")}`.toUpperCase()
}

/** The long threads that are seen in handmade paper. */
function fibres() {
  // A fixed seed gives the same threads at every rendering. Each takes five values in a set order,
  // so one more call to `random` would move the threads after it.
  const random = seeded("fibres")
  return Array.from({ length: 170 }, (_, i) => {
    const [x, y] = [W * random(), H * random()]
    const [length, bend, fall] = [40 + 150 * random(), 9 * (random() - 0.5), 8 * (random() - 0.5)]
    return (
      <path
        key={i}
        d={`M${fixed(x)} ${fixed(y)}q${fixed(length / 2)} ${fixed(bend)} ${fixed(length)} ${fixed(fall)}`}
      />
    )
  })
}

/** A little larger than the picture, so that no rounding leaves a seam. */
export const Paper = still(
  (_: { k: string; color: string }) => ({ x: -4, y: -4, width: W + 8, height: H + 8 }),
  ({ k, color }) => {
    // Dark paper shows texture far more strongly, so a luminance of 128 or less cuts it to 0.35. A
    // colour that isn't six-digit hex counts as light.
    const strength = /^#[0-9a-f]{6}$/i.test(color) && luminance(channels(color)) <= 128 ? 0.35 : 1
    // The last row of a colour matrix, which makes opacity out of noise: 0.3 times the sum of red,
    // green and blue, less 0.34. Where that sum is under about 1.13 nothing shows, which leaves
    // separate specks. Scaling both gain and offset by `strength` keeps the specks in place and
    // only fades them.
    const grain = `${0.3 * strength} ${0.3 * strength} ${0.3 * strength} 0 ${-0.34 * strength}`
    // Works like the grain but on red and green alone; together they must exceed 0.76 before a
    // blotch appears.
    const blotches = `${0.5 * strength} ${0.5 * strength} 0 0 ${-0.38 * strength}`
    return (
      <>
        <filter id={`${k}paper`} filterUnits="userSpaceOnUse" x={-4} y={-4} width={W + 8} height={H + 8}>
          <feTurbulence type="fractalNoise" baseFrequency={0.85} numOctaves={2} seed={7} />
          <feColorMatrix values={`0 0 0 0 0.36 0 0 0 0 0.31 0 0 0 0 0.23 ${grain}`} result="grain" />
          <feTurbulence type="fractalNoise" baseFrequency="0.003 0.004" numOctaves={3} seed={3} />
          <feColorMatrix values={`0 0 0 0 0.5 0 0 0 0 0.42 0 0 0 0 0.3 ${blotches}`} result="blotches" />
          <feMerge>
            <feMergeNode in="blotches" />
            <feMergeNode in="grain" />
          </feMerge>
        </filter>
        <radialGradient id={`${k}vignette`} r={0.75}>
          {stops([
            [0.55, "#7A6A50", 0],
            [1, "#5E4F38", 0.32],
          ])}
        </radialGradient>
        <rect x={-4} y={-4} width={W + 8} height={H + 8} fill={color} />
        <rect x={-4} y={-4} width={W + 8} height={H + 8} filter={`url(#${k}paper)`} />
        <g fill="none" stroke="#A99F8E" strokeWidth={1.2} opacity={0.3 * strength}>
          {fibres()}
        </g>
        <rect x={-4} y={-4} width={W + 8} height={H + 8} fill={`url(#${k}vignette)`} opacity={strength} />
      </>
    )
  },
)

export type Stop = [offset: number, color: string, opacity: number]

/**
 * The offset doubles as React key, so no offset may occur twice in one list.
 */
export const stops = (list: Stop[]) =>
  list.map(([offset, color, opacity]) => <stop key={offset} offset={offset} stopColor={color} stopOpacity={opacity} />)

/**
 * `scale` is the full span of the displacement: noise of 0.5 leaves a pixel in place, so a scale
 * of 9 moves it by at most 4.5 units either way. Without `blur` the edge stays sharp.
 */
export type RoughProps = { id: string; frequency: number; octaves: number; seed: number; scale: number; blur?: number }

/** A displacement by noise: what a brush leaves on rough paper. */
export const Rough = ({ id, frequency, octaves, seed, scale, blur }: RoughProps) => (
  <filter id={id} colorInterpolationFilters="sRGB">
    <feTurbulence type="fractalNoise" baseFrequency={frequency} numOctaves={octaves} seed={seed} result="noise" />
    <feDisplacementMap in="SourceGraphic" in2="noise" scale={scale} xChannelSelector="R" yChannelSelector="G" />
    {blur && <feGaussianBlur stdDeviation={blur} />}
  </filter>
)

/**
 * Holds the filters and gradients that the pieces refer to by id, each prefixed with `k`. Render
 * it once for each `k`, in the same document as the pieces. `Paper` and `Mountains` define some of
 * their own beside these.
 */
export function Definitions({ k, c }: { k: string; c: Pal }) {
  const grey = c.g("#4A463E")
  // Runs a gradient from top to bottom of whatever shape it fills, so the same wash stretches to
  // any height.
  const fall = { x1: 0, y1: 0, x2: 0, y2: 1 }
  return (
    <defs>
      <Rough id={`${k}dry`} frequency={0.09} octaves={2} seed={9} scale={2.6} />
      <Rough id={`${k}rough`} frequency={0.04} octaves={3} seed={2} scale={9} />
      <Rough id={`${k}farblur`} frequency={0.03} octaves={2} seed={4} scale={10} blur={2.2} />
      <Rough id={`${k}sealRough`} frequency={0.09} octaves={2} seed={6} scale={4} />
      <filter id={`${k}mist`} colorInterpolationFilters="sRGB" x="-30%" y="-120%" width="160%" height="340%">
        <feGaussianBlur stdDeviation={24} />
      </filter>
      <filter id={`${k}gsoft`} colorInterpolationFilters="sRGB" x="-20%" y="-60%" width="140%" height="220%">
        <feGaussianBlur stdDeviation={7} />
      </filter>
      <linearGradient id={`${k}skywash`} {...fall}>
        {stops([
          [0, grey, 0.26],
          [0.5, grey, 0.1],
          [1, grey, 0],
        ])}
      </linearGradient>
      <linearGradient id={`${k}overcast`} {...fall}>
        {stops([
          [0, grey, 0.46],
          [0.6, grey, 0.2],
          [1, grey, 0.26],
        ])}
      </linearGradient>
      <linearGradient id={`${k}qingsky`} {...fall}>
        {stops([
          [0, "#6F9C98", 0.42],
          [0.6, "#9DBBA9", 0.2],
          [1, "#9DBBA9", 0.08],
        ])}
      </linearGradient>
      <linearGradient id={`${k}river`} {...fall}>
        {stops([
          [0, grey, 0],
          [0.35, grey, 0.13],
          [1, grey, 0.3],
        ])}
      </linearGradient>
      <radialGradient id={`${k}moonhalo`}>
        {stops([
          [0.2, grey, 0.42],
          [0.5, grey, 0.22],
          [1, grey, 0],
        ])}
      </radialGradient>
      <linearGradient id={`${k}rockwash`} {...fall}>
        {stops([
          [0, c.ink, 0.72],
          [0.5, c.ink, 0.4],
          [1, c.ink, 0],
        ])}
      </linearGradient>
      <radialGradient id={`${k}soak`}>
        {stops([
          [0.55, "#FFFFFF", 1],
          [0.8, "#FFFFFF", 0.5],
          [1, "#FFFFFF", 0],
        ])}
      </radialGradient>
      <radialGradient id={`${k}wet`}>
        {stops([
          [0, c.ink, 0.34],
          [0.6, c.ink, 0.12],
          [1, c.ink, 0],
        ])}
      </radialGradient>
    </defs>
  )
}

/** Beside the columns of the inscribed poem, or below its lines. */
export function InscribedAuthor({ c, lines, author }: { c: Pal; lines: string[][]; author: string }) {
  // Needs at least one line with one piece: for an empty poem there is no last place, and reading
  // its `y` throws.
  const end = inscribedPlaces(lines).flat().at(-1) as Place
  // Across, the author stands 52 below the last line, with x half its width left of 1840; this
  // needs a middle text anchor inherited from outside. In columns it takes the next column to the
  // left: x 1678 after two columns.
  const place = isAcross(lines)
    ? { x: 1840 - 15 * emsOf(author), y: end.y + 52 }
    : { x: 1800 - 62 * lines.length + 2, y: end.y }
  return (
    <g fill={c.muted} stroke={c.paper} strokeWidth={5} strokeOpacity={0.4} paintOrder="stroke" fontSize={30}>
      {hasWords(author) && !isAcross(lines) ? (
        <Downwards text={author} x={place.x} top={84} size={30} />
      ) : (
        <text {...place}>{author}</text>
      )}
    </g>
  )
}

// Pieces of the paintings

/** How large a painting has grown when it has been seen for `t` seconds. */
export const pushIn = (t: number) => 1 + 0.05 * seg(t, 0, 3.75)

/**
 * Transforms apply from right to left: the point is moved to the origin, scaled there and moved
 * back, so it stays fixed. Enlarged by 1.05 about x 100, something at x 200 goes to 205.
 */
export const enlarged = ([x, y]: Point, by: number) =>
  `translate(${x} ${y}) scale(${by.toFixed(4)}) translate(${-x} ${-y})`

/**
 * A cubic Bézier curve: u = 0 gives the first point and u = 1 the last, while the two between only
 * pull. For `TRUNK`, u = 0.5 gives [388.75, 750].
 */
export function bez([a, b, c, d]: readonly Point[], u: number): Point {
  const v = 1 - u
  const at = (i: 0 | 1) => v ** 3 * a[i] + 3 * v * v * u * b[i] + 3 * v * u * u * c[i] + u ** 3 * d[i]
  return [at(0), at(1)]
}

/**
 * The quadratic counterpart, with a single control point; the branches are drawn with it.
 */
export function quad([a, b, c]: readonly Point[], u: number): Point {
  const v = 1 - u
  const at = (i: 0 | 1) => v * v * a[i] + 2 * v * u * b[i] + u * u * c[i]
  return [at(0), at(1)]
}

/**
 * Samples both ends: a count of 5 gives u = 0, 0.25, 0.5, 0.75 and 1. The count must be at least
 * 2, as 1 would divide zero by zero.
 */
export const along = (count: number, pointAt: (u: number) => Point) =>
  Array.from({ length: count }, (_, i) => pointAt(i / (count - 1)))

/** The outline of a brush stroke whose width changes evenly from one end to the other. */
export function taper(points: Point[], w0: number, w1: number): string {
  // Two points at least are needed, because the width is interpolated by i / last.
  const last = points.length - 1
  const left: string[] = []
  const right: string[] = []
  points.forEach(([x, y], i) => {
    // The direction at a point is taken from its neighbours on both sides, which smooths the
    // corners; an end point uses itself and its one neighbour.
    const [from, to] = [points[Math.max(0, i - 1)], points[Math.min(last, i + 1)]]
    const [dx, dy] = [to[0] - from[0], to[1] - from[1]]
    // Half the width divided by the length of the direction, so that the perpendicular (-dy, dx)
    // times `reach` is exactly half the width long. For [0, 0] and [10, 0] with widths 10 and 4
    // the sides lie 5 and then 2 away. The `|| 1` covers neighbours that coincide.
    const reach = lerp(w0, w1, i / last) / 2 / (Math.hypot(dx, dy) || 1)
    left.push(`${(x - dy * reach).toFixed(1)} ${(y + dx * reach).toFixed(1)}`)
    right.push(`${(x + dy * reach).toFixed(1)} ${(y - dx * reach).toFixed(1)}`)
  })
  // Goes out along one side and back along the other; without the reversal the outline would cross
  // itself.
  return `M${[...left, ...right.reverse()].join("L")}Z`
}

/**
 * `w` is half the width at the foot: the mountain spans x - w to x + w and rises about `h` above
 * its base.
 */
export type Peak = { x: number; h: number; w: number }
/**
 * `id` names the range's gradient and must be unique under one `k`. `texture` is the number of
 * strokes on each peak, with half as many spots of moss; `outline` is a line width, and 0 draws
 * none.
 */
export type MountainsProps = {
  id: string
  k: string
  peaks: Peak[]
  base: (x: number) => number
  color: string
  alpha: number
  outline?: number
  texture?: number
  blur?: boolean
  seed: string
  snowy?: boolean
}

export function mountainsBox({ peaks, base }: MountainsProps): Box {
  // The foot line is sampled at three places for each peak, so `base` should not swing far between
  // them.
  const feet = peaks.flatMap(({ x, w }) => [base(x - w), base(x), base(x + w)])
  const x = Math.max(-20, Math.min(...peaks.map(({ x, w }) => x - w)) - 20)
  // The three noise weights in `Mountains` add up to 0.29, so with noise between -1 and 1 a crest
  // stays below 1.3 times its height. Raise this factor along with those weights.
  const y = Math.max(-20, Math.min(...feet) - 1.3 * Math.max(...peaks.map(({ h }) => h)) - 20)
  const right = Math.min(W + 20, Math.max(...peaks.map(({ x, w }) => x + w)) + 20)
  // For the far moonlit range the box is x 660 to 1940 and y 380 to 850.
  return { x, y, width: right - x, height: Math.min(H + 20, Math.max(...feet) + 60) - y }
}

/** Every peak is dark at its crest and lost in mist at its foot; with snow it is the other way round. */
export const Mountains = still(mountainsBox, props => {
  const { id, k, peaks, base, color, alpha, outline = 0, texture = 0, blur = false, seed, snowy = false } = props
  const noise = noise2d(seed)
  // One generator serves the whole range, peak after peak, strokes before moss. Changing `texture`
  // or the order of peaks therefore rearranges the marks on later peaks too.
  const random = seeded(seed)
  // Offsets are fractions of each peak's own height, from crest to foot, so small and large peaks
  // fade alike.
  const wash: Stop[] = snowy
    ? [
        [0, color, 0.04 * alpha],
        [0.3, color, 0.2 * alpha],
        [0.75, color, 0.62 * alpha],
        [1, color, 0.1 * alpha],
      ]
    : [
        [0, color, alpha],
        [0.42, color, 0.72 * alpha],
        [1, color, 0],
      ]
  return (
    <g filter={`url(#${k}${blur ? "farblur" : "rough"})`} fill="none" strokeLinecap="round" strokeLinejoin="round">
      <linearGradient id={`${k}${id}`} x2={0} y2={1}>
        {stops(wash)}
      </linearGradient>
      {peaks.map(({ x: px, h, w }, j) => {
        const outlinePoints: Point[] = []
        const ridge: Point[] = []
        // Steps of 8 may stop short of the right foot: with w = 210 the last sample is at px +
        // 206. The filled path therefore adds both feet itself.
        for (let x = px - w; x <= px + w; x += 8) {
          // 1 at the middle, about 0.67 halfway out and practically 0 at the foot. The clamp keeps
          // the angle within a quarter turn, since a negative cosine to a fractional power would
          // be NaN.
          const shape = Math.cos((clamp(Math.abs(x - px) / w) * Math.PI) / 2) ** 1.15
          const detail = 0.2 * noise(0.0075 * x, 3.1 * j) + 0.07 * noise(0.028 * x, 7.7 * j) + 0.02 * noise(0.09 * x, j)
          // The root of `shape` calms the noise towards the feet, and the maximum keeps the
          // outline from dipping below its base. Height is subtracted because y grows downwards.
          const point: Point = [x, base(x) - h * Math.max(0, shape + detail * Math.sqrt(shape))]
          outlinePoints.push(point)
          // Keeps roughly the inner 84% of the peak, so that lines, strokes and moss leave the
          // misty feet bare.
          if (shape > 0.2) ridge.push(point)
        }
        // The fallback serves a peak so narrow that no sample counts as ridge.
        const onRidge = () => ridge[Math.floor(random() * ridge.length)] ?? outlinePoints[0]
        const strokes = Array.from({ length: texture }, (_, i) => {
          const [sx, sy] = onRidge()
          // Strokes run down and away from the summit: left of it they lean left, otherwise right.
          const side = sx < px ? -1 : 1
          const length = 16 + 36 * random()
          const reach = side * (6 + 14 * random())
          return (
            <path
              key={i}
              d={`M${fixed(sx)} ${fixed(sy + 4)}q${6 * side} ${fixed(0.5 * length)} ${fixed(reach)} ${fixed(length)}`}
              strokeWidth={fixed(1.8 + 2.6 * random())}
              opacity={fixed(alpha * (0.3 + 0.35 * random()), 3)}
            />
          )
        })
        const moss = Array.from({ length: Math.ceil(texture / 2) }, (_, i) => {
          const [x, y] = onRidge()
          return (
            <ellipse
              key={i}
              cx={fixed(x + 8 * (random() - 0.5))}
              cy={fixed(y + 2 + 6 * random())}
              rx={fixed(2.5 + 3.5 * random())}
              ry={fixed(2 + 2 * random())}
            />
          )
        })
        // Drawn twice when there is an outline: broad and blurred beneath the moss, then thin and
        // sharp above it.
        const line = pathOf(ridge)
        return (
          <g key={px}>
            <path
              d={`M${px - w} ${fixed(base(px - w) + 4)}L${pathOf(outlinePoints).slice(1)}L${px + w} ${fixed(base(px + w) + 4)}Z`}
              fill={`url(#${k}${id})`}
            />
            {outline > 0 && (
              <path
                d={line}
                stroke={color}
                strokeWidth={6 * outline}
                opacity={0.28 * alpha}
                filter={`url(#${k}gsoft)`}
              />
            )}
            <g fill={color} opacity={Math.min(1, 1.2 * alpha)}>
              {moss}
            </g>
            {outline > 0 && <path d={line} stroke={color} strokeWidth={outline} opacity={Math.min(1, 1.15 * alpha)} />}
            <g stroke={color}>{strokes}</g>
          </g>
        )
      })}
    </g>
  )
})

/**
 * Going back through `Number` drops trailing zeros, so 12.04 is written as 12 and path data stays
 * short.
 */
export const fixed = (value: number, digits = 1) => Number(value.toFixed(digits))
/**
 * Begins with a single "M", which `Mountains` slices off to splice the outline into a longer path.
 */
export const pathOf = (points: readonly Point[]) => `M${points.map(([x, y]) => `${fixed(x)} ${fixed(y)}`).join("L")}`
export const peak = (x: number, h: number, w: number): Peak => ({ x, h, w })
/** A foot line that is level. */
export const level = (y: number) => () => y

/**
 * `x0` and `y` are the centre of an ellipse, `w` and `h` its radii. `speed` is in units per
 * second, and a negative one drifts to the left.
 */
export type MistProps = {
  k: string
  t: number
  y: number
  x0: number
  w: number
  h: number
  speed: number
  alpha: number
  color: string
}

/**
 * Time touches the outer translation alone; the band gets the same props at every moment and needs
 * no redrawing for the drift.
 */
export const Mist = ({ t, speed, ...band }: MistProps) => (
  <g transform={`translate(${speed * t} 0)`}>
    <MistBand {...band} />
  </g>
)

/**
 * The blur has a deviation of 24 and has all but faded after three of them, 72 units, so a margin
 * of 75 around the ellipse holds it.
 */
export const MistBand = still(
  ({ y, x0, w, h }: Omit<MistProps, "t" | "speed">) => ({
    x: x0 - w - 75,
    y: y - h - 75,
    width: 2 * w + 150,
    height: 2 * h + 150,
    isSoft: true,
  }),
  ({ k, y, x0, w, h, alpha, color }) => (
    <ellipse cx={x0} cy={y} rx={w} ry={h} fill={color} opacity={alpha} filter={`url(#${k}mist)`} />
  ),
)

export type Art = { k: string; t: number; c: Pal }

/**
 * `wash` is the complete id of a gradient, prefix included; nothing is added to it here.
 */
export const Sky = still(
  ({ height }: { wash: string; height: number }) => ({ x: 0, y: 0, width: W, height }),
  ({ wash, height }) => <rect width={W} height={height} fill={`url(#${wash})`} />,
)

// The moonlit pine. Its time is 0 when the painting begins.

export const TRUNK: Point[] = [
  [330, 1110],
  [250, 860],
  [480, 650],
  [590, 360],
]
/**
 * Runs upwards: 0 is the root, below the picture's edge, and 1 the top at [590, 360].
 */
export const trunkAt = (u: number) => bez(TRUNK, u)
/**
 * Each branch starts at a point computed on the trunk, so it stays attached if `TRUNK` changes;
 * the third starts near [513, 525]. `CLUSTERS` refers to branches by index, so keep their order.
 */
export const BRANCHES = [
  { u: 0.62, control: [700, 470], end: [930, 425], width: 17 },
  { u: 0.99, control: [700, 330], end: [835, 292], width: 13 },
  { u: 0.8, control: [430, 445], end: [285, 470], width: 13 },
  { u: 0.45, control: [620, 650], end: [800, 612], width: 14 },
].map(({ u, control, end, width }) => ({ line: [trunkAt(u), control, end] as Point[], width }))
/**
 * Each triple is a branch index, a position along that branch and a radius; the last cluster
 * crowns the trunk. A cluster's index also selects its random values and its phase of sway, so
 * inserting one in the middle changes those after it.
 */
export const CLUSTERS = [
  ...[
    [0, 0.55, 62],
    [0, 0.86, 70],
    [0, 1, 74],
    [1, 0.6, 58],
    [1, 1, 66],
    [2, 0.65, 56],
    [2, 1, 62],
    [3, 0.7, 54],
    [3, 1, 60],
  ].map(([branch, u, R]) => ({ point: quad(BRANCHES[branch].line, u), R })),
  { point: trunkAt(1), R: 70 },
]
/**
 * `y` is the flat foot of a rock, from which its outline arches upwards. The index feeds the
 * noise, so reordering reshapes the rocks.
 */
export const ROCKS = [
  { x: 560, y: 1015, r: 150 },
  { x: 1185, y: 1045, r: 200 },
  { x: 1560, y: 995, r: 170 },
  { x: 1860, y: 1055, r: 200 },
]
/**
 * Control points for `bez`, from the source down to a mouth below the picture's edge. `Brook` has
 * a fixed box that must be adjusted if these move.
 */
export const STREAM: Point[] = [
  [1030, 905],
  [960, 960],
  [850, 1000],
  [835, 1120],
]
export const MOONLIT = {
  far: [peak(860, 170, 180), peak(1130, 250, 210), peak(1420, 200, 180), peak(1700, 300, 230), peak(1950, 240, 200)],
  near: [peak(1450, 290, 200), peak(1790, 380, 230)],
  farBase: level(790),
  nearBase: level(930),
}

/** `sky` is what shines behind the ranges: the moon, if nothing else is given. */
export function Moon({ k, t, c, sky = <MoonDisc k={k} /> }: Art & { sky?: ReactNode }) {
  const { g } = c
  // The strands reuse these 30 points, and their spread divides by 29, the last index; change both
  // together. The outermost strand is 8 units from the middle at the top and 35 at the mouth.
  // Their negative dash offset grows with time, which carries the dashes downstream.
  const band = along(30, u => bez(STREAM, u))
  // Mist has the colour of the paper, so it seems to leave the painting bare between one range and
  // the next.
  const mist = { k, t, color: c.paper }
  return (
    <>
      {sky}
      <g transform={`translate(${9 * t} 0)`}>
        <Cloud k={k} color={g("#6C685F")} />
      </g>
      <Mountains
        {...{ k, id: "m2a", seed: "m2a", peaks: MOONLIT.far, base: MOONLIT.farBase, color: g("#5A564D"), alpha: 0.3 }}
        blur
      />
      <Mist {...mist} y={780} x0={900} w={700} h={40} speed={12} alpha={0.7} />
      <Mountains
        {...{ k, id: "m2b", seed: "m2b", peaks: MOONLIT.near, base: MOONLIT.nearBase, color: g("#2E2B26"), alpha: 0.5 }}
        outline={2.4}
        texture={12}
      />
      <Mist {...mist} y={900} x0={1300} w={600} h={44} speed={-10} alpha={0.6} />
      <Brook k={k} color={g("#5E5A52")} light={c.paper} />
      <g fill="none" stroke={g("#5E5A52")} strokeLinecap="round" opacity={0.55}>
        {Array.from({ length: 7 }, (_, i) => (
          <path
            key={i}
            d={pathOf(band.map(([x, y], j): Point => [x + (i - 3) * 9 * (0.3 + j / 29), y]))}
            strokeWidth={i % 3 ? 1.8 : 2.8}
            strokeDasharray={i % 2 ? "34 70" : "18 56"}
            strokeDashoffset={-t * (130 + 14 * i) - 37 * i}
          />
        ))}
      </g>
      <Rocks k={k} c={c} />
      <Pine k={k} t={t} c={c} />
    </>
  )
}

/**
 * The halo reaches 460 from the centre, but the box starts at y 0, where the picture does. The
 * halo's darkest part extends to 0.2 of that radius, 92, so it lies under the disc of 105 and
 * fading begins at the rim.
 */
export const MoonDisc = still(
  (_: { k: string }) => ({ x: MOON.x - 460, y: 0, width: 920, height: MOON.y + 460 }),
  ({ k }) => (
    <>
      <circle cx={MOON.x} cy={MOON.y} r={460} fill={`url(#${k}moonhalo)`} />
      <circle cx={MOON.x} cy={MOON.y} r={MOON.r} fill="#F8F3E7" />
    </>
  ),
)

export const Cloud = still(
  (_: { k: string; color: string }) => ({ x: MOON.x - 300, y: MOON.y, width: 640, height: 120 }),
  ({ k, color }) => (
    <path
      d={`M${MOON.x - 260} ${MOON.y + 70}Q${MOON.x - 120} ${MOON.y + 44} ${MOON.x + 40} ${MOON.y + 64}T${MOON.x + 300} ${MOON.y + 72}`}
      fill="none"
      stroke={color}
      strokeWidth={14}
      strokeLinecap="round"
      opacity={0.22}
      filter={`url(#${k}gsoft)`}
    />
  ),
)

/** The water under the strands that flow: bright in the middle, dark along its banks. */
export const Brook = still(
  (_: { k: string; color: string; light: string }) => ({ x: 740, y: 860, width: 400, height: 260 }),
  ({ k, color, light }) => {
    // Both strokes follow one centre line. The lighter is narrower by 14 at the top and 38 at the
    // mouth, which leaves banks of 7 to 19 units.
    const water = along(30, u => bez(STREAM, u))
    return (
      <g filter={`url(#${k}rough)`}>
        <path d={taper(water, 30, 150)} fill={color} opacity={0.34} />
        <path d={taper(water, 16, 112)} fill={light} opacity={0.8} />
      </g>
    )
  },
)

export const Rocks = still(
  (_: { k: string; c: Pal }) => ({ x: 350, y: 780, width: W - 330, height: H - 760 }),
  ({ k, c }) => {
    const noise = noise2d("rocks")
    const random = seeded("rocks")
    return (
      <g filter={`url(#${k}rough)`} fill="none" stroke={c.ink} strokeLinecap="round">
        {ROCKS.map(({ x, y, r }, i) => {
          // Walks from the left foot over the top to the right foot: between π and 2π the sine is
          // negative, which is upwards here. Without noise the first rock would span x 387.5 to
          // 732.5 and peak at y 892.
          const points = Array.from({ length: 28 }, (_, j): Point => {
            const a = Math.PI + (Math.PI * j) / 27
            // Noise is sampled along a curve, so neighbouring points vary smoothly, and 4 * i
            // moves each rock to another part of it.
            const reach = r * (1 + 0.26 * noise(1.1 * Math.cos(a), 4 * i + 0.6 * Math.sin(a)))
            return [x + 1.15 * reach * Math.cos(a), y + 0.82 * reach * Math.sin(a)]
          })
          // Left open for the ink line, so the foot has no stroke; the wash closes it with "Z".
          const outline = pathOf(points)
          return (
            <g key={x}>
              <path d={`${outline}Z`} fill={`url(#${k}rockwash)`} stroke="none" />
              <path d={outline} strokeWidth={5} opacity={0.85} />
              {[0, 1, 2, 3].map(stroke => {
                // Picks index 5 to 22 of 0 to 27, away from both feet.
                const [px, py] = points[5 + Math.floor(18 * random())]
                // Moves the start from the outline towards the rock's centre, so the stroke begins
                // inside the rock.
                const [sx, sy] = [px + 0.18 * (x - px), py + 0.3 * (y - py) + 6]
                const control = `${fixed(0.25 * (x - px))} ${fixed(18 + 14 * random())}`
                const end = `${fixed(0.32 * (x - px) + 20)} ${fixed(30 + 30 * random())}`
                return (
                  <path
                    key={stroke}
                    d={`M${fixed(sx)} ${fixed(sy)}q${control} ${end}`}
                    strokeWidth={2 + 2 * random()}
                    opacity={0.38}
                  />
                )
              })}
            </g>
          )
        })}
      </g>
    )
  },
)

/**
 * The wood stays still while each cluster swings by up to 1.1 degrees about its own point on the
 * wood, and so never comes loose. The 0.9 * i shifts the phase, so that the clusters do not sway
 * in step.
 */
export function Pine({ k, t, c }: Art) {
  return (
    <>
      <PineWood k={k} c={c} />
      {CLUSTERS.map(({ point: [x, y] }, i) => (
        <g key={i} transform={`rotate(${1.1 * Math.sin(1.3 * t + 0.9 * i)} ${x} ${y})`}>
          <Needles k={k} c={c} index={i} />
        </g>
      ))}
    </>
  )
}

export const Needles = still(
  ({ index }: { k: string; c: Pal; index: number }) => {
    const {
      point: [x, y],
      R,
    } = CLUSTERS[index]
    // A needle starts at most 0.55 R from the middle and is at most 1.02 R long, so 1.7 R on
    // either side holds it with room for the rough edge.
    return { x: x - 1.7 * R, y: y - 1.4 * R, width: 3.4 * R, height: 2 * R }
  },
  ({ k, c, index }) => {
    const {
      point: [x, y],
      R,
    } = CLUSTERS[index]
    // One generator draws all clusters in turn, three values for each of 17 needles.
    const random = seeded("needles")
    // Cluster 2 discards 102 values. The 17 and the 3 must match the loop below, or clusters would
    // share or skip values.
    for (let skipped = 0; skipped < index * 17 * 3; skipped++) random()
    return (
      <g filter={`url(#${k}rough)`}>
        <ellipse
          cx={x}
          cy={y - 0.32 * R}
          rx={1.25 * R}
          ry={0.52 * R}
          fill={c.g("#3B3832")}
          opacity={0.3}
          filter={`url(#${k}gsoft)`}
        />
        <g fill="none" stroke={c.ink} strokeLinecap="round">
          <path d={`M${x - 0.8 * R} ${y}Q${x} ${y + 8} ${x + 0.8 * R} ${y - 2}`} strokeWidth={7} />
          {Array.from({ length: 17 }, (_, j) => {
            // A fan from 0.32 above the left horizontal to 0.32 above the right, with needle 8
            // upright, apart from a jitter of up to 0.04 either way.
            const angle = -Math.PI + 0.32 + ((Math.PI - 0.64) * j) / 16 + 0.08 * (random() - 0.5)
            const length = R * (0.72 + 0.3 * random())
            const from = x + (j / 16 - 0.5) * 1.1 * R
            return (
              <path
                key={j}
                d={`M${fixed(from)} ${fixed(y)}l${fixed(length * Math.cos(angle))} ${fixed(length * Math.sin(angle))}`}
                strokeWidth={2.2 + 1.2 * random()}
                opacity={0.86}
              />
            )
          })}
        </g>
      </g>
    )
  },
)

export const PineWood = still(
  (_: { k: string; c: Pal }) => ({ x: 240, y: 240, width: 740, height: H - 220 }),
  ({ k, c }) => (
    <>
      <g filter={`url(#${k}rough)`}>
        <path d={taper(along(40, trunkAt), 60, 18)} fill={c.ink} opacity={0.92} />
        <g fill="none" stroke={c.paper}>
          <path d={pathOf(along(40, trunkAt).map(([x, y]): Point => [x + 6, y]))} strokeWidth={4} opacity={0.16} />
          {Array.from({ length: 18 }, (_, i) => {
            // Eighteen marks from u = 0.05 to 0.9, which leaves the root and the top free.
            const [x, y] = trunkAt(0.05 + 0.05 * i)
            // Alternates between the sides of the trunk. The rotation uses the same centre, so
            // each ellipse turns in place.
            const cx = i % 2 ? x - 8 : x + 7
            return (
              <ellipse
                key={i}
                cx={cx}
                cy={y}
                rx={13}
                ry={7}
                strokeWidth={2.2}
                opacity={0.22}
                transform={`rotate(${-30 + 18 * (i % 3)} ${cx} ${y})`}
              />
            )
          })}
        </g>
        {BRANCHES.map(({ line, width }) => (
          <path
            key={width + line[0][0]}
            d={taper(
              along(18, u => quad(line, u)),
              width,
              4,
            )}
            fill={c.ink}
            opacity={0.9}
          />
        ))}
      </g>
    </>
  ),
)
