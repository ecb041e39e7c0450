// A link with `download`: the browser's own downloads are shut, so the shell asks where and writes the file.
import { createWriteStream } from "node:fs"
import { rename, rm } from "node:fs/promises"
import { basename } from "node:path"
import { pipeline } from "node:stream/promises"
import { messageOf } from "../../service/base/common.ts"
import { temporaryName } from "../../service/base/disk/replace-file.ts"
import { forApplication } from "./addresses.ts"
import type { Dialogs, PageAnswer } from "./types.ts"

export async function savePageFile(link: { url: string; name: string }, answer: PageAnswer, dialogs: Dialogs) {
  // An empty `download` falls back to the last part of the address's path. Separators become
  // underscores, so "a/b.txt" is offered as "a_b.txt" and cannot point into another folder.
  const name = (link.name || basename(new URL(link.url).pathname)).replace(/[/\\\0]/g, "_")
  let temporary: string | undefined
  try {
    const file = await dialogs.save(name)
    // Leaving the dialog gives null, and then the page's answer is never asked for.
    if (!file) return
    const { status, body } = await answer({ url: forApplication(link.url), method: "GET", headers: {} })
    if (status !== 200) throw new Error(`${name}: ${status}`)
    temporary = temporaryName(file)
    await pipeline(body ?? [], createWriteStream(temporary, { flags: "wx" }))
    // The chosen name gets its content only once all of it is written, so a broken transfer leaves
    // an existing file as it was.
    await rename(temporary, file)
  } catch (error) {
    if (temporary) await rm(temporary, { force: true })
    await dialogs.error(name, messageOf(error))
  }
}
