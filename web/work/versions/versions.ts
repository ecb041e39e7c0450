// Earlier states of the open work. A restore never touches the player: the service compiles, and the page follows.
import type { JobRecord } from "../../../contracts/work/job.ts"
import { workKind } from "../../../contracts/work/work-kind.ts"
import { showText } from "../../common/elements.ts"
import { t } from "../../text/i18n.ts"
import { buildVersionControls } from "./version-controls.ts"
import { type Version, versionRow } from "./version-list.ts"

/**
 * In milliseconds, counted anew for each notice.
 */
const NOTICE_MS = 8000

type Scenes = { scenes?: { id: string }[] } | null
type Work = Pick<JobRecord, "id"> & Partial<JobRecord> & { storyboard?: Scenes; project?: Scenes }
type Undo = { undo?: () => unknown }

interface VersionsOptions {
  root: HTMLElement
  feedback: HTMLElement
  api: (url: string) => Promise<unknown>
  post: (url: string, body: object) => Promise<unknown>
  canRestore?: () => boolean | Promise<boolean>
  onRestore?: (answer: unknown) => unknown
  toast: (message: string) => void
  document?: Document
}

export type Versions = ReturnType<typeof createVersions>

/**
 * The controller made last. Before there is one, the call below does nothing.
 */
let newest: { showPictureUpdated(options?: Undo): unknown } | undefined

export const showPictureUpdated = (options?: Undo) => newest?.showPictureUpdated(options)

/** A restore makes a new newest version, so undo also undoes a restore. */
export function previousVersion(versions: Version[]): Version | undefined {
  // The list runs from newest to oldest, so the version before is the next one with another id.
  // With c current over b and a, that is b. Restoring b puts a new d on top, and then it is c, the
  // state before the restore.
  const at = versions.findIndex(({ current }) => current)
  return at < 0 ? undefined : versions.slice(at + 1).find(({ id }) => id !== versions[at]?.id)
}

const isExternal = (job: Work | null) => workKind(job) !== "own"

