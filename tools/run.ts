// Starts one of the programs by its name.
type Program = { main(args: string[]): Promise<number> | number }

/**
 * Each entry is a function, so a module is loaded only when its program is chosen. With plain
 * imports, every start would load and run the top level of all of them. The keys are what is typed
 * on the command line and what the usage message lists.
 */
const programs: Record<string, () => Promise<Program>> = {
  "agent-setup": () => import("../service/agents/agent-setup.ts"),
  bench: () => import("./bench/bench.ts"),
  "brand-icons": () => import("./generate/brand-icons.ts"),
  "build-help": () => import("./help/build-help.ts"),
  "build-icons": () => import("./generate/build-icons.ts"),
  "build-music-library": () => import("./music/build-library.ts"),
  capture: () => import("../service/assets/capture.ts"),
  "catalog-texts": () => import("./generate/catalog-texts.ts"),
  "check:caption-beats": () => import("../service/checks/caption-beats.ts"),
  "check:cuts": () => import("../service/checks/cuts.ts"),
  "check:delivery": () => import("../service/checks/delivery.ts"),
  "check:determinism": () => import("../service/checks/determinism.ts"),
  "check:perceptual": () => import("../service/checks/perceptual.ts"),
  "check-texts": () => import("./checks/check-texts.ts"),
  "dev-data-migrate": () => import("./migrate/dev-data-migrate.ts"),
  "download-model": () => import("../service/models/download.ts"),
  "draw-template": () => import("./draw/draw-template.ts"),
  "example-film": () => import("./example-film.ts"),
  "generate-ambient": () => import("./music/generate-ambient.ts"),
  golden: () => import("./golden/golden.ts"),
  "icon-search": () => import("./icon-search.ts"),
  "measure-onsets": () => import("./music/measure-onsets.ts"),
  "migrate-jobs": () => import("./migrate/migrate-jobs.ts"),
  "param-source": () => import("./generate/param-source.ts"),
  "model-manifest": () => import("./generate/model-manifest.ts"),
  prebundle: () => import("./build/prebundle.ts"),
  "render-brand-outros": () => import("./draw/render-brand-outros.ts"),
  "samples/build": () => import("./samples/build.ts"),
  "samples/covers": () => import("./samples/covers.ts"),
  "samples/enter": () => import("./samples/enter.ts"),
  "samples/kit": () => import("./samples/kit.ts"),
  "samples/look": () => import("./samples/look.ts"),
  "samples/narrate": () => import("./samples/narrate.ts"),
  "samples/publish-plan": () => import("./samples/publish-plan.ts"),
  "samples/review": () => import("./samples/review.ts"),
  "samples/sync-durations": () => import("./samples/sync-durations.ts"),
  "samples/paint": () => import("./samples/paint/paint.ts"),
  "samples/score": () => import("./samples/score.ts"),
  "size-assert": () => import("./checks/size-assert.ts"),
  "speech-server": () => import("./speech-server.ts"),
  start: () => import("./open-workbench.ts"),
  study: () => import("../service/study/index.ts"),
  "study/beats": () => import("../service/study/beats.ts"),
  "study/captions": () => import("../service/study/captions.ts"),
  "study/compare": () => import("../service/study/compare.ts"),
  "study/cuts": () => import("../service/study/cuts.ts"),
  "study/report": () => import("../service/study/report.ts"),
  "study/sheet": () => import("../service/study/sheet.ts"),
  "template-meta": () => import("./generate/template-meta.ts"),
  "verify-narration-seeds": () => import("./samples/verify-narration-seeds.ts"),
  "video-review-schema": () => import("./generate/video-review-schema.ts"),
  workbench: () => import("../service/api/http/server.ts"),
}

/**
 * Skips the path of node and that of the script. Without a name, `name` is "", which is no key, so
 * the usage message follows.
 */
const [name = "", ...args] = process.argv.slice(2)
/**
 * A plain lookup would also find inherited members: "constructor" would give a function that is no
 * program.
 */
const load = Object.hasOwn(programs, name) ? programs[name] : undefined
// Sets the exit code instead of calling `process.exit`, which would end the process at once.
// `start` depends on this: its `main` returns 0 while the server or the window it opened has to go
// on. An error thrown by `main` is not caught here, so node reports it and ends with a failing
// code.
if (load) process.exitCode = await (await load()).main(args)
else {
  console.error(`usage: node tools/run.mjs <program> [arguments]\nprograms: ${Object.keys(programs).join(", ")}`)
  // Tells a wrong or absent name apart from a program that ran and returned its own status.
  process.exitCode = 2
}

/**
 * Without a static import or export TypeScript would take the file for a script, in which the
 * top-level `await` above is not allowed.
 */
export {}
