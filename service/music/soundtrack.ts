/** The song of a music film, copied into its work. No song can be played yet. */
export async function prepareSoundtrackAudio(song: { assetId: string }, _jobId: string): Promise<never> {
  throw new Error(`还不能制作歌曲影片，取不到歌曲 ${song.assetId}`)
}
