import { readFileSync } from "node:fs"
import config from "../../config/brand-outro.json" with { type: "json" }
import { configFile } from "./disk/paths.ts"

/** Which outros there are and how they sound; the render page is built with the same file. */
export const BRAND_OUTRO_CONFIG = config

/** As it stands on the disk now. */
export const readOutroConfig = (): typeof config => JSON.parse(readFileSync(configFile("brand-outro.json"), "utf8"))
