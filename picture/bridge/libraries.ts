// The libraries that scenes share with the page, fetched when the first scene needs them.
import { HOST_LIBRARIES, type HostLibraryName } from "../../contracts/code/host-libraries.ts"
import { kaTeXFontsLoaded } from "./katex-fonts.ts"

/** What each gives to scenes, by the name under which they import it. */
export type Libraries = Record<string, Readonly<Record<string, unknown>>>

/** Compiled scenes read a library through the interoperation code of their bundler, which expects this shape. */
export function libraryRecord(library: object): Readonly<Record<string, unknown>> {
  const own = "default" in library ? library.default : library
  return Object.freeze({ ...library, default: own, __esModule: true })
}

const loaders: Partial<Record<HostLibraryName, () => Promise<object>>> = {
  three: async () => (await import("./zr-three.ts")).three,
  "@react-three/fiber": async () => (await import("./zr-three.ts")).fiber,
  "@remotion/three": async () => (await import("./zr-three.ts")).remotionThree,
  katex: async () => {
    const { katex } = await import("./zr-katex.ts")
    await kaTeXFontsLoaded()
    return katex
  },
  p5: async () => (await import("./zr-p5.ts")).p5,
}

const loads = new Map<string, Promise<void>>()

/** Adds the named ones to those that the page has. */
export async function loadLibraries(names: readonly string[], libs: Libraries): Promise<void> {
  const pending: Promise<void>[] = []
  for (const name of names) {
    if (Object.hasOwn(libs, name)) continue
    if (!isHostLibrary(name)) throw unavailable(name)
    const load = loads.get(name) ?? loadLibrary(name, libs)
    loads.set(name, load)
    pending.push(load)
  }
  await Promise.all(pending)
}

function loadLibrary(name: HostLibraryName, libs: Libraries): Promise<void> {
  const load = async () => {
    const loader = loaders[name]
    if (!loader) throw unavailable(name)
    libs[name] = libraryRecord(await loader())
  }
  const loading = load()
  // The caller may have failed over another name meanwhile; the next one to ask hears of this failure.
  loading.catch(() => {})
  return loading
}

const isHostLibrary = (name: string): name is HostLibraryName => (HOST_LIBRARIES as readonly string[]).includes(name)
const unavailable = (name: string) => Error(`CODE_LIBRARY_UNAVAILABLE: 宿主不提供 ${name}`)
