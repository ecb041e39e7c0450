// Film frames 155 to 209: the rows slide in from the left, a pill walks down them, and the list shrinks away.

export const meta = {
  title: "E · 导航",
  description: "导航逐行从左侧滑入，高亮条走到第三行，列表缩小退场。",
  params: {
    navItems: {
      label: "导航项",
      type: "list",
      default: ["首页", "那年的今天", "家人、朋友和猫", "去过的地方", "共享相册"],
      min: 5,
      max: 5,
      maxLength: 16,
      help: "高亮条停在第三项；图标依次是房子、爱心、人物、地点、文件夹",
      locales: {
        en: {
          label: "Rows",
          help: "The pill stops on the third. The icons are a house, a heart, people, a pin and a folder",
        },
      },
    },
  },
}

// kit
import type { SceneInput } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

const FPS = 30

/** One clock for the whole film, so that a motion goes on across a cut: its second, and its frame counted from 1. */
function clock({ params, frame }: SceneInput) {
  const elapsed = (Number(params.f0) || 0) + frame
  return { t: elapsed / FPS, n: elapsed + 1 }
}

/** The second at which film frame n begins. */
const F = (n: number) => (n - 1) / FPS

type Ease = (p: number) => number

const lin: Ease = p => p
/** Arrives fast and settles. */
const EO: Ease = p => (p >= 1 ? 1 : 1 - 2 ** (-10 * p))
/** Creeps, then shoots off. */
const EI: Ease = p => (p <= 0 ? 0 : 2 ** (10 * (p - 1)))
const p1o: Ease = p => 1 - (1 - p) ** 2
const p3i: Ease = p => p ** 4

const clamp01 = (p: number) => Math.min(1, Math.max(0, p))

/**
 * From a to b in `dur` seconds from `at`. A segment is cut before its last tween ends: an end value far outside the
 * canvas only sets the speed at the cut.
 */
function tw(t: number, at: number, dur: number, a: number, b: number, ease = lin): number {
  return a + (b - a) * ease(clamp01((t - at) / dur))
}

const blurred = (px: number) => (px > 0.01 ? `blur(${px}px)` : undefined)

function defaultOf(key: string): unknown {
  const declared: Record<string, { default?: unknown }> = meta.params
  return declared[key]?.default
}

function list({ params }: SceneInput, key: string): string[] {
  const value = params[key]
  const items = Array.isArray(value) && value.length ? value : defaultOf(key)
  return Array.isArray(items) ? items.map(String) : []
}

const HEX = /^#[0-9a-f]{6}$/i

function palette({ theme }: SceneInput) {
  const themed = (color: string | undefined, fallback: string) => (color && HEX.test(color) ? color : fallback)
  return {
    ground: themed(theme?.background, "#F2F4F7"),
    ink: themed(theme?.text, "#10121A"),
    mute: themed(theme?.muted, "#7C8089"),
    accent: themed(theme?.accent, "#1EC8FF"),
    line: "#D5D9E0",
    field: "#FBFCFD",
    card: "#FFFFFF",
  }
}

const CJK = /[\u3000-\u9fff\uff00-\uffef]/

