// The ids below equal those of the outro configuration, brand-outro.json.
export const outroVariants = ["ignite", "ribbon", "ember", "made-with"] as const
export type OutroVariant = (typeof outroVariants)[number]

export const madeWithStyles = ["still", "lamp", "line"] as const
export type MadeWithStyle = (typeof madeWithStyles)[number]

// "rotate" gives every new work the next style in turn; a style name fixes it.
export const outroStyleChoices = ["rotate", ...madeWithStyles] as const
