// Colours, pace and narration as the viewer tries them, and the buttons around the player.
import { byId, element, whileDisabled } from "../common/elements.ts"
import { formatNumber, t } from "../text/i18n.ts"
import { remember } from "./live-memory.ts"
import { pause, send } from "./live-send.ts"
import { lookOf, narrationMuted, OWN_COLOURS, triedTheme } from "./live-state.ts"
import type { LiveHost } from "./live-types.ts"

/**
 * Kept in ascending order: the keys for slower and faster step through this list by index.
 */
export const RATES = [0.75, 1, 1.25, 1.5, 2]

const PALETTE_NAMES = new Map([
  [OWN_COLOURS, "live.paletteOriginal"],
  ["ocean", "live.paletteOcean"],
  ["amber", "live.paletteAmber"],
  ["rose", "live.paletteRose"],
  ["violet", "live.paletteViolet"],
  ["jade", "live.paletteJade"],
])

/**
 * Known ids get a name in the interface language, on a copy, so host.info stays as it came. A
 * palette with another id keeps its own name.
 */
export function namedPalettes({ info }: LiveHost) {
  return info.palettes.map(palette => {
    const key = PALETTE_NAMES.get(palette.id)
    return key ? { ...palette, name: t(key) } : palette
  })
}

/**
 * Each choice of the viewer ends here. The flag has to fall before remember runs, which leaves
 * palette, pace and mute out while the look counts as saved.
 */
function changed(host: LiveHost): void {
  host.lookSaved = false
  remember(host)
  drawControls(host)
  host.options.onChange?.()
}

export function choosePalette(host: LiveHost, id: string): void {
  host.paletteId = id
  // Without a theme to try, null is sent, so the command still carries a value.
  send(host, { theme: triedTheme(host) ?? null })
  changed(host)
}

export function chooseRate(host: LiveHost, playbackRate: number): void {
  host.state.playbackRate = playbackRate
  send(host, { playbackRate })
  changed(host)
}

export function chooseVoice(host: LiveHost, on: boolean): void {
  host.state.muted = !on
  // What is sent comes from narrationMuted, worked out after the switch has changed, and not from
  // the switch alone.
  send(host, { muted: narrationMuted(host) })
  changed(host)
}

/** Left on over a picture that has it already, the pace would count twice. */
export function dropSavedLook(host: LiveHost): void {
  if (!host.lookSaved || host.viewing !== "after") return
  // This call already clears lookSaved. Both resets therefore stand behind the one check above,
  // and the pace is still set back to 1.
  choosePalette(host, OWN_COLOURS)
  chooseRate(host, 1)
}

/**
 * Everything is worked out from the host on each call, so it can run after any change. It does
 * need the chips that buildControls makes.
 */
export function drawControls(host: LiveHost): void {
  const { info, options, paletteId, state } = host
  const { themeable, total } = info.theming
  // A total of 0 counts as recolourable. With 0 of 3 the palettes are hidden; with 2 of 5 they
  // show, and the note about a partial effect appears once another palette is tried.
  const recolours = total === 0 || themeable > 0
  const chips = byId("livePalettes").querySelectorAll("button")
  for (const [index, { id, theme }] of info.palettes.entries()) {
    // Chips and palettes are matched by position, so both must keep the order of info.palettes.
    const chip = chips[index]
    if (!chip) continue
    chip.ariaPressed = String(id === paletteId)
    chip.disabled = !recolours && id !== OWN_COLOURS
    chip.style.setProperty("--colour", theme.accent)
  }
  const tried = paletteId !== OWN_COLOURS
  const note = byId("livePaletteNote")
  byId("livePalettes").hidden = !recolours
  note.textContent = note.title = t("live.palettePartial", { themeable, total })
  note.hidden = !recolours || !tried || themeable === total
  // On the work page the button waits until a palette other than the film's own is tried;
  // elsewhere its handler is enough.
  byId("liveUsePalette").hidden = !options.onUsePalette || (Boolean(options.embedded) && !tried)

  byId<HTMLSelectElement>("liveRate").value = String(state.playbackRate)
  const voice = byId<HTMLInputElement>("liveVoice")
  // On the work page it stays: there a voice can be added.
  voice.parentElement!.hidden = !info.narration && !options.embedded
  voice.disabled = !info.narration || !host.configuredNarration
  // A switch that cannot be used is shown as off, even when nothing is muted.
  voice.checked = !voice.disabled && !state.muted
  byId("liveAddVoice").hidden = !options.onAddVoice || info.soundtrack || info.opaque || host.configuredNarration
}

/**
 * The elements outlive a session, but the listeners carry its signal. Without it each new session
 * would add another set to the same select and checkbox.
 */
function buildControls(host: LiveHost): void {
  const { signal } = host
  const chips = namedPalettes(host).map(({ id, name }) => {
    const chip = element("button", "chip")
    chip.dataset.palette = id
    chip.append(element("span", "swatch"), name)
    chip.addEventListener("click", () => choosePalette(host, id), { signal })
    return chip
  })
  byId("livePalettes").replaceChildren(...chips)
  const rate = byId<HTMLSelectElement>("liveRate")
  // The value is the plain number as a string, such as "1.25", because drawControls selects by it.
  // The label alone is formatted for the language.
  rate.replaceChildren(...RATES.map(value => new Option(`${formatNumber(value)}×`, String(value))))
  rate.addEventListener("change", () => chooseRate(host, Number(rate.value)), { signal })
  const voice = byId<HTMLInputElement>("liveVoice")
  voice.addEventListener("change", () => chooseVoice(host, voice.checked), { signal })
}

function bindAction(host: LiveHost, id: string, visible: unknown, handler: () => unknown): void {
  const button = byId<HTMLButtonElement>(id)
  button.hidden = !visible
  // An earlier session may have ended while its action was running and left the button disabled.
  button.disabled = false
  const run = () => whileDisabled(button, handler).catch(error => host.options.toast?.(error.message))
  button.addEventListener("click", run, { signal: host.signal })
}

export function setUpControls(host: LiveHost): void {
  const { reel, stale, onExport, onUpdate, onUsePalette, onAddVoice, onEdit } = host.options
  buildControls(host)
  byId("liveStaleNote").hidden = !stale
  byId("liveReel").hidden = !reel
  byId("liveReelLabel").textContent = reel?.label ?? ""
  bindAction(host, "livePrev", reel?.onPrev, () => reel?.onPrev?.())
  bindAction(host, "liveNext", reel?.onNext, () => reel?.onNext?.())
  // The look is read at the click, so it holds what the viewer has chosen by then.
  bindAction(host, "liveCopy", reel?.onCopy, () => reel?.onCopy?.(lookOf(host)))
  bindAction(host, "liveMakeMine", reel?.onMakeMine, () => reel?.onMakeMine?.(lookOf(host)))
  bindAction(host, "liveSource", reel?.onSource, () => reel?.onSource?.())
  bindAction(host, "liveExport", onExport, () => onExport?.(lookOf(host)))
  bindAction(host, "liveUpdate", stale && onUpdate, () => onUpdate?.())
  bindAction(host, "liveUsePalette", onUsePalette, () => onUsePalette?.(triedTheme(host)))
  bindAction(host, "liveAddVoice", onAddVoice, () => onAddVoice?.())
  bindAction(host, "liveEdit", onEdit, () => {
    // The film is paused before the editor opens, and the position goes along in seconds.
    pause(host)
    return onEdit?.(host.position)
  })
  // This comes last, since it needs the chips and decides again whether liveUsePalette and
  // liveAddVoice are hidden, which bindAction set by their handlers alone.
  drawControls(host)
}
