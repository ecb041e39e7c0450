/** What a sample's recipe is for. */
export const RECIPE_SCENARIOS = Object.freeze(["launch", "science", "lesson", "kids", "data", "poetry"] as const)

/** The formats of a film that is made of the user's own sentence. */
export const OWN_TEXT_RATIOS = Object.freeze(["16:9", "9:16", "1:1"] as const)
