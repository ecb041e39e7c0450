// Under the stage there is room for a select, not for six chips. It only mirrors them.
import { element } from "../common/elements.ts"
import { t } from "../text/i18n.ts"

/**
 * Offers the palette chips as a select that keeps no state of its own: a choice clicks the chip
 * with the same `data-palette`, and what is selected or disabled is read back from the chips.
 * Options and chips are paired by position, so setup has to run again when the chips change; it
 * then reuses the select it finds.
 */
const chips = () => [...document.querySelectorAll<HTMLButtonElement>("#livePalettes button")]
const paletteSelect = () => document.querySelector<HTMLSelectElement>("#workPaletteSelect")

export function setupPaletteSelect(): void {
  if (!chips().length) return
  const select = paletteSelect() ?? createSelect()
  const options = chips().map(chip => new Option(chip.textContent ?? "", chip.dataset.palette))
  select.replaceChildren(...options)
  syncPaletteSelect()
}

function createSelect(): HTMLSelectElement {
  const select = element("select", "quiet")
  select.id = "workPaletteSelect"
  select.dataset.zr = "editor.palette"
  select.ariaLabel = t("app.mainProjectPalette")
  select.addEventListener("change", () => {
    const chosen = chips().find(chip => chip.dataset.palette === select.value)
    chosen?.click()
    // A disabled chip ignores the click, and this puts the select back on the pressed one.
    syncPaletteSelect()
  })
  const label = element("label", "palette-select", t("live.colours"))
  label.append(select)
  document.getElementById("livePalettes")?.before(label)
  return select
}

export function syncPaletteSelect(): void {
  const select = paletteSelect()
  if (!select) return
  for (const [index, chip] of chips().entries()) {
    const option = select.options[index]
    if (option) Object.assign(option, { disabled: chip.disabled, selected: chip.ariaPressed === "true" })
  }
  select.title = chips().some(chip => chip.disabled) ? t("live.paletteFixed") : ""
}
