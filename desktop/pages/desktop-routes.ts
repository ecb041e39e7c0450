// The routes that differ in a window: they ask the system's pickers, file manager, trash and browser.
import { basename } from "node:path"
import { codeOf, errorSaying } from "../../contracts/failure.ts"
import type { Fields } from "../../contracts/values.ts"
import {
  createWorkbenchBrief,
  type ExternalImportSteps,
  importWorkbenchExternal,
  importWorkbenchHtml,
  openVideoFile,
} from "../../service/api/routes/outside-routes.ts"
import type { RouteInput } from "../../service/api/routes/route-input.ts"
import { workbenchState } from "../../service/api/routes/server-handlers.ts"
import { revealWorkbenchExport } from "../../service/api/routes/work-routes.ts"
import { deleteLibraryAsset } from "../../service/assets/library/asset-delete.ts"
import { assetFile } from "../../service/assets/library/asset-library.ts"
import { type RouteResult, refuse } from "../../service/base/messages/route-results.ts"
import { confirmInPage } from "../../service/opening/linked-path.ts"
import { openPreviewPath, type PreviewOpenSteps } from "../../service/opening/preview-open.ts"
import { sampleSourceView } from "../../service/samples/source-view.ts"
import { t } from "../i18n.ts"
import { type Access, accessRefused } from "../opening/external-bookmarks.ts"
import { desktopInputError } from "./input-error.ts"
import { presetDocumentationUrl } from "./preset-documentation.ts"

/**
 * requestId comes straight from the page and is still unchecked, hence unknown. A handler that
 * relies on it has to check it first.
 */
export type DesktopInput = RouteInput & { requestId?: unknown }
export type DesktopHandlers = Record<string, (input: DesktopInput) => Promise<RouteResult>>

/**
 * Every member is optional, so the routes can be built where a system service is absent. What
 * follows depends on the route: some answer 503, while the import, the preview and the language
 * list have a fallback of their own.
 */
export interface DesktopServices {
  systemLanguages?(): { languages: string[]; fallback: string }
  showItemInFolder?(file: string): unknown
  trashItem?(file: string): Promise<unknown>
  openExternal?(url: string): unknown
  selectVideoFile?(): Promise<string | null>
  selectBriefDocument?(): Promise<string | null>
  selectHtmlProject?(mode: unknown): Promise<string | ({ source: string } & Access) | null>
  selectExternalDirectory?: ExternalImportSteps["chooseDirectory"]
  authorizeExternalSource?(source: unknown, mode?: unknown): Promise<Access>
  openPreviewPath?(request: unknown, steps: PreviewOpenSteps): Promise<unknown>
}

/**
 * The default body is the plain success answer. A handler that has something to tell passes its
 * own body, which replaces the default whole, so `ok` must then be given again if the page needs
 * it.
 */
const done = (body: unknown = { ok: true }): RouteResult => ({ status: 200, body })
/**
 * Closing a picker counts as a normal outcome: status 200 with a flag, so that the page needn't
 * treat it as a failure.
 */
const canceled = () => done({ canceled: true })
const unavailable = () => refuse(503, "SERVICE_UNAVAILABLE")

export function desktopRoutes(services: DesktopServices): DesktopHandlers {
  const { showItemInFolder, trashItem, openExternal, selectVideoFile, selectBriefDocument } = services
  // Without the service the state is built from an empty language list and the fallback "en".
  const { systemLanguages = () => ({ languages: [], fallback: "en" }) } = services
  return {
    "GET /api/state": async () => done(await workbenchState(systemLanguages())),
    "POST /api/jobs/:id/reveal": ({ params }) => revealWorkbenchExport(params.id, { showItemInFolder }),
    async "POST /api/assets/:id/reveal"({ params }) {
      // The lookup runs before the check for the file manager, so an error from it reaches the
      // page even where nothing could be shown.
      const file = await assetFile(params.id)
      if (!showItemInFolder) return unavailable()
      await showItemInFolder(file)
      return done()
    },
    async "POST /api/samples/:no/source/reveal"({ params }) {
      // A copy on disk is asked for only when a file manager is there to show it. The view is
      // fetched in both cases, so its errors come before the 503.
      const view = await sampleSourceView(params.no, { materialize: Boolean(showItemInFolder) })
      if (!showItemInFolder) return unavailable()
      await showItemInFolder(view.path)
      return done({ ok: true, ...view })
    },
    "POST /api/assets/:id/delete": async ({ params, body }) =>
      done(await deleteLibraryAsset(params.id, { confirmed: body.confirmed === true, trash: trashItem })),
    async "POST /api/videos/open"() {
      if (!selectVideoFile) return unavailable()
      const filePath = await selectVideoFile()
      // The original name is taken from the chosen path: /films/a.mp4 is opened as "a.mp4". A null
      // or empty path means that nothing was chosen.
      return filePath ? openVideoFile({ filePath, originalName: basename(filePath) }) : canceled()
    },
    async "POST /api/briefs/pick"({ body }) {
      if (!selectBriefDocument) return unavailable()
      const sourcePath = await selectBriefDocument()
      // sourcePath stands after the spread, so the path from the system's picker replaces one that
      // the page may have put into the body.
      return sourcePath ? createWorkbenchBrief({ ...body, sourcePath }) : canceled()
    },
    async "POST /api/llm-presets/docs"({ body }) {
      // The page names a preset and never an address. An unknown preset is refused as a bad
      // request before the browser is looked for, so the answer is the same with and without
      // openExternal.
      const address = presetDocumentationUrl(body.presetId)
      if (!address) throw desktopInputError("requestInvalid")
      if (!openExternal) return unavailable()
      await openExternal(address)
      return done()
    },
    ...outsideRoutes(services),
  }
}

