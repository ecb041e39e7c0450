// The card of one topic.
import { byId } from "../../common/elements.ts"
import { escapeHtml as e } from "../../common/markup.ts"
import { recipeAdaptationLabel, recipeStartLabel, recipeSummary } from "../../samples/recipe-ui.ts"
import { languageLabel } from "../../samples/sample-locale.ts"
import type { SampleGroup } from "../../samples/sample-types.ts"
import { t } from "../../text/i18n.ts"
import * as labels from "../sample-labels.ts"

/**
 * Builds a card's markup as a string from a group and its active item, and finds the drawn card
 * again by the group's id. The card carries no listeners of its own: the grid reads data-group,
 * data-action and the radio values, and the preview looks for the cover. Those attributes and
 * class names are therefore shared with the code that handles the grid and must change together
 * with it. A card shows a new active item once its markup is built again.
 */
const { text } = labels

/**
 * Looked up on each call because a redraw replaces the element, and one kept from before would be
 * detached. The result is null when filters have left the group out. The id is escaped, as it may
 * hold characters that would end the selector.
 */
export const cardOf = ({ id }: SampleGroup) =>
  byId("libraryGrid").querySelector<HTMLElement>(`[data-group="${CSS.escape(id)}"]`)

/** What opens the card's sample. The rest of the card opens it for the pointer alone. */
export const openerOf = (group: SampleGroup) =>
  cardOf(group)?.querySelector<HTMLElement>('[data-action="open"]') ?? null

/**
 * Decides both whether a preview starts and which hint the card carries, so the hint does not
 * promise a preview that will not come.
 */
export const previewsOnHover = ({ heavy }: SampleGroup) => !heavy && !labels.prefersStillness()

export const usualHint = (group: SampleGroup) => t(previewsOnHover(group) ? "library.hoverPreview" : "library.openCard")

/**
 * An empty label gives no tag at all, so callers need not test for one. The label is escaped here,
 * but attributes go in as they are and must arrive escaped.
 */
const tag = (label: string, attributes = "") => (label ? `<span class="tag"${attributes}>${e(label)}</span>` : "")

function ratioPart({ id, items, active, title }: SampleGroup): string {
  const { ratio } = items[active]
  // The Set merges a name that equals the ratio: "16:9" twice is shown once, while a different
  // name is joined to it with a dot. With neither, the label is empty and no tag appears.
  if (items.length === 1) return tag([...new Set([labels.ratioName(ratio), ratio])].filter(Boolean).join(" · "))
  // Each value is an index into items, which the grid's change listener hands to ops.activate. The
  // group's id in the name keeps the radios of one card apart from those of the next.
  const options = items.map(
    ({ no, ratio }, index) => `<label><input type="radio" name="card-ratio-${e(id)}" value="${index}"
      data-zr="library.card.ratio" data-zr-key="${e(no)}" ${index === active ? "checked" : ""}
      >${e(labels.ratioName(ratio) || no)}</label>`,
  )
  const name = text("library.titleRatio", { title })
  return `<div class="segments" role="radiogroup" aria-label="${name}">${options.join("")}</div>`
}

/**
 * The adaptation and ratio tags follow the active item, while the templates are those of the whole
 * topic. A topic without templates gets the tag for an original picture instead.
 */
function tags(group: SampleGroup): string {
  const templates = group.templates.map(used =>
    tag(labels.templateName(used), ` data-zr="library.card.template" data-zr-key="${e(used.no)}"`),
  )
  return [
    group.category === "early" ? tag(t("library.legacyPicture")) : "",
    tag(recipeAdaptationLabel(group.items[group.active])),
    ratioPart(group),
    templates.join("") || tag(t("library.originalPicture")),
  ].join("")
}

/**
 * Title, length, category and templates belong to the topic, while number, languages, cover and
 * summary come from the active sample.
 */
export function sampleCard(group: SampleGroup, uses: ReadonlyMap<string, string[]>): string {
  const { id, title, secs, category, templates } = group
  const sample = group.items[group.active]
  // The list of languages wins over the single one, so a sample with two shows both, joined by a
  // slash.
  const languages = (sample.languages ?? [sample.language]).map(languageLabel).join(" / ")
  const meta = [sample.no, languages, labels.valueLabel("category", category), labels.soundLabel(group)].join(" · ")
  const suits = labels.fitFor(templates, uses)
  // Empty when there is neither a recipe summary nor a fitting use, and the paragraph is then left
  // out below.
  const summary = recipeSummary(sample) || (suits.length ? t("library.fitFor", { uses: labels.listed(suits) }) : "")
  const source = text("library.recipeSource")
  // A length of 0 means that none is known, so the badge is omitted. The error line at the end is
  // drawn hidden, so drawing the card again also clears an error it showed.
  return `<div class="card" role="group" aria-labelledby="topic-${e(id)}" data-group="${e(id)}" data-zr="library.card"
    data-zr-key="${e(sample.no)}">
    <div class="cover" data-zr="library.card.preview">${labels.coverMarkup(sample)}
      <span class="cover-hint clip">${e(usualHint(group))}</span>
      ${secs > 0 ? `<span class="cover-badge">${labels.durationClock(secs)}</span>` : ""}
    </div>
    <div class="card-body" data-zr="library.card.expand">
      <h2 id="topic-${e(id)}"><button type="button" class="card-open clip" data-action="open" data-zr="library.card.open"
        data-zr-key="${e(sample.no)}" title="${e(title)}"
        aria-description="${text("library.cardDescription")}">${e(title)}</button></h2>
      ${summary && `<p class="soft clip" title="${e(summary)}">${e(summary)}</p>`}
      <p class="hint clip" title="${e(meta)}">${e(meta)}</p>
    </div>
    <div class="row card-tags">${tags(group)}</div>
    <div class="card-actions">
      <button type="button" class="icon-button small" data-action="source" data-zr="library.card.source"
        aria-label="${source} · ${e(title)}" title="${source}"><i class="icon i-folder2-open"></i></button>
      <button type="button" class="primary small" data-action="copy" data-zr="library.card.copy"
        aria-label="${e(`${recipeStartLabel()} · ${title}`)}">${e(recipeStartLabel())}</button>
    </div>
    <p class="notice card-error" data-state="failed" hidden></p>
  </div>`
}
