// Writes storyboard.json. With --only it just prints the cuts.
import { buildStoryboard } from "../teachers-kit/storyboard.mjs"

// Chapter 2 keeps this much free after its narration, for the closing line, the page's way out and the eraser.
const AFTER_VOICE = 5.5
const VOICE_END = 15.33

/** Whole bars, after a card of five beats. */
function voiceBeats() {
  let beats = 4
  while (((beats - 5) * 60) / 76 < VOICE_END + AFTER_VOICE) beats += 4
  return beats
}

buildStoryboard(new URL("storyboard.json", import.meta.url), {
  title: "Drop a handout. Play a lesson.",
  subtitle: "Sorvane · for teachers and trainers · English cut · 2026-12-27",
  sourceTitle: "Notes on the teachers’ film",
  chapters: ["Drop it in", "Local voice", "Sources", "Play live", "Close"],
  voiceBeats: voiceBeats(),
  narration:
    "A ball is thrown sideways off a table. Sideways, it keeps moving at a steady speed. Downwards, it falls faster and faster. Together, the two motions draw a parabola.",
})
