// The course of the introduction film. Playing, copying and what is shown are handed in.
import { t } from "../text/i18n.ts"

export interface TutorialCallbacks {
  locale: string
  onPlaying(): void
  isCurrent(): boolean
  onEnded(): Promise<void>
  onClose(): Promise<void>
}

/**
 * Sample, Work and Choice pass through untouched: prepare makes the first two, work goes on to
 * play, and sample waits for a copy with the viewer's choice.
 */
interface TutorialOperations<Sample, Work, Choice> {
  prepare(no: string): Promise<{ sample: Sample; work: Work }>
  play(work: Work, callbacks: TutorialCallbacks): unknown
  saveSeen(): unknown
  onSeen?(): unknown
  copy(sample: Sample, choice: Choice): unknown
  onError?(error: Error): void
  ui: {
    begin(language: string): void
    clear(): void
    playing(language: string): void
    complete(language: string, copy: (choice: Choice) => unknown): void
    error(message: string): void
  }
}

/**
 * One opening of the film. The flags let start and end be reported once each, and saved is the
 * save that close and onEnded share.
 */
type TutorialSession = { saved?: Promise<void>; playing: boolean; ended: boolean }

/**
 * Nothing but the value true counts as seen, so missing settings, null or the string "true" still
 * show the film.
 */
export const shouldShowTutorial = (settings?: { tutorialSeen?: unknown } | null) => settings?.tutorialSeen !== true

/** In the interface language, whatever the film's. */
export const tutorialLabels = (_sampleLanguage?: string) => ({
  introduction: t("library.tutorialIntroduction"),
  skip: t("library.tutorialSkip"),
  replay: t("library.tutorialReplay"),
  copy: t("library.tutorialCopy"),
  playing: t("library.tutorialPlaying"),
})

export function createTutorial<Sample, Work, Choice>(operations: TutorialOperations<Sample, Work, Choice>) {
  const { prepare, play, saveSeen, onSeen, copy, onError, ui } = operations
  let current: TutorialSession | undefined

  // Closing and ending both come here, and whichever is second gets the first one's promise
  // instead of saving again.
  function markSeen(session: TutorialSession): Promise<void> {
    const save = async () => {
      await saveSeen()
      await onSeen?.()
    }
    // A failed save is reported and forgotten, so a later call tries again. The promise itself
    // still resolves, and close and onEnded need no handling of their own.
    session.saved ??= save().catch(error => {
      session.saved = undefined
      onError?.(error)
    })
    return session.saved
  }

  async function close(): Promise<void> {
    const session = current
    if (!session) return
    // Cleared before anything is awaited: a second close returns at once, and callbacks of the
    // film that is ending find isCurrent false.
    current = undefined
    ui.clear()
    await markSeen(session)
  }

  async function open({ locale, tutorial }: { locale: string; tutorial?: Partial<Record<string, string>> }) {
    // A session stays current after its end or an error, so another open does nothing until close
    // has run.
    if (current) return
    const session: TutorialSession = { playing: false, ended: false }
    const isCurrent = () => current === session
    current = session
    ui.begin(locale)
    try {
      const no = tutorial?.[locale]
      if (!no) throw new Error(t("library.tutorialUnavailable"))
      const { sample, work } = await prepare(no)
      // The viewer may have closed the film while it was being prepared; then it must not start.
      if (!isCurrent()) return
      await play(work, {
        locale,
        isCurrent,
        onPlaying() {
          if (!isCurrent() || session.playing) return
          session.playing = true
          ui.playing(locale)
        },
        async onEnded() {
          if (!isCurrent() || session.ended) return
          session.ended = true
          // The save starts first but is awaited last, so a slow one does not hold back the offer
          // to copy.
          const saved = markSeen(session)
          ui.complete(locale, choice => copy(sample, choice))
          await saved
        },
        async onClose() {
          if (isCurrent()) await close()
        },
      })
    } catch (error) {
      if (isCurrent()) ui.error((error as Error).message)
    }
  }

  return {
    open,
    close,
    get active() {
      return current !== undefined
    },
  }
}

const INTERACTIONS = ["keydown", "pointerdown", "focusin", "click"]
const RETURN_PLACES = ["heroReelUse", "newProject", "newButton", "heroTitle"]

/** An introduction that opens after a slow start must not interrupt a user who has begun. */
export function createTutorialFocus(page: Document = document) {
  let hasInteracted = false
  const notice = () => {
    hasInteracted = true
  }
  // Capture hears these events even where a handler further down stops them.
  for (const type of INTERACTIONS) page.addEventListener(type, notice, { capture: true, once: true })
  const isDialogOpen = () => Boolean(page.querySelector("dialog[open]"))
  const focused = () =>
    page.activeElement === page.body || page.activeElement === page.documentElement
      ? null
      : (page.activeElement as HTMLElement | null)
  const takesFocus = (place: HTMLElement | null) =>
    place?.isConnected &&
    !place.closest("[hidden]") &&
    place.checkVisibility?.() !== false &&
    !(place as HTMLButtonElement).disabled

  return {
    canAutoOpen: () => !hasInteracted && !focused() && !isDialogOpen(),
    stop(): void {
      for (const type of INTERACTIONS) page.removeEventListener(type, notice, { capture: true })
    },
    captureReturn(): () => void {
      // The focused element is noted now, and the returned function tries it first, then
      // RETURN_PLACES in order. An open dialog keeps the focus.
      const before = focused()
      return () => {
        if (isDialogOpen()) return
        const place = [before, ...RETURN_PLACES.map(id => page.getElementById(id))].find(takesFocus)
        // With -1 a script can focus the element while it stays out of the Tab order.
        if (place?.id === "heroTitle") place.tabIndex = -1
        place?.focus({ preventScroll: true })
      }
    },
  }
}
