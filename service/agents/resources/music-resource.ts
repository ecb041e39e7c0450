// The music library as an agent chooses from it.
import { codeOf } from "../../../contracts/failure.ts"
import { readJson } from "../../base/common.ts"
import { configFile } from "../../base/disk/paths.ts"
import { getMusicLibrary } from "../../workspace/settings/music-choice.ts"
import type { MusicTrack } from "../../workspace/settings/music-ranking.ts"

/**
 * Both measurements are optional, and `instruments` may also be null.
 */
type Features = { onsetsPerSecond?: number; instruments?: string[] | null }

const HOW_TO = [
  '换配乐：把 settings.musicFile 写成 "library:<id>"，关闭写 "library:none"，再 make_video({jobId, settings, compileOnly:true}) 重新编译并执行返回的 play.open；presentation.current 为 true 且 level 为 positioned 才能说已到那一秒，presented 且 current 为 true 只说明新版已显示。',
  "只写 music.mood 不保证换曲。",
  "tempo 为数字时是自制曲目的 BPM，否则是听感档位；onsetsPerSecond 为 0 是无节拍的铺底，要轻快、有节奏时先选大于 1 且 mood 为 bright 的；loop 表示可无缝循环；credit 为 true 时须在作品简介里署名；low 是检查后撤下的曲目，排在最后。",
  "都不合适时告诉用户：可用工作台的导入按钮或 import_music 上传自己的音乐；或经用户同意后上网找授权明确的音乐，记下来源、作者与许可，下载到工作区再导入。",
].join("")

export async function musicLibraryResource() {
  const features = await measuredFeatures()
  // A track that was never measured finds no entry here, and `entryOf` then falls back to an empty
  // object.
  const tracks = getMusicLibrary().map(track => entryOf(track, features[track.id]))
  // Filtering twice keeps the library's own order within both groups: A (low), B, C becomes B, C,
  // A.
  return { howTo: HOW_TO, tracks: [...tracks.filter(({ low }) => !low), ...tracks.filter(({ low }) => low)] }
}

async function measuredFeatures(): Promise<Record<string, Features | undefined>> {
  try {
    // An error with the code ENOENT means that nothing has been measured, and the library is still
    // listed. Other errors go on to the caller instead of passing for an empty table.
    return (await readJson(configFile("music-features.json"))).tracks
  } catch (error) {
    if (codeOf(error) === "ENOENT") return {}
    throw error
  }
}

/**
 * An unmeasured rate becomes null, not 0, because 0 tells the agent that the track has no beat.
 * `instruments`, `vocal` and `low` are left out unless they apply, while `loop` and `credit` are
 * plain booleans.
 */
function entryOf(track: MusicTrack, { onsetsPerSecond, instruments }: Features = {}) {
  const { id, title, mood, tempo, energy, uses, license } = track
  return {
    id,
    title,
    mood,
    tempo,
    energy,
    onsetsPerSecond: onsetsPerSecond ?? null,
    ...(instruments && { instruments }),
    ...(track.vocal === true && { vocal: true }),
    seconds: Math.round(Number(track.durationSeconds)),
    uses,
    license,
    loop: track.loopFriendly === true,
    credit: track.attributionRequired === true,
    ...(track.quality === "low" && { low: true }),
  }
}
