// The brief workspace: an idea or a document becomes a video here, or a brief for the user's own agent.
import { writeText } from "../common/elements.ts"
import type { Brief, BriefReference } from "../common/workbench-state.ts"
import { t } from "../text/i18n.ts"
import { createAccountChoice } from "./brief/account-choice.ts"
import { controlsOf, type NewVideoConfig } from "./brief/brief-config.ts"
import { createBriefList } from "./brief/brief-list.ts"
import { createBriefSource, type Source } from "./brief/brief-source.ts"
import { inferVideoIntent } from "./brief-prompt.ts"

export { renderBriefCards } from "./brief/brief-cards.ts"
export { installOpenMenu } from "./open-menu.ts"
/**
 * Derived from the function, so it follows whatever createNewVideo returns.
 */
export type NewVideo = ReturnType<typeof createNewVideo>

/** The workspace at the moment of the click. */
type Draft = Source & { text: string; reference: BriefReference | null; signature: string }

/**
 * Compared with a count of code points, while LONGEST_TITLE below cuts by UTF-16 units. The same
 * number therefore allows 200 emoji here but 100 there.
 */
const SHORT_IDEA = 200
const LONGEST_TITLE = 200
const OPTIONS = { style: "agent", sound: "agent", language: "auto", duration: "agent" }

/**
 * Exactly 200 characters still go without a brief. A document or a reference needs one however
 * short the text is.
 */
const needsBrief = ({ text, file, picked, reference }: Draft) =>
  Boolean(file || picked || reference) || [...text.trim()].length > SHORT_IDEA

/**
 * Gives form data only when there is a file to upload, and a plain object otherwise. The uploaded
 * form has no title field.
 */
function briefRequest({ text, file, picked, reference }: Draft, destination: string): FormData | object {
  if (!file) {
    const whole = picked?.title || text.trim().split(/\r?\n/)[0]
    // The cut can fall inside a surrogate pair, and the first half left at the end would be a
    // broken character, so it is removed.
    const title = whole.slice(0, LONGEST_TITLE).replace(/[\uD800-\uDBFF]$/, "")
    const sourcePath = picked?.source?.path
    return {
      title,
      text,
      destination,
      ...(picked && { sourcePath }),
      options: OPTIONS,
      ...(reference && { reference }),
    }
  }
  const form = new FormData()
  form.append("file", file)
  form.append("text", text)
  form.append("destination", destination)
  form.append("options", JSON.stringify(OPTIONS))
  if (reference) form.append("reference", JSON.stringify(reference))
  return form
}

export function createNewVideo(config: NewVideoConfig) {
  const { api, getState, localGenerate, connectionStatus, noAI, doc } = config
  const control = controlsOf(doc)
  const idea = control<HTMLTextAreaElement>("newVideoText")
  const say = (text = "") => writeText(control("briefStatus"), text)
  const accounts = createAccountChoice(config)
  // The list is created on the next line and itself needs source, so the two can't change places.
  // This works because the callback reads list only when it is called, which must not happen while
  // the source is being created.
  const source = createBriefSource(config, { shown: say, picked: () => list.reload() })
  const list = createBriefList(config, source.isStaging)
  let reference: BriefReference | null = null
  // Stands for the empty workspace: no text, no selection, no reference. It must keep the shape
  // that signature builds, or an untouched form would count as changed.
  let submitted = JSON.stringify(["", null, null])
  let saving = false

  const signature = () => JSON.stringify([idea.value, source.selection(), reference])

  async function submit(handsOff: boolean): Promise<void> {
    // Everything is captured before the first await, so later typing doesn't alter what is sent.
    // Holding the source keeps its document from being deleted during the submission.
    const draft = { text: idea.value, reference, signature: signature(), ...source.hold() }
    if (!draft.text.trim() && !draft.file && !draft.picked) {
      say(t("app.nvRequired"))
      return idea.focus()
    }
    saving = true
    say()
    try {
      const destination = handsOff ? "agent" : await accounts.settleDestination()
      // No destination was settled on, so nothing is sent and the text stays; the finally block
      // still releases the source.
      if (!destination) return
      await (destination === "agent" ? handOff(draft) : makeHere(draft))
      await list.reload()
    } catch (error) {
      say((error as Error).message || t("app.nvError"))
    } finally {
      // Runs on every way out of the try. After a saved brief it is the second release, this time
      // without a brief.
      await source.release()
      saving = false
    }
  }

  async function saveBrief(draft: Draft, destination: string): Promise<Brief> {
    // An empty answer becomes an empty object and so ends in the error below.
    const { brief } = (await api("/api/briefs", { method: "POST", body: briefRequest(draft, destination) })) ?? {}
    if (!brief?.id) throw new Error(t("app.nvError"))
    await source.release(brief)
    return brief
  }

  async function handOff(draft: Draft): Promise<void> {
    const brief = await saveBrief(draft, "agent")
    // Set before the copying, because the brief is saved by now and a failed copy must not make it
    // count as unsubmitted. The draft's signature is used, so anything typed since the click still
    // counts as a change.
    submitted = draft.signature
    await list.copyPrompt(brief)
    say(t((await connectionStatus?.()) ? "app.nvHandoffConnected" : "app.nvHandoffReady"))
  }

  /** Such a brief is listed nowhere: until the production is accepted, the user has the text only in this page. */
  async function makeHere(draft: Draft): Promise<void> {
    const brief = needsBrief(draft) ? await saveBrief(draft, "app") : undefined
    await localGenerate({ ...(brief && { brief }), text: draft.text, inferred: inferVideoIntent(draft.text) })
    // Reached only if localGenerate didn't throw, so a refused production leaves the text marked
    // as unsubmitted even though its brief was saved.
    submitted = draft.signature
  }

  function setReference(next: BriefReference | null): void {
    reference = next
    const shown = control("briefReference")
    // The text goes in as textContent, so a title with tags is shown as written. Null empties both
    // and the row below is hidden.
    shown.title = shown.textContent = next ? t("app.nvReference", { no: next.id, title: next.title }) : ""
    control("briefReferenceRow").hidden = !next
    say()
    idea.focus()
  }

  idea.addEventListener("input", () => say())
  // Both buttons go through exclusively on the same accounts object, as they share the one draft
  // and the saving flag.
  control("briefCreate").addEventListener("click", () => accounts.exclusively(() => submit(false)))
  control("newVideoExternalAgent").addEventListener("click", () => accounts.exclusively(() => submit(true)))
  control("briefRemoveReference").addEventListener("click", () => setReference(null))
  control("newVideoSample").addEventListener("click", () => {
    noAI?.({ text: idea.value, aspectRatio: inferVideoIntent(idea.value).aspectRatio })
  })

  return {
    // The default is evaluated on each call, so calling without an argument draws the current
    // state.
    update(state = getState()): Promise<void> {
      accounts.render(state)
      return list.update(state)
    },
    reload: list.reload,
    fromReference: ({ no, title }: { no: string; title?: string }) => setReference({ id: no, title: title || no }),
    // A submission under way counts as unsubmitted, because it may still fail.
    hasUnsubmittedChanges: () => saving || signature() !== submitted,
  }
}
