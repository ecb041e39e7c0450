// What a user does with a sample: watches it at full size, copies it into a work, or looks at its files.
import { byId, element, whileDisabled } from "../common/elements.ts"
import { type LivePlayerHandle, openLivePlayer, sampleHowMadeView } from "../live/live.ts"
import { localizeSample, uiSampleLanguage } from "../samples/sample-locale.ts"
import type { Sample, SampleGroup } from "../samples/sample-types.ts"
import { t } from "../text/i18n.ts"
import { openerOf } from "./grid/sample-card.ts"
import { NO_FILTERS } from "./grid/sample-grid.ts"
import type { CopyChoice, LibraryContext, Named, Opening } from "./library-context.ts"
import { durationClock, listed, placeLabel, ratioName, templateName } from "./sample-labels.ts"

/** Clicks within this time are one wish, and the service makes one work for them. */
const SAME_REQUEST_MS = 5000
/**
 * Looked for as a substring of the service's error text. If the service words this differently,
 * showFailure reports an ordinary copy failure and no longer says that files are missing.
 */
const FILES_MISSING = "不在本机"

export const liveDialog = () => byId<HTMLDialogElement>("liveDialog")

/**
 * Describes the group's active item. Parts without a value drop out with their separator: with
 * secs 0 and no templates, only the number, the format and perhaps the early mark remain. A length
 * of 119.6 seconds reads 2:00.
 */
function metaLine({ items, active, category, secs, templates }: SampleGroup): string {
  const { no, ratio = "" } = items[active]
  const legacy = category === "early" ? ` · ${t("library.legacyPicture")}` : ""
  const length = secs > 0 ? ` · ${durationClock(secs)}` : ""
  const madeOf = templates.length ? ` · ${listed(templates.map(templateName))}` : ""
  return `${no} · ${ratioName(ratio)} ${ratio}${legacy}${length}${madeOf}`
}

/**
 * Fills in the operations on a single sample. They reach one another and the grid through `ops` at
 * the time of the call, so the library's modules may be installed in any order, provided all are
 * in place before the user acts.
 */
