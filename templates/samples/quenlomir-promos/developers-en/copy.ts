// All that the film says. `node build.mjs` writes it into the storyboard.
import type { Copy } from "../developers-kit/cut.tsx"

/**
 * The drawing code takes many of these by position, so their order is part of the meaning. The
 * heads go to fixed moments of their chapter, and the third of ch1 is split at its line break into
 * two lines that come one after the other. The place of a template decides its picture on the wall
 * and its number: the fifteenth, kinetic-type, is shown as T15, which is what forkId names. With
 * 21 templates, three rows of seven tiles become the three bars of the mark, so a shorter list
 * would leave holes there.
 */
export const COPY: Copy = {
  chapters: [
    { no: "01", title: "Scenes are code" },
    { no: "02", title: "Point and ask" },
    { no: "03", title: "Same every time" },
    { no: "04", title: "Fork a template" },
  ],
  open: { lines: ["Your agent writes code.", "Now it writes video, too."], brand: "Sorvane" },
  ch1: {
    sub: "frame => picture",
    heads: [
      "A scene is just TSX.",
      "three, p5 and Canvas 2D built in",
      "Your agent writes code.\nYour computer draws it.",
    ],
    libs: ["three", "p5", "Canvas 2D", "SVG", "KaTeX", "@react-three/fiber"],
  },
  ch2: {
    sub: "your note → your agent → the new picture",
    heads: ["Point at it. Say it.", "There it is. Same second."],
    note: "Raise the sun",
    agents: "Claude Code, Codex and others connect over MCP.",
  },
  ch3: {
    sub: "render(1234) === render(1234)",
    heads: ["Same frame, rendered twice", "One 64-second video", "Store code, not video."],
    detNote: "Only the frame number matters: no clock.",
    conclusionSub: "Plays live whenever you watch.",
    files: ["storyboard.json", "scenes/*.tsx"],
  },
  ch4: {
    sub: "list_templates()",
    heads: ["Scene templates, MIT-licensed.", "Fork it. Make it yours."],
    templates: [
      "title-statement",
      "three-points",
      "compare-two",
      "process-steps",
      "semantic-cards",
      "relation-map",
      "metrics-cards",
      "story-illustration",
      "typography-stage",
      "formula-board",
      "mv-lyric-pulse",
      "lineart-sketch",
      "pixel-stage",
      "ink-wash",
      "kinetic-type",
      "chart-motion",
      "timeline-rail",
      "keynote-reveal",
      "map-route",
      "zoom-scale",
      "ui-morph",
    ],
    samples: "Whole sample films can be forked too",
    forkName: "my-intro",
    forkId: "T15",
  },
  outro: {
    name: "Sorvane",
    tagline: "Let your agent write the frames.",
    cta: "This film is a sample in the library.\nFork it, and change a line.",
  },
}
