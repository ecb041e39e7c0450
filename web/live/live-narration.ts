// What the player says about the voice that it plays, or cannot play yet.

import { type Fields, isRecord } from "../../contracts/values.ts"
import { REVOICING_ENGINES, requestedEngine } from "../../contracts/workbench/speech-engines.ts"
import { byId, element, whileDisabled } from "../common/elements.ts"
import { formatDate, formatNumber, t } from "../text/i18n.ts"
import { chooseVoice, drawControls } from "./live-controls.ts"
import { remember } from "./live-memory.ts"
import { send } from "./live-send.ts"
import { isLive, narrationMuted, savedMute } from "./live-state.ts"
import type { LiveHost, LiveWork } from "./live-types.ts"

/**
 * Compared letter for letter with the notice of a job or a reel. If the wording differs in one
 * character, the text is shown as it came, untranslated.
 */
const NO_VOICE = "这支样片暂时没有预置配音，画面与配乐照常；复制后可开启本机配音。"
const NO_VOICE_IN_PREVIEW = "这支样片暂时没有预置配音，画面与配乐照常。"
const LINES_WITHOUT_VOICE =
  /^修改已保存；(\d+) 句新旁白需要可用的配音引擎。为保留整片统一音色，继续播放上次画面与已有配音；可保留原配音继续播放，恢复原旁白文字后更新；也可“改用本机配音整片重配”，整片使用统一音色，或关闭“生成旁白”后更新画面。$/

/**
 * Translates the notices it knows and returns anything else unchanged, undefined included, so
 * callers can still test for a missing one.
 */
export function sampleNarrationNoticeText<Notice>(notice: Notice): Notice | string {
  if (notice === NO_VOICE) return t("live.sampleMissingVoice")
  if (notice === NO_VOICE_IN_PREVIEW) return t("live.sampleMissingVoicePreview")
  // The pattern captures the number of lines: "3" gives the count 3 for the plural and a formatted
  // 3 for the sentence.
  const lines = typeof notice === "string" && LINES_WITHOUT_VOICE.exec(notice)?.[1]
  return lines ? t("live.seedVoicePending", { count: Number(lines), lines: formatNumber(Number(lines)) }) : notice
}

const isRevoicing = (engine: string | undefined): engine is (typeof REVOICING_ENGINES)[number] =>
  REVOICING_ENGINES.some(id => id === engine)

/** A work that was voiced anew keeps the record of its seed, but no longer plays it. */
function playedSeed({ narrationSeed, settings }: LiveWork) {
  return isRevoicing(requestedEngine(settings ?? {})) ? undefined : narrationSeed
}

/**
 * The first case that applies wins. A soundtrack outranks the rest, then comes the job's own
 * notice, then existing narration, and after that the reel's note or a text by the origin of the
 * job.
 */
function noteText({ job, info, options }: LiveHost): string {
  if (info.soundtrack) return t("live.songVoiceNote")
  const notice = sampleNarrationNoticeText(job.sampleNarrationNotice)
  if (notice) return String(notice)
  if (info.narration) return t(playedSeed(job) ? "live.seedVoiceNote" : "live.voiceOffNote")
  if (options.reel) return sampleNarrationNoticeText(options.reel.voiceNote) || t("live.reelVoiceNote")
  return t(job.fromSample ? "live.copyVoiceNote" : "live.noVoice")
}

/** What the switch already shows takes no line of the work page; it stays the switch's description. */
function showNote(text: string): void {
  const note = byId("liveVoiceNote")
  note.firstElementChild?.replaceChildren(text)
  // The state follows from the finished text: it is compared with the two plain notes in the
  // current language, so those keys must stay the ones that noteText uses.
  note.dataset.state = [t("live.voiceOffNote"), t("live.noVoice")].includes(text) ? "plain" : "notable"
  byId("liveVoice").parentElement?.setAttribute("title", text)
}

export function updateNarration(host: LiveHost): void {
  const { sampleNarrationNotice, narrationNextActions } = host.job
  const narrationSeed = playedSeed(host.job)
  const key = JSON.stringify([sampleNarrationNotice, narrationNextActions, narrationSeed])
  // With the same notice, actions and seed nothing is rebuilt. New elements would close details
  // that the viewer has opened, and would replace a pending message from updateVoiceSettings.
  if (key === host.narrationKey) return
  host.narrationKey = key
  // Kept on the host so that updateVoiceSettings can bring the note back when the voice is
  // switched on again.
  host.initialVoiceNote = noteText(host)
  const extras = [revoiceButton(host), narrationSeed && seedSource(narrationSeed)].filter(extra => !!extra)
  // The empty span must come first, because showNote writes into the first child and leaves the
  // button and the source beside it.
  byId("liveVoiceNote").replaceChildren(element("span"), ...extras)
  showNote(host.initialVoiceNote)
}

