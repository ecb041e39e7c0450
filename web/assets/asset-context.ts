// What the files of the assets view share.
import type { Brand, PresentedAsset } from "../../contracts/workbench/library-asset.ts"
import type { ApiOptions } from "../common/bridge-fetch.ts"

/** Records of the older store lack most fields. */
export type ShownAsset = Partial<Omit<PresentedAsset, "kind" | "metadata">> & {
  id: string
  kind?: string
  metadata?: Partial<Record<"title" | "url" | "source" | "credit" | "license", string>>
}

export interface AssetShell {
  api(url: string, options?: ApiOptions): Promise<any>
  post(url: string, body: unknown): Promise<any>
  toast(message: string): void
}

export interface AssetLibraryOptions extends AssetShell {
  root: HTMLElement
  onChanged?(): unknown
  openJob(jobId: string, seconds: number): unknown
  openOutro(): unknown
  getCurrentJob?(): string | null | undefined
  useAsset?(assetId: string): unknown
}

export interface AssetState {
  assets: ShownAsset[]
  folders: string[]
  selected: string | null
  brand: Partial<Brand>
  group: string
  layout: string
  query: string
  type: string
  sort: string
  isRead: boolean
}

export interface AssetContext extends AssetLibraryOptions {
  state: AssetState
  /** An element of the view's own markup, by its `data-asset-part`. */
  part<Found extends HTMLElement = HTMLElement>(name: string): Found
  reload(withDetail?: boolean): Promise<void>
  update(id: string, patch: object, withDetail?: boolean): Promise<void>
  openAdd(): void
  /** Runs what the user asked for; its failure becomes a toast. */
  attempt(work: () => unknown): Promise<void>
}

const FOLDER = "folder:"
export const folderGroup = (name: string) => FOLDER + name
export const folderOfGroup = (group: string) => (group.startsWith(FOLDER) ? group.slice(FOLDER.length) : undefined)
export const assetRoute = (id: string, action: string) => `/api/assets/${encodeURIComponent(id)}/${action}`
export const selectedAsset = ({ assets, selected }: AssetState) => assets.find(({ id }) => id === selected)
