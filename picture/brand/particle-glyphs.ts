export { buildTypographyTargets } from "./particle-typography.ts"

/** Silhouettes that particles fill, in the box x -34..34, y -34..40. Holes run against the sense of the clock. */
export const DOT_MATRIX_FILLED_PATHS = Object.freeze({
  film:
    "M-29 -27H29A5 5 0 0 1 34 -22V22A5 5 0 0 1 29 27H-29A5 5 0 0 1 -34 22V-22A5 5 0 0 1 -29 -27Z" +
    "M-30 -22V-12H-21.5V-22ZM-30 -5V5H-21.5V-5ZM-30 12V22H-21.5V12Z" +
    "M21.5 -22V-12H30V-22ZM21.5 -5V5H30V-5ZM21.5 12V22H30V12Z" +
    "M-16.5 -23V23H-14V-23ZM14 -23V23H16.5V-23Z",
  record:
    "M-34 0A34 34 0 0 1 34 0A34 34 0 0 1 -34 0Z" +
    "M-25 0A25 25 0 0 0 25 0A25 25 0 0 0 -25 0Z" +
    "M-17 0A17 17 0 0 1 17 0A17 17 0 0 1 -17 0Z",
  note:
    "M-14 -26L30 -34V-19L-14 -11Z" +
    "M-14 -26H-7V22H-14ZM23 -33H30V14H23Z" +
    "M-30 23A11.5 9 0 0 1 -7 23A11.5 9 0 0 1 -30 23ZM7 15A11.5 9 0 0 1 30 15A11.5 9 0 0 1 7 15Z",
  play: "M-22 -27Q-22 -35 -15 -31L30 -4Q36 0 30 4L-15 31Q-22 35 -22 27Z",
  question:
    "M-21 -13A21 21 0 1 1 10.5 5.2Q6 8 6 15H-6Q-6 2 5 -4.3A10 10 0 1 0 -10 -13Z" +
    "M-7 27A7 7 0 0 1 7 27A7 7 0 0 1 -7 27Z",
  code:
    "M-18 -22L-34 0L-18 22L-11 17L-23.5 0L-11 -17ZM18 -22L11 -17L23.5 0L11 17L18 22L34 0Z" +
    "M3.5 -30L-10 28L-3.5 30L10 -28Z",
})
