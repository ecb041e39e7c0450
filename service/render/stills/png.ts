// PNG files as plain pixels: four bytes for each, whatever the file holds.
import { mkdir, readFile, writeFile } from "node:fs/promises"
import { dirname } from "node:path"
import { convertIndexedToRgb, type DecodedPng, decode, encode } from "fast-png"

/**
 * The data runs row by row from the top left, four bytes for a pixel, so its length is width times
 * height times 4.
 */
export type Picture = { width: number; height: number; data: Uint8Array }

/** Takes a file or its content. */
export async function readPng(source: string | Uint8Array): Promise<Picture> {
  return decodePng(typeof source === "string" ? await readFile(source) : source)
}

export function decodePng(content: Uint8Array): Picture {
  const png = decode(content)
  const { width, height } = png
  return { width, height, data: rgbaOf(png) }
}

export function encodePng({ width, height, data }: Picture): Uint8Array {
  return encode({ width, height, data, channels: 4, depth: 8 })
}

export async function writePng(file: string, picture: Picture): Promise<void> {
  // Encoding comes first, so a picture that cannot be encoded creates neither folder nor file.
  const content = encodePng(picture)
  await mkdir(dirname(file), { recursive: true })
  await writeFile(file, content)
}

function rgbaOf(png: DecodedPng): Uint8Array {
  const { width, height, palette, transparency } = png
  // Indexed files become colours of 8 bits, with as many channels as a palette entry has. In other
  // files the depth sets the highest sample: 15 for 4 bits, 65535 for 16.
  const { samples, channels, highest } = palette
    ? { samples: convertIndexedToRgb(png), channels: palette[0].length, highest: 255 }
    : { samples: unpacked(png), channels: png.channels, highest: 2 ** png.depth - 1 }
  // Samples that already have the wanted form are copied as they are.
  if (channels === 4 && highest === 255) return new Uint8Array(samples)

  const colours = channels < 3 ? 1 : 3
  const hasAlpha = channels > colours
  // Stretches a sample to the range of a byte: 7 of 15 becomes 119.
  const level = (sample: number) => (highest === 255 ? sample : Math.round((sample * 255) / highest))
  const data = new Uint8Array(width * height * 4)
  for (let from = 0, to = 0; to < data.length; from += channels, to += 4) {
    data[to] = level(samples[from])
    // Grey has one sample, which is repeated for green and blue.
    data[to + 1] = level(samples[from + (colours > 1 ? 1 : 0)])
    data[to + 2] = level(samples[from + (colours > 1 ? 2 : 0)])
    data[to + 3] = hasAlpha ? level(samples[from + colours]) : 255
    // One colour of the file may stand for what is not there.
    if (!hasAlpha && transparency?.length && isColour(samples, from, colours, transparency)) data[to + 3] = 0
  }
  return data
}

/**
 * Compares samples as the file holds them, before they are stretched to a byte, since the wanted
 * colour is given at the file's own depth.
 */
const isColour = (samples: ArrayLike<number>, from: number, colours: number, wanted: Uint16Array) =>
  samples[from] === wanted[0] && (colours === 1 || (samples[from + 1] === wanted[1] && samples[from + 2] === wanted[2]))

/** Grey levels of less than a byte share one; every row begins with a new byte. */
function unpacked({ data, depth, width, height }: DecodedPng): ArrayLike<number> {
  if (depth >= 8) return data
  const samples = new Uint8Array(width * height)
  // With 10 pixels of 2 bits a row needs 20 bits and so takes 3 bytes.
  const rowBytes = Math.ceil((width * depth) / 8)
  for (let i = 0; i < samples.length; i++) {
    const bit = (i % width) * depth
    const byte = data[Math.floor(i / width) * rowBytes + (bit >> 3)]
    // The leftmost pixel sits in the highest bits. In that example pixel 15 is column 5 of row 1:
    // bit 10, byte 4, shifted right by 4 and masked with 3.
    samples[i] = (byte >> (8 - depth - (bit & 7))) & (2 ** depth - 1)
  }
  return samples
}
