/** Outside projects and cache keys compare it. */
export const VERSION = "4.0.523"

// A second copy of the framework, brought along by an outside project, looks here for the first.
if (typeof window !== "undefined") window.remotion_imported = VERSION