export function createVersions(options: VersionsOptions) {
  const { api, post, canRestore, onRestore, toast, document: doc = document } = options
  const ui = buildVersionControls(options.root, options.feedback)
  const state = { external: false, busy: false, saveWarning: false, restoring: false, loading: false, failure: "" }
  let job: Work | null = null
  let versions: Version[] = []
  // Each load takes the next number, and only the holder of the latest may write its answer.
  let request = 0
  let stateKey = ""
  let drawnKey = ""
  // The version that the user was last told of, or the first one found for this work.
  let seenVersion: string | undefined
  /** A load that was to announce hands that on to the load that overtakes it. */
  let announcing = false
  let noticeTimer: ReturnType<typeof setTimeout> | undefined

  const route = (id: string) => `/api/jobs/${encodeURIComponent(id)}/versions`

  async function refresh({ announce = false } = {}): Promise<void> {
    if (!job || state.external) return
    const own = ++request
    // Set and not overwritten: if an announcing load is overtaken by a plain one, the first answer
    // is dropped and the second still shows the notice.
    announcing ||= announce
    Object.assign(state, { loading: true, failure: "" })
    render()
    // A failed request becomes null, which keeps it apart from an answer that lists no versions.
    const answer = (await api(route(job.id)).catch(() => null)) as { external?: unknown; versions?: unknown } | null
    // A newer load or a switch to another work has taken over, and with it the loading state, so
    // nothing is cleaned up here.
    if (own !== request) return
    state.loading = false
    if (answer) take(answer)
    else state.failure = t("player.versionLoadFailed")
    announcing = false
    render()
  }

  function take(answer: { external?: unknown; versions?: unknown }): void {
    state.external = answer.external === true
    versions = Array.isArray(answer.versions) ? answer.versions : []
    const current = versions.find(version => version.current)?.id
    if (!current) return
    const changed = seenVersion !== undefined && current !== seenVersion
    // A plain load leaves this as it is. If it finds b after a, a later announcing load still sees
    // the step from a to b and shows the notice.
    if (seenVersion === undefined || announcing) seenVersion = current
    if (announcing && changed && !state.external) showNotice()
  }

  async function restore(version: Version | undefined): Promise<void> {
    const { external, saveWarning, busy, restoring } = state
    // Checked here as well as on the buttons, since the undo of a notice and the undo button come
    // this way too.
    if (!version || !job || external || saveWarning || busy || restoring || version.current) return
    const { id } = job
    state.restoring = true
    render()
    try {
      // The question may take a while and the user may open another work meanwhile. Without a
      // canRestore the answer is undefined, which lets the restore go on.
      if ((await canRestore?.()) === false || job?.id !== id) return
      const answer = await post(`${route(id)}/${encodeURIComponent(version.id)}/restore`, {})
      // The restore itself has been done by now, but its answer must not touch the controls of
      // another work.
      if (job?.id !== id) return
      ui.menu.open = false
      dismissNotice()
      await onRestore?.(answer)
    } catch {
      toast(t("player.versionRestoreFailed"))
    } finally {
      // After a switch, update has already cleared this flag, and it may by now belong to a
      // restore in the new work.
      if (job?.id === id) state.restoring = false
      render()
    }
  }

  // Called with each new state of the job. A switch to another work drops everything known of the
  // last one before a load is started.
  function update(next?: Work | null, { working = false } = {}): void {
    const switched = next?.id !== job?.id
    job = next ?? null
    state.saveWarning = Boolean(job?.versionWarning)
    state.busy = working || job?.status === "running" || job?.status === "queued"
    if (switched) {
      // Makes answers still under way for the last work stale. They no longer clear the loading
      // flag, so that is reset below.
      request++
      versions = []
      seenVersion = undefined
      announcing = ui.menu.open = false
      Object.assign(state, { loading: false, restoring: false, failure: "" })
      dismissNotice()
    }
    // What an answer has said about the open work holds until the switch, even where the job
    // itself looks like the user's own.
    state.external = (!switched && state.external) || isExternal(job)
    // Polls that bring nothing new give the same key and start no load. A busy work starts none
    // either, but its key is kept, so the change of status at the end brings the load.
    const key = `${job?.id}:${job?.updatedAt}:${job?.status}:${working}`
    if (key !== stateKey && !state.busy) void refresh()
    stateKey = key
    render()
  }

  function dismissNotice(): void {
    // Otherwise the timer of an earlier notice would hide a later one too soon.
    clearTimeout(noticeTimer)
    ui.notice.hidden = true
    ui.notice.replaceChildren()
  }

  function showNotice(undo?: Undo["undo"]): void {
    dismissNotice()
    const id = job?.id
    // The notice may outlast a switch of works for a moment, so the id is compared on the click.
    // The version to go back to is also looked up then, from the list as it stands.
    ui.noticeUndo.onclick = () => job?.id === id && (undo ? undo() : restore(previousVersion(versions)))
    ui.notice.append(t("player.versionPictureUpdated"), " · ", ui.noticeUndo)
    ui.notice.hidden = false
    noticeTimer = setTimeout(dismissNotice, NOTICE_MS)
    render()
  }

  function render(): void {
    const { external, saveWarning, busy, restoring, loading, failure } = state
    const target = previousVersion(versions)
    const blocked = !job || external || saveWarning || busy || restoring || loading || Boolean(failure)
    // Reasons that waiting will not remove. They come before the passing ones in both the title
    // and the status.
    const lasting = (external && t("player.versionExternal")) || (saveWarning && t("player.versionSaveFailed"))
    const working = (busy || restoring) && t("player.versionBusy")
    const empty = versions.length ? "" : t("player.versionEmpty")
    ui.undo.disabled = ui.noticeUndo.disabled = blocked || !target
    ui.undo.title = lasting || working || t(target ? "player.versionUndo" : "player.versionNoPrevious")
    ui.controls.ariaBusy = String(loading || restoring)
    showText(ui.status, lasting || failure || (loading && t("player.versionLoading")) || working || empty)
    renderList(external ? [] : versions, blocked)
  }

  function renderList(listed: Version[], blocked: boolean): void {
    const sceneIds = (job?.storyboard ?? job?.project)?.scenes?.map(({ id }) => String(id)) ?? []
    // The scene ids count too, since a row names its scenes by their place: moving a scene changes
    // the text of rows whose versions are the same.
    const key = JSON.stringify([listed, sceneIds])
    // Rows that stay keep the keyboard focus while the page polls.
    if (key !== drawnKey) {
      ui.list.replaceChildren(...listed.map((version, at) => versionRow(version, at === listed.length - 1, sceneIds)))
    }
    drawnKey = key
    // Done on each render, even where the rows stay, because the blocked state changes more often
    // than the list. Each row has exactly one button, so the place of a button is the place of its
    // version.
    for (const [at, button] of [...ui.list.querySelectorAll("button")].entries()) {
      button.disabled = blocked || Boolean(listed[at]?.current)
      button.onclick = () => restore(listed[at])
    }
  }

  function undoByKey(event: KeyboardEvent): void {
    const { key, metaKey, ctrlKey, shiftKey, altKey, isComposing, defaultPrevented } = event
    if (key?.toLowerCase() !== "z" || !(metaKey || ctrlKey) || shiftKey || altKey) return
    const target = event.target instanceof HTMLElement ? event.target : doc.body
    const typing = isComposing || target.isContentEditable || target.closest("input, textarea, select")
    // In a field the keys belong to the browser's own undo of typing. Nothing is undone either
    // while the controls are out of sight.
    if (typing || defaultPrevented || !job || ui.controls.closest("[hidden]")) return
    event.preventDefault()
    // A disabled button ignores this click, so the shortcut is held back by the same states as the
    // button.
    ui.undo.click()
  }

  ui.undo.addEventListener("click", () => restore(previousVersion(versions)))
  // The event comes on closing as well, so only an opened menu loads.
  ui.menu.addEventListener("toggle", () => ui.menu.open && refresh())
  doc.addEventListener("keydown", undoByKey)
  render()

  const controller = {
    update,
    refresh,
    pictureUpdated: () => refresh({ announce: true }),
    showPictureUpdated({ undo }: Undo = {}) {
      // The notice is shown at once and the list follows. The load does not announce, so it adds
      // no second notice, and the undo button stays disabled until it is done.
      showNotice(undo)
      return refresh()
    },
    get hasChanges() {
      // The first version alone is no change, but a notice on show counts even before the list has
      // caught up.
      return versions.length > 1 || !ui.notice.hidden
    },
  }
  newest = controller
  return controller
}
