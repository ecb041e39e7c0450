import type { ComponentType } from "react"
import { createFilm } from "./film.tsx"

let isRegistered = false

/** Hands over the component that declares the compositions. On a render page the film can be drawn from then on. */
export function registerRoot(Root: ComponentType): void {
  if (!Root) throw TypeError("registerRoot() takes the component that holds the compositions, but got none")
  if (isRegistered) throw Error("registerRoot() was called a second time: a film has one root")
  isRegistered = true
  if (typeof document === "undefined" || !window.sorvane_setup) return
  const host = document.getElementById("root")
  if (!host) throw Error("The page has no element #root to draw into")
  window.sorvane_film = createFilm(Root, host)
}