/** A saved setting does not mean that new sound exists: the player keeps what it can play and says so. */
export function updateVoiceSettings(host: LiveHost, settings: { narration?: boolean }): void {
  // A missing value counts as on; only false switches the narration off.
  const on = settings.narration !== false
  if (host.info.soundtrack || on === host.configuredNarration) return
  host.configuredNarration = on
  host.state.muted = !on
  drawControls(host)
  // If the sound exists, the usual note returns. Otherwise the note says that the change waits for
  // the next update.
  if (on && host.info.narration) showNote(host.initialVoiceNote)
  else showNote(t(on ? "live.voiceEnabledPending" : "live.voiceDisabledPending"))
  send(host, { muted: narrationMuted(host) })
  remember(host)
}

/** An agent or a restored version may have switched the narration, and a new picture ends what was pending. */
export function takeNarrationOf(host: LiveHost, { narration }: { narration: boolean }): void {
  if (narration !== host.configuredNarration && !host.info.soundtrack) {
    host.configuredNarration = narration
    host.state.muted = savedMute(host)
  }
  // The key does not cover host.info, from which noteText also reads, so it is cleared to force a
  // new note.
  host.narrationKey = undefined
  updateNarration(host)
}

/** The switch follows the work's own mute until the viewer has set it otherwise. */
export function takeWork(host: LiveHost, job: LiveWork): void {
  // Read before the job is replaced, as the comparison below needs the old work's mute.
  const before = savedMute(host)
  host.job = job
  // If the old work was unmuted and the switch too, a newly muted work mutes the switch. A viewer
  // who had muted it already differs from the old value and keeps their choice.
  if (host.state.muted === before && savedMute(host) !== before) {
    host.state.muted = !before
    drawControls(host)
    send(host, { muted: narrationMuted(host) })
  }
  updateNarration(host)
}

type Revoicing = { engine: string; fallback: unknown; narration: unknown; voice: unknown }

/**
 * Looks for the first suggested action that makes this same job again with an engine known for
 * revoicing. Actions for other tools or jobs, or without speech settings, are passed over, and
 * without a match there is no button.
 */
function revoicing({ job }: LiveHost): Revoicing | undefined {
  for (const { tool, arguments: given } of job.narrationNextActions ?? []) {
    const settings = given?.settings
    if (tool !== "make_video" || given?.jobId !== job.id || !isRecord(settings) || !isRecord(settings.tts)) continue
    const engine = requestedEngine({ tts: settings.tts })
    if (!isRevoicing(engine)) continue
    return { engine, fallback: settings.tts.fallback, narration: settings.narration, voice: settings.voice }
  }
}

function revoiceButton(host: LiveHost): HTMLButtonElement | undefined {
  const { reel, onUpdate, toast } = host.options
  const wanted = revoicing(host)
  if (!wanted || reel || host.info.soundtrack || !onUpdate) return
  const button = element("button", "chip", t("live.revoice"))
  button.dataset.zr = "library.live.revoice"
  const revoice = () => {
    // The form comes first because it throws when a control is missing; then neither the voice is
    // switched on nor an update started, and the message goes to the toast.
    fillSettingsForm(wanted)
    chooseVoice(host, true)
    return onUpdate()
  }
  button.addEventListener("click", () => {
    // Asked at the click and not when the button is built, since the session can end in between.
    if (isLive(host)) whileDisabled(button, revoice).catch(error => toast?.(error.message))
  })
  return button
}

function fillSettingsForm({ engine, fallback, narration, voice }: Revoicing): void {
  const find = (selector: string) => document.querySelector<HTMLInputElement>(`#projectSettings ${selector}`)
  const fields = [
    [find('[data-tts-setting="engine"]'), engine],
    [find('[data-tts-setting="fallback"]'), fallback],
    [find('[data-setting="narration"]'), narration],
    [find('[data-setting="voice"]'), voice],
  ] as const
  // Checked before the first value is written, so the form is never left half filled.
  if (fields.some(([control]) => !control)) throw new Error(t("live.voiceSettingsUnavailable"))
  for (const [control, value] of fields) {
    if (control?.type === "checkbox") control.checked = Boolean(value)
    else if (control) control.value = String(value ?? "")
    // A value set by script fires no event of its own, so listeners on the form would not learn of
    // it.
    control?.dispatchEvent(new Event("input", { bubbles: true }))
  }
}

/**
 * Builds the fold-out list of where the seed voice came from. Without a provenance record it holds
 * a single line that says so.
 */
function seedSource({ provenance }: Fields): HTMLElement {
  const block = element("details")
  block.append(element("summary", "", t("live.voiceSource")))
  if (!isRecord(provenance)) {
    block.append(element("p", "", t("live.sourceMissing")))
    return block
  }
  const { generatedAt } = provenance
  const entries = [
    [t("live.sourceModel"), provenance.model],
    [t("live.sourceRevision"), provenance.modelRevision],
    [t("live.sourceConfig"), provenance.modelConfigSha256],
    [t("live.sourceDate"), typeof generatedAt === "string" && (formatDate(generatedAt) || generatedAt)],
    [t("live.sourceEncoder"), provenance.ffmpegVersion],
    [t("live.sourceToolVersion"), provenance.narrateVersion],
  ]
  for (const [label, value] of entries) {
    // Empty values are shown as not recorded, among them the false that stands for a date that is
    // not a string.
    block.append(element("p", "", t("live.sourceEntry", { label, value: value || t("live.notRecorded") })))
  }
  return block
}
