const graphemes = new Intl.Segmenter(undefined, { granularity: "grapheme" })

const unitsOf = (character: string) => (/^[\p{ASCII}\p{Script=Latin}]\p{M}*$/u.test(character) ? 0.5 : 1)

/** Shortens a text to a budget of full-width characters, of which the ellipsis takes one. */
export function timelineLabel(text: string, budget: number) {
  let units = 0
  let kept = ""
  for (const { segment } of graphemes.segment(text)) {
    units += unitsOf(segment)
    if (units > budget) return `${kept.trimEnd()}…`
    if (units <= budget - 1) kept += segment
  }
  return text
}
