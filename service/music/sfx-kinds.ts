/** Their order also sorts effects that begin together. */
export const SFX_KINDS = ["whoosh", "tick", "rise", "impact", "ambience", "silence"] as const
export type SfxKind = (typeof SFX_KINDS)[number]
