// What the live dialog tells about a sample under its picture: the recipe, the prompt, and how it was made.
import { copyText as copyPromptText } from "../common/clipboard.ts"
import { recipeSectionsHTML } from "../samples/recipe-ui.ts"
import type { HowMade, Sample, SamplePrompt, ToolRow } from "../samples/sample-types.ts"
import { currentLocale, formatNumber, t } from "../text/i18n.ts"
import type { LiveReel } from "./live-types.ts"

export { copyPromptText }

const STEP_KEYS = new Map([
  ["storyboard", "library.howMadeStepStoryboard"],
  ["code", "library.howMadeStepCode"],
  ["voice", "library.howMadeStepVoice"],
  ["music", "library.howMadeStepMusic"],
  ["visuals", "library.howMadeStepVisuals"],
  ["edit", "library.howMadeStepEdit"],
])
const PLACE_KEYS = new Map([
  ["local", "library.howMadeLocal"],
  ["cloud", "library.howMadeCloud"],
])
const COPIED_MS = 1600

/**
 * One timer for each kind of button, so that copying the prompt does not disturb the label of the
 * other button.
 */
const copiedTimers = new Map<string, ReturnType<typeof setTimeout>>()

/**
 * Fills the gaps for showSampleHowMade. An empty reproduce text is replaced by the general one as
 * well, because that text decides whether the section is shown.
 */
export function sampleHowMadeView({ no, howMade }: Pick<Sample, "no" | "howMade">): Required<HowMade> {
  const { tools = [], rounds = [], reproduce, requirements = "" } = howMade ?? {}
  return { tools, rounds, requirements, reproduce: reproduce || t("library.howMadeReproduceGeneric", { no }) }
}

export function bindCopy(button: HTMLElement, shown: Element, text: string, doc = document, kind = "prompt"): void {
  const reset = () => {
    clearTimeout(copiedTimers.get(kind))
    button.textContent = t("library.promptCopy")
  }
  async function copy(): Promise<void> {
    try {
      await copyPromptText(text)
    } catch {
      // The user can still copy it by hand.
      return doc.getSelection()?.selectAllChildren(shown)
    }
    // Stops the timer of an earlier copy, which would otherwise cut the new "copied" label short.
    reset()
    button.textContent = t("library.promptCopied")
    copiedTimers.set(kind, setTimeout(reset, COPIED_MS))
  }
  // Binding again for another sample also takes back a "copied" label and its timer left by the
  // one before.
  reset()
  // Assigning onclick replaces the earlier handler, so repeated binding never copies an older
  // text. Without text the button does nothing.
  button.onclick = text ? copy : null
}

export function showSamplePrompt(prompt?: SamplePrompt | null, doc = document): void {
  const section = doc.getElementById("livePrompt")
  if (!section) return
  const text = prompt?.text ?? ""
  const shown = doc.getElementById("livePromptText")!
  section.hidden = !text
  shown.textContent = text
  // The attribute has to be removed when no language is given, or the one of the previous sample
  // would remain.
  if (prompt?.language) shown.lang = prompt.language
  else shown.removeAttribute("lang")
  bindCopy(doc.getElementById("livePromptCopy")!, shown, text, doc, "prompt")
}

function toolLine({ step, tool, model, where = "" }: ToolRow): string {
  const [stepKey, placeKey] = [STEP_KEYS.get(step), PLACE_KEYS.get(where)]
  // An unknown step is shown as it stands, an unknown place is left out. Step "mix" with tool "A",
  // no model and place "cloud" gives "mix · A · " and the label for the cloud.
  return [stepKey ? t(stepKey) : step, tool, model, placeKey && t(placeKey)].filter(Boolean).join(" · ")
}

export function showSampleHowMade(view?: HowMade | null, doc = document): void {
  const section = doc.getElementById("liveHowMade")
  if (!section) return
  const { tools = [], rounds = [], reproduce = "", requirements = "" } = view ?? {}
  const part = (name: string) => doc.getElementById(`liveHowMade${name}`)!
  const make = (tag: string, ...content: (string | Node)[]) => {
    const made = doc.createElement(tag)
    made.append(...content)
    return made
  }
  // Counts from 0: the first entry gets its own label, the second is round 1.
  const roundLabel = (n: number) =>
    n ? t("library.howMadeRoundN", { n: formatNumber(n) }) : t("library.howMadeRoundFirst")

  // The reproduce text alone decides; tools or rounds without it stay hidden with the section.
  section.hidden = !reproduce
  part("Tools").hidden = !tools.length
  part("Tools").replaceChildren(...tools.map(row => make("li", toolLine(row))))
  // Closed again for each sample, even if the viewer had opened the rounds of the last one.
  Object.assign(part("Rounds"), { hidden: !rounds.length, open: false })
  part("RoundsSummary").textContent = rounds.length ? t("library.howMadeRounds", { count: rounds.length }) : ""
  // The rounds exist in these two languages only.
  part("RoundList").lang = currentLocale().startsWith("zh") ? "zh-CN" : "en"
  part("RoundList").replaceChildren(
    ...rounds.map((round, n) => make("li", make("small", roundLabel(n)), make("p", round))),
  )
  part("Reproduce").textContent = reproduce
  bindCopy(part("Copy"), part("Reproduce"), reproduce, doc, "reproduce")
  // This part may be absent from the page. The "!" in part satisfies the type checker only, so the
  // test is needed.
  if (!part("Requirements")) return
  part("Requirements").hidden = !requirements
  part("RequirementsText").textContent = requirements
}

/** Without a sample all three are hidden. */
export function showSampleSections({ prompt, howMade, recipeView }: LiveReel = {}): void {
  showSamplePrompt(prompt)
  showSampleHowMade(howMade)
  const body = document.getElementById("liveRecipeBody")
  if (!body) return
  body.innerHTML = recipeSectionsHTML(recipeView)
  body.lang = recipeView?.language ?? ""
  // Read back from the element, so the section hides when the recipe produced no markup.
  document.getElementById("liveRecipe")!.hidden = !body.innerHTML
}
