// Lists what a release of the sample library would publish. It only ever plans: nothing here connects or uploads.
import { readdir, stat } from "node:fs/promises"
import { join, posix } from "node:path"
import { parseArgs } from "node:util"
import { readJson } from "../../service/base/common.ts"
import { appDir } from "../../service/base/disk/paths.ts"
import { resolveSampleVideo, type SampleEntry, sampleEntries } from "../../service/scenes/catalog/catalog.ts"
import type { MusicTrack } from "../../service/workspace/settings/music-ranking.ts"
import { statusOf } from "./command.ts"

/**
 * Leaving `only` out plans the whole catalogue, whereas an empty list plans nothing, because the
 * filter checks whether a list was given and not whether it has members.
 */
type PlanOptions = { repo?: string; tag?: string; cdnBase?: string | null; only?: readonly string[] }
/**
 * Taken from the return value of `publishPlan`, so a field changed there shows up as a type error
 * in the text output below.
 */
type Plan = Awaited<ReturnType<typeof publishPlan>>

const REPOSITORY = "sorvane/samples"
const NEXT =
  "确认目标仓库与流量方案后，由用户执行真实发布（--yes）；发布成功再把 backfill 的 video.url 写回 templates/samples/index.json。"
const NOT_OPEN = "真实发布尚未开放：需要用户确认目标仓库与流量方案后另行实现。本次没有上传任何文件，也没有联网。"
const USAGE = `用法：node tools/run.mjs samples/publish-plan --dry-run [--only S040,S041] [--repo owner/name] [--tag samples-v1] [--cdn-base URL] [--json]
真实发布需要 --yes 且由用户确认；本脚本目前只做干跑。`

/**
 * Any failure of `stat`, not just a missing file, becomes null. An existing file of zero bytes
 * keeps its 0, since `??` replaces only null and undefined.
 */
const sizeOf = async (file: string) => (await stat(file).catch(() => null))?.size ?? null
/**
 * A null size adds nothing to the sum, so the total falls short when a file is missing, although
 * that file is still counted in the number of files.
 */
const bytesOf = (list: { bytes: number | null }[]) => list.reduce((sum, { bytes }) => sum + (bytes ?? 0), 0)

/**
 * Reads the track list and the catalogue, then splits the chosen entries by licence: verified ones
 * get their files and video measured, the others are listed with a reason. Sizes are read from
 * disk at each call, so the plan describes the files as they are now.
 */
export async function publishPlan({ repo = REPOSITORY, tag = "samples-v1", cdnBase, only }: PlanOptions = {}) {
  const { tracks } = await readJson<{ tracks: MusicTrack[] }>(join(appDir(), "public/music/library/index.json"))
  const base = cdnBase ? cdnBase.replace(/\/+$/, "") : `https://github.com/${repo}/releases/download`
  const videoBase = `${base}/${tag}`
  // Trimming and capitals let `S040, s041` work after a plain split at the commas. Digits are not
  // padded, so `S95` does not find `S095`. A number that matches no entry is dropped silently and
  // appears neither among the items nor among the skipped.
  const wanted = only?.map(no => no.trim().toUpperCase())
  const entries = (await sampleEntries()).filter(({ no }) => !wanted || wanted.includes(no))
  const isVerified = ({ license }: SampleEntry) => license?.verified === true
  // `Promise.all` measures the films side by side yet returns them in catalogue order, so the
  // output does not depend on which finishes first.
  const items = await Promise.all(entries.filter(isVerified).map(entry => plannedSample(entry, videoBase, tracks)))
  const skipped = entries
    .filter(entry => !isVerified(entry))
    .map(({ no, license }) => ({ no, reason: `许可未核实：${license?.content ?? "未填写"}` }))

  // A null video becomes an empty list and vanishes in the flattening. With five items and three
  // videos found, `missingVideos` is therefore 5 - 3 = 2.
  const [files, videos] = [items.flatMap(item => item.files), items.flatMap(item => item.video ?? [])]
  return {
    mode: "dry-run",
    network: false,
    target: {
      repository: repo,
      releaseTag: tag,
      repositoryPath: "samples/<编号>/",
      videoBase,
      cdnBase: cdnBase || null,
    },
    totals: {
      samples: items.length,
      files: files.length,
      fileBytes: bytesOf(files),
      videos: videos.length,
      videoBytes: bytesOf(videos),
      missingVideos: items.length - videos.length,
      skipped: skipped.length,
    },
    items,
    skipped,
    next: NEXT,
  }
}

/**
 * A film without a local video stays in the plan: `video` and `backfill` are then null and
 * `missing` says why. With a video the key `missing` is absent altogether.
 */
