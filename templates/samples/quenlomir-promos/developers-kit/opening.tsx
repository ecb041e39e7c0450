// The opening: a claim is typed over a wall of code, and a sweep of light turns the code into the brand mark.
import { clamp } from "@quenlomir/scene"
import { centred, css, FULL, inOut, isFirstHalf, kick, lerp, mix, outExpo, place, type RGB, win } from "./clock.tsx"
import { cw, MONO, wallColors } from "./code.tsx"
import { type Copy, type Cut, listOr, type PartArgs, textOr } from "./cut.tsx"
import { Cursor, fitted } from "./furniture.tsx"
import { MARK_BARS, MARK_BOUNDS, MARK_STROKE, markHit } from "./mark.tsx"
import { WALL } from "./wall.tsx"

/**
 * CUT and COPY are only declared here; both must exist as globals by the time Open runs.
 */
declare const CUT: Cut
declare const COPY: Copy

const SIZE = 20
/**
 * Width of one mosaic cell, 12.04 pixels.
 */
const CELL = SIZE * 0.602
const ROW = 30
const LEFT = 30
/**
 * Pixels the wall scrolls up in a second.
 */
const SPEED = 18
/**
 * The light starts to cross at SWEEP and is through at SWEPT, both in seconds.
 */
const SWEEP = 7.2
const SWEPT = 8.35
/**
 * The seconds at which the two lines of the claim start to be typed.
 */
const LINES_AT = [1.2, 4.8]

/** The distance from bar to bar is six rows, and each bar covers three of them. */
export function mosaicPlace(W: number, H: number) {
  const scale = (6 * ROW) / (MARK_BARS[1][1] - MARK_BARS[0][1])
  const [height, stroke] = [MARK_BOUNDS.height * scale, MARK_STROKE * scale]
  // The middle of a row once the wall has stopped: it has scrolled 129.6 pixels by then, 9.6 past
  // a whole row, which leaves 15 - 9.6 = 5.4.
  const firstRow = ROW / 2 - ((SPEED * SWEEP) % ROW)
  // Where the middle of the first bar would be if the mark were centred on 41% of the height.
  const wanted = 0.41 * H - height / 2 + stroke / 2
  // Moves that to the nearest middle of a row, so that each bar covers whole rows. With H = 1080,
  // 239.8 becomes 245.4, and half a stroke less gives a top of about 195.6.
  const top = Math.round((wanted - firstRow) / ROW) * ROW + firstRow - stroke / 2
  return { scale, height, top, left: W / 2 - (MARK_BOUNDS.width / 2) * scale }
}

/**
 * Paints the whole frame anew: mosaic cells to the left of sweepX, code to the right. Open calls
 * it from an inline ref, which React runs again on every render, with null in between; hence the
 * early return.
 */
function drawWall(canvas: HTMLCanvasElement | null, { g, W, H, pal }: PartArgs, sweepX: number) {
  const context = canvas?.getContext("2d")
  if (!context) return
  const { scale, left, top } = mosaicPlace(W, H)
  // The scroll stops when the sweep begins. mosaicPlace counts on this resting place, so both must
  // use the same SPEED and SWEEP.
  const scroll = SPEED * Math.min(g, SWEEP)
  const first = Math.floor(scroll / ROW)
  const isSweeping = g > SWEEP && g < SWEPT
  const pulse = 0.9 + 0.1 * kick(g) * win(g, SWEPT, 0.5)
  // Most of the paint is translucent and would build up over the last frame without this.
  context.clearRect(0, 0, W, H)
  context.font = `${SIZE}px ${MONO}`
  context.textBaseline = "top"
  const box = (color: RGB, alpha: number, x: number, y: number, w: number, h: number) => {
    context.fillStyle = css(color, alpha)
    context.fillRect(x, y, w, h)
  }

  // The extra rows fill the bottom edge while the top row is partly scrolled out.
  for (let r = 0; r < Math.ceil(H / ROW) + 2; r++) {
    const y = ROW * (r + first) - scroll
    const middle = y + ROW / 2
    // A cell appears once the light has passed its centre; the letters below use the opposite
    // test, so the two do not share a spot.
    for (let x = LEFT; x < W && x + CELL / 2 < sweepX; x += CELL) {
      // 1 right behind the light, falling to 0 at 160 pixels.
      const near = clamp(1 - (sweepX - x - CELL / 2) / 160)
      // Turns the cell's centre from pixels back into the units of the mark, which markHit
      // expects.
      const mx = MARK_BOUNDS.x + (x + CELL / 2 - left) / scale
      const hit = markHit(mx, MARK_BOUNDS.y + (middle - top) / scale)
      if (hit === 2) box(pal.accent, 0.95, x + 1, y + 3, CELL - 2, 24)
      else if (hit) box(mix(pal.text, pal.accent, 0.6 * near), pulse, x + 1, y + 3, CELL - 2, 24)
      else box(mix(pal.dim, pal.accent, near), 0.16 + 0.5 * near, x + CELL / 2 - 1.5, middle - 1.5, 3, 3)
    }

    // Behind the claim the code is fainter.
    const strength = Math.abs(middle - 0.47 * H) < 190 ? 0.105 : 0.3
    const line = WALL[(first + r) % WALL.length]
    const colors = wallColors(line, pal)
    let x = LEFT
    for (const [i, char] of [...line].entries()) {
      const center = x + (cw(char) * SIZE) / 2
      if (char !== " " && center >= sweepX && x < W) {
        // Letters within 90 pixels ahead of the light take on the accent before they go.
        const ahead = isSweeping ? clamp(1 - (center - sweepX) / 90) : 0
        context.fillStyle = ahead ? css(mix(pal.dim, pal.accent, ahead), 0.3 + 0.6 * ahead) : css(colors[i], strength)
        context.fillText(char, x, y + 5)
      }
      // Advances for spaces and letters already swept too, or the rest of the line would shift.
      x += cw(char) * SIZE
    }
  }
}

