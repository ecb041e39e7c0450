// The overview of the columns, and the episode player's dialog.
import { escapeHtml as e } from "../../common/markup.ts"
import { uiSampleLanguage } from "../../samples/sample-locale.ts"
import type { Episode, Series } from "../../samples/sample-types.ts"
import { currentLocale } from "../../text/i18n.ts"
import { coverMarkup, text } from "../sample-labels.ts"
import { nextEpisode, type Place, resumeEpisode, type ShownColumn } from "./column-catalogue.ts"
import type { ColumnMemory } from "./column-memory.ts"

/**
 * An empty text counts as missing and falls through to the next language. The default covers a
 * column without the texts asked for, which gives an empty string.
 */
const localized = (texts: Record<string, string> = {}) =>
  texts[currentLocale()] || texts[uiSampleLanguage()] || texts.en || texts.zh || ""

/**
 * Whole seconds, rounded down: 125.7 becomes 2:05. Minutes are not carried into hours, so 3661
 * becomes 61:01.
 */
export const clock = (seconds: number) =>
  `${Math.floor(seconds / 60)}:${String(Math.floor(seconds % 60)).padStart(2, "0")}`

/**
 * The one key under which a preview's length is both looked up and stored. The player writes
 * measured lengths with it, so a change here must hold for both sides.
 */
export const episodeLanguage = ({ variantLanguage, language }: Episode) => variantLanguage ?? language ?? ""

/**
 * 0 stands for a length not known yet. The cards then show a dash, and the player starts from 0
 * until its session brings the real length.
 */
export const episodeSeconds = (episode: Episode) => episode.previewDurations?.[episodeLanguage(episode)] ?? 0

/**
 * These buttons carry the place but no data-action, so the dialog's click handler, which looks for
 * that attribute, does not act on them.
 */
const opens = ({ key }: ShownColumn, { series, episode }: Place) =>
  `data-column="${e(key)}" data-series="${e(series.id)}" data-episode="${e(episode.no)}"`

/**
 * Attributes go into the tag as they are, unescaped, so pass only fixed text such as "hidden". A
 * name used inside the dialog also needs an entry in the player's table of actions.
 */
export const action = (name: string, look: string, key: string, attributes = "") =>
  `<button type="button" class="${look}" data-action="${name}" ${attributes}>${text(key)}</button>`

/**
 * The icon has no words of its own, so the same text serves as accessible name and as tooltip.
 */
const iconAction = (name: string, icon: string, key: string, attributes = "") =>
  `<button type="button" class="icon-button" data-action="${name}" aria-label="${text(key)}" title="${text(key)}"
    ${attributes}><i class="icon ${icon}"></i></button>`

/**
 * Serves both the overview, which passes no shown episode, and the row below the player, which
 * marks the current one. The cards must stay in the order of the series, one element each, because
 * the player restores the focus by index after drawing the row again.
 */
export function episodeCards(column: ShownColumn, series: Series<Episode>, { watched }: ColumnMemory, shown?: string) {
  const cards = series.episodes.map(episode => {
    const seconds = episodeSeconds(episode)
    // Watched episodes are kept by number alone, without their series.
    const seen = watched.includes(episode.no) ? ` · ✓ ${text("library.columnWatched")}` : ""
    return `<button type="button" class="card episode-card" ${opens(column, { series, episode })}
      ${episode.no === shown ? 'aria-current="true"' : ""}>
      <span class="cover">${coverMarkup(episode)}<span class="cover-badge">${seconds > 0 ? clock(seconds) : "—"}</span></span>
      <span class="hint">${text("library.columnEpisode", { n: episode.episode })}${seen}</span>
      <b class="clip" title="${e(episode.title)}">${e(episode.title)}</b>
    </button>`
  })
  return cards.join("")
}

function seriesMarkup(column: ShownColumn, series: Series<Episode>, memory: ColumnMemory): string {
  return `<section class="column-series">
    <div class="row">
      <h3>${text("library.columnSeries", { series: localized(series.titles), count: series.episodes.length })}</h3>
      <span class="row push series-scroll" hidden>
        ${iconAction("scroll-back", "i-chevron-left", "library.columnScrollPrevious")}
        ${iconAction("scroll-on", "i-chevron-right", "library.columnScrollNext")}
      </span>
    </div>
    <div class="episode-row">${episodeCards(column, series, memory)}</div>
  </section>`
}

