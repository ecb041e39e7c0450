/** A flame of two tongues, x 31..41 and y 0..14, for particles and shaders. */
export const FLAME_PATH =
  "M36 0C36.8 3.2 41 5 41 9C41 12 38.8 14 36 14C33.2 14 31 12 31 9C31 6.2 33.6 4.6 34 2C35.2 3.4 35.9 5.2 36 7C36.9 4.8 35.2 2.4 36 0Z"
