// The way of telling that the next document gets, laid over the saved settings.
import { byId } from "../common/elements.ts"
import { page } from "../page.ts"
import { catalogText } from "../text/catalog-text.ts"
import { t } from "../text/i18n.ts"
import { offers, type ProductionTemplate } from "./offers.ts"
import { populateSettings } from "./production-form.ts"

const select = () => byId<HTMLSelectElement>("templateSelect")

/**
 * A select value that matches no template gives the first one offered, so the result is undefined
 * only when none is offered.
 */
export const selectedTemplate = () => offers.templates.find(({ id }) => id === select().value) ?? offers.templates.at(0)

export function fillTemplateSelect(): void {
  const option = ({ id, name, version }: ProductionTemplate) =>
    new Option(`${catalogText("template", id, "name", name)} · v${version}`, id)
  select().replaceChildren(...offers.templates.map(option))
  // Runs after the options are in place, since a select can't take a value that it has no option
  // for.
  selectSavedTemplate()
}

export function selectSavedTemplate(): void {
  const saved = page.state?.settings?.templateId
  select().value = offers.templates.find(({ id }) => id === saved)?.id ?? "general"
}

export function applyTemplate(): void {
  const [template, saved] = [selectedTemplate(), page.state?.settings]
  if (!template || !saved) return
  const { id, description, audience, strategy } = template
  // The saved settings already hold the saved template's defaults, as the user has changed them since.
  const defaults = id === saved.templateId ? {} : template.defaults
  // Merged field by field, because the plain spread below would let a template's partial theme
  // replace the saved one whole. When neither side has a theme, the key isn't added.
  const theme = (saved.theme || defaults.theme) && { ...saved.theme, ...defaults.theme }
  offers.createBase = { ...saved, ...defaults, templateId: id, ...(theme && { theme }) }

  // Reads the template's own defaults and not the local `defaults`, which is empty when the saved
  // template is the chosen one.
  const hasNoOutro = template.defaults.brandOutro === "off"
  byId("templateDescription").textContent = t("app.settingsTemplateDescription", {
    description: catalogText("template", id, "description", description),
    audience: catalogText("template", id, "audience", audience),
    structure: catalogText("template", id, "structure", strategy.structure.join(" → ")),
    outro: t(hasNoOutro ? "app.settingsTemplateNoBrandOutro" : "app.settingsTemplateBrandOutroEditable"),
  })
  populateSettings(byId("createSettings"), offers.createBase, { replace: true })
}