function startButton(column: ShownColumn, memory: ColumnMemory): string {
  const place = resumeEpisode(column, memory)
  if (!place) return ""
  const { no, title, episode: n } = place.episode
  // resumeEpisode falls back to the first episode when nothing was played, so the place alone does
  // not tell the cases apart. Only a matching memory entry turns the label from start to resume.
  const isResumed = memory.last[place.series.id]?.no === no
  const label = isResumed ? text("library.columnResume", { title, n }) : text("library.columnStart")
  return `<button type="button" class="primary" ${opens(column, place)}><i class="icon i-play-fill"></i>${label}</button>`
}

/**
 * Expects columns that filterColumns has already narrowed: an empty list means nothing can be
 * shown in this language, and each series that arrives has at least one card.
 */
export function overviewMarkup(columns: readonly ShownColumn[], memory: ColumnMemory): string {
  if (!columns.length) {
    return `<div class="empty"><i class="icon i-collection-play"></i><p>${text("library.columnEmpty")}</p></div>`
  }
  const sections = columns.map(
    column => `<section class="stack column">
      <div class="row column-head">
        <div><h2>${e(localized(column.titles))}</h2><p class="soft">${e(localized(column.intros))}</p></div>
        ${startButton(column, memory)}
      </div>
      ${column.series.map(series => seriesMarkup(column, series, memory)).join("")}
    </section>`,
  )
  return sections.join("")
}

/**
 * Draws the state before anything has loaded: toggle and slider are disabled, and the sound button
 * and end card are hidden. playEpisode finds its parts by these class names, data-action values
 * and the slider's type, so renaming one here means renaming it there.
 */
export function playerMarkup(column: ShownColumn, { series, episode }: Place, memory: ColumnMemory): string {
  // Asks for the neighbour in the whole column, not only in this series. The first episode of a
  // second series therefore keeps its previous button, and only the two ends of the column disable
  // one.
  const unless = (delta: number) => (nextEpisode(column, series.id, episode.no, delta) ? "" : "disabled")
  const position = text("library.columnPosition", { n: episode.episode, total: series.episodes.length })
  return `<header class="row">
      <button type="button" class="text-button" data-action="back"><i class="icon i-chevron-left"></i>${text("library.columnBack")}</button>
      <p class="soft">${e(localized(series.titles))} · ${position}</p>
    </header>
    <div class="episode-stage">
      <div class="episode-frame"></div>
      <p class="episode-status" role="status">${text("library.preparing")}</p>
      ${action("sound", "secondary episode-sound", "library.columnSound", "hidden")}
      <div class="episode-end" hidden></div>
    </div>
    <div class="row episode-transport">
      ${iconAction("toggle", "i-play-fill", "library.columnPlay", "disabled")}
      <input type="range" min="0" max="1" step="0.1" value="0" aria-label="${text("library.columnSeek")}" disabled>
      <time class="hint">0:00</time>
    </div>
    <div class="row">
      <h1 id="episodeTitle">${e(episode.title)}</h1>
      ${action("previous", "text-button push", "library.columnPrevious", unless(-1))}
      ${action("next", "text-button", "library.columnNext", unless(1))}
      ${iconAction("fullscreen", "i-fullscreen", "library.columnFullscreen")}
    </div>
    <div class="row episode-options">
      <label class="choice soft"><input type="checkbox" ${memory.autoplay ? "checked" : ""}>${text("library.columnAutoplay")}</label>
      ${action("source", "text-button push", "library.columnSource")}
      ${action("use", "secondary", "library.columnUse")}
    </div>
    <div class="episode-row">${episodeCards(column, series, memory, episode.no)}</div>`
}

export function endCardMarkup({ series }: Place, next: Place | null): string {
  // The heading appears when the next episode belongs to another series and also when there is
  // none, since undefined differs from the series. The comparison is by object, so both places
  // must come from the same shown column.
  const finished = next?.series === series ? "" : `<h2>${text("library.columnFinished")}</h2>`
  // Without a next episode the card has no countdown or announcement elements, and the code that
  // fills them must not run. In either form the first button is the main one, which receives the
  // focus when the card appears.
  if (!next) return finished + action("replay", "primary", "library.columnReplay")
  return `${finished}<p>${text("library.columnUpNext", { title: next.episode.title })}</p>
    <p class="sr-only episode-announcement" aria-live="polite"></p>
    <p class="number episode-countdown" aria-hidden="true"></p>
    <div class="row">
      ${action("play-now", "primary", "library.columnPlayNow")}${action("cancel", "secondary", "library.columnCancel")}
    </div>`
}
