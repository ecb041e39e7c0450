/** Frames that were divided and added again miss their whole number by a rounding error; children compare with `===`. */
export function snapFrame(frame: number): number {
  const whole = Math.round(frame)
  return Math.abs(frame - whole) < 1e-6 ? whole + 0 : frame
}
