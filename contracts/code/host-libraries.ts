// Modules that scene code may import without shipping them: the render page registers every one under its name,
// so a name is only added together with the library itself.
export const HOST_LIBRARIES = [
  "react",
  "react/jsx-runtime",
  "remotion",
  "three",
  "@react-three/fiber",
  "@remotion/three",
  "katex",
  "p5",
] as const

export type HostLibraryName = (typeof HOST_LIBRARIES)[number]

// Earmarked to become host libraries. Until then a work declares them as packages of its own scene folder.
export const PENDING_HOST_LIBRARIES = ["d3-shape", "d3-scale", "@remotion/paths", "@remotion/shapes"] as const