export function libraryOpening(context: LibraryContext): void {
  const { host, lib, ops } = context

  ops.present = opening => present(context, opening)
  ops.copy = copying(context)

  // Plays the group's active item. The group supplies the place among its neighbours and the card
  // that shows progress, while `present` does the waiting and opens the player.
  ops.expand = (group, opener, language = uiSampleLanguage()) => {
    // Looked up at each use, because filters may change the list while the dialog is open. A group
    // that is no longer listed gives -1.
    const place = () => lib.list.findIndex(({ id }) => id === group.id)
    return ops.present({
      sample: group.items[group.active],
      language,
      meta: metaLine(group),
      label: placeLabel(place(), lib.list.length),
      // Wraps round at both ends. With 5 groups, back from place 0 gives -1 % 5 = -1, which at()
      // reads as the last; forward from 4 gives 5 % 5 = 0. An empty list gives NaN, which finds
      // nothing, and the step ends.
      step(delta) {
        const next = lib.list.at((place() + delta) % lib.list.length)
        if (!next) return
        const { no, title } = next.items[next.active]
        byId("liveStatus").textContent = t("library.prepareTitle", { no, title })
        void ops.expand(next)
      },
      onProgress: text => ops.setHint(group, text),
      onSettled: error => ops.setHint(group, error && t("library.playFailed", { error })),
      // A redraw may have replaced the button that opened the dialog. Focus then goes to the
      // opener on the group's present card.
      onClose: () => (opener?.isConnected ? opener : openerOf(group))?.focus(),
    })
  }

  // Opens a sample by its number, from wherever the user is. An unknown number throws before the
  // page changes; afterwards the grid is set so that the sample's card is in it, and the card's
  // group is expanded.
  ops.openSample = async (no, { language = uiSampleLanguage() } = {}) => {
    await ops.load()
    const loaded = ops.find(no)
    if (!loaded) throw new Error(t("library.tutorialUnavailable"))
    // The loaded library may be in another language than the one asked for, so the samples are
    // fetched again in that language. If the answer lacks this number, the loaded sample is used.
    const { samples = [] }: { samples?: Sample[] } = await host.api(`/api/samples?language=${language}`)
    const sample = localizeSample(samples.find(entry => entry.no === no) ?? loaded, language)
    ops.stopReel()
    host.onShow()
    // An early sample is listed under its own category only.
    const isEarly = context.data?.groups.some(group => group.category === "early" && group.items.includes(loaded))
    // Filters left by the user could keep the card out of the grid, so all are reset. showAll lets
    // in samples of other languages, and a sample hidden by default appears only in a search,
    // hence its number as the query.
    ops.setFilters({
      ...NO_FILTERS,
      ...(isEarly && { cat: "early" }),
      showAll: true,
      q: sample.defaultHidden ? no : "",
    })
    // The grid is drawn with the new filters before lib.list is searched, since the group must
    // come from the list that is now on the page.
    ops.selectTab("samples")
    ops.renderSamples()
    const group = lib.list.find(({ items }) => items.some(item => item.no === no))
    if (!group) throw new Error(t("library.tutorialUnavailable"))
    // `expand` plays items[active], so the localized sample has to take that place first.
    // Otherwise the dialog would show the texts of the loaded one.
    group.active = group.items.findIndex(item => item.no === no)
    group.items[group.active] = sample
    group.title = sample.title
    ops.redrawCard(group)?.scrollIntoView({ block: "nearest" })
    await ops.expand(group, null, language)
  }

  ops.source = async ({ no }) => {
    try {
      await host.post(`/api/samples/${no}/source/reveal`, {})
    } catch (error) {
      host.toast((error as Error).message)
    }
  }

  // The fallback carries the same look, second and language, so a user who can't have a video
  // written still gets the copy that was chosen.
  ops.makeMine = async (sample, choice, language) => {
    await host.describeFrom(sample, choice, () => ops.copy(sample, null, choice, language))
  }
}

/**
 * The one way into the live dialog for samples. It stops the other previews, waits for the
 * preparation, and opens the player only if nobody has asked for something else meanwhile.
 */
async function present(context: LibraryContext, opening: Opening): Promise<void> {
  const { host, ops } = context
  const { sample, language, meta, label, step, onProgress, onSettled, onClose } = opening
  ops.clearHover()
  ops.stopPreview()
  // Taking a new number makes earlier openings that still wait outdated. Their isNeeded turns
  // false, and they end without opening a player.
  const turn = ++context.browse
  const fromInside = liveDialog().open
  // An opening that began inside the dialog, such as a step to a neighbour, also ends when the
  // user closes the dialog. One that began on the page has no dialog yet, so only a later opening
  // ends it.
  const isNeeded = () => context.browse === turn && (!fromInside || liveDialog().open)
  const onPreparing = (text: string) => {
    onProgress(text)
    if (fromInside) byId("liveStatus").textContent = text
  }
  onProgress(t("library.preparing"))
  try {
    const work = await ops.prepare(sample.no, { language, isNeeded, onPreparing })
    // Comes before the check, so that the card loses its progress text even if the opening is
    // outdated.
    onSettled()
    if (!work || !isNeeded()) return
    let player: LivePlayerHandle | null = null
    // Reads the player's time at the moment of the click. A choice with its own startSeconds wins:
    // at second 12, { palette: "a" } becomes { startSeconds: 12, palette: "a" }.
    const here = (choice: CopyChoice) => ({ startSeconds: player?.currentTime, ...choice })
    host.mark("watch")
    player = await openLivePlayer(work, {
      sample,
      post: host.post,
      toast: host.toast,
      autoplay: true,
      // Until openLivePlayer returns, only the latest opening counts. After that the player stays
      // current, even while a step to a neighbour has raised the count and is still preparing.
      isCurrent: () => player !== null || isNeeded(),
      onClose,
      reel: {
        meta,
        label,
        onPrev: () => step(-1),
        onNext: () => step(1),
        onCopy: choice => ops.copy(sample, null, here(choice), language),
        onMakeMine: choice => ops.makeMine(sample, here(choice), language),
        onSource: () => ops.source(sample),
        voiceNote: t(work.settings?.narration ? "library.sampleVoice" : "library.sampleNoVoice"),
        prompt: sample.prompt ?? null,
        howMade: sampleHowMadeView(sample),
        recipeView: sample.recipeView,
      },
    })
  } catch (error) {
    // An outdated opening fails silently: its card is reset, but the user, who is busy with
    // something else, gets no message.
    if (!isNeeded()) return onSettled()
    const { message } = error as Error
    onSettled(message)
    if (fromInside) byId("liveStatus").textContent = ""
    host.toast(message)
  }
}

