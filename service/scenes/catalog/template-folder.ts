import { join } from "node:path"
import { appDir } from "../../base/disk/paths.ts"

/** The scene templates that come with the application. */
export const templateFolder = () => join(appDir(), "templates", "scenes")
