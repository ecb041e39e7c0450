// Renders the outros by themselves, as a video with their music or as stills, for looking at them.
import { mkdir, rename, rm, writeFile } from "node:fs/promises"
import { join } from "node:path"
import type { BrandOutroRender } from "../../contracts/film/outro-render.ts"
import { bundle } from "../../engine/bundle/index.ts"
import { probe, run, writeJson } from "../../service/base/common.ts"
import { appDir, dataDir, jobsDir, publicDir } from "../../service/base/disk/paths.ts"
import { BRAND_OUTRO_CONFIG } from "../../service/base/outro-config.ts"
import { exclusive } from "../../service/base/processes/processing-lock.ts"
import { renderMedia, renderStill, selectComposition } from "../../service/render/renderer/electron-renderer.ts"
import { BUNDLE_ENTRY } from "../../service/render/renderer/render-bundle.ts"
import { resolveRenderPaths } from "../../service/render/renderer/render-paths.ts"
import { resolveOutroMusic } from "../../service/workspace/settings/music-choice.ts"

const USAGE = `usage: node tools/run.mjs render-brand-outros [options]

  --variant=ID    ${BRAND_OUTRO_CONFIG.variants.map(({ id }) => id).join(", ")} (default ${BRAND_OUTRO_CONFIG.defaultVariant})
  --style=STYLE   ${Object.keys(BRAND_OUTRO_CONFIG.madeWith.styles).join(", ")} (default ${BRAND_OUTRO_CONFIG.madeWith.style})
  --locale=zh|en  the language of the outro
  --portrait      upright instead of wide
  --4k            in twice the size
  --stills        pictures instead of a video
  --no-music      a video without sound`

/**
 * Shares of the way to the last frame, where 1 is that frame itself. They rise, and so do the
 * frames made from them.
 */
const CHECKPOINTS = [0.05, 0.16, 0.28, 0.4, 0.52, 0.64, 0.74, 0.84, 0.92, 1]
const LONGEST_SECONDS = 7

type Variant = (typeof BRAND_OUTRO_CONFIG.variants)[number]
type Composition = Awaited<ReturnType<typeof selectComposition>>
type Music = NonNullable<ReturnType<typeof resolveOutroMusic>>

export async function main(args: string[]): Promise<number> {
  if (args.includes("--help")) {
    console.log(USAGE)
    return 0
  }
  const { variant: id, compositionId, brandOutroRender, stills, music, suffix, options } = readSwitches(args)
  const variants = BRAND_OUTRO_CONFIG.variants.filter(variant => variant.id === id)
  if (!variants.length) throw new Error("未知片尾版本")

  // The output folder and the bundle folder have fixed paths that each run writes to, so two runs
  // must not overlap.
  await exclusive(async () => {
    const folder = join(jobsDir(), "brand-outros")
    // Both folders are made before bundle is given the public one.
    await Promise.all([folder, publicDir()].map(needed => mkdir(needed, { recursive: true })))
    const { outDir: serveUrl } = await bundle({
      root: appDir(),
      entry: BUNDLE_ENTRY,
      publicDir: publicDir(),
      outDir: join(dataDir(), "brand-outro-bundle"),
    })

    const report: unknown[] = []
    for (const variant of variants) {
      const inputProps = { variant: variant.id, version: variant.version, brandOutroRender }
      // Selecting, stills and video share these settings, so the composition is measured with the
      // same props it is drawn with.
      const call = {
        ...resolveRenderPaths(appDir()),
        serveUrl,
        inputProps,
        logLevel: "error",
        chromiumOptions: { gl: "angle" },
      } as const
      const composition = await selectComposition({ ...call, id: compositionId })
      // For instance made-with-en-line-portrait-4k: variant, locale, style, then the suffix.
      // Defaults that were not given as switches do not appear.
      const name = [variant.id, ...options].join("-") + suffix
      console.log(`${name}: ${composition.durationInFrames / composition.fps} 秒`)
      const outro = { variant, composition, folder, name, call }
      const { id, version, label } = variant
      // In the report, frames is a list of file names for stills but the number of frames for a
      // video. Music is looked up only for a video that should have sound.
      const drawn = stills
        ? { frames: await drawStills(outro) }
        : await drawVideo(outro, music ? resolveOutroMusic({ brandOutro: {} }, {}, brandOutroRender) : null)
      report.push({ variant: id, version, label, ...drawn })
    }

    // The name depends on the suffix and on --stills alone, as in report-portrait-4k-stills.json.
    // A later run with the same switches of these kinds replaces the report, whatever its variant
    // or style.
    await writeJson(join(folder, `report${suffix}${stills ? "-stills" : ""}.json`), {
      createdAt: new Date().toISOString(),
      report,
      visualReview: "自动检查不替代动画审看",
    })
    await writeFile(join(folder, "README.txt"), readme())
  })
  return 0
}

