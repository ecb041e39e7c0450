import type { VideoProject } from "../../contracts/project.ts"
import type { VideoSettings } from "../../contracts/settings.ts"
import { resolveMusicSelection } from "../workspace/settings/music-choice.ts"

/** The music under a film. None can be mixed yet: a film whose user chose some is refused instead of staying silent. */
export async function prepareProjectMusic(
  _project: VideoProject,
  { musicFile }: Pick<VideoSettings, "musicFile">,
): Promise<null> {
  if (resolveMusicSelection(musicFile)) throw new Error("还不能混入配乐，请在制作设定中去掉配乐后重试")
  return null
}
