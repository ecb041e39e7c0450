// For tests: the catalogue modules as an installation runs them whose samples are the test's own. Three short films made
// from the built-in templates stand for the shipped ones.
import { cp, mkdir, mkdtemp, rm, symlink, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { pathToFileURL } from "node:url"
import { appDir } from "../base/disk/paths.ts"
import { enterDataFolder } from "../base/disk/scratch.fixture.ts"

/**
 * The types come from the sources, the running code from the build. The six modules here must
 * match the list in `openSampleApp`, or a test could compile and then find a function undefined.
 */
type Modules = typeof import("../scenes/catalog/catalog.ts") &
  typeof import("./sample-catalog.ts") &
  typeof import("./forks/scene-templates.ts") &
  typeof import("./sample-live.ts") &
  typeof import("./copy-sample.ts") &
  typeof import("./source-view.ts")

export type SampleApp = {
  app: string
  workspace: string
  modules: Modules
  /**
   * The path is relative to `app`, not to the workspace. Text is written as it is, anything else
   * as JSON.
   */
  write: (path: string, value: unknown) => Promise<void>
  close: () => Promise<void>
}

const scene = (id: string, title: string, narration: string, module: string, props: object) => ({
  id,
  title,
  narration,
  component: { id: "scene.code", params: { module, props } },
})

/**
 * The second scene uses a module of the sample's own, tea-leaf, so a copy has to bring both a
 * built-in module and one from the sample's folder.
 */
const tea = {
  contractVersion: 3,
  title: "一杯茶的时间",
  scenes: [
    scene("s1", "一杯茶", "泡一杯茶，只要三分钟。", "title-statement", { title: "一杯茶的时间" }),
    scene("s2", "茶汤", "等茶叶慢慢沉下去。", "tea-leaf", { label: "沉下去" }),
  ],
}
/**
 * Keyed by the scene ids of `tea`: a scene renamed there loses its English texts here.
 */
const english = {
  language: "en",
  title: "A cup of tea",
  scenes: {
    s1: { title: "Tea", narration: "A cup of tea takes three minutes.", props: { title: "A cup of tea" } },
    s2: { title: "Leaves", narration: "Wait until the leaves have sunk.", props: { label: "Down they go" } },
  },
}

/**
 * The given fields come last and replace the defaults. The entries share one folder, so removing a
 * file under tea/ affects every sample.
 */
const entry = (no: string, fields: object) => ({
  no,
  title: "一杯茶的时间",
  language: "zh",
  dir: "templates/samples/tea",
  storyboard: "templates/samples/tea/storyboard.json",
  settings: "templates/samples/tea/settings.json",
  source: "templates/samples/tea/source.md",
  codeDir: "templates/samples/tea/scenes",
  ratio: "16:9",
  category: "生活通知",
  tags: ["模板样片"],
  templates: ["T01"],
  modules: ["title-statement"],
  license: { verified: true, content: "MIT" },
  video: { local: "tea/film.mp4" },
  ...fields,
})

/**
 * Each entry differs in what some test needs: another ratio, two languages, or a licence that is
 * not verified. S001 lists no languages, which a test relies on.
 */
const samples = [
  entry("S001", { summary: "一杯茶泡好了。再等一会儿。" }),
  entry("S002", { ratio: "9:16", templates: ["T02", "T01"] }),
  entry("S003", { ratio: "1:1", category: "科普讲解", note: "字体调整后重出" }),
  entry("S005", { languages: ["zh", "en"], titles: { en: "A cup of tea" }, scenario: "lesson", recipe: "r/recipe.md" }),
  entry("S006", { title: "还没有授权", license: { verified: false } }),
]

/**
 * The order counts: lay out the folders, write the samples, build, set the environment, and only
 * then load the modules.
 */
export async function openSampleApp(): Promise<SampleApp> {
  const root = await mkdtemp(join(tmpdir(), "sample-app-"))
  const app = join(root, "app")
  const workspace = join(root, "workspace")
  const write = async (path: string, value: unknown) => {
    await mkdir(dirname(join(app, path)), { recursive: true })
    await writeFile(join(app, path), typeof value === "string" ? value : JSON.stringify(value))
  }

  await mkdir(workspace)
  await mkdir(join(app, "templates"), { recursive: true })
  // Links suffice for what is only read, and spare copying the packages.
  for (const name of ["config", "node_modules", "packages", "scripts", "service"])
    await symlink(join(appDir(), name), join(app, name))
  await symlink(join(appDir(), "public"), join(app, "public"))
  // A real copy, since samples are written beside it and tests may remove files under templates/
  // without touching the project's own.
  await cp(join(appDir(), "templates", "scenes"), join(app, "templates", "scenes"), { recursive: true })
  await write("templates/samples/index.json", { version: 1, videoRoot: "samples-media", samples })
  await write("templates/samples/columns.json", { version: 1, columns: [{ key: "tea" }] })
  await write("templates/samples/covers/S005.webp", "")
  await write("templates/samples/covers/T02-en.webp", "")
  await write("templates/samples/tea/storyboard.json", tea)
  await write("templates/samples/tea/settings.json", { narration: false })
  await write("templates/samples/tea/source.md", "# 茶\n")
  await write("templates/samples/tea/locales/en.json", english)
  await write("templates/samples/tea/scenes/tea-leaf.tsx", "export default () => null\n")
  await write("templates/samples/tea/scenes/package.json", { dependencies: {} })
  await write("r/recipe.md", "# 茶\n\n## 适合什么\n\n**三分钟**的小片。\n\n## 怎么改\n\n换成你的饮料。\n")
  await write("templates/samples/prompts/S001.json", {
    prompt: { "zh-CN": "做一支泡茶的短片" },
    lessons: { "zh-CN": [{ id: "慢一点", when: "文字多时", principle: "一次只说一件事" }] },
  })

  // Built as an installation is, so that the modules find their application folder above them.
  const { buildNode } = await import(pathToFileURL(join(appDir(), "tools", "esbuild.mjs")).href)
  const modules = [
    "scenes/catalog/catalog",
    "samples/sample-catalog",
    "samples/forks/scene-templates",
    "samples/sample-live",
    "samples/copy-sample",
    "samples/source-view",
  ]
  // The output goes to dist/ inside the test's application, so a search upwards from a built
  // module meets this `app` folder and its samples.
  await buildNode(
    modules.map(name => `service/${name}.ts`),
    join(app, "dist"),
  )
  // Node takes a .js file for an ES module only if the nearest package.json says so; this must be
  // in place before the imports below.
  await write("package.json", { type: "module" })
  // Set before the modules load, so that code reading it at load time finds the test's workspace
  // too. It holds for the whole process, and `close` does not reset it.
  process.env.PXN_WORKSPACE = workspace
  enterDataFolder(join(root, "data"))
  const load = (name: string) => import(pathToFileURL(join(app, "dist", "service", `${name}.js`)).href)
  // The exports are merged into one object; if two modules export the same name, the later in the
  // list wins.
  const loaded: Modules = Object.assign({}, ...(await Promise.all(modules.map(load))))
  // Removing the root takes away the links themselves, not the folders they point to, so the
  // project's service and node_modules stay.
  return { app, workspace, modules: loaded, write, close: () => rm(root, { recursive: true, force: true }) }
}
