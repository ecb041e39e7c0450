// The documents that an agent can read under sorvane://. Reading never writes.
import { componentIds, componentStyles } from "../../../contracts/board/components.ts"
import { buildAiSchema, storyboardSchema } from "../../../contracts/board/storyboard.ts"
import { codeOf, type ErrorKey, errorSaying, sourceSentence } from "../../../contracts/failure.ts"
import { toJsonSchema } from "../../../contracts/json-schema.ts"
import { settingsJsonSchema } from "../../../contracts/workbench/settings.ts"
import { listLibrary } from "../../assets/library/asset-library.ts"
import { getBrand } from "../../assets/library/brand-kit.ts"
import { messageOf } from "../../base/common.ts"
import { readReviewForAgents } from "../../notes/agent-view.ts"
import { listBriefs } from "../../production/works/briefs.ts"
import { samplesIndexResource, samplesResource } from "../../samples/sample-resources.ts"
import { catalogLanguageFilter, type LanguageFilter } from "../../scenes/catalog/catalog-language.ts"
import { getSettings } from "../../workspace/settings/settings-store.ts"
import { checkedJob } from "../tools/job-views.ts"
import { environmentForAgents } from "./agent-environment.ts"
import { authoringGuide, authoringGuideSection } from "./authoring-guide.ts"
import { briefResource } from "./brief-resource.ts"
import { listTemplates } from "./catalogue.ts"
import { GUIDE_SECTIONS } from "./guide-sections.ts"
import { MANUAL_RESOURCES, manualResource } from "./manuals.ts"
import { musicLibraryResource } from "./music-resource.ts"
import { type ContractName, sceneContractResource } from "./scene-contract.ts"

type ResourceEntry = { uri: string; name: string; mimeType: string; description?: string }
/**
 * Every reader is handed the filter, though only the catalogue and the samples use it.
 */
type Read = (filter: LanguageFilter) => unknown
type Resource = { entry: ResourceEntry; read: Read }

const SCHEME = "sorvane://"
/**
 * Still accepted: readResource rewrites it to the current scheme before looking anything up.
 */
const EARLIER_SCHEME = "quenlomir://"
const JSON_TYPE = "application/json"
/**
 * The only addresses that may carry a query; filterOf refuses one on any other listed resource.
 */
const FILTERED = ["catalog", "samples", "samples/index"].map(path => SCHEME + path)

/**
 * Without a name, one is made from the path: "samples/index" becomes "samples-index".
 */
const json = (path: string, description: string, read: Read, name = path.replaceAll("/", "-")): Resource => ({
  entry: { uri: SCHEME + path, name, mimeType: JSON_TYPE, description },
  read,
})

function text(...described: Parameters<typeof json>): Resource {
  const { entry, read } = json(...described)
  return { entry: { ...entry, mimeType: "text/markdown" }, read }
}

/**
 * The Record type makes the compiler demand a description for each contract. The keys become the
 * addresses contract/<name>.
 */
const CONTRACTS: Record<ContractName, string> = {
  "templates-index": "Starter templates: their look, what they suit and their props.",
  "effects-index": "Animation techniques, each with an example file.",
  whitelist: "What scene code may import, and the interfaces it may not use.",
  "scene-api": "Type declarations of SceneInput and useScene.",
  "timing-rules": "How a scene is timed and laid out.",
}

const EXPORTS = {
  mp4: "make_video({jobId, export:true})，只在用户要成片时",
  html: "HTML / HyperFrames 工程用它自带的工具导出",
}

/**
 * Built once on loading, but only the entries are fixed then; the content is produced by read at
 * each request, so it follows the current settings and files. Several readers are wrapped in an
 * arrow function so that the filter is not passed to them as an argument. An address has to be
 * unique, since listedAt takes the first match.
 */
const RESOURCES: Resource[] = [
  text("guide", "Start here: from nothing to a film, and from a user's note to the changed second.", authoringGuide),
  ...Object.entries(GUIDE_SECTIONS).map(([key, { title }]) =>
    text(`guide/${key}`, title, () => authoringGuideSection(key)),
  ),
  ...MANUAL_RESOURCES.map(({ path, name, description }) => text(path, description, () => manualResource(path), name)),
  ...Object.entries(CONTRACTS).map(([name, about]) =>
    json(`contract/${name}`, about, () => sceneContractResource(name)),
  ),
  json("briefs", "What users saved for future films; one in full at sorvane://briefs/<id>.", briefList),
  json("environment", "The edition, what it can do, and what may be installed.", async () => ({
    ...(await environmentForAgents({ settings: await getSettings() })),
    exports: EXPORTS,
  })),
  json("assets", "The user's asset library.", () => listLibrary()),
  json("brand", "The user's brand kit.", () => getBrand()),
  json("music", "The music library and how to change a work's music.", musicLibraryResource),
  json("catalog", "Components and templates; takes ?language= or ?locale=.", filter => listTemplates(null, filter)),
  json("samples", "Sample films in short; takes ?language= or ?locale=.", samplesResource),
  json("samples/index", "Sample films as records; takes ?language= or ?locale=.", samplesIndexResource),
  json("schema/settings", "JSON Schema of the settings; tools take any part of them.", () => settingsJsonSchema),
  json("schema/storyboard", "JSON Schema of storyboard.json.", () => toJsonSchema(storyboardSchema)),
  ...["motion", "classic"].map(style =>
    json(`schema/storyboard/${style}`, `Strict authoring schema: scene.code and the ${style} components.`, () =>
      buildAiSchema({ ids: ["scene.code", ...componentIds.filter(id => componentStyles[id] === style)] }),
    ),
  ),
]