export function readSwitches(args: readonly string[]) {
  // Takes the first argument with this name and the part up to a second equals sign. An empty
  // value, as in --style=, becomes undefined and counts as not given.
  const value = (name: string) => args.find(arg => arg.startsWith(`--${name}=`))?.split("=")[1] || undefined
  const portrait = args.includes("--portrait")
  const is4K = args.includes("--4k")
  const locale = value("locale") as BrandOutroRender["locale"]
  const style = value("style") as BrandOutroRender["style"]
  // A switch that was not given leaves no key at all, so options holds only given values. Locale
  // comes before style whatever the order on the command line, which keeps the file names stable.
  const brandOutroRender: BrandOutroRender = { ...(locale && { locale }), ...(style && { style }) }
  return {
    variant: value("variant") ?? BRAND_OUTRO_CONFIG.defaultVariant,
    compositionId: `BrandOutro${portrait ? "Portrait" : ""}${is4K ? "4K" : ""}`,
    brandOutroRender,
    stills: args.includes("--stills"),
    music: !args.includes("--no-music"),
    options: Object.values(brandOutroRender),
    suffix: `${portrait ? "-portrait" : ""}${is4K ? "-4k" : ""}`,
  }
}

/** Frames spread over the outro, of which a short one has fewer. */
export function checkpointFrames(durationInFrames: number): number[] {
  const last = durationInFrames - 1
  // Rounding gives the same frame more than once in a short outro. The set drops the repeats and
  // keeps the rising order, so two frames give 0 and 1.
  return [...new Set(CHECKPOINTS.map(progress => Math.min(last, Math.round(progress * last))))]
}

type Outro = {
  variant: Variant
  composition: Composition
  folder: string
  /** Of its files, without their endings. */
  name: string
  /**
   * Without the id, because the composition has already been selected.
   */
  call: Omit<Parameters<typeof selectComposition>[0], "id">
}

/**
 * Draws one still after another at half the composition's size. The names returned are without the
 * folder, as they go into the report.
 */
async function drawStills({ composition, folder, name, call }: Outro): Promise<string[]> {
  const files: string[] = []
  for (const frame of checkpointFrames(composition.durationInFrames)) {
    const file = `${name}-${frame}.png`
    await renderStill({ ...call, composition, frame, imageFormat: "png", scale: 0.5, output: join(folder, file) })
    files.push(file)
  }
  return files
}

/**
 * Renders the picture, puts the music under it, and only then probes the finished file, so the
 * checks cover what the mixing did as well. A file that fails them is not removed.
 */
