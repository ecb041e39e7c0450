/*
 * Runs the first-run service against the real settings and job stores in one scratch workspace,
 * with fakes for models, voices, agents and events. The helper firstRun builds a service with a
 * decision folder of its own, so no test inherits another's completed state, though saved settings
 * are shared. The first three tests call the service directly: the gate, the choices, and the
 * model session. The fourth goes through the channel handlers, where sender and quitting checks
 * come before the service, and the last covers the reading of Windows voices.
 */
import assert from "node:assert/strict"
import { once } from "node:events"
import { mkdtempSync } from "node:fs"
import { join } from "node:path"
import { test } from "node:test"
import type { Fields } from "../../contracts/values.ts"
import { routes } from "../../contracts/workbench/routes.ts"
import { scratchWorkspace, writeWork } from "../../service/api/http/server.fixture.ts"
import { capabilitiesFor } from "../../service/base/channel.ts"
import { modelStatus } from "../../service/models/store.ts"
import { getJob } from "../../service/workspace/jobs/job-store.ts"
import { getSettings, updateSettings } from "../../service/workspace/settings/settings-store.ts"
import { createSettingsUpdateHandler } from "../pages/settings-channel.ts"
import type { ChannelHandler, Sender } from "../shell/types.ts"
import { createFirstRunService, type FirstRunDependencies, setupSystemVoices } from "./first-run.ts"
import { installFirstRunRequestGuards } from "./first-run-gate.ts"

/**
 * Made before any test runs; the works and the decision folders below live in it.
 */
const root = scratchWorkspace()
/**
 * A complete choice with few needs: subtitles ask for no voice, and mcp needs no installed agent
 * in the default edition. Tests change single fields of it.
 */
const CHOICE = { action: "complete", mode: "mcp", engine: "subtitles", language: "en", boundaryAccepted: true }

/**
 * deps is spread last, so a test can replace any of the defaults.
 */
function firstRun(deps: Partial<FirstRunDependencies> = {}) {
  const providers = {
    llm: {
      providers: [
        { name: "codex-cli", installed: true },
        { name: "claude-cli", installed: false },
      ],
    },
    tts: {
      providers: [
        { name: "system", available: true },
        { name: "sherpa-kokoro", available: false },
      ],
    },
  }
  return createFirstRunService({
    directory: mkdtempSync(join(root, "run-")),
    getSettings,
    updateSettings,
    getJob,
    modelStatus,
    doctor: async () => ({ checks: [], providers }),
    // Never finishes by itself: it waits for the abort and then rejects with its reason, which
    // holds the session open for as long as a test wants.
    downloadModel: (_, { signal }) => once(signal!, "abort").then(() => Promise.reject(signal!.reason)),
    deleteModel: async () => {},
    pickDefaultTtsEngine: () => "system",
    machine: { platform: "linux", arch: "x64", memoryGB: 8 },
    // The Chinese voice stands first, so a choice of English that yields Samantha proves the match
    // by locale and not the fallback to the first.
    systemVoices: () => [
      { name: "Tingting", locale: "zh_CN" },
      { name: "Samantha", locale: "en_US" },
    ],
    localVoice: () => "local",
    busy: () => false,
    agentSetup: () => ({}),
    agentConfig: () => ({}),
    mcpHost: null,
    languageChanged() {},
    emit() {},
    ...deps,
  })
}

