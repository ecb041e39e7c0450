import { type ReactNode, useContext, useMemo } from "react"
import { MediaContext, type MediaHost } from "../contexts/media-context.ts"

/** Names who answers for the sounds below it: a render leaves out those that cannot be read, and says whose they were. */
export function SoundOwner({ name, children }: { name: string; children: ReactNode }) {
  const host = useContext(MediaContext)
  const owned = useMemo<MediaHost | null>(
    () => (host?.mode === "draw" ? { ...host, hear: sound => host.hear({ ...sound, owner: name }) } : host),
    [host, name],
  )
  return <MediaContext value={owned}>{children}</MediaContext>
}
