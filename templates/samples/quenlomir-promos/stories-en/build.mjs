// Writes storyboard.json from copy.ts.
import { buildStoryboard } from "../stories-kit/storyboard.mjs"

// The folder comes from this module's own address, so the build does the same from whatever
// working directory it is started in.
await buildStoryboard(new URL(".", import.meta.url), {
  module: "story-film-en",
  end: 82,
  title: "The Second Moon",
  subtitle: "Sorvane · story film · English cut · for people who make stories, fables and picture books",
  sourceTitle: "The Second Moon: a fable written for this film, with production notes",
})
