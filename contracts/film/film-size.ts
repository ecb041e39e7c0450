type Size = { width: number; height: number }

/** The size of a composition's video: players expect colours at half the size, so an odd last column or row is cut off. */
export const filmSize = ({ width, height }: Size): Size => ({
  width: width - (width % 2),
  height: height - (height % 2),
})
