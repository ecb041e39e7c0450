/** What a sample's recipe is for. */
export const RECIPE_SCENARIOS = Object.freeze(["launch", "science", "lesson", "kids", "data", "poetry"] as const)
