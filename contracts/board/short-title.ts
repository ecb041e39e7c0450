// A title that has to fit ends after a whole word, and with an ellipsis.

/** What a storyboard allows as the title of a scene. */
export const SCENE_TITLE_LENGTH = 32

const WORD = "[\\p{sc=Latn}\\p{sc=Grek}\\p{sc=Cyrl}\\d'’]"

/** The longest beginning that fits. */
export function shortened(text: string, fits: (beginning: string) => boolean): string {
  let kept = ""
  for (const character of text) {
    if (!fits(kept + character)) break
    kept += character
  }
  const isInWord = new RegExp(`^${WORD}`, "u").test(text.slice(kept.length))
  return `${((isInWord && kept.replace(new RegExp(`${WORD}+$`, "u"), "")) || kept).trimEnd()}…`
}

export const titleWithin = (text: string, limit = SCENE_TITLE_LENGTH) =>
  text.length > limit ? shortened(text, kept => kept.length < limit) : text
