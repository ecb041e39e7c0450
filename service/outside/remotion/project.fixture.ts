// For tests: outside projects as people write them.
import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  realpathSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { after } from "node:test"
import { sha256 } from "../../base/disk/digest.ts"

/** A text or bytes, a link, or a record that is written as JSON. */
export type Files = Record<string, string | Uint8Array | Link | object>

class Link {
  constructor(readonly to: string) {}
}
export const link = (to: string) => new Link(to)

const made: string[] = []
after(() => {
  for (const folder of made) rmSync(folder, { recursive: true, force: true })
})

export function writeFiles(folder: string, files: Files): string {
  for (const [name, content] of Object.entries(files)) {
    const file = join(folder, name)
    mkdirSync(dirname(file), { recursive: true })
    if (content instanceof Link) symlinkSync(content.to, file)
    else
      writeFileSync(
        file,
        typeof content === "string" || content instanceof Uint8Array ? content : JSON.stringify(content),
      )
  }
  return folder
}

export function newFolder(files: Files = {}): string {
  made.push(realpathSync(mkdtempSync(join(tmpdir(), "sorvane-project-"))))
  return writeFiles(made.at(-1)!, files)
}

export const below = (folder: string, files: Files): Files =>
  Object.fromEntries(Object.entries(files).map(([name, content]) => [`${folder}/${name}`, content]))

/** A root with these elements, after these lines. `small` is the size and length of a test's film. */
export const rootOf = (elements: string, head = "") => `import { Composition, Folder, Still } from "remotion"
import { Title } from "./Title"
${head}
const small = { component: Title, width: 320, height: 180, fps: 10, durationInFrames: 10 }
export const RemotionRoot = () => <>${elements}</>`

export const STARTER: Files = {
  "package.json": { name: "film", sideEffects: ["*.css"], dependencies: { remotion: "4.0.523", react: "19.0.0" } },
  "src/index.ts": `import { registerRoot } from "remotion"
import { RemotionRoot } from "./Root"
registerRoot(RemotionRoot)`,
  "src/Root.tsx": rootOf(`<Composition id="Title" {...small} />`),
  "src/Title.tsx": `import { useCurrentFrame } from "remotion"
export const Title = () => <h1 style={{ color: "white" }}>first {useCurrentFrame()}</h1>`,
}

/** The folder "film" of a new one, so that there is room outside it. */
export const newProject = (files: Files = {}) => join(newFolder(below("film", { ...STARTER, ...files })), "film")

export const square = (colour: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="8" height="8"><rect width="8" height="8" fill="${colour}"/></svg>`

/** Every file below the folder with its digest. */
export const contentsOf = (folder: string) =>
  readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter(entry => entry.isFile())
    .map(({ parentPath, name }) => `${join(parentPath, name)} ${sha256(readFileSync(join(parentPath, name)))}`)
    .sort()
