export const slideshowRules = Object.freeze({
  /** The points of each observation. */
  weights: Object.freeze({ repeatedLayout: 25, stillness: 40, textOnly: 20, hardCutsWithoutMotion: 15 }),
  sampleFps: 2,
  /** Of a sample, in pixels. */
  width: 160,
  /** A grey value that changes by more is a moving pixel. */
  channelDelta: 12,
  /** Two samples with a smaller share of moving pixels are still. */
  movingPixelRatio: 0.005,
  warningScore: 60,
})
