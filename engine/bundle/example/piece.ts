/*
 * Brings its style sheet along and reads an element's computed colour.
 */
import "./piece.css"

export function colorOf(element: Element): string {
  return getComputedStyle(element).color
}