async function drawVideo({ variant, composition, folder, name, call }: Outro, music: Music | null) {
  const filename = `${name}.mp4`
  const video = join(folder, filename)
  const seconds = composition.durationInFrames / composition.fps
  // No percentage equals -1, so the first report is printed even at 0.
  let shown = -1
  await renderMedia({
    ...call,
    composition,
    outputLocation: video,
    codec: "h264",
    pixelFormat: "yuv420p",
    concurrency: 2,
    // The ribbon's soft gradients need the finer setting.
    ...(variant.version === 5 ? { crf: 14, imageFormat: "png" } : { crf: 17, imageFormat: "jpeg" }),
    onProgress: ({ progress }) => {
      // Rounded down to tens: 0.57 gives 50, and further calls below 0.6 print nothing.
      const percent = Math.floor(progress * 10) * 10
      if (percent !== shown) console.log(`${name}: ${percent}%`)
      shown = percent
    },
  })
  if (music) await addMusic(video, music, seconds)

  const { streams, format } = await probe(video)
  const picture = streams.find(stream => stream.codec_type === "video")
  const duration = Number(format.duration)
  // The ribbon of version 5 must stay under 5 seconds; the others may last up to and including 7.
  // A missing duration becomes NaN, which fails these comparisons and so ends in the error below.
  const isShort = duration > 0 && duration <= LONGEST_SECONDS && !(isRibbon5(variant) && duration >= 5)
  // At 30 frames per second this allows one and a half frames.
  const isWhole = Math.abs(duration - seconds) <= 0.05
  const { width, height } = composition
  // Without a video stream the width is undefined and differs from the wanted one. The condition
  // is then already true, so picture.height is read only when there is a picture.
  if (!isShort || !isWhole || picture?.width !== width || picture.height !== height) {
    throw new Error("片尾尺寸或时长验证失败")
  }
  // Here audio is true only if music was wanted and the probe found a sound stream.
  return {
    filename,
    duration,
    width,
    height,
    frames: Number(picture.nb_frames),
    audio: Boolean(music) && streams.some(stream => stream.codec_type === "audio"),
    music: music && { style: music.style, gainDb: music.gainDb, sha256: music.sha256 },
  }
}

const isRibbon5 = ({ id, version }: Variant) => id === "ribbon" && version === 5

/** Puts the music under the picture, exactly as long as it. */
export async function addMusic(video: string, { file, gainDb }: Pick<Music, "file" | "gainDb">, seconds: number) {
  // ffmpeg cannot write to the file it is reading, so the mix goes to a second file. That lies in
  // the same folder, where a rename can put it in the video's place.
  const mixed = `${video}.music.mp4`
  // Padding and cutting work together: for 2 seconds of picture, a sound of 1 second gains a
  // second of silence and one of 3 loses its last. Leaving out either would let the sound end
  // early or run on.
  const filter = `aresample=48000,volume=${gainDb}dB,apad=whole_dur=${seconds},atrim=duration=${seconds}`
  const inputs = ["-v", "error", "-y", "-i", video, "-i", file]
  // The picture comes from the first input and is copied without encoding it again. The sound
  // comes from the second input alone, so any track already in the video is dropped.
  const streams = ["-map", "0:v:0", "-map", "1:a:0", "-c:v", "copy", "-af", filter]
  const sound = ["-c:a", "aac", "-b:a", "256k", "-ar", "48000", "-ac", "2"]
  try {
    await run("ffmpeg", [...inputs, ...streams, ...sound, "-movflags", "+faststart", mixed])
    await rename(mixed, video)
  } finally {
    // After the rename this file is gone, which force accepts. After a failure it removes the
    // partial mix, and the video is still as it was.
    await rm(mixed, { force: true })
  }
}

/**
 * Made from the configuration and not from the run, so it describes every variant even though one
 * run renders only the chosen one.
 */
function readme(): string {
  const { variants, defaultVariant } = BRAND_OUTRO_CONFIG
  const described = ({ label, durationSeconds, version }: Variant) => `${label}（${durationSeconds} 秒，V${version}）`
  const preset = variants.find(({ id }) => id === defaultVariant)
  return (
    `通用品牌片尾：默认 ${preset && described(preset)}` +
    "，片尾音乐按风格取 public/brand/outro-sound/<style>.mp3（--no-music 不带声音）。" +
    `可选版本：${variants.map(variant => `${variant.id} ${described(variant)}`).join("；")}。` +
    "竖屏文件带 portrait 后缀，4K 文件带 4k 后缀。片尾展示产品自己的名称 Sorvane 澄幕。\n"
  )
}
