import { join } from "node:path"
import { appDir } from "../workspace/paths.ts"

/** The scene templates that come with the application. */
export const templateFolder = () => join(appDir(), "templates", "scenes")
