/** "0:07", "12:30", "1:02:03". */
export function clockText(seconds: number): string {
  // The small addition keeps a quotient like 6.9999999, left by rounding, from showing the second
  // before.
  const whole = Math.floor(seconds + 1e-6)
  const two = (value: number) => String(value).padStart(2, "0")
  const hours = Math.floor(whole / 3600)
  const minutes = Math.floor(whole / 60) % 60
  return `${hours ? `${hours}:${two(minutes)}` : minutes}:${two(whole % 60)}`
}
