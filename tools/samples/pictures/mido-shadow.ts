/*
 * Gives both films the shared pictures as they are, all carried by name.
 */
import type { Carried } from "../paint/source.ts"
import { shared } from "./mido/shared.ts"

export const pictures = shared

const carried: Carried = { pictures: Object.keys(shared) }

export const modules = { "mido-1-1": carried, "mido-1-2": carried }