/**
 * These routes reach files outside the workspace and share the three helpers below, which close
 * over the services. They stand apart from the table above but are spread into it last, so a route
 * named in both would be answered from here.
 */
function outsideRoutes(services: DesktopServices): DesktopHandlers {
  const { selectHtmlProject, selectExternalDirectory, authorizeExternalSource } = services

  /** A folder without a grant is opened from a copy, and the work says why. */
  async function withAccess(request: Fields, path: unknown, warningField: string): Promise<Fields> {
    // With no authorizing service the result is an empty object, warningCode is undefined, and the
    // request goes on untouched.
    const { warningCode, mode } = (await authorizeExternalSource?.(path, request.mode)) ?? {}
    // With a warning, the mode of the grant replaces the one that the page asked for, and the code
    // goes under the field name that the particular import reads. Without one, the granted mode
    // isn't passed on.
    return warningCode ? { ...request, mode, [warningField]: warningCode } : request
  }

  // A missing picker and one that fails with DIALOG_UNAVAILABLE end in the same error below, so
  // the importer has a single code to recognise. Other errors pass through unchanged. A null from
  // the picker is returned as it is.
  async function chooseDirectory() {
    try {
      if (selectExternalDirectory) return await selectExternalDirectory()
    } catch (error) {
      if (codeOf(error) !== "DIALOG_UNAVAILABLE") throw error
    }
    throw errorSaying(t("desktop.pickerUnavailable"), { code: "EXTERNAL_DIRECTORY_PICKER_UNAVAILABLE" })
  }

  async function authorize(path: string): Promise<void> {
    // A preview is opened in place, so a grant that allows nothing but a copy is of no use here
    // and becomes a refusal. Without the authorizing service there is no mode, and the path is let
    // through.
    if ((await authorizeExternalSource?.(path))?.mode === "copied") throw accessRefused("PREVIEW_BOOKMARK_UNAVAILABLE")
  }

  return {
    async "POST /api/external/html"({ body }) {
      // Without a wish to pick, or without a picker, the source named in the body is imported,
      // after asking for access to it.
      if (!body.pick || !selectHtmlProject)
        return importWorkbenchHtml(await withAccess(body, body.source, "warningCode"))
      const chosen = await selectHtmlProject(body.pick)
      if (!chosen) return canceled()
      // A picker may answer with a bare path or with a path and its access. Both become one
      // object. The rest of the page's body is left out here; of its fields just the mode "copied"
      // is taken over, and it wins over the picked mode.
      const picked = typeof chosen === "string" ? { source: chosen } : chosen
      return importWorkbenchHtml({ ...picked, ...(body.mode === "copied" && { mode: "copied" }) })
    },
    async "POST /api/import/external"({ body }) {
      // Without a folder there is nothing to authorize yet. The body goes on as it is, and the
      // importer gets chooseDirectory to ask for one.
      const request = body.dir === undefined ? body : await withAccess(body, body.dir, "importWarningCode")
      return importWorkbenchExternal(request, { chooseDirectory })
    },
    "POST /api/preview/open": async ({ body, query }) =>
      done(await (services.openPreviewPath ?? openPreviewPath)(body, { authorize, confirm: confirmInPage(query) })),
  }
}
