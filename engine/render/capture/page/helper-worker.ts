// Runs in a worker of the helper window: draws the pictures that arrive at its port and keeps them in a file.

export type WorkerOptions = {
  width: number
  height: number
  /** Pictures that the file holds, one after another. Behind them lie the raw pixels of one, then the marker. */
  slots: number
  marker: string
  /** Converters to yuv420p for both orders of colours; without them pictures stay as they are. */
  converters?: { BGR: number[]; RGB: number[] }
}

declare const given: WorkerOptions

const { width, height, slots, marker, converters } = given
const area = width * height
// The browser draws an element by way of a layer as large as the part that is asked for. The memory of small layers is
// used again, that of large ones comes anew each time, which takes as long as drawing a simple film.
const strip = Math.max(16, Math.floor(900_000 / (width * 4)))
const memory = new WebAssembly.Memory({ initial: Math.ceil((area * (converters ? 5.5 : 4)) / 65536) })
const pixels = new Uint8Array(memory.buffer, 0, area * 4)
const picture = converters ? new Uint8Array(memory.buffer, area * 4, area * 1.5) : pixels
let convertRows: ((source: number, y: number, u: number, v: number, width: number) => void) | undefined
let context: any
let file: any
let last: Promise<unknown> = Promise.resolve()

const read = async () => {
  const frame = new VideoFrame(context.canvas, { timestamp: 0 })
  const order = frame.format!.slice(0, 3)
  if (order !== "BGR" && order !== "RGB") throw new Error(`unknown pixel format ${frame.format}`)
  await frame.copyTo(pixels, { rect: { x: 0, y: 0, width, height } })
  frame.close()
  return order
}

const begin = async (canvas: any) => {
  context = canvas.getContext("2d", { alpha: false, willReadFrequently: true })
  const order = await read()
  if (converters) {
    const program = await WebAssembly.instantiate(new Uint8Array(converters[order]), { page: { memory } })
    convertRows = program.instance.exports.rows as typeof convertRows
  }
  const folder = await navigator.storage.getDirectory()
  const handle: any = await folder.getFileHandle(marker, { create: true })
  file = await handle.createSyncAccessHandle()
  file.write(new TextEncoder().encode(marker), { at: picture.length * slots + pixels.length })
  return { order }
}

const draw = async (image: any, slot: number, inStrips: boolean) => {
  context.fillStyle = "#000"
  const rows = inStrips ? strip : height
  for (let top = 0; top < height; top += rows) {
    context.save()
    context.beginPath()
    context.rect(0, top, width, rows)
    context.clip()
    // Without it the last picture shines through.
    context.fillRect(0, top, width, rows)
    context.drawElementImage(image, 0, 0)
    context.restore()
  }
  image.close?.()
  await read()
  const blue = area * 5
  for (let y = 0; convertRows && y < height; y += 2) {
    const quarter = (y * width) / 4
    convertRows(y * width * 4, area * 4 + y * width, blue + quarter, blue + area / 4 + quarter, width)
  }
  file.write(picture, { at: slot * picture.length })
  return { slot }
}

const keepPixels = () => {
  file.write(pixels, { at: slots * picture.length })
  return { slot: slots }
}

self.onmessage = ({ data: port }: MessageEvent<MessagePort>) => {
  const obey = async ({ canvas, image, slot, inStrips }: any) => {
    if (canvas) return begin(canvas)
    return image ? draw(image, slot, inStrips) : keepPixels()
  }
  port.onmessage = ({ data }) => {
    last = last
      .then(() => obey(data))
      .then(
        answer => port.postMessage(answer),
        error => port.postMessage({ error: String(error) }),
      )
  }
}
