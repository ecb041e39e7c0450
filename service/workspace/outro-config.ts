import config from "../../config/brand-outro.json" with { type: "json" }

/** Which outros there are and how they sound; the render page is built with the same file. */
export const BRAND_OUTRO_CONFIG = config
