// The system's pickers for what the workbench opens.
import { dirname } from "node:path"
import { t } from "../i18n.ts"
import type { Choose, ExternalAccess } from "../opening/external-bookmarks.ts"
import type { OpenOptions, Shell } from "../shell/types.ts"

/**
 * Asks the system for files and folders, and gives every dialog's answer one shape: cancelled or
 * not, the paths, and their bookmarks. Video and brief need only a path, so they come back as a
 * string or null. Projects and external directories may need access that outlasts the dialog, so
 * their options go through the access object first and their answers are given to it to remember.
 */
export type Pickers = ReturnType<typeof createPickers>

const oneFile = (name: string, extensions: string[]): OpenOptions => ({
  properties: ["openFile"],
  filters: [{ name, extensions }],
})

export function htmlProjectDialogOptions(mode: unknown): OpenOptions {
  if (mode === "directory") return { title: t("desktop.htmlProjectDirectoryTitle"), properties: ["openDirectory"] }
  return { title: t("desktop.htmlProjectFileTitle"), ...oneFile(t("desktop.htmlProjectFileFilter"), ["html", "htm"]) }
}

export function createPickers({ dialogs, bookmarkOf }: Pick<Shell, "dialogs" | "bookmarkOf">, access: ExternalAccess) {
  const choose: Choose = async options => {
    const filePaths = (await dialogs.open(options)) ?? []
    // Bookmarks stand in the order of the paths, and the list stays empty unless the options ask
    // for them.
    const bookmarks = options.securityScopedBookmarks ? filePaths.map(bookmarkOf) : []
    return { canceled: !filePaths.length, filePaths, bookmarks }
  }
  const chooseWithGrant = (options: OpenOptions) => choose(access.dialogOptions(options))
  const path = async (options: OpenOptions) => (await choose(options)).filePaths[0] ?? null

  async function selectHtmlProject(mode: unknown) {
    const chosen = await chooseWithGrant(htmlProjectDialogOptions(mode))
    const [source] = chosen.filePaths
    // Two shapes leave this method: a bare path or null here, an object with the source and its
    // grant below.
    if (!source || !access.mas) return source ?? null
    if (mode === "directory") {
      const { dir, ...grant } = (await access.remember(chosen))!
      return { source: dir, ...grant }
    }
    // A page needs what lies beside it, and a file's grant does not reach that.
    const folder = await chooseWithGrant({ ...htmlProjectDialogOptions("directory"), defaultPath: dirname(source) })
    // This goes ahead of authorize, so that the folder's grant is already remembered when access
    // to the file in it is asked for.
    await access.remember(folder)
    return { source, ...(await access.authorize(source)) }
  }

  return {
    choose,
    selectHtmlProject,
    selectVideoFile: () => path(oneFile("MP4 · MOV · WebM", ["mp4", "mov", "webm"])),
    selectBriefDocument: () =>
      path(oneFile("PDF · Word · Markdown · TXT · HTML", ["pdf", "docx", "md", "txt", "html"])),
    selectExternalDirectory: async () =>
      access.remember(
        await chooseWithGrant({ title: t("desktop.projectDirectoryTitle"), properties: ["openDirectory"] }),
      ),
  }
}