/**
 * Remembers the latest request for each sample and language, so that repeated clicks and quick
 * retries reach the service under one requestId.
 */
function copying({ host, ops }: LibraryContext): LibraryContext["ops"]["copy"] {
  const requests = new Map<string, { requestId: string; at: number; busy: boolean }>()

  // Puts the failure where the user is looking. It is announced in any case and written on the
  // card if there is one. The toast is left out only when the card's line is visible and no dialog
  // covers it.
  function showFailure({ no }: Named, { message, detail }: Error & { detail?: { error?: unknown } }): void {
    // The message is in the reader's language by now; the service's own words come with it.
    const isMissing = `${message}${detail?.error}`.includes(FILES_MISSING)
    ops.announce(isMissing ? t("library.missingFiles") : t("library.copyFailed", { error: message }), true)
    const card = byId("libraryGrid").querySelector(`[data-zr="library.card"][data-zr-key="${CSS.escape(no)}"]`)
    const line = card?.querySelector<HTMLElement>(".card-error")
    if (line) {
      const another = element("button", "text-button small", t("library.anotherSample"))
      another.dataset.action = "another"
      line.replaceChildren(isMissing ? t("library.missingFilesSentence") : message, another)
      line.hidden = false
    }
    if (line?.checkVisibility() && !liveDialog().open) return
    host.toast(isMissing ? t("library.missingFilesAnother") : message)
  }

  return async (sample, button, choice, language = uiSampleLanguage()) => {
    // The same sample in two languages makes two works, so S001:en doesn't block S001:fr.
    const key = `${sample.no}:${language}`
    const earlier = requests.get(key)
    if (earlier?.busy) return
    // The time counts from the first click and isn't renewed by a repeat. After a failure, a retry
    // at 4 seconds sends the same requestId; one at 6 seconds gets a new one.
    const isRepeat = earlier && Date.now() - earlier.at <= SAME_REQUEST_MS
    const request = isRepeat ? earlier : { requestId: crypto.randomUUID(), at: Date.now(), busy: false }
    requests.set(key, request)

    async function copy(): Promise<void> {
      request.busy = true
      try {
        ops.announce(t("library.copying", { title: sample.title }))
        // The look "original" is the sample's own and isn't sent, just like no choice at all.
        const palette = choice?.palette && choice.palette !== "original" ? { palette: choice.palette } : {}
        const body = { requestId: request.requestId, language, ...palette }
        const { jobId, title } = await host.post(`/api/samples/${sample.no}/copy`, body)
        ops.announce(t("library.projectCreated", { title }), true)
        host.toast(t("library.copySuccess"))
        host.mark("copy")
        liveDialog().close()
        await host.openJob(jobId, choice?.startSeconds ?? 0)
      } catch (error) {
        showFailure(sample, error as Error)
      } finally {
        // Released after a failure too, or this sample couldn't be copied again in this language.
        request.busy = false
      }
    }
    await (button ? whileDisabled(button, copy) : copy())
  }
}
