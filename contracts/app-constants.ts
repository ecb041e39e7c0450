export const APP_BUNDLE_ID = "com.quenlomir.desktop"
export const APP_USER_DATA_NAME = "Sorvane"

/** The folder name of earlier versions. Agents' saved configurations point into such a folder, so it is never moved. */
export const LEGACY_APP_DIR_NAME = "Quenlomir"

export const WORKBENCH_PORT = 4317

/** The origin that a page of the desktop window really has. */
export const DESKTOP_PAGE_ORIGIN = "http://quenlomir.localhost"

export const NODE_DOWNLOAD_URL = "https://nodejs.org/en/download"

/** Empty while the command line is not published as a package. */
export const CLI_INSTALL_COMMAND = ""

/** The only modules of the service side that pages may load, below `shared/browser/`. */
export const BROWSER_SHARED_FILES = [
  "note-time.js",
  "outro-choice.js",
  "range-themes.js",
  "environment-errors.js",
  "agent-setup.js",
  "work-status.js",
] as const