// Each case is asked after a mere deferral, then one is asked again after completion.
test("until the first run is completed, nothing starts that could leave the machine", async () => {
  const service = firstRun()
  // The four works differ in what a rerun would do: one has a storyboard, one has none, one also
  // has a description request, and one has a cloud engine in its settings.
  writeWork("board", {}, { hasStoryboard: true })
  writeWork("text", {})
  writeWork("described", {}, { hasStoryboard: true, descriptionRequest: {} })
  writeWork("cloud", {}, { hasStoryboard: true, settings: { tts: { engine: "openai-speech" } } })
  const cloud = { tts: { engine: "openai-speech" } }
  // A case without a status expects the request to be let through.
  const cases: [path: string, body: Fields, status?: number][] = [
    ["describe", {}, 409],
    ["videos/open", {}],
    ["settings", cloud, 409],
    ["settings", { ...cloud, narration: false }],
    ["settings", { llm: {} }, 409],
    ["storyboards/import", { settings: JSON.stringify({ review: "once" }) }, 409],
    ["jobs/board/render", {}],
    ["jobs/text/retry", {}, 409],
    ["jobs/described/render", {}, 409],
    ["jobs/described/render", { compileOnly: true }],
    ["jobs/cloud/live/export", {}, 409],
    ["jobs/cloud/storyboard", { settings: { tts: { provider: "sherpa-kokoro" } } }],
    ["jobs/absent/render", {}, 404],
  ]
  const ask = async (path: string, body: Fields) => {
    // Splits a readable path into route and id: jobs/board/render becomes POST
    // /api/jobs/:id/render with the id board.
    const id = /^jobs\/(\w+)/.exec(path)?.[1]
    return (
      await service.authorizeRequest(`POST /api/${id ? path.replace(id, ":id") : path}`, { params: { id }, body })
    )?.status
  }
  // Putting the decision off must leave the gate shut, which the 409 cases then show.
  await service.dispatch({ action: "defer", language: "zh" })
  for (const [path, body, status] of cases)
    assert.equal(await ask(path, body), status, `${path} ${JSON.stringify(body)}`)
  await service.dispatch(CHOICE)
  // A deferral after completion must not overwrite the record, or the next line would get 409
  // again.
  await service.dispatch({ action: "defer", language: "zh" })
  assert.equal(await ask("describe", {}), undefined)
})

// First come the refusals by code, then one accepted choice and what it stores.
test("a choice is refused for what this edition or machine lacks, and else becomes the settings", async () => {
  // An edition without agent tools, where mcp goes over the local bridge. So codex-cli is an
  // invalid choice there, and mcp fails only for want of a host.
  const store = { capabilities: capabilitiesFor("mas") }
  // Each case is a change to CHOICE, the expected code and, if needed, other dependencies.
  // "constructor" checks that a name inherited by every object is not taken for an action.
  const cases: [Fields, string, Partial<FirstRunDependencies>?][] = [
    [{ action: "constructor" }, "INVALID_ACTION"],
    [{ boundaryAccepted: "true" }, "INVALID_CHOICE"],
    [{ action: "defer", language: "fr" }, "INVALID_CHOICE"],
    [{}, "BUSY", { busy: () => true }],
    [{ mode: "claude-cli" }, "AGENT_UNAVAILABLE"],
    [{ mode: "codex-cli" }, "INVALID_CHOICE", store],
    [{}, "AGENT_UNAVAILABLE", store],
    [{ engine: "sherpa-kokoro" }, "VOICE_UNAVAILABLE"],
    [{ engine: "system" }, "VOICE_UNAVAILABLE", { systemVoices: () => [] }],
  ]
  for (const [change, message, deps] of cases)
    await assert.rejects(firstRun(deps).dispatch({ ...CHOICE, ...change }), { message })

  // The empty baseUrl must not reach the settings, while the preset that is missing here is filled
  // in as "openai".
  await firstRun().dispatch({ ...CHOICE, mode: "openai-compatible", model: "m", baseUrl: "", engine: "system" })
  const { voice, narration, tts, llm } = await getSettings()
  assert.deepEqual([voice, narration, tts?.engine, tts?.fallback], ["Samantha", true, "system", true])
  assert.deepEqual(llm, { provider: "openai-compatible", preset: "openai", model: "m" })
})

