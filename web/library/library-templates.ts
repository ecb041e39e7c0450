// The templates tab: the built-in scenes, their examples, and a copy of their code for the workspace.
import { byId, whileDisabled } from "../common/elements.ts"
import { escapeHtml as e } from "../common/markup.ts"
import { openLivePlayer } from "../live/live.ts"
import { languageItems, languageLabel, uiSampleLanguage } from "../samples/sample-locale.ts"
import type { SceneTemplate } from "../samples/sample-types.ts"
import { catalogText } from "../text/catalog-text.ts"
import { formatNumber, t } from "../text/i18n.ts"
import { NO_FILTERS } from "./grid/sample-grid.ts"
import type { LibraryContext } from "./library-context.ts"
import { coverMarkup, listed, sceneBestFor, sceneTitle, templateName, text } from "./sample-labels.ts"

/**
 * The most uses a card names; the rest are left out.
 */
const SHOWN_USES = 3

/**
 * Returns the card as markup, and its buttons carry the action and the template's number for the
 * click listener below. A template used in samples leads with those; one without offers a new work
 * first and its example beside it.
 */
function templateCard(template: SceneTemplate, bestFor: string[] | undefined): string {
  const { no, samples, category } = template
  const language = uiSampleLanguage()
  const title = sceneTitle(template)
  const counted = { count: samples, samples: formatNumber(samples) }
  // False and empty parts are filtered out before joining, so a template without samples or
  // category shows only its language. That is the reader's if the template has it, otherwise the
  // template's own.
  const meta = [
    languageLabel(template.languages?.includes(language) ? language : template.language),
    samples > 0 && t("library.usedInSamples", counted),
    category && catalogText("scene", no, "category", category),
  ]
  const uses = sceneBestFor(no, bestFor).slice(0, SHOWN_USES)
  // Label and name go into the markup as they are, so callers must pass text that is ready for it.
  // Without a name there is no aria-label, and the label itself is read out.
  const button = (action: string, look: string, label: string, name = "") =>
    `<button type="button" class="${look} small" data-action="${action}" data-no="${e(no)}"
      data-zr="template.card.${action}"${name && ` aria-label="${name}"`}>${label}</button>`
  const create = (look: string) =>
    button("new", look, text("library.newExample"), text("library.newExampleTitle", { no, title }))
  const example = button(
    "example",
    "secondary",
    text("library.viewExample"),
    text("library.playExampleTitle", { no, title }),
  )
  // With 3 samples the card shows "view samples" first and "new" second, and no example button.
  // With 0 it shows "new" first, then the example.
  const actions =
    samples > 0
      ? button("samples", "primary", text("library.viewSamples", counted)) + create("secondary")
      : create("primary") + example
  return `<article class="card template-card" data-zr="template.card" data-zr-key="${e(no)}">
    <div class="cover">${coverMarkup({ title, cover: template.covers?.[language] ?? template.cover })}</div>
    <h2>${e(templateName(template))}</h2>
    <p class="hint">${e(meta.filter(Boolean).join(" · "))}</p>
    ${uses.length ? `<p class="soft">${text("library.fitFor", { uses: listed(uses) })}</p>` : ""}
    <div class="row template-actions">${actions}</div>
    <details class="disclosure"><summary>${text("library.advanced")}</summary>
      ${button("fork", "text-button", text("library.copyTemplateCode"))}
    </details>
  </article>`
}

