// The workspace's own templates and their U numbers.
import { mkdir, readFile } from "node:fs/promises"
import { dirname } from "node:path"
import { codeOf, failure } from "../../../contracts/failure.ts"
import { isRecord } from "../../../contracts/values.ts"
import { writeJson } from "../../base/common.ts"
import { withFileLock } from "../../base/disk/file-lock.ts"
import { workspacePath } from "../../base/disk/mcp-paths.ts"

type TemplateOrigin = { kind: string; no?: string; id?: string }

export type TemplateEntry = {
  /** The folder's base name. */
  id: string
  /** The scene code is `<module>.tsx` in the folder. */
  module: string
  title: string
  /** Relative to the workspace, with "/" between the parts. */
  dir: string
  from?: TemplateOrigin
  /** Workspace-relative path of a picture. */
  preview?: string
}

export type WorkspaceTemplate = TemplateEntry & {
  no: string
  registeredAt: string
  language?: string
  /** On the answer to a second registration of the same folder. */
  alreadyRegistered?: true
}

export type TemplateRegistry = { version: number; lastNo: number; templates: WorkspaceTemplate[] }

const REGISTRY = "templates/index.json"

const registryFile = () => workspacePath(REGISTRY, { mustExist: false })

export async function readRegistry(): Promise<TemplateRegistry> {
  return readRegistryFile(await registryFile())
}

async function readRegistryFile(file: string): Promise<TemplateRegistry> {
  let registry: unknown
  try {
    registry = JSON.parse(await readFile(file, "utf8"))
  } catch (error) {
    if (codeOf(error) === "ENOENT") return { version: 1, lastNo: 0, templates: [] }
    throw unreadable()
  }
  if (!isRecord(registry) || !Array.isArray(registry.templates)) {
    throw failure("TEMPLATE_REGISTRY_INCOMPLETE", DAMAGED)
  }
  if (!registry.templates.every(isRecord)) throw unreadable()
  return { version: 1, lastNo: 0, ...registry } as TemplateRegistry
}

const DAMAGED = { code: "TEMPLATE_REGISTRY_INVALID", status: 409, path: "" }
const unreadable = () => failure("TEMPLATE_REGISTRY_UNREADABLE", { ...DAMAGED, params: { file: REGISTRY } })

/**
 * Numbers are never given twice, also after a record was removed by hand. Several processes register in one
 * workspace, so reading, choosing the number and writing are one step.
 */
export async function registerWorkspaceTemplate(
  entry: TemplateEntry,
  { uniqueId = false }: { uniqueId?: boolean } = {},
): Promise<WorkspaceTemplate> {
  const file = await registryFile()
  await mkdir(dirname(file), { recursive: true })
  return withFileLock(`${file}.lock`, async () => {
    const registry = await readRegistryFile(file)
    const known = registry.templates.find(({ dir }) => dir === entry.dir)
    if (known) return { ...known, alreadyRegistered: true }
    if (uniqueId) refuseTakenId(registry, entry)

    const next = 1 + Math.max(...[registry.lastNo, ...registry.templates.map(numberOf)].map(wholeNumber))
    const { id, module, title, dir, from, preview } = entry
    const record: WorkspaceTemplate = {
      no: `U${String(next).padStart(2, "0")}`,
      id,
      module,
      title,
      dir,
      ...(from && { from }),
      ...(preview && { preview }),
      registeredAt: new Date().toISOString(),
    }
    await writeJson(file, { ...registry, version: 1, lastNo: next, templates: [...registry.templates, record] })
    return record
  })
}

const numberOf = ({ no }: { no?: unknown }) => String(no ?? "").slice(1)

function wholeNumber(value: unknown): number {
  const number = Math.floor(Number(value))
  return Number.isSafeInteger(number) ? number : 0
}

/** Two folders of one name would answer to one id. */
export function refuseTakenId({ templates }: TemplateRegistry, { id, dir }: Pick<TemplateEntry, "id" | "dir">): void {
  const taken = templates.find(template => template.id === id && template.dir !== dir)
  if (!taken) return
  const params = { no: taken.no, dir: taken.dir }
  throw failure("TEMPLATE_REGISTER_EXISTS", { params, path: "dir", status: 409 })
}
