/*
 * Registers the root component, then wraps the window's film object, if any, in a guard.
 */
import { registerRoot } from "../engine/timeline/index.ts"
import { guardFilm } from "./bridge/film-guard.ts"
import { RemotionRoot } from "./root.tsx"

registerRoot(RemotionRoot)
const { sorvane_film: film } = window
if (film) window.sorvane_film = guardFilm(film, document.getElementById("root")!)