export function libraryTemplates(context: LibraryContext): void {
  const { host, lib, ops } = context
  // Reads context.data at each call, because the library is loaded after this is installed and may
  // be replaced.
  const templateOf = (no: string) => context.data?.templates.find(template => template.no === no)
  const sceneOf = (no: string) => context.data?.sceneTemplates.find(template => template.no === no)
  // A work's title, in the catalogue's own language.
  const exampleOf = (no: string) => ({ no, title: `${templateOf(no)?.title || no}示例` })

  // Does nothing until the data is there. Templates in other languages appear only with showAll,
  // and if none is left the empty notice is shown.
  ops.renderTemplates = () => {
    if (!context.data) return
    const shown = languageItems(context.data.templates, { locale: context.language, showAll: lib.showAll })
    // The scene's own list of uses comes first; the template's is taken only if the scene is
    // unknown or has none.
    const cards = shown.map(template => templateCard(template, sceneOf(template.no)?.bestFor ?? template.bestFor))
    byId("templateGrid").innerHTML = cards.join("")
    byId("templateLanguageEmpty").hidden = shown.length > 0
  }

  // Other filters are cleared first, so the samples tab shows all that use this template and the
  // count isn't narrowed by an earlier search.
  function showSamples(no: string): void {
    ops.setFilters({ ...NO_FILTERS, tpl: no })
    ops.selectTab("samples")
    ops.renderSamples()
    // The button that was clicked is on the tab just left, so focus moves to the control that
    // undoes the filter.
    byId("libraryTemplateFilterClear").focus()
    // Read after renderSamples, which has brought the list in line with the new filter.
    const count = lib.list.length
    ops.announce(t("library.templateTopics", { no, count, topics: formatNumber(count) }), true)
  }

  // Shares the `browse` count with sample openings: whichever the user asks for last wins, and the
  // other ends its wait without opening a player.
  async function templateExample(no: string, opener: HTMLElement): Promise<void> {
    const turn = ++context.browse
    const isNeeded = () => context.browse === turn
    ops.announce(t("library.prepareExample", { no }))
    try {
      const work = await ops.prepare(no, { isNeeded })
      if (!work || !isNeeded()) return
      // Removes the "preparing" text before the player opens, so it isn't left behind on the page.
      ops.announce("")
      await openLivePlayer(work, {
        sample: { title: sceneTitle(templateOf(no)) || no, cover: templateOf(no)?.cover },
        post: host.post,
        toast: host.toast,
        autoplay: true,
        isCurrent: isNeeded,
        onClose: () => opener.focus(),
        reel: {
          meta: t("library.exampleMeta", { no, title: sceneTitle(templateOf(no)) }),
          label: "",
          onCopy: choice => ops.copy(exampleOf(no), null, choice),
          voiceNote: t("library.exampleNoVoice"),
        },
      })
    } catch (error) {
      // An outdated request must not wipe the announcement of the one that followed it. Its
      // failure is still shown as a toast.
      if (isNeeded()) ops.announce("")
      host.toast((error as Error).message)
    }
  }

  // Reports into one status line, first the progress and then the result or the error's message,
  // so a later fork overwrites the earlier text.
  async function fork(no: string): Promise<void> {
    const status = byId("templateForkStatus")
    status.textContent = t("library.forkingTemplate", { no })
    try {
      // The service is asked by id, while the cards carry numbers, so the number is looked up
      // among the scenes first and then among the templates.
      const made = await host.post("/api/scene-templates/fork", { id: sceneOf(no)?.id ?? templateOf(no)?.id })
      const directory = made.relativeDirectory ?? made.directory
      status.textContent = t("library.forkedTemplate", { no: made.no ?? "", directory, module: made.module })
    } catch (error) {
      status.textContent = (error as Error).message
    }
  }

  // One listener on the panel serves all the cards, since renderTemplates replaces their markup
  // and would lose listeners set on the buttons.
  byId("libraryPanelTemplates").addEventListener("click", ({ target }) => {
    const button = (target as Element).closest<HTMLButtonElement>("[data-action]")
    const { action, no } = button?.dataset ?? {}
    // Clicks beside a button end here, as do buttons without a template number.
    if (!button || !no) return
    // "new" copies the template's example sample if the library has it, and otherwise the
    // template's own example under a made-up title. Copying and forking disable the button while
    // they run.
    if (action === "samples") showSamples(no)
    else if (action === "new") void ops.copy(ops.find(templateOf(no)?.example ?? undefined) ?? exampleOf(no), button)
    else if (action === "example") void templateExample(no, button)
    else if (action === "fork") void whileDisabled(button, () => fork(no))
  })
}