async function plannedSample(entry: SampleEntry, videoBase: string, tracks: MusicTrack[]) {
  const { no, title, templates = [], note } = entry
  // The published name comes from the number, whatever the local file is called: `S040` becomes
  // `S040.mp4`, and the same name ends the URL that is to be written back.
  const [path, asset] = [await resolveSampleVideo(entry.video?.local), `${no}.mp4`]
  const video = path ? { path, bytes: await sizeOf(path), asset, url: `${videoBase}/${asset}` } : null
  // Music that is not of the form `library:<id>`, or whose id is not in the index, finds no track,
  // and the item then has no `music` key.
  const track = tracks.find(({ id }) => entry.music === `library:${id}`)
  return {
    no,
    title,
    files: await filesOf(entry),
    video,
    templates,
    ...(track && { music: { id: track.id, license: track.license, attribution: track.attribution } }),
    ...(!video && { missing: note?.includes("重出") ? "需先用当前主线重出成片" : "本机没有成片 MP4" }),
    backfill: video && { no, "video.url": video.url },
  }
}

async function filesOf({ no, storyboard, settings, source, poster, codeDir, modules = [] }: SampleEntry) {
  // A code folder that cannot be read counts as empty, so the plan goes on with the other files.
  const code = codeDir ? await readdir(join(appDir(), codeDir)).catch(() => []) : []
  // `modules` holds names without `.tsx`, hence the cut before comparing: `Intro.tsx` is kept when
  // `Intro` is listed. Other files in the folder are left out of the plan, except `package.json`.
  const used = code.filter(name => name === "package.json" || modules.includes(name.replace(/\.tsx$/, "")))
  const places = [
    ...[storyboard, settings, source, poster].flatMap(path => (path ? [[path, posix.basename(path)]] : [])),
    ...used.sort().map(name => [`${codeDir}/${name}`, `scenes/${name}`]),
  ]
  // A listed file that is missing stays in the plan with null bytes, so that the gap is seen in
  // the output.
  const sized = async ([path, name]: string[]) => ({
    path,
    bytes: await sizeOf(join(appDir(), path)),
    target: `samples/${no}/${name}`,
  })
  return Promise.all(places.map(sized))
}

/**
 * Null and 0 differ here: 0 prints as `0.0 KB`. The unit changes at 1,048,576 bytes, which print
 * as `1.00 MB`, while 1,536 bytes are `1.5 KB`.
 */
function size(bytes: number | null): string {
  if (bytes === null) return "缺失"
  return bytes < 1024 ** 2 ? `${(bytes / 1024).toFixed(1)} KB` : `${(bytes / 1024 ** 2).toFixed(2)} MB`
}

const itemLines = ({ no, title, files, video, missing, music }: Plan["items"][number]) => [
  "",
  `${no} ${title}`,
  ...files.map(({ target, path, bytes }) => `  仓库  ${target}  ←  ${path}  ${size(bytes)}`),
  ...(video
    ? [`  视频  ${video.asset}  ←  ${video.path}  ${size(video.bytes)}`, `  回填  video.url = ${video.url}`]
    : [`  视频  未列入：${missing}`]),
  ...(music ? [`  底乐  ${music.id}（${music.license}）`] : []),
]

const planText = ({ target, totals, items, skipped, next }: Plan) =>
  [
    `干跑：不联网、不上传。目标 ${target.repository} Release ${target.releaseTag}；视频地址前缀 ${target.videoBase}`,
    ...items.flatMap(itemLines),
    ...skipped.flatMap(({ no, reason }) => ["", `${no} 跳过：${reason}`]),
    "",
    `合计：${totals.samples} 支，仓库文件 ${totals.files} 个 ${size(totals.fileBytes)}；视频 ${totals.videos} 个 ${size(totals.videoBytes)}；缺成片 ${totals.missingVideos} 支；跳过 ${totals.skipped} 支。`,
    next,
  ].join("\n")

export async function main(args: string[]): Promise<number> {
  // Checked on the raw arguments, before any parsing or reading. `--yes` by itself ends here with
  // status 2; together with `--dry-run` it is accepted and changes nothing.
  if (!args.includes("--dry-run")) {
    console.error(args.includes("--yes") ? NOT_OPEN : USAGE)
    return 2
  }
  return statusOf(async () => {
    // `as const` keeps the literal types `"string"` and `"boolean"`, from which `parseArgs`
    // derives the type of each value.
    const [text, flag] = [{ type: "string" }, { type: "boolean" }] as const
    const options = { only: text, repo: text, tag: text, "cdn-base": text, json: flag, yes: flag, "dry-run": flag }
    const { only, repo, tag, json, "cdn-base": cdnBase } = parseArgs({ args, options }).values
    // An option that was not given arrives as undefined, which lets the defaults of `publishPlan`
    // apply. For the CDN base the command line goes before the environment variable.
    const plan = await publishPlan({
      repo,
      tag,
      cdnBase: cdnBase ?? process.env.QUENLOMIR_SAMPLES_CDN,
      only: only?.split(","),
    })
    console.log(json ? JSON.stringify(plan, null, 2) : planText(plan))
  })
}
