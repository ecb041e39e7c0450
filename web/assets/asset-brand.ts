// The brand kit: which assets are the logos and fonts, the four colours, and the outro.
import { escapeHtml } from "../common/markup.ts"
import { t } from "../text/i18n.ts"
import type { AssetContext, AssetState } from "./asset-context.ts"
import { assetName, assetType } from "./asset-filter.ts"
import { button, icon, option, preview, text } from "./asset-markup.ts"

/**
 * Each slot name serves three ends: the key under brand.logos, the suffix of the select's name
 * (logo-light) and the suffix of its text key. The markup, the change listener and the saved body
 * must agree on it.
 */
const SLOTS = ["light", "dark", "square"] as const
const COLOURS = ["primary", "text", "background", "accent"] as const
/**
 * A colour input shows black when its value is empty or malformed, so a colour the brand lacks
 * gets a full six-digit value from here.
 */
const FALLBACK_COLOURS = { primary: "#202a25", text: "#202a25", background: "#ffffff", accent: "#c9f65a" }
/**
 * The keys are the values sent to the server as outro; the values are the text keys of their
 * labels.
 */
const OUTROS = { sorvane: "app.htmlEndCardSorvane", mine: "app.htmlEndCardMine", off: "app.htmlEndCardOff" }

const ofType = ({ assets }: AssetState, type: string) => assets.filter(asset => assetType(asset) === type)
const section = (key: string, content: string) => `<fieldset><legend>${text(key)}</legend>${content}</fieldset>`

/**
 * Looks among images alone, so an empty id, or the id of an asset that has left the library, ends
 * in the plus icon. Both the first drawing and the change listener use it.
 */
function logoPreview(state: AssetState, id?: string): string {
  const logo = ofType(state, "image").find(asset => asset.id === id)
  return logo ? preview(logo) : icon("plus-lg")
}

function logoField(state: AssetState, slot: (typeof SLOTS)[number]): string {
  const chosen = state.brand.logos?.[slot]
  const images = ofType(state, "image").map(asset => option(asset.id, escapeHtml(assetName(asset)), chosen))
  return `<div class="field"><span class="cover" data-logo="${slot}">${logoPreview(state, chosen)}</span>
    <label class="field">${text(`logo${slot}`)}
      <select name="logo-${slot}">${option("", text("none"))}${images.join("")}</select></label></div>`
}

function formMarkup(state: AssetState): string {
  const { colors, fonts = [], outro } = state.brand
  // The fallback is taken with ||, so an empty string in the brand is replaced as well as a
  // missing colour.
  const colour = (name: (typeof COLOURS)[number]) => `<label class="choice">
    <input type="color" name="color-${name}" value="${escapeHtml(colors?.[name] || FALLBACK_COLOURS[name])}">
    ${text(`color${name}`)}</label>`
  const fontBoxes = ofType(state, "font").map(
    font => `<label class="choice"><input type="checkbox" name="font" value="${escapeHtml(font.id)}"
      ${fonts.includes(font.id) ? "checked" : ""}>${escapeHtml(assetName(font))}</label>`,
  )
  // A brand without an outro shows "sorvane" as chosen, and saving the form then stores that
  // value.
  const outros = Object.entries(OUTROS).map(([value, key]) => option(value, text(key), outro || "sorvane"))
  const fontChoice = fontBoxes.join("") || `<p class="hint">${text("noFonts")}</p>`
  return `<form class="stack"><div><h2>${text("brand")}</h2><p class="hint">${text("brandHint")}</p></div>
    ${section("logos", `<div class="asset-logos">${SLOTS.map(slot => logoField(state, slot)).join("")}</div>`)}
    ${section("colors", `<div class="row">${COLOURS.map(colour).join("")}</div>`)}
    ${section("fonts", `<div class="row">${fontChoice}${button("secondary small", "add", text("uploadFont"))}</div>`)}
    ${section(
      "outro",
      `<div class="row"><select name="outro" aria-label="${text("outro")}">${outros.join("")}</select>
      ${button("text-button", "outro", text("chooseOutro"))}</div>`,
    )}
    <div class="row"><button class="secondary">${text("common.save")}</button><span class="hint" role="status"></span></div>
  </form>`
}

export function assetBrand({ state, part, post, attempt }: AssetContext) {
  const panel = part("brand")

  // Sends the whole form, not just what changed. If the request fails, state.brand stays as it was
  // and the error goes on to attempt, which shows it.
  async function save(form: HTMLFormElement): Promise<void> {
    const values = new FormData(form)
    const read = (prefix: string, names: readonly string[]) =>
      Object.fromEntries(names.map(name => [name, values.get(`${prefix}-${name}`)]))
    // Unticked boxes are absent from the form data, so getAll yields the ticked font ids, or an
    // empty list when there are none.
    const chosen = { logos: read("logo", SLOTS), colors: read("color", COLOURS), fonts: values.getAll("font") }
    // The spread of the old brand comes first: the form's values win, while brand fields that the
    // form does not show are sent back unchanged. The answer becomes the new brand.
    state.brand = await post("/api/assets/brand", { ...state.brand, ...chosen, outro: values.get("outro") })
    form.querySelector("[role=status]")?.replaceChildren(t("assets.saved"))
  }

  // The listeners sit on the panel because renderBrand replaces the form inside it; listeners on
  // the form would be lost with each drawing.
  panel.addEventListener("submit", event => {
    event.preventDefault()
    attempt(() => save(event.target as HTMLFormElement))
  })
  // Any change clears the "saved" message, since the form may now differ from the stored brand.
  // The new logo is previewed from the select's value, and state.brand stays untouched until the
  // form is saved.
  panel.addEventListener("change", ({ target }) => {
    const { name, value } = target as HTMLSelectElement
    panel.querySelector("[role=status]")?.replaceChildren()
    // "logo-dark" becomes "dark" and finds its cover. A name such as "color-text" or "font" passes
    // through unchanged and matches no cover, so nothing is redrawn.
    const box = panel.querySelector(`[data-logo="${name.replace(/^logo-/, "")}"]`)
    if (box) box.innerHTML = logoPreview(state, value)
  })

  // Draws from state.brand alone, so the brand must be read before the group is opened.
  function renderBrand(): void {
    panel.innerHTML = formMarkup(state)
  }
  return { renderBrand }
}
