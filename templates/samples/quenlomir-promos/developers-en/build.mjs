// Writes storyboard.json and settings.json from copy.ts.
import { buildCut } from "../developers-kit/storyboard.mjs"

// The URL "." against import.meta.url is this script's own folder, whatever directory the command
// is run from.
await buildCut(new URL(".", import.meta.url), {
  language: "en",
  ends: { open: "Opening", outro: "Outro" },
  title: "Your agent writes video",
  subtitle: "Sorvane · for developers · English cut",
  sourceTitle: "Notes on the film for developers",
})
