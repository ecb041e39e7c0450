// The introduction film in the live dialog.
import type { JobRecord } from "../../contracts/work/job.ts"
import { byId } from "../common/elements.ts"
import { openLivePlayer, openWaitingDialog, stopLivePlayer } from "../live/live.ts"
import type { Sample } from "../samples/sample-types.ts"
import { t } from "../text/i18n.ts"
import type { CopyChoice, LibraryContext } from "./library-context.ts"
import { liveDialog } from "./library-open.ts"
import { prefersStillness } from "./sample-labels.ts"
import { createTutorial, createTutorialFocus, tutorialLabels } from "./tutorial.ts"

/**
 * A locale in the state wins. While the state has none, as with the empty object a context starts
 * with, the context's own sample language decides.
 */
const filmLanguage = ({ state, language }: LibraryContext) => state.locale ?? language

/** Nothing on an installation that ships without it. */
export const introductionFilm = (context: LibraryContext) =>
  context.ops.find(context.state.tutorial?.[filmLanguage(context)])

/**
 * Wires the film's buttons and the dialog's close event once, and hands back the function that
 * opens the film, by itself or on request.
 */
export function libraryTutorial(context: LibraryContext): (options?: { automatic?: boolean }) => Promise<void> {
  const { host, ops } = context
  const focus = createTutorialFocus(document)
  const panel = byId("tutorialPanel")
  const copyButton = byId<HTMLButtonElement>("tutorialCopy")
  let returnFocus = () => {}
  const say = (message: string) => {
    byId("tutorialMessage").textContent = message
  }

  // The way back for the focus is captured before the waiting dialog opens, since a modal dialog
  // moves the focus into itself. Raising browse does here what it does when the library hides: a
  // sample still being prepared must not open over the film.
  function begin(): void {
    returnFocus = focus.captureReturn()
    stopLivePlayer()
    ops.stopReel()
    ops.clearHover()
    ops.stopPreview()
    context.browse++
    const labels = tutorialLabels()
    byId("tutorialSkip").textContent = labels.skip
    copyButton.textContent = labels.copy
    panel.ariaLabel = labels.introduction
    panel.hidden = false
    copyButton.hidden = true
    say(t("library.tutorialPreparing"))
    openWaitingDialog(t("library.tutorialWelcome"), introductionFilm(context)?.cover)
  }

  // The click handler is assigned rather than added, so a replay replaces the previous one and a
  // click copies once. The palette is read at the click, so a change made after the film's end
  // still counts; with none pressed it is "original".
  function complete(_: string, copy: (choice: CopyChoice) => unknown): void {
    host.mark("watch")
    say(t("library.tutorialComplete"))
    copyButton.hidden = false
    copyButton.onclick = () => {
      const pressed = byId("livePalettes").querySelector<HTMLElement>('[aria-pressed="true"]')
      copy({ palette: pressed?.dataset.palette ?? "original" })
    }
  }

  const tutorial = createTutorial<Sample, JobRecord, CopyChoice>({
    async prepare(no) {
      // The catalogue has to be there first, because find gives nothing while the context holds no
      // data.
      await ops.load()
      const sample = ops.find(no)
      // The hidden panel is the sign that the film was given up: clear hides it, and isNeeded then
      // answers false.
      const work = sample && (await ops.prepare(no, { language: filmLanguage(context), isNeeded: () => !panel.hidden }))
      if (!sample || !work) throw new Error(t("library.tutorialUnavailable"))
      return { sample, work }
    },
    play: (work, { isCurrent, onPlaying, onEnded, onClose }) =>
      openLivePlayer(work, {
        sample: introductionFilm(context),
        post: host.post,
        toast: host.toast,
        autoplay: true,
        isCurrent,
        // Position reports also arrive while the player stands still, so those are held back from
        // onPlaying.
        onPosition: (_seconds, _kind, playing) => playing && onPlaying(),
        onEnded,
        onClose,
      }),
    saveSeen: () => host.post("/api/settings", { tutorialSeen: true }),
    onSeen: () => host.refresh?.(),
    copy: (sample, choice) => ops.copy(sample, copyButton, choice, filmLanguage(context)),
    onError: ({ message }) => host.toast(message),
    ui: {
      begin,
      complete,
      playing: () => say(tutorialLabels().playing),
      error(message) {
        say(message)
        byId("livePreparing").hidden = true
        byId("liveStatus").textContent = ""
      },
      // Closing a modal dialog gives the focus back by the browser's own rule, so returnFocus
      // comes after it and has the last word.
      clear() {
        panel.hidden = true
        liveDialog().close()
        returnFocus()
      },
    },
  })

  async function open({ automatic = false } = {}): Promise<void> {
    // A failed load counts as no film here, so an automatic opening ends quietly instead of
    // rejecting.
    if (automatic) {
      const isShipped = await ops.load().then(
        () => introductionFilm(context) !== undefined,
        () => false,
      )
      // Nothing plays by itself for who prefers stillness. The page's header offers the film.
      const isWelcome = isShipped && focus.canAutoOpen() && !prefersStillness()
      focus.stop()
      if (!isWelcome) return
    }
    await tutorial.open({ locale: filmLanguage(context), tutorial: context.state.tutorial })
  }

  byId("tutorialSkip").addEventListener("click", tutorial.close)
  // Also while the film is still being prepared and no player listens.
  liveDialog().addEventListener("close", () => liveDialog().open || tutorial.close())
  // Wrapped so that the click event is not passed on as the options.
  byId("tutorialReplay").addEventListener("click", () => open())
  return open
}
