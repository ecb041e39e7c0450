// The one form of all narration files: 48 kHz, mono, 16 bits.
import { codeOf } from "../../contracts/failure.ts"
import { isWhole, wavHeader, wavLayout } from "../base/disk/wav.ts"
import { SAMPLE_RATE } from "./audio.ts"

export { wavHeader }

/** The samples of one channel. */
export async function wavSamples(file: string): Promise<number> {
  const layout = await wavLayout(file)
  if (!layout?.isPcm16 || !layout.channels || !isWhole(layout))
    throw new Error(`${file} is no complete 16-bit WAV file`)
  return Math.floor(layout.dataBytes / (2 * layout.channels))
}

/** 0 for a file that is missing, empty, cut short or of another form. */
export async function speechSamples(file: string): Promise<number> {
  const layout = await wavLayout(file).catch(error => {
    if (codeOf(error) !== "ENOENT") throw error
  })
  const isSpeech = layout?.isPcm16 && layout.channels === 1 && layout.rate === SAMPLE_RATE && isWhole(layout)
  return isSpeech ? Math.floor(layout.dataBytes / 2) : 0
}
