// All that the film says. `node build.mjs` writes it into the storyboard.
import type { Copy } from "../stories-kit/cut.tsx"

/**
 * Much of this is read by position, so keep the order when changing words. Chapter n takes its
 * mark from `chapters[n - 1]`, which needs five entries. In `notes`, the first line of `ch1` is
 * set small and the second bold; the first line of `ch5` is the caption of the finale and the
 * second stands beside the player. `paragraph` needs its three blocks, because the finale melts
 * block 0, 1 and 2 each into the bar of the same number. The fable stands here twice, as `story`
 * and as `paragraph`, so a changed sentence has to be changed in both.
 */
export const COPY: Copy = {
  chapters: [
    { no: "01", title: "Write a story" },
    { no: "02", title: "Scenes, automatically" },
    { no: "03", title: "Try another style" },
    { no: "04", title: "Add music" },
    { no: "05", title: "Watch first, then export" },
  ],
  // Each sentence as the two rows of a picture book.
  story: [
    ["Once there was a firefly", "with only a little light."],
    ["She wished to fly across the river", "to see the moon."],
    ["But that night,", "the clouds hid the moon."],
    ["So she flew back to the tall grass", "and gently woke her friends."],
    ["Light after light flew up,", "above the silent river."],
    ["Together they lit", "the moon she had wished for."],
  ],
  notes: {
    ch1: ["You write the words,", "The pictures grow by themselves"],
    ch2: [
      "One story",
      "split into 4 scenes",
      "every scene moves",
      "Script by the cloud agent you choose · Voice and rendering on your machine",
    ],
    ch3: ["Same story, new style, new pace", "Scene templates · Built-in samples", "Pick one and swap in your words"],
    ch4: [
      "9 tracks included",
      "All original, no credit needed",
      "Now playing: The Second Moon · Sorvane · our own work",
    ],
    ch5: ["This film came from this one paragraph.", "Samples play live · no download and no render"],
  },
  styles: ["Ink wash", "Line art", "Pixel art", "Papercut"],
  // The whole fable again, as three blocks that end as the three bars of the mark.
  paragraph: [
    [
      "Once there was a firefly with only a little light. She wished",
      "to fly across the river to see the moon. But that night, the",
    ],
    [
      "clouds hid the moon. So she flew back to the tall grass",
      "and gently woke her friends. Light after light flew up,",
    ],
    ["above the silent river. Together", "they lit the moon she had wished for."],
  ],
  brand: {
    name: "Sorvane",
    tagline: "Write it. Watch it, live.",
    credit: "Music: The Second Moon · Sorvane · our own work",
  },
}