// Also shows that a cancelled download leaves the service free for the next action.
test("a download keeps other actions out, and ends as cancelled when it is", async () => {
  const phases: string[] = []
  const { dispatch } = firstRun({ emit: (event: any) => phases.push(event.phase) })
  // Resolves while the download still runs, so the actions in the loop meet an open session.
  await dispatch({ action: "download" })
  for (const action of ["download", "delete", "complete"]) await assert.rejects(dispatch({ ...CHOICE, action }), /BUSY/)
  // Waits for the session to end; without that the deletion on the next line would be BUSY.
  await dispatch({ action: "cancel" })
  await dispatch({ action: "delete" })
  // No "downloading" appears, because the fake download never reports progress.
  assert.deepEqual(phases, ["checking", "cancelled", "deleted"])
})

// Starts in the quitting state, then turns it off and walks one service from locked to completed.
test("the channels refuse strangers, and while quitting all but what cancels or reads", async () => {
  const handlers = new Map<string, ChannelHandler>()
  const views: string[] = []
  // The handlers read this through a function, so changing it later affects those already
  // registered.
  let isDraining = true
  const service = firstRun()
  const shared = {
    trusted: ({ url }: Sender) => url === "own",
    isDraining: () => isDraining,
    bridge: { dispatch: async () => ({ status: 202, body: {} }) },
  }
  installFirstRunRequestGuards({ ...shared, service, app: { handle: (name, answer) => handlers.set(name, answer) } })
  const settings = createSettingsUpdateHandler({
    ...shared,
    firstRun: service,
    busy: () => false,
    mcpHost: null,
    onOpen() {},
    onComplete: view => views.push(view),
    openExternal: () => Promise.reject(new Error("no browser")),
  })
  const ask = async (path: string, body = {}, url = "own") => {
    // The guards skip the settings route, so its channel is missing from the map and the settings
    // handler is used instead.
    const handler = handlers.get(routes.find(({ route }) => route === `POST /api/${path}`)!.channel) ?? settings
    const { status, body: answer } = (await handler({ url } as Sender, { body })) as any
    // Gives the code when the error is one in capitals, else the status. A missing error is tested
    // as the text "undefined", which does not match.
    return /^[A-Z_]+$/.test(answer.error) ? answer.error : status
  }
  // Strangers are rejected even while quitting, so the sender check comes before the refusal to
  // work.
  for (const path of ["jobs/:id/cancel", "settings"])
    await assert.rejects(ask(path, {}, "other"), /Untrusted IPC sender/)
  // A job's cancel gets through to the bridge's 202, but cancelling an agent run is refused with
  // 409.
  assert.deepEqual([await ask("jobs/:id/cancel"), await ask("jobs/:id/agent-run/cancel")], [202, 409])
  assert.equal(await ask("settings", { mcpHost: { action: "status" } }), "MCP_HOST_UNAVAILABLE")
  assert.equal(await ask("settings", { feedback: {} }), "BUSY")

  isDraining = false
  // The order matters: the same llm change is refused at first, and accepted once the inline
  // choice has completed the first run.
  const cases: [Fields, unknown][] = [
    [{ feedback: "yes" }, "INVALID_REQUEST"],
    [{ feedback: {} }, "FEEDBACK_OPEN_FAILED"],
    [{ llm: {} }, 409],
    [{ firstRun: { ...CHOICE, uiLanguage: 7 } }, "SETUP_FAILED"],
    [{ firstRun: { ...CHOICE, inline: true } }, 200],
    [{ firstRun: { ...CHOICE, open: "library" } }, 200],
    [{ llm: {} }, 202],
  ]
  for (const [body, expected] of cases) assert.equal(await ask("settings", body), expected, JSON.stringify(body))
  // The inline completion does not call onComplete; only the choice that names a view to open
  // does.
  assert.deepEqual(views, ["library"])
})

// The output is a bare object with a Windows line ending, and must still come back as a list of
// one.
test("Windows names one voice without a list around it", async () => {
  const execute = async () => ({ stdout: '{"name":"Huihui","locale":"zh-CN"}\r\n' }) as any
  assert.deepEqual(await setupSystemVoices({ platform: "win32", execute }), [{ name: "Huihui", locale: "zh-CN" }])
})
