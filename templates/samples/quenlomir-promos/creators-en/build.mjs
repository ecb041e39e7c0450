// Writes storyboard.json and settings.json. OUTRO names a closing outro; without it the film's last scene is its close.
import { buildCut } from "../creators-kit/storyboard.mjs"

/**
 * The sample film's title and captions are passed once as shared text, since all five parts of the
 * scene draw the same small film and read filmTitle and filmLines. Chapter three starts from its
 * own "before" title and swaps it for "after", so a new filmTitle needs the same words there.
 * FilmFrame has three caption slots in its ten-second loop, so a fourth line would not be shown.
 */
const FILM = {
  filmTitle: "Summer sea",
  filmLines: ["The first wave is cold", "Nobody wants to go home", "See you next weekend"],
}

// The two numbers of a plan entry agree with bars written into the scene: c3 has 10 and 16, Part3
// opens its card at bt(10), and Part4 opens at bt(16). One entry ends where the next begins, up to
// bar 28, where the outro has faded. Moving a number here therefore needs the same move in the bt
// calls of that part. The part value picks the component; "outro" is not in the PARTS map and is
// reached through its fallback.
buildCut(new URL(".", import.meta.url), {
  module: "creators-en",
  shared: FILM,
  board: {
    title: "Say it in a line. Keep every frame.",
    subtitle: "Sorvane · for creators, vertical, English",
    sourceTitle: "Creative brief of the creators film",
  },
  plan: [
    [
      "c1-one-line",
      "01 One line, one film",
      0,
      5,
      {
        part: "c1",
        chapter: "01",
        chapterTitle: "One line, one film",
        ask: "What film do you have in mind?",
        prompt: ["A short film", "about a summer", "by the sea"],
        headline: "You say one line",
        claim: ["A film", "plays"],
        chips: ["No stock clips", "No timeline", "No waiting"],
        note: ["Your own agent writes the scenes.", "Voice and pictures are made on your computer."],
        liveLabel: "Live · frame",
      },
    ],
    [
      "c2-any-frame",
      "02 Stop at any frame",
      5,
      10,
      {
        part: "c2",
        chapter: "02",
        chapterTitle: "Stop at any frame",
        headline: ["Drag to", "any frame"],
        frameLabel: "FRAME",
        side: ["Let go, and", "there it is"],
        callout: "Change this word",
      },
    ],
    [
      "c3-code-edit",
      "03 Change one word",
      10,
      16,
      {
        part: "c3",
        chapter: "03",
        chapterTitle: "Change one word",
        headline: ["Scenes are", "code"],
        file: "scenes/sea.tsx",
        before: "Summer sea",
        after: "Winter sea",
        swapNote: "One word, and nothing else",
        compiling: "Compiling",
        compilingWhere: "on this computer",
        updated: "Updated",
        statement: ["Change a word,", "keep the film"],
        footnote: ["The rest of the film stays as it is.", "You are back at the second that changed."],
      },
    ],
    [
      "c4-versions",
      "04 One film, many cuts",
      16,
      22,
      {
        part: "c4",
        chapter: "04",
        chapterTitle: "One film, many cuts",
        heads: ["Other colours", "With voice, or not", "Slower or faster"],
        tracks: ["Voice", "Music"],
        onOff: ["On", "Off"],
        finale: ["One film,", "many cuts"],
        footer: "Colours, voice and pace: each is one setting",
      },
    ],
    [
      "outro",
      "What comes with it",
      22,
      28,
      {
        part: "outro",
        kicker: "It comes with",
        stats: [
          { value: "Ready", label: "Scene templates" },
          { value: "9", label: "Music tracks", note: "Cleared for commercial use" },
          {
            value: "Live",
            label: "Sample films",
            note: ["Every licence is verified", "They play without a download or a render"],
          },
        ],
        brand: "Sorvane",
        tagline: ["Say it in a line.", "Keep every frame."],
      },
    ],
  ],
})