export function Open(args: PartArgs) {
  const { g, W, H, pal, font, props } = args
  const lines = listOr(props.lines, COPY.open.lines)
  const sweep = inOut(win(g, SWEEP, SWEPT - SWEEP))
  // Starts and ends 120 pixels outside the frame, so the light enters and leaves out of sight.
  const sweepX = lerp(-120, W + 120, sweep)
  const post = win(g, SWEPT, 0.5)
  const mosaic = mosaicPlace(W, H)
  const push = 1 + 0.04 * inOut(win(g, 1.2, 6))
  const shade = `${css(pal.bg, 0.92)}, ${css(pal.bg, 0.7)} 55%, ${css(pal.bg, 0)}`
  const claim = { fontFamily: font, fontWeight: 900, lineHeight: 1, letterSpacing: "0.01em" }
  return (
    <>
      <canvas ref={canvas => drawWall(canvas, args, sweepX)} width={W} height={H} style={FULL} />
      {sweep < 1 && (
        <div style={{ ...FULL, clipPath: `inset(0 0 0 ${Math.max(0, sweepX)}px)` }}>
          <div style={{ ...FULL, transform: `scale(${push})`, transformOrigin: "50% 47%" }}>
            <div
              style={{
                ...place(0, 0.47 * H - 210),
                width: W,
                height: 420,
                background: `radial-gradient(52% 50%, ${shade})`,
              }}
            />
            {LINES_AT.map((at, i) => {
              const line = [...(lines[i] ?? "")]
              // The small addition makes up for rounding: 0.3 / 0.1 comes out just under 3 and
              // would show a letter too few.
              const count = Math.max(0, Math.floor((g - at) / CUT.typeStep + 1e-6))
              // The cursor sits on the first line until the second one starts.
              const hasCursor = i === Number(g >= LINES_AT[1])
              // Steady before the first letter and while typing; it blinks only when a line is
              // complete.
              const isShown = (i === 0 && g < at) || count < line.length || isFirstHalf(g)
              const top = 0.47 * H + [-150, 10][i]
              const color = css(i ? pal.accent : pal.text)
              // Fitted to the whole line, not the typed part, so the size holds while letters
              // arrive.
              const fontSize = fitted(112, line.join(""), W - 160)
              return (
                <div key={at} style={{ ...centred(top), ...claim, fontSize, color }}>
                  {line.slice(0, count).join("")}
                  {hasCursor && <Cursor pal={pal} isShown={isShown} />}
                  {/* What is still to come keeps its room, so that the line does not move while it is typed. */}
                  <span style={{ visibility: "hidden" }}>{line.slice(count).join("")}</span>
                </div>
              )
            })}
          </div>
        </div>
      )}
      {sweep > 0 && sweep < 1 && (
        <>
          <div
            style={{
              ...place(sweepX - 220, 0),
              width: 220,
              height: H,
              background: `linear-gradient(90deg, ${css(pal.accent, 0)}, ${css(pal.accent, 0.14)})`,
            }}
          />
          <div
            style={{
              ...place(sweepX - 2, 0),
              width: 4,
              height: H,
              background: css(pal.accent),
              boxShadow: `0 0 30px 6px ${css(pal.accent, 0.7)}`,
            }}
          />
        </>
      )}
      <div
        style={{
          ...centred(mosaic.top + mosaic.height + 56),
          fontFamily: font,
          fontWeight: 800,
          fontSize: 64,
          letterSpacing: "0.03em",
          lineHeight: 1.2,
          color: css(pal.text),
          opacity: post,
          transform: `translateY(${24 * (1 - outExpo(post))}px)`,
        }}
      >
        {textOr(props.brand, COPY.open.brand)}
      </div>
    </>
  )
}
