// Writes storyboard.json. With --only it just prints the cuts.
import { buildStoryboard } from "../overview-kit/storyboard.mjs"

// Gives the shared builder a target beside this module, whatever the working directory, and
// English texts whose chapters, sentence, prompt, file and tagline repeat the scene's own.
buildStoryboard(new URL("storyboard.json", import.meta.url), {
  subtitle: "Sorvane · overview film · English cut · 2026-12-26",
  sourceTitle: "Notes on the overview film",
  hook: "Intro: ",
  chapters: ["Write", "Play live", "Tweak", "Your agent", "Take it"],
  sentence: "At night the city lights come alive, one by one",
  prompt: "Raise the moon on the right and flash the windows on the beat",
  file: "night-city.mp4",
  tagline: "Write it. Watch it, live.",
})
