// Writes storyboard.json and settings.json of one cut. Its six scenes lie end to end on the film's clock.
import { readFileSync, writeFileSync } from "node:fs"
import { transformSync } from "esbuild"

/** The chapters begin where `CHAPTER_STARTS` in clock.tsx says. */
const PLAN = [
  ["open", 0],
  ["ch1", 9.6],
  ["ch2", 26.4],
  ["ch3", 36],
  ["ch4", 48],
  ["outro", 57.6],
]
const END = 64

/** The scene module carries the same record, so it is a file of the film's kit. */
async function readCopy(folder) {
  const { code } = transformSync(readFileSync(new URL("copy.ts", folder), "utf8"), { loader: "ts" })
  return (await import(`data:text/javascript,${encodeURIComponent(code)}`)).COPY
}

export async function buildCut(folder, { language, ends, ...board }) {
  const copy = await readCopy(folder)
  const scenes = PLAN.map(([part, start], i) => {
    const chapter = copy.chapters[i - 1]
    return {
      id: part,
      title: part.startsWith("ch") ? `${chapter.no} ${chapter.title}` : ends[part],
      narration: "",
      duration: { mode: "fixed", seconds: Number(((PLAN[i + 1]?.[1] ?? END) - start).toFixed(1)) },
      component: {
        id: "scene.code",
        params: { module: "dev-promo", props: { part, start, chapters: copy.chapters, ...copy[part] } },
      },
    }
  })
  const write = (name, value) => writeFileSync(new URL(name, folder), `${JSON.stringify(value, null, 2)}\n`)
  write("storyboard.json", { contractVersion: 3, ...board, scenes })
  write("settings.json", {
    aspectPreset: "16:9",
    width: 1920,
    height: 1080,
    fps: 30,
    language,
    narration: false,
    brandOutro: "off",
    musicFile: "library:score-developers",
    musicVolume: 0.5,
    sfx: false,
    theme: { background: "#0A1311", accent: "#C9F65A", text: "#F2F3EF", muted: "#93A69C" },
  })
}