async function briefList() {
  const briefs = await listBriefs()
  // Takes the text out of each source and keeps the rest, so the list stays short and the text is
  // read one brief at a time.
  return { briefs: briefs.map(({ source: { text: _, ...source }, ...brief }) => ({ ...brief, source })) }
}

export const listResources = (): ResourceEntry[] => RESOURCES.map(({ entry }) => entry)

export async function readResource(uri: string) {
  // Only the lookup uses the rewritten address; the answer carries uri as the client wrote it.
  const address = uri.startsWith(EARLIER_SCHEME) ? SCHEME + uri.slice(EARLIER_SCHEME.length) : uri
  // Splits at the first "?" only, because the group captures all that follows: "a?b?c" gives "a"
  // and "b?c". Without a "?" the query is the empty string.
  const [base, query = ""] = address.split(/\?(.*)/s)
  const { entry, read } = briefAt(address) ?? reviewAt(address) ?? listedAt(base)
  // filterOf throws before there is a promise to catch, so its refusal keeps the number for
  // invalid parameters. Of the later failures only those in GONE are turned into "not found"; the
  // rest reach the caller as they are.
  const body = await Promise.resolve(read(filterOf(base, query))).catch(error => {
    throw GONE.includes(codeOf(error) ?? "") ? unknownResource(uri, messageOf(error)) : error
  })
  // Text goes out unchanged, everything else as JSON. uri comes after the entry so that it
  // replaces the listed address.
  return { contents: [{ ...entry, uri, text: typeof body === "string" ? body : JSON.stringify(body) }] }
}

/** The protocol's own number for it. */
const RESOURCE_NOT_FOUND = -32002
const INVALID_PARAMS = -32602
/**
 * An id of the wrong form counts as a work that does not exist, so the client gets the same answer
 * for both.
 */
const GONE = ["BRIEF_NOT_FOUND", "JOB_NOT_FOUND", "INVALID_JOB_ID"]

const unknownResource = (uri: string, reason = sourceSentence("RESOURCE_MISSING")) =>
  errorSaying(sourceSentence("RESOURCE_UNLISTED", { reason }), { code: RESOURCE_NOT_FOUND, data: { uri } })

const wrongAddress = (key: ErrorKey) => errorSaying(sourceSentence(key), { code: INVALID_PARAMS })

/**
 * Null means another kind of address, the empty string a folder without an id. The callers
 * therefore compare with null and do not test for truth.
 */
const idAfter = (folder: string, address: string) =>
  address.startsWith(SCHEME + folder) ? address.slice(SCHEME.length + folder.length) : null

function briefAt(address: string): Resource | null {
  const id = idAfter("briefs/", address)
  if (id === null) return null
  // Refused here, before the id is used to look up a brief; "briefs/a#x" fails on this line, while
  // "briefs/a/b" passes it and is refused as an invalid id on reading.
  if (/[?#]/.test(id)) throw wrongAddress("RESOURCE_BRIEF_QUERY")
  return json(`briefs/${id}`, "A brief with the beginning of its source.", () => briefResource(id))
}

function reviewAt(address: string): Resource | null {
  const id = idAfter("review/", address)
  if (id === null) return null
  if (id.includes("?")) throw wrongAddress("RESOURCE_REVIEW_QUERY")
  // checkedJob comes first, so an unknown work is refused before any notes are read, and the notes
  // are read by the id of the work it found.
  return json(`review/${id}`, "A work's notes as video-review/0.1.", async () =>
    readReviewForAgents((await checkedJob(id)).id),
  )
}

function listedAt(base: string): Resource {
  // An exact comparison, so a trailing slash or a fragment finds nothing.
  const resource = RESOURCES.find(({ entry }) => entry.uri === base)
  if (!resource) throw unknownResource(base)
  return resource
}

function filterOf(base: string, query: string): LanguageFilter {
  const parameters = new URLSearchParams(query)
  const keys = [...parameters.keys()]
  const isAllowed = (key: string) => FILTERED.includes(base) && (key === "language" || key === "locale")
  // An empty query passes everywhere, because every holds for no keys. A repeated key makes the
  // set smaller than the list; it has to be refused here, as Object.fromEntries would quietly keep
  // only the last value.
  if (!keys.every(isAllowed) || new Set(keys).size < keys.length) {
    throw wrongAddress("RESOURCE_QUERY_INVALID")
  }
  return catalogLanguageFilter(Object.fromEntries(parameters))
}