/** In ems; the first class that matches holds. */
const WIDTHS: [RegExp, number][] = [
  [CJK, 1],
  [/ /, 0.28],
  [/[mwMW]/, 0.82],
  [/[A-Z0-9]/, 0.62],
  [/[il.,'’:;!|·]/, 0.26],
]

/** Estimated, never measured: the layout is the same on every machine. */
function textWidth(text: string, size: number, spacing = 0): number {
  const ems = (character: string) => WIDTHS.find(([members]) => members.test(character))?.[1] ?? 0.52
  return [...text].reduce((width, character) => width + spacing + size * ems(character), 0)
}

const CANVAS = 720

function place(left: number, top: number, width?: number, height?: number): CSSProperties {
  return { position: "absolute", left, top, width, height, boxSizing: "border-box" }
}

const ROW: CSSProperties = { display: "flex", alignItems: "center" }

/** The ground, and in its middle the square canvas in whose pixels everything is drawn. No text on it wraps. */
function Stage({ props, children }: { props: SceneInput; children: ReactNode }) {
  const { width, height, fonts } = props
  const side = Math.min(width, height)
  return (
    <div
      style={{
        ...place(0, 0, width, height),
        overflow: "hidden",
        background: palette(props).ground,
        fontFamily: fonts.text,
        fontKerning: "none",
        WebkitFontSmoothing: "antialiased",
        whiteSpace: "pre",
      }}
    >
      <div
        style={{
          ...place((width - side) / 2, (height - side) / 2, CANVAS, CANVAS),
          transform: `scale(${side / CANVAS})`,
          transformOrigin: "0 0",
        }}
      >
        {children}
      </div>
    </div>
  )
}

const ICONS: Record<string, string> = {
  home: "M3 11.2 12 3.5l9 7.7M5.2 9.6V20.5h4.6v-6h4.4v6h4.6V9.6",
  memory: "M12 20.3C6.5 16.6 3 13.3 3 9.2a4.7 4.7 0 0 1 9-1.9 4.7 4.7 0 0 1 9 1.9c0 4.1-3.5 7.4-9 11.1Z",
  people:
    "M9 4.5a3.5 3.5 0 1 0 0 7 3.5 3.5 0 0 0 0-7ZM2.5 20c.4-3.6 3-5.5 6.5-5.5s6.1 1.9 6.5 5.5M15.5 4.8a3.5 3.5 0 0 1 0 6.4M17.8 14.9c2.1.8 3.4 2.5 3.7 5.1",
  place:
    "M12 21.5c-4.6-4.3-7-8-7-11.7a7 7 0 0 1 14 0c0 3.7-2.4 7.4-7 11.7ZM12 7.3a2.5 2.5 0 1 0 0 5 2.5 2.5 0 0 0 0-5Z",
  shared:
    "M3 6.5a2 2 0 0 1 2-2h4.2l2.2 2.7H19a2 2 0 0 1 2 2v8.3a2 2 0 0 1-2 2H5a2 2 0 0 1-2-2ZM8.5 15.8a3.5 3.5 0 0 1 7 0",
  collage: "M3.5 3.5h8v10h-8ZM14.5 3.5h6v5h-6ZM3.5 16.5h8v4h-8ZM14.5 11.5h6v9h-6Z",
  album: "M6 5a1.5 1.5 0 0 1 1.5-1.5h9A1.5 1.5 0 0 1 18 5v15.5l-6-4.2-6 4.2Z",
  film: "M4.5 4.5h15a2 2 0 0 1 2 2v11a2 2 0 0 1-2 2h-15a2 2 0 0 1-2-2v-11a2 2 0 0 1 2-2ZM2.5 9.5h3M2.5 14.5h3M18.5 9.5h3M18.5 14.5h3M10 9l5 3-5 3Z",
  share:
    "M8 10H6.5A1.5 1.5 0 0 0 5 11.5V19a1.5 1.5 0 0 0 1.5 1.5h11A1.5 1.5 0 0 0 19 19v-7.5a1.5 1.5 0 0 0-1.5-1.5H16M12 14.5V3M8.5 6.3 12 3l3.5 3.3",
}

function Icon({ name, size, color, stroke = 1.7 }: { name: string; size: number; color: string; stroke?: number }) {
  return (
    <svg width={size} height={size} viewBox="0 0 24 24" style={{ display: "block" }}>
      <path
        d={Object.hasOwn(ICONS, name) ? ICONS[name] : ICONS.home}
        fill="none"
        stroke={color}
        strokeWidth={stroke}
        strokeLinecap="round"
        strokeLinejoin="round"
      />
    </svg>
  )
}

/** A photo of the album, cut to the size of its box. */
function Photo({ name, style }: { name: string; style: CSSProperties }) {
  return (
    <svg
      viewBox="0 0 800 800"
      preserveAspectRatio="xMidYMid slice"
      style={style}
      // biome-ignore lint/security/noDangerouslySetInnerHtml: shapes that the module brings itself
      dangerouslySetInnerHTML={{ __html: PHOTOS[name] }}
    />
  )
}

const PRINT: CSSProperties = {
  border: "7px solid #FFFFFF",
  borderRadius: 10,
  boxSizing: "border-box",
  boxShadow: "0 3px 12px rgba(16, 24, 40, 0.16)",
  background: "#FFFFFF",
}
// end of kit

// pictures
// biome-ignore format: written by npm run paint
const PHOTOS: Record<string, string> = {"beach":"<linearGradient id=\"beach-g0\" x2=\"0\" y2=\"1\"><stop offset=\"0\" stop-color=\"#5b5f9c\"/><stop offset=\"0.3\" stop-color=\"#c9708c\"/><stop offset=\"0.7\" stop-color=\"#f79a6c\"/><stop offset=\"1\" stop-color=\"#ffd28a\"/></linearGradient><path d=\"M0 0h800v800h-800Z\" fill=\"url(#beach-g0)\"/><path d=\"M326 392a74 74 0 1 0 148 0a74 74 0 1 0 -148 0Z\" fill=\"#fff0bc\"/><path d=\"M60 120L70 116L104 109L147 104L170 104L191 107L223 115L246 125L249 128L250 130L241 134L211 140L185 143L150 144L104 137L72 128L61 122Z\" fill=\"#ffc0a0\" opacity=\"0.5\"/><path d=\"M230 180L240 176L274 169L317 164L340 164L361 167L393 175L416 185L419 188L420 190L411 194L381 200L355 203L320 204L274 197L242 188L231 182Z\" fill=\"#ffc0a0\" opacity=\"0.5\"/><path d=\"M400 240L410 236L444 229L487 224L510 224L531 227L563 235L586 245L589 248L590 250L581 254L551 260L525 263L490 264L444 257L412 248L401 242Z\" fill=\"#ffc0a0\" opacity=\"0.5\"/><path d=\"M570 120L580 116L614 109L657 104L680 104L701 107L733 115L756 125L759 128L760 130L751 134L721 140L695 143L660 144L614 137L582 128L571 122Z\" fill=\"#ffc0a0\" opacity=\"0.5\"/><path d=\"M740 180L750 176L784 169L827 164L850 164L871 167L903 175L926 185L929 188L930 190L921 194L891 200L865 203L830 204L784 197L752 188L741 182Z\" fill=\"#ffc0a0\" opacity=\"0.5\"/><linearGradient id=\"beach-g1\" x2=\"0\" y2=\"1\"><stop offset=\"0\" stop-color=\"#f49a78\"/><stop offset=\"0.5\" stop-color=\"#8a6a9c\"/><stop offset=\"1\" stop-color=\"#5a5a94\"/></linearGradient><path d=\"M0 440h800v180h-800Z\" fill=\"url(#beach-g1)\"/><path d=\"M314 453L436 454L499 453L500 452L499 451L396 450L314 451L314 453Z\" fill=\"#fff0bc\" opacity=\"0.8\"/><path d=\"M356 468L369 470L404 470L519 468L520 467L519 466L375 464L360 465L355 466L355 468Z\" fill=\"#fff0bc\" opacity=\"0.8\"/><path d=\"M322 483L389 485L456 483L457 482L456 481L375 479L322 481L321 483Z\" fill=\"#fff0bc\" opacity=\"0.8\"/><path d=\"M359 498L434 500L493 498L494 497L493 496L412 494L359 496L359 498Z\" fill=\"#fff0bc\" opacity=\"0.8\"/><path d=\"M327 513L384 515L421 515L498 513L499 512L498 511L402 509L327 511L327 513Z\" fill=\"#fff0bc\" opacity=\"0.8\"/><path d=\"M347 528L418 531L483 528L484 527L483 526L404 523L347 526L346 528Z\" fill=\"#fff0bc\" opacity=\"0.8\"/><path d=\"M328 543L422 546L479 543L480 542L479 541L406 538L328 541L328 543Z\" fill=\"#fff0bc\" opacity=\"0.8\"/><path d=\"M329 558L360 561L394 561L510 558L511 557L510 556L375 553L329 556L329 558Z\" fill=\"#fff0bc\" opacity=\"0.8\"/><path d=\"M350 573L378 576L401 576L464 573L465 572L464 571L394 568L350 571L350 573Z\" fill=\"#fff0bc\" opacity=\"0.8\"/><path d=\"M359 588L371 591L392 592L486 588L487 587L486 586L379 582L366 584L359 586L359 588Z\" fill=\"#fff0bc\" opacity=\"0.8\"/><path d=\"M327 603L364 606L391 607L459 603L460 602L459 601L384 597L327 601L327 603Z\" fill=\"#fff0bc\" opacity=\"0.8\"/><linearGradient id=\"beach-g2\" x2=\"0\" y2=\"1\"><stop offset=\"0\" stop-color=\"#d99a78\"/><stop offset=\"1\" stop-color=\"#a86a68\"/></linearGradient><path d=\"M-20 600L124 588L200 586L248 590L373 607L430 612L460 612L572 606L820 580L820 820L-20 820L-20 614Z\" fill=\"url(#beach-g2)\"/><path d=\"M-20 606L124 596L200 595L247 598L346 612L401 618L460 620L494 619L614 610L820 589L824 587L825 584L823 581L820 580L614 602L493 612L460 613L401 610L347 604L248 589L200 586L150 586L98 590L-20 603L-21 604L-20 605Z\" fill=\"#fff4dc\" opacity=\"0.9\"/><path d=\"M296 643L258 691L237 722L225 748L207 790L208 792L210 793L213 792L259 725L304 649L304 643L301 641L297 642Z\" fill=\"#6c4560\" opacity=\"0.4\"/><path d=\"M382 643L336 690L311 722L295 747L274 788L274 793L279 792L332 726L390 649L391 646L389 642L384 642Z\" fill=\"#6c4560\" opacity=\"0.4\"/><path d=\"M469 642L415 689L384 721L366 747L340 788L340 792L344 792L476 650L477 646L476 643L470 641Z\" fill=\"#6c4560\" opacity=\"0.4\"/><g transform=\"translate(306 640) rotate(0) scale(0.9 0.9)\"><path d=\"M-12 -92L9 -41L26 4L30 6L32 6L36 3L36 -2L27 -47L12 -100L10 -105L6 -108L1 -109L-4 -108L-9 -106L-12 -102L-13 -97Z\" fill=\"#3b2c50\"/><path d=\"M-12 -100L-27 -46L-33 -1L-32 3L-28 6L-24 5L-21 1L-9 -42L12 -92L13 -97L12 -102L9 -106L4 -108L-1 -109L-6 -108L-10 -105Z\" fill=\"#3b2c50\"/><path d=\"M-26 -196L26 -196L33 -110L32 -87L30 -80L26 -75L21 -71L15 -68L0 -65L-15 -68L-21 -71L-26 -75L-30 -80L-32 -87L-33 -110L-26 -189Z\" fill=\"#3b2c50\"/><path d=\"M-25 -224a25 28 0 1 0 50 0a25 28 0 1 0 -50 0Z\" fill=\"#3b2c50\"/><path d=\"M-7 -204L-10 -186L-7 -179L0 -176L4 -177L7 -179L10 -186L8 -204L5 -209L0 -211L-5 -209L-7 -207Z\" fill=\"#3b2c50\"/><path d=\"M-24 -180L24 -180L50 -56L-50 -56L-26 -172Z\" fill=\"#3b2c50\"/><path d=\"M-17 -256a13 13 0 1 0 26 0a13 13 0 1 0 -26 0Z\" fill=\"#3b2c50\"/></g><g transform=\"translate(392 640) rotate(0) scale(0.6 0.6)\"><path d=\"M-12 -92L6 -42L21 4L25 6L29 5L31 3L31 -1L25 -41L13 -100L10 -104L6 -107L1 -109L-4 -108L-8 -106L-11 -102L-13 -97Z\" fill=\"#4a2c4c\"/><path d=\"M-12 -100L-24 -46L-28 -1L-27 4L-23 6L-19 5L-17 1L-8 -37L13 -92L13 -97L11 -102L8 -106L4 -108L-1 -109L-6 -107L-10 -104Z\" fill=\"#4a2c4c\"/><path d=\"M-26 -196L26 -196L33 -110L32 -87L30 -80L26 -75L21 -71L15 -68L0 -65L-15 -68L-21 -71L-26 -75L-30 -80L-32 -87L-33 -110L-26 -189Z\" fill=\"#4a2c4c\"/><path d=\"M-25 -224a25 28 0 1 0 50 0a25 28 0 1 0 -50 0Z\" fill=\"#4a2c4c\"/><path d=\"M-7 -204L-10 -186L-7 -179L0 -176L4 -177L7 -179L10 -186L8 -204L5 -209L0 -211L-5 -209L-7 -207Z\" fill=\"#4a2c4c\"/></g><g transform=\"translate(480 640) rotate(0) scale(1 1)\"><path d=\"M-12 -100L-27 -47L-36 -2L-36 3L-32 6L-28 5L-25 2L-9 -41L12 -92L13 -97L12 -102L9 -106L4 -108L-1 -109L-6 -108L-10 -105Z\" fill=\"#33284a\"/><path d=\"M-12 -92L9 -42L22 3L24 5L28 6L32 3L33 -1L27 -46L12 -100L10 -105L6 -108L1 -109L-4 -108L-9 -106L-12 -102L-13 -97Z\" fill=\"#33284a\"/><path d=\"M-26 -196L26 -196L33 -110L32 -87L30 -80L26 -75L21 -71L15 -68L0 -65L-15 -68L-21 -71L-26 -75L-30 -80L-32 -87L-33 -110L-26 -189Z\" fill=\"#33284a\"/><path d=\"M-25 -224a25 28 0 1 0 50 0a25 28 0 1 0 -50 0Z\" fill=\"#33284a\"/><path d=\"M-7 -204L-10 -186L-7 -179L0 -176L4 -177L7 -179L10 -186L8 -204L5 -209L0 -211L-5 -209L-7 -207Z\" fill=\"#33284a\"/></g><path d=\"M319 508L339 542L350 555L358 559L374 560L386 559L387 555L384 553L363 553L355 549L342 532L325 504L321 502L319 504L318 507Z\" fill=\"#3b2c50\"/><path d=\"M398 560L422 561L431 558L435 555L446 539L468 498L468 495L466 492L463 492L460 494L439 535L429 549L420 553L397 553L395 556L397 559Z\" fill=\"#33284a\"/>","cake":"<linearGradient id=\"cake-g64\" x2=\"0\" y2=\"1\"><stop offset=\"0\" stop-color=\"#5a8fc0\"/><stop offset=\"1\" stop-color=\"#9cc6e0\"/></linearGradient><path d=\"M0 0h800v800h-800Z\" fill=\"url(#cake-g64)\"/><path d=\"M109 260L121 340L123 380L119 422L103 510L104 511L105 510L121 423L125 380L124 353L121 325L111 260L109 260Z\" fill=\"#fff\" opacity=\"0.6\"/><path d=\"M52 190a58 70 0 1 0 116 0a58 70 0 1 0 -116 0Z\" fill=\"#ff8a7a\"/><path d=\"M79 164a11 17 0 1 0 22 0a11 17 0 1 0 -22 0Z\" fill=\"#fff\" opacity=\"0.6\"/><path d=\"M213 166L225 246L227 286L223 328L207 416L208 417L209 416L225 329L229 286L228 259L225 231L215 166L213 166Z\" fill=\"#fff\" opacity=\"0.6\"/><path d=\"M156 96a58 70 0 1 0 116 0a58 70 0 1 0 -116 0Z\" fill=\"#ffd05a\"/><path d=\"M183 70a11 17 0 1 0 22 0a11 17 0 1 0 -22 0Z\" fill=\"#fff\" opacity=\"0.6\"/><path d=\"M689 220L701 300L703 340L699 382L683 470L684 471L685 470L701 383L705 340L704 313L701 285L691 220L689 220Z\" fill=\"#fff\" opacity=\"0.6\"/><path d=\"M632 150a58 70 0 1 0 116 0a58 70 0 1 0 -116 0Z\" fill=\"#7adcc0\"/><path d=\"M659 124a11 17 0 1 0 22 0a11 17 0 1 0 -22 0Z\" fill=\"#fff\" opacity=\"0.6\"/><path d=\"M599 136L611 216L613 256L609 298L593 386L594 387L595 386L611 299L615 256L614 229L611 201L601 136L599 136Z\" fill=\"#fff\" opacity=\"0.6\"/><path d=\"M542 66a58 70 0 1 0 116 0a58 70 0 1 0 -116 0Z\" fill=\"#b79af0\"/><path d=\"M569 40a11 17 0 1 0 22 0a11 17 0 1 0 -22 0Z\" fill=\"#fff\" opacity=\"0.6\"/><g transform=\"translate(0 0) rotate(0) scale(1 1)\"><g transform=\"translate(384 470) rotate(0) scale(1.1 1.1)\"><g transform=\"translate(110 260) rotate(110.6) scale(1 1)\"><g transform=\"translate(14 0) rotate(0) scale(0.7 0.7)\"></g><path d=\"M10 -17L0 -18L-7 -17L-13 -13L-17 -7L-18 0L-17 7L-13 13L-7 17L0 18L16 16L22 12L26 6L27 0L26 -6L22 -12L16 -15Z\" fill=\"#fff3de\"/></g><g><path d=\"M50 82L99 167L117 193L118 189L110 207L93 262L92 269L94 276L98 282L104 286L111 287L117 285L123 281L127 275L151 224L161 204L163 191L160 173L102 55L94 46L84 41L73 40L62 43L54 50L48 60L47 72Z\" fill=\"#1d1220\" opacity=\"0.4\"/></g><g><path d=\"M50 74L99 158L117 184L118 181L110 199L93 254L92 261L94 267L98 273L104 277L111 278L117 276L123 272L127 266L151 215L161 195L163 182L160 165L102 46L94 38L84 32L73 31L62 34L54 42L48 52L47 63Z\" fill=\"#f7c04a\"/><clipPath id=\"cake-c3\"><path d=\"M50 74L99 158L117 184L118 181L110 199L93 254L92 261L94 267L98 273L104 277L111 278L117 276L123 272L127 266L151 215L161 195L163 182L160 165L102 46L94 38L84 32L73 31L62 34L54 42L48 52L47 63Z\"/></clipPath><g clip-path=\"url(#cake-c3)\"><g><path d=\"M51 53L94 132L113 162L116 170L115 176L107 193L88 247L88 251L91 254L95 253L98 250L119 198L129 179L130 171L129 163L124 152L111 130L66 44L64 42L58 40L52 43L50 49Z\" fill=\"#ffe08c\" opacity=\"0.7\"/><path d=\"M77 89L143 205L143 208L134 226L115 284L117 289L123 291L126 291L130 286L152 234L162 214L163 206L162 197L157 185L100 77L97 73L93 71L88 70L83 72L79 75L76 79L76 85Z\" fill=\"#d8922c\" opacity=\"0.8\"/></g></g></g></g><g transform=\"translate(384 470) rotate(0) scale(1.1 1.1)\"><g><path d=\"M-10 -60L-10 4L-9 12L-4 18L2 23L10 24L18 23L24 18L29 12L30 4L30 -60L29 -68L24 -74L18 -79L10 -80L2 -79L-4 -74L-9 -68Z\" fill=\"#dc9c7c\"/><path d=\"M-36 -14L44 -8L69 6L81 15L92 27L96 34L102 51L108 83L112 150L111 226L106 330L-110 330L-118 166L-117 95L-113 60L-108 41L-104 32L-93 18L-77 6L-40 -12Z\" fill=\"#f7c04a\"/><clipPath id=\"cake-c9\"><path d=\"M-36 -14L44 -8L69 6L81 15L92 27L96 34L102 51L108 83L112 150L111 226L106 330L-110 330L-118 166L-117 95L-113 60L-108 41L-104 32L-93 18L-77 6L-40 -12Z\"/></clipPath><g clip-path=\"url(#cake-c9)\"><g><path d=\"M-117 40L-125 310L-124 317L-120 323L-114 327L-106 329L-99 328L-93 324L-89 318L-87 310L-83 40L-84 34L-88 28L-93 24L-100 23L-106 24L-112 28L-116 33Z\" fill=\"#ffe08c\" opacity=\"0.8\"/><path d=\"M94 109L74 308L76 320L82 330L91 337L102 340L114 338L124 332L131 323L134 312L138 111L137 103L133 95L126 90L117 88L109 89L101 94L96 100Z\" fill=\"#d8922c\" opacity=\"0.8\"/></g><path d=\"M-130 104L130 100L136 98L138 92L136 86L130 84L-130 88L-136 90L-138 96L-136 102L-133 103Z\" fill=\"#fff3d6\"/><path d=\"M-130 162L130 158L136 156L138 150L136 144L130 142L-130 146L-136 148L-138 154L-136 160L-133 161Z\" fill=\"#fff3d6\"/><path d=\"M-130 220L130 216L136 214L138 208L136 202L130 200L-130 204L-136 206L-138 212L-136 218L-133 219Z\" fill=\"#fff3d6\"/><path d=\"M-130 278L130 274L136 272L138 266L136 260L130 258L-130 262L-136 264L-138 270L-136 276L-133 277Z\" fill=\"#fff3d6\"/><path d=\"M-41 -2L-24 13L-8 24L4 27L10 27L26 19L51 1L52 -5L49 -11L43 -12L40 -11L17 4L4 9L-9 3L-34 -16L-40 -15L-42 -13L-44 -10L-43 -4Z\" fill=\"#d8922c\"/></g></g></g><g transform=\"translate(384 470) rotate(0) scale(1.5 1.5)\"><g transform=\"translate(6 -20) rotate(6) scale(1 1)\"><g transform=\"translate(0 -78) rotate(0) scale(0.9 0.9)\"><g><path d=\"M-102 -14a98 92 0 1 0 196 0a98 92 0 1 0 -196 0Z\" fill=\"#3b2a2a\"/><path d=\"M-156 40a34 46 0 1 0 68 0a34 46 0 1 0 -68 0Z\" fill=\"#3b2a2a\"/><path d=\"M-126.5 0a13 13 0 1 0 26 0a13 13 0 1 0 -26 0Z\" fill=\"#f7c04a\"/><path d=\"M82 40a34 46 0 1 0 68 0a34 46 0 1 0 -68 0Z\" fill=\"#3b2a2a\"/><path d=\"M94.9 0a13 13 0 1 0 26 0a13 13 0 1 0 -26 0Z\" fill=\"#f7c04a\"/></g><path d=\"M0 -96L14 -94L36 -88L56 -78L66 -70L73 -60L78 -48L83 -29L87 -4L88 18L86 34L81 54L74 68L63 83L54 91L40 98L24 100L5 98L-16 92L-35 83L-48 73L-60 61L-69 47L-76 29L-81 9L-82 -10L-80 -30L-75 -50L-66 -67L-57 -76L-40 -87L-20 -94L-7 -96Z\" fill=\"#f9d4b4\"/><clipPath id=\"cake-c52\"><path d=\"M0 -96L14 -94L36 -88L56 -78L66 -70L73 -60L78 -48L83 -29L87 -4L88 18L86 34L81 54L74 68L63 83L54 91L40 98L24 100L5 98L-16 92L-35 83L-48 73L-60 61L-69 47L-76 29L-81 9L-82 -10L-80 -30L-75 -50L-66 -67L-57 -76L-40 -87L-20 -94L-7 -96Z\"/></clipPath><g clip-path=\"url(#cake-c52)\"><g><path d=\"M-89 -28L-83 33L-78 53L-68 70L-62 76L-48 87L-12 107L-6 106L-3 102L-4 96L-6 94L-35 70L-44 60L-50 50L-55 28L-59 -26L-61 -37L-64 -42L-70 -44L-75 -45L-81 -43L-86 -39L-88 -34Z\" fill=\"#dc9c7c\" opacity=\"0.6\"/></g><g><path d=\"M-42 44a22 15 0 1 0 44 0a22 15 0 1 0 -44 0Z\" fill=\"#ec7f72\" opacity=\"0.4\"/><path d=\"M60 42a14 14 0 1 0 28 0a14 14 0 1 0 -28 0Z\" fill=\"#ec7f72\" opacity=\"0.4\"/></g></g><path d=\"M-88 22a16 21 0 1 0 32 0a16 21 0 1 0 -32 0Z\" fill=\"#f9d4b4\"/><path d=\"M-76 12L-70 19L-71 32L-70 32L-66 22L-66 18L-70 13L-76 12Z\" fill=\"#dc9c7c\"/><g transform=\"translate(-6 0) rotate(0) scale(1 1)\"><path d=\"M-16 14L-8 5L0 3L6 4L17 14L18 13L10 1L0 -2L-10 1L-18 13L-17 14Z\" fill=\"#4a2a24\"/></g><g transform=\"translate(58 0) rotate(0) scale(0.9 0.9)\"><path d=\"M-16 14L-8 5L0 3L6 4L17 14L18 13L10 1L0 -2L-10 1L-18 13L-17 14Z\" fill=\"#4a2a24\"/><g transform=\"translate(0 0) rotate(0) scale(-1 1)\"></g></g><g transform=\"rotate(-4 -6 -20)\"><path d=\"M-26 -15L-7 -21L12 -21L12 -23L3 -26L-6 -26L-18 -22L-26 -17L-26 -15Z\" fill=\"#3b2a2a\"/></g><g transform=\"rotate(4 58 -20)\"><path d=\"M44 -21L58 -22L75 -15L75 -17L68 -23L60 -26L51 -25L44 -23L44 -21Z\" fill=\"#3b2a2a\"/></g><path d=\"M34 14L40 29L42 36L40 39L30 42L30 44L42 42L46 37L43 28L34 14Z\" fill=\"#dc9c7c\"/><path d=\"M4 53L30 56L55 51L50 67L47 73L43 77L35 81L28 82L21 80L12 72L5 54Z\" fill=\"#6e2a2a\"/><clipPath id=\"cake-c53\"><path d=\"M4 53L30 56L55 51L50 67L47 73L43 77L35 81L28 82L21 80L12 72L5 54Z\"/></clipPath><g clip-path=\"url(#cake-c53)\"><path d=\"M4 52a26 11 0 1 0 52 0a26 11 0 1 0 -52 0Z\" fill=\"#fffaf0\"/><path d=\"M15 84a15 11 0 1 0 30 0a15 11 0 1 0 -30 0Z\" fill=\"#c4534c\"/></g><g><path d=\"M-56 18L-72 -6L-92 14L-101 -16L-104 -28L-103 -46L-95 -70L-86 -87L-73 -100L-57 -109L-32 -117L-7 -122L19 -124L38 -123L55 -119L76 -110L92 -98L97 -91L100 -83L104 -62L90 -52L80 -47L59 -45L35 -49L14 -55L-18 -68L-34 -53L-44 -40L-46 -31L-46 -10L-55 16Z\" fill=\"#3b2a2a\"/><clipPath id=\"cake-c45\"><path d=\"M-56 18L-72 -6L-92 14L-101 -16L-104 -28L-103 -46L-95 -70L-86 -87L-73 -100L-57 -109L-32 -117L-7 -122L19 -124L38 -123L55 -119L76 -110L92 -98L97 -91L100 -83L104 -62L90 -52L80 -47L59 -45L35 -49L14 -55L-18 -68L-34 -53L-44 -40L-46 -31L-46 -10L-55 16Z\"/></clipPath><g clip-path=\"url(#cake-c45)\"><path d=\"M-14 -82L12 -93L24 -96L39 -95L74 -87L74 -88L40 -101L24 -104L14 -101L5 -97L-14 -82L-14 -81Z\" fill=\"#7d5a4c\"/><path d=\"M4 -71L44 -75L84 -67L84 -68L58 -78L44 -81L26 -79L4 -72L4 -71Z\" fill=\"#7d5a4c\"/><path d=\"M-36 -86L-59 -81L-70 -74L-75 -67L-79 -58L-86 -36L-85 -36L-75 -56L-66 -70L-57 -76L-36 -85L-36 -86Z\" fill=\"#7d5a4c\"/></g></g></g></g></g><g transform=\"translate(384 470) rotate(0) scale(1.1 1.1)\"><g transform=\"translate(-60 262) rotate(48.4) scale(1 1)\"><g transform=\"translate(14 0) rotate(0) scale(0.7 0.7)\"></g><path d=\"M10 -17L0 -18L-7 -17L-13 -13L-17 -7L-18 0L-17 7L-13 13L-7 17L0 18L16 16L22 12L26 6L27 0L26 -6L22 -12L16 -15Z\" fill=\"#fff3de\"/></g><g><path d=\"M-101 58L-145 181L-147 193L-146 208L-143 215L-135 225L-119 238L-68 287L-61 289L-54 288L-48 284L-44 279L-42 272L-43 265L-47 259L-86 208L-103 192L-100 197L-86 172L-47 79L-45 68L-47 57L-54 48L-64 42L-75 40L-86 42L-95 49Z\" fill=\"#1d1220\" opacity=\"0.4\"/></g><g><path d=\"M-101 50L-145 172L-147 184L-146 199L-143 206L-135 216L-119 229L-68 278L-61 280L-54 279L-48 275L-44 270L-42 263L-43 256L-47 250L-86 199L-103 183L-100 189L-86 163L-47 70L-45 59L-47 48L-54 39L-64 33L-75 31L-86 34L-95 40Z\" fill=\"#f7c04a\"/><clipPath id=\"cake-c28\"><path d=\"M-101 50L-145 172L-147 184L-146 199L-143 206L-135 216L-119 229L-68 278L-61 280L-54 279L-48 275L-44 270L-42 263L-43 256L-47 250L-86 199L-103 183L-100 189L-86 163L-47 70L-45 59L-47 48L-54 39L-64 33L-75 31L-86 34L-95 40Z\"/></clipPath><g clip-path=\"url(#cake-c28)\"><g><path d=\"M-99 45L-132 132L-146 166L-148 179L-144 191L-125 207L-81 254L-78 256L-74 254L-72 251L-73 247L-115 198L-133 182L-134 178L-133 171L-120 144L-83 52L-83 45L-85 42L-92 40L-98 42Z\" fill=\"#ffe08c\" opacity=\"0.7\"/><path d=\"M-73 79L-105 166L-120 199L-122 214L-121 219L-116 227L-97 244L-53 291L-48 293L-42 291L-39 286L-41 280L-83 231L-101 214L-99 207L-84 174L-49 88L-48 83L-49 78L-52 74L-57 71L-62 70L-66 71L-71 74Z\" fill=\"#d8922c\" opacity=\"0.8\"/></g></g></g></g></g><radialGradient id=\"cake-g65\"><stop offset=\"0\" stop-color=\"#ffd98a\" stop-opacity=\"0.5\"/><stop offset=\"0.3\" stop-color=\"#ffd98a\" stop-opacity=\"0.3\"/><stop offset=\"0.5\" stop-color=\"#ffd98a\" stop-opacity=\"0.1\"/><stop offset=\"0.8\" stop-color=\"#ffd98a\" stop-opacity=\"0\"/><stop offset=\"1\" stop-color=\"#ffd98a\" stop-opacity=\"0\"/></radialGradient><path d=\"M70 540a330 330 0 1 0 660 0a330 330 0 1 0 -660 0Z\" fill=\"url(#cake-g65)\"/><path d=\"M0 730h800v70h-800Z\" fill=\"#fff6e6\"/><path d=\"M186 612h428v150h-428Z\" fill=\"#fff2dc\"/><clipPath id=\"cake-c66\"><path d=\"M186 612h428v150h-428Z\"/></clipPath><g clip-path=\"url(#cake-c66)\"><path d=\"M186 703L614 703L619 702L623 699L626 695L627 690L626 685L623 681L619 678L614 677L186 677L181 678L177 681L174 685L173 690L174 695L177 699L181 702Z\" fill=\"#ff9ab0\"/></g><path d=\"M186 604L614 604L617 635L614 648L609 656L599 667L591 672L584 676L580 676L574 673L555 651L548 646L530 639L519 638L512 640L505 647L485 678L482 681L474 682L467 677L444 651L432 644L420 640L408 638L396 642L389 650L375 669L368 675L364 676L361 676L354 671L337 652L330 646L310 638L302 637L294 639L286 643L283 647L263 679L256 684L253 684L246 679L229 656L222 650L214 648L191 647L186 644L183 633L186 607Z\" fill=\"#ff8aa4\"/><path d=\"M255 548h14v66h-14Z\" fill=\"#ff9ab0\"/><path d=\"M263 546L268 529L266 516L263 506L261 506L253 515L249 529L251 535L254 540L261 547L263 546Z\" fill=\"#ffd24a\"/><path d=\"M263 542L265 533L262 520L257 526L256 533L258 539L262 543L263 542Z\" fill=\"#fffbe0\"/><path d=\"M325 548h14v66h-14Z\" fill=\"#7fd0e8\"/><path d=\"M333 546L338 529L336 516L333 506L331 506L323 515L319 529L321 535L324 540L331 547L333 546Z\" fill=\"#ffd24a\"/><path d=\"M333 542L335 533L332 520L327 526L326 533L328 539L332 543L333 542Z\" fill=\"#fffbe0\"/><path d=\"M395 548h14v66h-14Z\" fill=\"#ff9ab0\"/><path d=\"M403 546L408 529L406 516L403 506L401 506L393 515L389 529L391 535L394 540L401 547L403 546Z\" fill=\"#ffd24a\"/><path d=\"M403 542L405 533L402 520L397 526L396 533L398 539L402 543L403 542Z\" fill=\"#fffbe0\"/><path d=\"M465 548h14v66h-14Z\" fill=\"#7fd0e8\"/><path d=\"M473 546L478 529L476 516L473 506L471 506L463 515L459 529L461 535L464 540L471 547L473 546Z\" fill=\"#ffd24a\"/><path d=\"M473 542L475 533L472 520L467 526L466 533L468 539L472 543L473 542Z\" fill=\"#fffbe0\"/><path d=\"M535 548h14v66h-14Z\" fill=\"#ff9ab0\"/><path d=\"M543 546L548 529L546 516L543 506L541 506L533 515L529 529L531 535L534 540L541 547L543 546Z\" fill=\"#ffd24a\"/><path d=\"M543 542L545 533L542 520L537 526L536 533L538 539L542 543L543 542Z\" fill=\"#fffbe0\"/>","story":"<linearGradient id=\"story-g94\" x2=\"0\" y2=\"1\"><stop offset=\"0\" stop-color=\"#3f5a78\"/><stop offset=\"1\" stop-color=\"#6a7a94\"/></linearGradient><path d=\"M0 0h800v800h-800Z\" fill=\"url(#story-g94)\"/><path d=\"M390 150a250 250 0 1 0 500 0a250 250 0 1 0 -500 0Z\" fill=\"#ffd890\" opacity=\"0.3\"/><path d=\"M490 150a150 150 0 1 0 300 0a150 150 0 1 0 -300 0Z\" fill=\"#ffd890\" opacity=\"0.4\"/><path d=\"M635 200L634 420L636 424L640 426L644 424L646 420L645 200L644 197L640 195L635 198Z\" fill=\"#7a5a44\"/><linearGradient id=\"story-g95\" x2=\"0\" y2=\"1\"><stop offset=\"0\" stop-color=\"#fff0c0\"/><stop offset=\"1\" stop-color=\"#ffd07a\"/></linearGradient><path d=\"M560 210L590 80L690 80L720 210L570 210Z\" fill=\"url(#story-g95)\"/><linearGradient id=\"story-g96\" x2=\"0\" y2=\"1\"><stop offset=\"0\" stop-color=\"#d8745c\"/><stop offset=\"1\" stop-color=\"#b0503f\"/></linearGradient><path d=\"M-20 820L-26 537L-25 434L-23 392L-18 338L-19 321L-22 301L27 302L106 297L239 294L400 293L633 295L740 300L773 302L823 301L819 321L818 338L823 392L825 434L826 537L820 820L34 820Z\" fill=\"url(#story-g96)\"/><g transform=\"translate(0 0) rotate(0) scale(1 1)\"><g transform=\"translate(262 420) rotate(0) scale(1.2 1.2)\"><g transform=\"translate(180 260) rotate(66.8) scale(1 1)\"><g transform=\"translate(14 0) rotate(0) scale(0.8 0.8)\"></g><path d=\"M10 -19L0 -20L-8 -19L-14 -14L-19 -8L-20 0L-19 8L-14 15L-8 19L0 21L17 18L24 14L28 7L29 0L28 -7L24 -13L17 -18Z\" fill=\"#fff3de\"/></g><g><path d=\"M46 87L99 172L127 212L144 246L166 285L172 289L180 290L188 289L195 284L199 278L201 270L199 262L181 206L172 184L103 53L94 44L82 38L70 37L57 41L48 50L42 62L41 74Z\" fill=\"#1d1220\" opacity=\"0.4\"/></g><g><path d=\"M46 77L99 162L127 202L144 237L166 275L172 279L180 281L188 279L195 274L199 268L201 260L199 252L181 196L172 174L103 43L94 34L82 28L70 27L57 32L48 40L42 52L41 65Z\" fill=\"#f6ead2\"/><clipPath id=\"story-c3\"><path d=\"M46 77L99 162L127 202L144 237L166 275L172 279L180 281L188 279L195 274L199 268L201 260L199 252L181 196L172 174L103 43L94 34L82 28L70 27L57 32L48 40L42 52L41 65Z\"/></clipPath><g clip-path=\"url(#story-c3)\"><g><path d=\"M46 52L125 183L155 249L158 253L163 252L166 249L166 244L137 173L63 42L60 39L53 37L46 41L44 48Z\" fill=\"#fffaf0\" opacity=\"0.7\"/><path d=\"M76 94L156 225L188 293L195 296L198 295L203 290L203 283L175 211L101 79L98 75L92 72L87 72L81 74L77 77L74 83L74 88Z\" fill=\"#d2b896\" opacity=\"0.8\"/></g></g></g></g><g transform=\"translate(262 420) rotate(0) scale(1.2 1.2)\"><g><path d=\"M-13 -60L-13 4L-11 13L-6 20L1 25L10 27L19 25L26 20L31 13L33 4L33 -60L31 -69L26 -76L19 -81L10 -83L1 -81L-6 -76L-11 -69Z\" fill=\"#dc9c7c\"/><path d=\"M-36 -14L44 -8L69 6L81 15L92 27L96 34L102 51L108 83L112 150L111 226L106 330L-110 330L-118 166L-117 95L-113 60L-108 41L-104 32L-93 18L-77 6L-40 -12Z\" fill=\"#f6ead2\"/><clipPath id=\"story-c9\"><path d=\"M-36 -14L44 -8L69 6L81 15L92 27L96 34L102 51L108 83L112 150L111 226L106 330L-110 330L-118 166L-117 95L-113 60L-108 41L-104 32L-93 18L-77 6L-40 -12Z\"/></clipPath><g clip-path=\"url(#story-c9)\"><g><path d=\"M-117 40L-125 310L-124 317L-120 323L-114 327L-106 329L-99 328L-93 324L-89 318L-87 310L-83 40L-84 34L-88 28L-93 24L-100 23L-106 24L-112 28L-116 33Z\" fill=\"#fffaf0\" opacity=\"0.8\"/><path d=\"M94 109L74 308L76 320L82 330L91 337L102 340L114 338L124 332L131 323L134 312L138 111L137 103L133 95L126 90L117 88L109 89L101 94L96 100Z\" fill=\"#d2b896\" opacity=\"0.8\"/></g><path d=\"M-41 -2L-24 13L-8 24L4 27L10 27L26 19L51 1L52 -5L49 -11L43 -12L40 -11L17 4L4 9L-9 3L-34 -16L-40 -15L-42 -13L-44 -10L-43 -4Z\" fill=\"#d2b896\"/></g></g></g><g transform=\"translate(262 420) rotate(0) scale(1.2 1.2)\"><g transform=\"translate(6 -20) rotate(10) scale(1 1)\"><g transform=\"translate(0 -78) rotate(0) scale(0.9 0.9)\"><g><path d=\"M-66 46L-61 51L-60 55L-66 69L-71 73L-85 73L-90 80L-93 81L-103 79L-111 75L-112 72L-110 67L-120 64L-124 55L-124 44L-114 34L-111 26L-106 23L-95 19L-88 23L-78 18L-71 22L-65 28L-63 32L-66 45Z\" fill=\"#b9b2b8\"/><g transform=\"translate(-92 48) rotate(350.2) scale(1 1)\"><path d=\"M-16 8L-14 -6L-10 -11L4 -14L8 -13L11 -9L14 1L11 5L3 9L-2 0L-3 0L1 11L6 11L13 8L18 2L18 -4L16 -11L11 -17L7 -19L-3 -19L-11 -17L-15 -14L-17 -9L-18 -2L-17 8Z\" fill=\"#e6e0e4\" opacity=\"0.9\"/></g><path d=\"M-42 74L-39 80L-39 83L-45 93L-49 96L-57 95L-62 100L-66 101L-74 100L-79 97L-81 94L-83 85L-91 81L-92 72L-90 63L-82 61L-82 55L-80 53L-74 49L-66 47L-54 54L-49 54L-45 56L-38 68L-41 74Z\" fill=\"#b9b2b8\"/><g transform=\"translate(-64 74) rotate(173.3) scale(0.9 0.9)\"><path d=\"M-16 8L-14 -6L-10 -11L4 -14L8 -13L11 -9L14 1L11 5L3 9L-2 0L-3 0L1 11L6 11L13 8L18 2L18 -4L16 -11L11 -17L7 -19L-3 -19L-11 -17L-15 -14L-17 -9L-18 -2L-17 8Z\" fill=\"#e6e0e4\" opacity=\"0.9\"/></g><path d=\"M-80 -2L-75 3L-73 8L-75 15L-79 23L-85 27L-103 30L-111 35L-119 33L-129 28L-130 26L-129 21L-140 19L-144 8L-144 -3L-142 -6L-133 -11L-132 -21L-124 -28L-115 -31L-108 -30L-100 -25L-90 -24L-78 -10L-78 -7L-80 -3Z\" fill=\"#b9b2b8\"/><g transform=\"translate(-108 2) rotate(41) scale(1.1 1.1)\"><path d=\"M-16 8L-14 -6L-10 -11L4 -14L8 -13L11 -9L14 1L11 5L3 9L-2 0L-3 0L1 11L6 11L13 8L18 2L18 -4L16 -11L11 -17L7 -19L-3 -19L-11 -17L-15 -14L-17 -9L-18 -2L-17 8Z\" fill=\"#e6e0e4\" opacity=\"0.9\"/></g><path d=\"M108 -33L112 -27L112 -24L106 -14L101 -11L96 -14L91 -7L83 -6L76 -8L73 -11L66 -24L61 -29L61 -37L62 -44L68 -48L71 -55L78 -59L85 -60L89 -59L91 -56L97 -57L100 -57L107 -51L111 -44L109 -34Z\" fill=\"#b9b2b8\"/><g transform=\"translate(86 -34) rotate(256.2) scale(0.9 0.9)\"><path d=\"M-16 8L-14 -6L-10 -11L4 -14L8 -13L11 -9L14 1L11 5L3 9L-2 0L-3 0L1 11L6 11L13 8L18 2L18 -4L16 -11L11 -17L7 -19L-3 -19L-11 -17L-15 -14L-17 -9L-18 -2L-17 8Z\" fill=\"#e6e0e4\" opacity=\"0.9\"/></g><path d=\"M107 3L109 8L105 16L95 19L90 23L80 19L79 17L80 14L74 12L72 6L73 -1L79 -5L81 -10L91 -14L95 -11L101 -13L106 -11L110 -5L108 2Z\" fill=\"#b9b2b8\"/><g transform=\"translate(92 4) rotate(211.7) scale(0.6 0.6)\"><path d=\"M-16 8L-14 -6L-10 -11L4 -14L8 -13L11 -9L14 1L11 5L3 9L-2 0L-3 0L1 11L6 11L13 8L18 2L18 -4L16 -11L11 -17L7 -19L-3 -19L-11 -17L-15 -14L-17 -9L-18 -2L-17 8Z\" fill=\"#e6e0e4\" opacity=\"0.9\"/></g></g><path d=\"M0 -96L14 -94L36 -88L56 -78L66 -70L73 -60L78 -48L83 -29L87 -4L88 18L86 34L81 54L74 68L63 83L54 91L40 98L24 100L5 98L-16 92L-35 83L-48 73L-60 61L-69 47L-76 29L-81 9L-82 -10L-80 -30L-75 -50L-66 -67L-57 -76L-40 -87L-20 -94L-7 -96Z\" fill=\"#f4d0b4\"/><clipPath id=\"story-c19\"><path d=\"M0 -96L14 -94L36 -88L56 -78L66 -70L73 -60L78 -48L83 -29L87 -4L88 18L86 34L81 54L74 68L63 83L54 91L40 98L24 100L5 98L-16 92L-35 83L-48 73L-60 61L-69 47L-76 29L-81 9L-82 -10L-80 -30L-75 -50L-66 -67L-57 -76L-40 -87L-20 -94L-7 -96Z\"/></clipPath><g clip-path=\"url(#story-c19)\"><g><path d=\"M-89 -28L-83 33L-78 53L-68 70L-62 76L-48 87L-12 107L-6 106L-3 102L-4 96L-6 94L-35 70L-44 60L-50 50L-55 28L-59 -26L-61 -37L-64 -42L-70 -44L-75 -45L-81 -43L-86 -39L-88 -34Z\" fill=\"#dc9c7c\" opacity=\"0.6\"/></g><g><path d=\"M-42 44a22 15 0 1 0 44 0a22 15 0 1 0 -44 0Z\" fill=\"#ec7f72\" opacity=\"0.4\"/><path d=\"M60 42a14 14 0 1 0 28 0a14 14 0 1 0 -28 0Z\" fill=\"#ec7f72\" opacity=\"0.4\"/></g></g><path d=\"M-88 22a16 21 0 1 0 32 0a16 21 0 1 0 -32 0Z\" fill=\"#f4d0b4\"/><path d=\"M-76 12L-70 19L-71 32L-70 32L-66 22L-66 18L-70 13L-76 12Z\" fill=\"#dc9c7c\"/><g transform=\"translate(-6 0) rotate(0) scale(1 1)\"><path d=\"M-19 9L-10 18L2 20L12 16L20 8L19 6L8 14L2 15L-7 14L-18 7L-20 8Z\" fill=\"#4a2a24\"/></g><g transform=\"translate(58 0) rotate(0) scale(0.9 0.9)\"><path d=\"M-19 9L-10 18L2 20L12 16L20 8L19 6L8 14L2 15L-7 14L-18 7L-20 8Z\" fill=\"#4a2a24\"/><g transform=\"translate(0 0) rotate(0) scale(-1 1)\"></g></g><g transform=\"rotate(-4 -6 -20)\"><path d=\"M-26 -15L-7 -21L12 -21L12 -23L3 -26L-6 -26L-18 -22L-26 -17L-26 -15Z\" fill=\"#8a8088\"/></g><g transform=\"rotate(4 58 -20)\"><path d=\"M44 -21L58 -22L75 -15L75 -17L68 -23L60 -26L51 -25L44 -23L44 -21Z\" fill=\"#8a8088\"/></g><path d=\"M34 14L40 29L42 36L40 39L30 42L30 44L42 42L46 37L43 28L34 14Z\" fill=\"#dc9c7c\"/><path d=\"M7 58L19 68L32 70L42 67L51 56L49 55L38 63L32 64L20 62L8 56L7 58Z\" fill=\"#c4534c\"/><g><path d=\"M-106 -72a84 44 0 1 0 168 0a84 44 0 1 0 -168 0Z\" fill=\"#b9b2b8\"/><path d=\"M-69 -46L-66 -40L-66 -36L-74 -23L-79 -19L-88 -18L-92 -14L-97 -13L-115 -17L-117 -20L-118 -25L-129 -27L-134 -38L-135 -44L-133 -50L-120 -65L-117 -73L-110 -77L-100 -79L-94 -79L-88 -74L-77 -76L-72 -72L-64 -59L-64 -54L-68 -47Z\" fill=\"#b9b2b8\"/><g transform=\"translate(-98 -46) rotate(317.8) scale(1.1 1.1)\"><path d=\"M-16 8L-14 -6L-10 -11L4 -14L8 -13L11 -9L14 1L11 5L3 9L-2 0L-3 0L1 11L6 11L13 8L18 2L18 -4L16 -11L11 -17L7 -19L-3 -19L-11 -17L-15 -14L-17 -9L-18 -2L-17 8Z\" fill=\"#e6e0e4\" opacity=\"0.9\"/></g><path d=\"M-40 -89L-35 -80L-37 -73L-42 -66L-49 -60L-62 -59L-68 -52L-72 -50L-85 -53L-92 -57L-94 -61L-94 -70L-104 -76L-106 -87L-104 -99L-92 -108L-92 -116L-90 -121L-84 -124L-72 -127L-66 -126L-63 -117L-55 -120L-51 -121L-41 -114L-35 -103L-40 -90Z\" fill=\"#b9b2b8\"/><g transform=\"translate(-70 -88) rotate(74.6) scale(1.2 1.2)\"><path d=\"M-16 8L-14 -6L-10 -11L4 -14L8 -13L11 -9L14 1L11 5L3 9L-2 0L-3 0L1 11L6 11L13 8L18 2L18 -4L16 -11L11 -17L7 -19L-3 -19L-11 -17L-15 -14L-17 -9L-18 -2L-17 8Z\" fill=\"#e6e0e4\" opacity=\"0.9\"/></g><path d=\"M8 -110L14 -105L16 -99L13 -91L8 -83L2 -79L-15 -79L-23 -74L-32 -75L-43 -80L-44 -82L-43 -86L-52 -91L-56 -100L-57 -107L-56 -113L-44 -128L-42 -139L-39 -142L-30 -145L-20 -146L-17 -144L-16 -137L-5 -140L1 -136L10 -125L11 -120L8 -111Z\" fill=\"#b9b2b8\"/><g transform=\"translate(-22 -108) rotate(272.3) scale(1.2 1.2)\"><path d=\"M-16 8L-14 -6L-10 -11L4 -14L8 -13L11 -9L14 1L11 5L3 9L-2 0L-3 0L1 11L6 11L13 8L18 2L18 -4L16 -11L11 -17L7 -19L-3 -19L-11 -17L-15 -14L-17 -9L-18 -2L-17 8Z\" fill=\"#e6e0e4\" opacity=\"0.9\"/></g><path d=\"M56 -105L59 -100L60 -95L52 -81L49 -78L38 -77L32 -72L27 -71L15 -74L10 -78L3 -91L-3 -96L-4 -107L-1 -117L6 -122L7 -129L9 -134L18 -138L28 -139L32 -138L36 -131L46 -132L53 -125L59 -115L57 -106Z\" fill=\"#b9b2b8\"/><g transform=\"translate(28 -104) rotate(188.6) scale(1.1 1.1)\"><path d=\"M-16 8L-14 -6L-10 -11L4 -14L8 -13L11 -9L14 1L11 5L3 9L-2 0L-3 0L1 11L6 11L13 8L18 2L18 -4L16 -11L11 -17L7 -19L-3 -19L-11 -17L-15 -14L-17 -9L-18 -2L-17 8Z\" fill=\"#e6e0e4\" opacity=\"0.9\"/></g><path d=\"M92 -78L94 -69L87 -56L82 -53L75 -52L70 -46L64 -45L53 -48L50 -50L44 -63L35 -68L33 -78L36 -88L47 -93L50 -101L57 -104L66 -106L71 -104L76 -100L84 -101L89 -98L96 -85L96 -82L92 -78Z\" fill=\"#b9b2b8\"/><g transform=\"translate(66 -76) rotate(27.4) scale(1 1)\"><path d=\"M-16 8L-14 -6L-10 -11L4 -14L8 -13L11 -9L14 1L11 5L3 9L-2 0L-3 0L1 11L6 11L13 8L18 2L18 -4L16 -11L11 -17L7 -19L-3 -19L-11 -17L-15 -14L-17 -9L-18 -2L-17 8Z\" fill=\"#e6e0e4\" opacity=\"0.9\"/></g><path d=\"M47 -64L51 -55L47 -47L40 -41L31 -44L27 -39L23 -36L17 -37L8 -41L7 -45L8 -49L-1 -52L-5 -60L-5 -68L-3 -72L5 -79L5 -89L9 -93L18 -96L24 -95L35 -87L43 -85L50 -72L47 -64Z\" fill=\"#b9b2b8\"/><g transform=\"translate(24 -66) rotate(101.5) scale(0.9 0.9)\"><path d=\"M-16 8L-14 -6L-10 -11L4 -14L8 -13L11 -9L14 1L11 5L3 9L-2 0L-3 0L1 11L6 11L13 8L18 2L18 -4L16 -11L11 -17L7 -19L-3 -19L-11 -17L-15 -14L-17 -9L-18 -2L-17 8Z\" fill=\"#e6e0e4\" opacity=\"0.9\"/></g><path d=\"M3 -59L6 -52L7 -48L-1 -38L-8 -35L-19 -37L-24 -31L-28 -30L-37 -33L-43 -38L-44 -40L-39 -44L-49 -46L-53 -55L-53 -66L-43 -75L-45 -81L-43 -86L-36 -91L-27 -94L-23 -93L-17 -86L-7 -90L3 -83L7 -75L3 -60Z\" fill=\"#b9b2b8\"/><g transform=\"translate(-22 -62) rotate(300.3) scale(1 1)\"><path d=\"M-16 8L-14 -6L-10 -11L4 -14L8 -13L11 -9L14 1L11 5L3 9L-2 0L-3 0L1 11L6 11L13 8L18 2L18 -4L16 -11L11 -17L7 -19L-3 -19L-11 -17L-15 -14L-17 -9L-18 -2L-17 8Z\" fill=\"#e6e0e4\" opacity=\"0.9\"/></g><path d=\"M-40 -33L-36 -25L-43 -15L-48 -11L-54 -13L-61 -8L-75 -12L-77 -18L-83 -21L-86 -29L-87 -36L-82 -44L-83 -51L-81 -54L-75 -59L-68 -61L-64 -61L-58 -56L-51 -58L-43 -52L-39 -46L-40 -34Z\" fill=\"#b9b2b8\"/><g transform=\"translate(-62 -34) rotate(176.9) scale(0.9 0.9)\"><path d=\"M-16 8L-14 -6L-10 -11L4 -14L8 -13L11 -9L14 1L11 5L3 9L-2 0L-3 0L1 11L6 11L13 8L18 2L18 -4L16 -11L11 -17L7 -19L-3 -19L-11 -17L-15 -14L-17 -9L-18 -2L-17 8Z\" fill=\"#e6e0e4\" opacity=\"0.9\"/></g></g></g></g></g><g transform=\"translate(262 420) rotate(0) scale(1.2 1.2)\"><g transform=\"translate(60 282) rotate(23) scale(1 1)\"><g transform=\"translate(14 0) rotate(0) scale(0.8 0.8)\"></g><path d=\"M10 -19L0 -20L-8 -19L-14 -14L-19 -8L-20 0L-19 8L-14 15L-8 19L0 21L17 18L24 14L28 7L29 0L28 -7L24 -13L17 -18Z\" fill=\"#fff3de\"/></g><g><path d=\"M-108 68L-129 170L-139 204L-139 214L-137 224L-132 234L-126 242L-118 248L-104 254L-70 264L52 311L60 312L68 311L74 307L79 300L81 292L79 284L75 278L68 273L-53 217L-90 204L-86 208L-85 213L-76 195L-70 179L-44 84L-43 71L-48 59L-57 49L-68 44L-81 43L-93 48L-103 57Z\" fill=\"#1d1220\" opacity=\"0.4\"/></g><g><path d=\"M-108 58L-129 160L-139 194L-139 204L-137 214L-132 224L-126 232L-118 238L-104 245L-70 255L52 301L60 303L68 301L74 297L79 290L81 282L79 274L75 268L68 263L-53 207L-90 194L-86 199L-85 204L-76 185L-70 169L-44 74L-43 61L-48 49L-57 39L-68 34L-81 33L-93 38L-103 47Z\" fill=\"#f6ead2\"/><clipPath id=\"story-c26\"><path d=\"M-108 58L-129 160L-139 194L-139 204L-137 214L-132 224L-126 232L-118 238L-104 245L-70 255L52 301L60 303L68 301L74 297L79 290L81 282L79 274L75 268L68 263L-53 207L-90 194L-86 199L-85 204L-76 185L-70 169L-44 74L-43 61L-48 49L-57 39L-68 34L-81 33L-93 38L-103 47Z\"/></clipPath><g clip-path=\"url(#story-c26)\"><g><path d=\"M-105 51L-127 147L-140 184L-139 196L-136 201L-133 206L-123 212L-76 228L38 275L43 275L46 271L46 267L43 263L-70 214L-116 198L-123 193L-124 189L-123 184L-110 151L-86 55L-86 51L-90 45L-97 43L-104 47Z\" fill=\"#fffaf0\" opacity=\"0.7\"/><path d=\"M-76 89L-97 185L-109 223L-109 236L-105 243L-101 248L-90 255L-43 271L71 317L78 317L83 312L83 305L78 300L-34 250L-76 236L-85 230L-85 225L-76 206L-71 192L-47 96L-47 90L-49 85L-53 80L-58 78L-64 78L-69 80L-73 84Z\" fill=\"#d2b896\" opacity=\"0.8\"/></g></g></g></g></g><g transform=\"translate(0 0) rotate(0) scale(1 1)\"><g transform=\"translate(520 540) rotate(0) scale(-0.9 0.9)\"><g transform=\"translate(130 200) rotate(78.7) scale(1 1)\"><g transform=\"translate(14 0) rotate(0) scale(0.7 0.7)\"></g><path d=\"M10 -17L0 -18L-7 -17L-13 -13L-17 -7L-18 0L-17 7L-13 13L-7 17L0 18L16 16L22 12L26 6L27 0L26 -6L22 -12L16 -15Z\" fill=\"#fff3de\"/></g><g><path d=\"M45 83L81 141L100 169L104 186L115 219L120 224L127 226L134 226L140 224L145 219L148 212L148 205L145 165L141 150L128 120L95 55L88 46L78 41L67 40L56 43L47 51L42 61L41 72Z\" fill=\"#1d1220\" opacity=\"0.4\"/></g><g><path d=\"M45 74L81 133L100 160L104 177L115 210L120 215L127 218L134 218L140 215L145 210L148 204L148 197L145 156L141 141L128 112L95 46L88 37L78 32L67 31L56 35L47 42L42 52L41 63Z\" fill=\"#f7c04a\"/><clipPath id=\"story-c33\"><path d=\"M45 74L81 133L100 160L104 177L115 210L120 215L127 218L134 218L140 215L145 210L148 204L148 197L145 156L141 141L128 112L95 46L88 37L78 32L67 31L56 35L47 42L42 52L41 63Z\"/></clipPath><g clip-path=\"url(#story-c33)\"><g><path d=\"M45 53L96 141L108 191L114 194L117 191L118 187L111 140L101 119L60 44L55 40L48 41L44 46L44 49Z\" fill=\"#ffe08c\" opacity=\"0.7\"/><path d=\"M71 90L123 177L136 228L141 231L147 230L151 225L151 222L145 178L142 169L94 77L91 73L86 71L81 70L76 72L73 75L70 80L70 85Z\" fill=\"#d8922c\" opacity=\"0.8\"/></g></g></g></g><g transform=\"translate(520 540) rotate(0) scale(-0.9 0.9)\"><g><path d=\"M-10 -60L-10 4L-9 12L-4 18L2 23L10 24L18 23L24 18L29 12L30 4L30 -60L29 -68L24 -74L18 -79L10 -80L2 -79L-4 -74L-9 -68Z\" fill=\"#dc9c7c\"/><path d=\"M-36 -14L44 -8L69 6L81 15L92 27L96 34L102 51L108 83L112 150L111 226L106 330L-110 330L-118 166L-117 95L-113 60L-108 41L-104 32L-93 18L-77 6L-40 -12Z\" fill=\"#f7c04a\"/><clipPath id=\"story-c39\"><path d=\"M-36 -14L44 -8L69 6L81 15L92 27L96 34L102 51L108 83L112 150L111 226L106 330L-110 330L-118 166L-117 95L-113 60L-108 41L-104 32L-93 18L-77 6L-40 -12Z\"/></clipPath><g clip-path=\"url(#story-c39)\"><g><path d=\"M-117 40L-125 310L-124 317L-120 323L-114 327L-106 329L-99 328L-93 324L-89 318L-87 310L-83 40L-84 34L-88 28L-93 24L-100 23L-106 24L-112 28L-116 33Z\" fill=\"#ffe08c\" opacity=\"0.8\"/><path d=\"M94 109L74 308L76 320L82 330L91 337L102 340L114 338L124 332L131 323L134 312L138 111L137 103L133 95L126 90L117 88L109 89L101 94L96 100Z\" fill=\"#d8922c\" opacity=\"0.8\"/></g><path d=\"M-130 104L130 100L136 98L138 92L136 86L130 84L-130 88L-136 90L-138 96L-136 102L-133 103Z\" fill=\"#fff3d6\"/><path d=\"M-130 162L130 158L136 156L138 150L136 144L130 142L-130 146L-136 148L-138 154L-136 160L-133 161Z\" fill=\"#fff3d6\"/><path d=\"M-130 220L130 216L136 214L138 208L136 202L130 200L-130 204L-136 206L-138 212L-136 218L-133 219Z\" fill=\"#fff3d6\"/><path d=\"M-130 278L130 274L136 272L138 266L136 260L130 258L-130 262L-136 264L-138 270L-136 276L-133 277Z\" fill=\"#fff3d6\"/><path d=\"M-41 -2L-24 13L-8 24L4 27L10 27L26 19L51 1L52 -5L49 -11L43 -12L40 -11L17 4L4 9L-9 3L-34 -16L-40 -15L-42 -13L-44 -10L-43 -4Z\" fill=\"#d8922c\"/></g></g></g><g transform=\"translate(520 540) rotate(0) scale(-1.1 1.1)\"><g transform=\"translate(6 -20) rotate(6) scale(1 1)\"><g transform=\"translate(0 -78) rotate(0) scale(0.9 0.9)\"><g><path d=\"M-102 -14a98 92 0 1 0 196 0a98 92 0 1 0 -196 0Z\" fill=\"#3b2a2a\"/><path d=\"M-156 40a34 46 0 1 0 68 0a34 46 0 1 0 -68 0Z\" fill=\"#3b2a2a\"/><path d=\"M-126.5 0a13 13 0 1 0 26 0a13 13 0 1 0 -26 0Z\" fill=\"#f7c04a\"/><path d=\"M82 40a34 46 0 1 0 68 0a34 46 0 1 0 -68 0Z\" fill=\"#3b2a2a\"/><path d=\"M94.9 0a13 13 0 1 0 26 0a13 13 0 1 0 -26 0Z\" fill=\"#f7c04a\"/></g><path d=\"M0 -96L14 -94L36 -88L56 -78L66 -70L73 -60L78 -48L83 -29L87 -4L88 18L86 34L81 54L74 68L63 83L54 91L40 98L24 100L5 98L-16 92L-35 83L-48 73L-60 61L-69 47L-76 29L-81 9L-82 -10L-80 -30L-75 -50L-66 -67L-57 -76L-40 -87L-20 -94L-7 -96Z\" fill=\"#f9d4b4\"/><clipPath id=\"story-c82\"><path d=\"M0 -96L14 -94L36 -88L56 -78L66 -70L73 -60L78 -48L83 -29L87 -4L88 18L86 34L81 54L74 68L63 83L54 91L40 98L24 100L5 98L-16 92L-35 83L-48 73L-60 61L-69 47L-76 29L-81 9L-82 -10L-80 -30L-75 -50L-66 -67L-57 -76L-40 -87L-20 -94L-7 -96Z\"/></clipPath><g clip-path=\"url(#story-c82)\"><g><path d=\"M-89 -28L-83 33L-78 53L-68 70L-62 76L-48 87L-12 107L-6 106L-3 102L-4 96L-6 94L-35 70L-44 60L-50 50L-55 28L-59 -26L-61 -37L-64 -42L-70 -44L-75 -45L-81 -43L-86 -39L-88 -34Z\" fill=\"#dc9c7c\" opacity=\"0.6\"/></g><g><path d=\"M-42 44a22 15 0 1 0 44 0a22 15 0 1 0 -44 0Z\" fill=\"#ec7f72\" opacity=\"0.4\"/><path d=\"M60 42a14 14 0 1 0 28 0a14 14 0 1 0 -28 0Z\" fill=\"#ec7f72\" opacity=\"0.4\"/></g></g><path d=\"M-88 22a16 21 0 1 0 32 0a16 21 0 1 0 -32 0Z\" fill=\"#f9d4b4\"/><path d=\"M-76 12L-70 19L-71 32L-70 32L-66 22L-66 18L-70 13L-76 12Z\" fill=\"#dc9c7c\"/><g transform=\"translate(-6 0) rotate(0) scale(1 1)\"><path d=\"M-9.5 6a9.5 13 0 1 0 19 0a9.5 13 0 1 0 -19 0Z\" fill=\"#4a2a24\"/><path d=\"M-0.2 1a3.2 3.2 0 1 0 6.4 0a3.2 3.2 0 1 0 -6.4 0Z\" fill=\"#fff\"/><path d=\"M-6 -5L-12 -4L-19 -8L-19 -8L-16 -3L-12 -1L-5 -1L-4 -3L-5 -5Z\" fill=\"#4a2a24\"/></g><g transform=\"translate(58 0) rotate(0) scale(0.9 0.9)\"><path d=\"M-9.5 6a9.5 13 0 1 0 19 0a9.5 13 0 1 0 -19 0Z\" fill=\"#4a2a24\"/><path d=\"M-0.2 1a3.2 3.2 0 1 0 6.4 0a3.2 3.2 0 1 0 -6.4 0Z\" fill=\"#fff\"/><g transform=\"translate(0 0) rotate(0) scale(-1 1)\"><path d=\"M-6 -5L-12 -4L-19 -8L-19 -8L-16 -3L-12 -1L-5 -1L-4 -3L-5 -5Z\" fill=\"#4a2a24\"/></g></g><g transform=\"rotate(-3 -6 -20)\"><path d=\"M-26 -15L-7 -21L12 -21L12 -23L3 -26L-6 -26L-18 -22L-26 -17L-26 -15Z\" fill=\"#3b2a2a\"/></g><g transform=\"rotate(3 58 -20)\"><path d=\"M44 -21L58 -22L75 -15L75 -17L68 -23L60 -26L51 -25L44 -23L44 -21Z\" fill=\"#3b2a2a\"/></g><path d=\"M34 14L40 29L42 36L40 39L30 42L30 44L42 42L46 37L43 28L34 14Z\" fill=\"#dc9c7c\"/><path d=\"M4 53L30 56L55 51L50 67L47 73L43 77L35 81L28 82L21 80L12 72L5 54Z\" fill=\"#6e2a2a\"/><clipPath id=\"story-c83\"><path d=\"M4 53L30 56L55 51L50 67L47 73L43 77L35 81L28 82L21 80L12 72L5 54Z\"/></clipPath><g clip-path=\"url(#story-c83)\"><path d=\"M4 52a26 11 0 1 0 52 0a26 11 0 1 0 -52 0Z\" fill=\"#fffaf0\"/><path d=\"M15 84a15 11 0 1 0 30 0a15 11 0 1 0 -30 0Z\" fill=\"#c4534c\"/></g><g><path d=\"M-56 18L-72 -6L-92 14L-101 -16L-104 -28L-103 -46L-95 -70L-86 -87L-73 -100L-57 -109L-32 -117L-7 -122L19 -124L38 -123L55 -119L76 -110L92 -98L97 -91L100 -83L104 -62L90 -52L80 -47L59 -45L35 -49L14 -55L-18 -68L-34 -53L-44 -40L-46 -31L-46 -10L-55 16Z\" fill=\"#3b2a2a\"/><clipPath id=\"story-c75\"><path d=\"M-56 18L-72 -6L-92 14L-101 -16L-104 -28L-103 -46L-95 -70L-86 -87L-73 -100L-57 -109L-32 -117L-7 -122L19 -124L38 -123L55 -119L76 -110L92 -98L97 -91L100 -83L104 -62L90 -52L80 -47L59 -45L35 -49L14 -55L-18 -68L-34 -53L-44 -40L-46 -31L-46 -10L-55 16Z\"/></clipPath><g clip-path=\"url(#story-c75)\"><path d=\"M-14 -82L12 -93L24 -96L39 -95L74 -87L74 -88L40 -101L24 -104L14 -101L5 -97L-14 -82L-14 -81Z\" fill=\"#7d5a4c\"/><path d=\"M4 -71L44 -75L84 -67L84 -68L58 -78L44 -81L26 -79L4 -72L4 -71Z\" fill=\"#7d5a4c\"/><path d=\"M-36 -86L-59 -81L-70 -74L-75 -67L-79 -58L-86 -36L-85 -36L-75 -56L-66 -70L-57 -76L-36 -85L-36 -86Z\" fill=\"#7d5a4c\"/></g></g></g></g></g><g transform=\"translate(520 540) rotate(0) scale(-0.9 0.9)\"><g transform=\"translate(0 190) rotate(10.3) scale(1 1)\"><g transform=\"translate(14 0) rotate(0) scale(0.7 0.7)\"></g><path d=\"M10 -17L0 -18L-7 -17L-13 -13L-17 -7L-18 0L-17 7L-13 13L-7 17L0 18L16 16L22 12L26 6L27 0L26 -6L22 -12L16 -15Z\" fill=\"#fff3de\"/></g><g><path d=\"M-97 59L-122 137L-133 164L-134 180L-130 190L-124 198L-116 203L-103 206L-77 207L4 216L10 214L15 208L18 202L18 195L15 189L10 184L3 181L-70 164L-99 161L-93 163L-90 168L-87 178L-78 163L-70 145L-43 79L-41 67L-44 56L-50 47L-60 41L-71 40L-82 42L-91 49Z\" fill=\"#1d1220\" opacity=\"0.4\"/></g><g><path d=\"M-97 50L-122 129L-133 155L-134 171L-130 181L-124 189L-116 194L-103 197L-77 198L4 208L10 205L15 200L18 193L18 186L15 180L10 175L3 172L-70 155L-99 152L-93 155L-90 159L-87 170L-78 155L-70 136L-43 70L-41 59L-44 48L-50 39L-60 33L-71 31L-82 34L-91 40Z\" fill=\"#f7c04a\"/><clipPath id=\"story-c58\"><path d=\"M-97 50L-122 129L-133 155L-134 171L-130 181L-124 189L-116 194L-103 197L-77 198L4 208L10 205L15 200L18 193L18 186L15 180L10 175L3 172L-70 155L-99 152L-93 155L-90 159L-87 170L-78 155L-70 136L-43 70L-41 59L-44 48L-50 39L-60 33L-71 31L-82 34L-91 40Z\"/></clipPath><g clip-path=\"url(#story-c58)\"><g><path d=\"M-96 45L-121 119L-134 149L-135 157L-133 162L-130 165L-123 169L-92 172L-18 184L-14 183L-12 179L-13 175L-16 173L-90 159L-121 155L-107 125L-79 51L-79 45L-84 40L-91 41L-94 43Z\" fill=\"#ffe08c\" opacity=\"0.7\"/><path d=\"M-69 79L-97 157L-108 182L-108 193L-106 198L-103 203L-93 207L-62 210L11 221L17 220L21 215L19 209L14 205L-59 190L-89 187L-87 190L-75 166L-45 88L-44 83L-45 78L-48 74L-53 71L-58 70L-63 71L-67 74Z\" fill=\"#d8922c\" opacity=\"0.8\"/></g></g></g></g></g><path d=\"M180 640L390 690L600 640L620 800L390 830L160 800L179 650Z\" fill=\"#7adcc0\"/><path d=\"M196 626L267 627L300 632L331 645L390 680L390 810L324 780L290 770L254 770L180 780L195 636Z\" fill=\"#fffaf0\"/><path d=\"M584 626L513 627L480 632L449 645L390 680L390 810L456 780L490 770L526 770L600 780L585 636Z\" fill=\"#fff2dc\"/><path d=\"M250 710a40 40 0 1 0 80 0a40 40 0 1 0 -80 0Z\" fill=\"#ffd24a\"/><path d=\"M440 703L560 687L563 684L560 682L440 698L438 700L439 702Z\" fill=\"#b8a898\"/><path d=\"M440 727L560 711L563 708L560 706L440 722L438 724L439 726Z\" fill=\"#b8a898\"/><path d=\"M440 751L560 735L563 732L560 730L440 746L438 748L439 750Z\" fill=\"#b8a898\"/>"}
// end of pictures

const ROWS = [
  { cy: 158, i: "home" },
  { cy: 254, i: "memory" },
  { cy: 350, i: "people" },
  { cy: 446, i: "place" },
  { cy: 542, i: "shared" },
]

/** The widths that mean, in PILL, that the pill fits the first, the second and the third row. */
const PW = [100, 200, 300]

/** The pill from each of these frames on. It grows onto the first row, then steps down twice. */
const PILL: [frame: number, top: number, width: number][] = [
  [157, 119, 22],
  [158, 119, 52],
  [159, 119, 73],
  [160, 119, 86],
  [161, 119, 94],
  [162, 119, 98],
  [163, 119, 100],
  [173, 131, 112],
  [174, 167, 150],
  [175, 196, 180],
  [176, 208, 193],
  [177, 213, 198],
  [178, 215, 200],
  [187, 227, 212],
  [188, 263, 250],
  [189, 292, 280],
  [190, 304, 293],
  [191, 309, 298],
  [192, 311, 300],
]

const spacingOf = (label: string) => (/[\u3000-\u9fff]/.test(label) ? 0 : -1.4)

/** The icon with its margins, and the label. */
const rowWidth = (label: string) => 105 + textWidth(label, 45, spacingOf(label))

/** A width of PILL in pixels, given the pixels that fit the first three rows. */
function remap(width: number, fitting: number[]): number {
  const [from, to] = [
    [0, ...PW],
    [0, ...fitting],
  ]
  const piece = PW.slice(0, -1).filter(reference => width > reference).length
  return to[piece] + ((to[piece + 1] - to[piece]) * (width - from[piece])) / (from[piece + 1] - from[piece])
}

function Pill({ n, labels, color }: { n: number; labels: string[]; color: string }) {
  const key = PILL.findLast(([frame]) => frame <= n)
  if (!key) return null
  const [, top, width] = key
  const fitting = labels.slice(0, PW.length).map(label => rowWidth(label) + 46)
  return <div style={{ ...place(-34, top, remap(width, fitting) + 34, 78), borderRadius: 39, background: color }} />
}

function Row({ t, k, label, color }: { t: number; k: number; label: string; color: string }) {
  // The first two rows set out before the cut, so the segment opens in mid-motion.
  const start = F(155) + ((k - 2) * 5 - (k >= 3 ? 1.5 : 0)) / FPS
  return (
    <div
      style={{
        ...place(0, ROWS[k].cy - 28, undefined, 56),
        ...ROW,
        transform: `translateX(${tw(t, start, 0.9, -(rowWidth(label) + 70), 0, EO)}px)`,
        opacity: tw(t, start, 0.5, 0.1, 1, p1o),
        filter: blurred(tw(t, start, 0.5, 10, 0, p1o)),
        fontSize: 45,
        fontWeight: 500,
        letterSpacing: spacingOf(label),
        color,
      }}
    >
      <div style={{ margin: "0 32px 0 33px" }}>
        <Icon name={ROWS[k].i} size={40} color={color} />
      </div>
      {label}
    </div>
  )
}

/** What the pill points at lies on top, from these film frames on. */
const SHOWN: [frame: number, name: string, turn: number][] = [
  [155, "beach", 5],
  [173, "cake", -5],
  [187, "story", 3],
]

/** The first comes with the rows, the others from the free side. */
function Shown({ t }: { t: number }) {
  return SHOWN.map(([frame, name, turn], i) => {
    const x = tw(t, F(frame), 0.6, i ? 760 : -260, 484, EO)
    return (
      <Photo
        key={name}
        name={name}
        style={{ ...place(0, 200, 222, 300), ...PRINT, transform: `translateX(${x}px) rotate(${turn}deg)` }}
      />
    )
  })
}

export default function Nav(props: SceneInput) {
  const { t, n } = clock(props)
  const C = palette(props)
  const given = list(props, "navItems")
  const labels = ROWS.map((_, k) => given[k] ?? "")
  return (
    <Stage props={props}>
      <div
        style={{
          ...place(0, 0, CANVAS, CANVAS),
          transform: `scale(${tw(t, F(198), 0.6, 1, 0.72, p3i)})`,
          transformOrigin: "360px 350px",
          filter: blurred(tw(t, F(205), 0.28, 0, 7, EI)),
        }}
      >
        <Shown t={t} />
        <Pill n={n} labels={labels} color={C.accent} />
        {labels.map((label, k) => (
          <Row key={k} t={t} k={k} label={label} color={C.ink} />
        ))}
      </div>
    </Stage>
  )
}
