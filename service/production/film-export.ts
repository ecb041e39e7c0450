// Exports a compiled film: the video, the pictures out of it, and the texts that go with it.
import { mkdir, readdir, rename, rm, writeFile } from "node:fs/promises"
import { join } from "node:path"
import type { Storyboard } from "../../contracts/board/storyboard.ts"
import type { BrandOutroRender } from "../../contracts/film/outro-render.ts"
import type { VideoProject } from "../../contracts/film/project.ts"
import type { SourceVideo } from "../../contracts/work/job-sources.ts"
import { probe } from "../base/common.ts"
import { replaceFile } from "../base/disk/replace-file.ts"
import { stageText } from "../base/messages/ui-text-codes.ts"
import { filmHeader } from "../render/export/film-header.ts"
import { generateShareCard, shareCardAhead } from "../render/stills/share-card.ts"
import { type DrawnStill, openFilmRenderer, type RendererCollaborators, renderFilm } from "./film-render.ts"
import type { RunProgress } from "./run-progress.ts"
import type { RunSettings } from "./run-settings.ts"
import { buildEvidence, evidenceMarkdown } from "./source-evidence.ts"
import { toSrt } from "./timing.ts"

export type { RendererCollaborators }

type FilmToExport = {
  jobId: string
  jobDir: string
  project: VideoProject
  board: Storyboard
  source: string
  /** Of a work that was opened from a video file. */
  sourceVideo?: SourceVideo
  settings: RunSettings
  brandOutroRender: BrandOutroRender
  progress: RunProgress
}

/** The last film stays until the new one is complete. */
export async function exportFilm(film: FilmToExport, collaborators: RendererCollaborators = {}) {
  const { jobDir, project, board, source, settings, brandOutroRender, progress } = film
  await progress.report("renderPreparation", stageText("renderPreparing"))
  const renderer = await openFilmRenderer(film, collaborators)
  const ahead = shareCardAhead({ title: board.title, shareUrl: settings.shareUrl })
  // Lets the share card be prepared while the film is drawn. A generator from the collaborators
  // gets no such help. The preparation is ended whether the film succeeds or not.
  const rendering = renderFilm(renderer, film, collaborators.generateShareCard ? undefined : ahead)
  const { stills, segmentCache, runtime } = await rendering.finally(ahead.end)

  // The card is made from cover.jpg, so it waits for the pictures; measuring needs only the
  // finished film and goes on beside them.
  const [measured, card] = await Promise.all([
    measure(join(jobDir, "preview.mp4")),
    writePictures(jobDir, stills).then(() => makeShareCard(film, collaborators)),
  ])
  await progress.finish("verification", { frames: stills.length })

  // These texts are written only when the film is there: an export that fails while drawing leaves
  // the old ones beside the old film.
  await replaceFile(join(jobDir, "captions.srt"), toSrt(project))
  await replaceFile(join(jobDir, "evidence.md"), evidenceMarkdown(buildEvidence(board, source)))
  await replaceFile(join(jobDir, "script.md"), scriptOf(board))
  const { width, height, fps, brandOutro, brandOutroMadeWith, brandOutroCustom } = settings
  const outro = { brandOutro, brandOutroMadeWith, brandOutroCustom, outroStyle: brandOutroRender.style }
  // The stills go into the report without their picture bytes, which are in the files by now.
  return {
    ...measured,
    frames: stills.map(({ picture: _, ...still }) => still),
    ...(card.isMade && { shareCard: "share.png" }),
    segmentCache,
    sceneCode: { runtime },
    reviewRenderSettings: { width, height, fps, ...outro },
    warnings: card.warnings,
    /** Not every scene is shown as its author meant it. */
    isLimited: runtime.blocking,
  }
}

/**
 * Takes the film's own header and asks probe only when that names no video. A file without a video
 * stream ends the export with an error.
 */
async function measure(file: string) {
  const header = await filmHeader(file)
  if (header?.video) {
    const { width, height } = header.video
    return { actualSeconds: header.seconds, width, height }
  }
  const { streams, format } = await probe(file)
  const { width, height } = streams.find(({ codec_type }) => codec_type === "video")!
  return { actualSeconds: Number(format.duration), width, height }
}

/** The cover is the first still. */
async function writePictures(jobDir: string, stills: DrawnStill[]): Promise<void> {
  const folder = join(jobDir, "frames")
  await mkdir(folder, { recursive: true })
  for (const { file, picture } of stills) await replacePicture(join(folder, file), picture)
  await replacePicture(join(jobDir, "cover.jpg"), stills[0].picture)
  // An earlier film may have had more scenes.
  const current = new Set(stills.map(({ file }) => file))
  // Going from five scenes to three leaves scene-04.jpg and scene-05.jpg to be removed. Files with
  // other names are not touched, nor are those just written.
  const old = (await readdir(folder)).filter(name => /^scene-\d+\.jpg$/.test(name) && !current.has(name))
  for (const name of old) await rm(join(folder, name), { force: true })
}

/**
 * A rename within one folder puts the whole picture in place at once, so nobody reads half of one,
 * and a failed write spares the old picture.
 */
async function replacePicture(file: string, picture: Uint8Array): Promise<void> {
  await writeFile(`${file}.tmp`, picture)
  await rename(`${file}.tmp`, file)
}

/**
 * isMade and a warning can go together: a card may come without its QR code.
 */
type ShareCardResult = { isMade: boolean; warnings: { code: string; message: string }[] }

/** A film without its card is still a film. */
async function makeShareCard(
  { jobDir, board, settings }: FilmToExport,
  { generateShareCard: generate = generateShareCard }: RendererCollaborators,
): Promise<ShareCardResult> {
  const output = join(jobDir, "share.png")
  const warn = (message: string) => ({ code: "SHARE_CARD", message })
  try {
    const { shareUrl } = settings
    const { warning } = await generate({ coverFile: join(jobDir, "cover.jpg"), title: board.title, output, shareUrl })
    return { isMade: true, warnings: warning ? [warn(`分享卡没有二维码：${warning}`)] : [] }
  } catch (error) {
    console.warn("分享卡未生成：", error)
    // The card of an earlier export could show another cover or title.
    await rm(output, { force: true })
    return { isMade: false, warnings: [warn("分享卡未生成，可以重新导出")] }
  }
}

function scriptOf({ title, scenes }: Storyboard): string {
  // Scenes are numbered from 1. With an empty narration the last trim also takes the blank lines,
  // so only the heading is left.
  const parts = scenes.map((scene, i) => `## ${i + 1}. ${scene.title}\n\n${scene.narration.trim()}`.trimEnd())
  return `# ${title}\n\n${parts.join("\n\n")}\n`
}
