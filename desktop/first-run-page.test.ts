// The first run as the user meets it, in the real application.
import assert from "node:assert/strict"
import { test } from "node:test"
import { installStandIns } from "../service/agents/runs/stand-in.fixture.ts"
import { getSettings } from "../service/workspace/settings/settings-store.ts"
import { scratchDesktop, startApplication, until, workbenchPage } from "./application.fixture.ts"

// Stands before the start because the child gets the environment as it is at that moment.
installStandIns((await scratchDesktop()).root).plan("claude")

test("a refused choice is sent again only after a consent, and then as the setup chose it", async context => {
  const application = startApplication(["--remote-debugging-port=0"])
  // Registered before anything can fail, so that a failed wait leaves no process behind.
  context.after(() => application.kill())
  await application.ready()
  const page = await workbenchPage()
  const setup = page.locator(".first-run-dialog")
  const account = page.locator("#agentProviderList").getByLabel("Use Claude")
  await page.locator("#createView").waitFor()
  await page.locator("#settingsButton").press("Enter")
  await page.click("#aiConnections > summary")

  await account.click()
  await setup.getByRole("button", { name: "Start with Claude" }).waitFor()
  await page.keyboard.press("Escape")
  await page.keyboard.press("Escape")
  await setup.locator("#defer").click()
  // "attached" is enough, as the message needn't be visible. The settings are read from disk by
  // the test itself and must show that putting the setup off saved no choice.
  await page.locator("#agentProviderList [role=alert]").waitFor({ state: "attached" })
  assert.equal((await getSettings()).llm, undefined)

  await page.locator("#settingsButton").press("Enter")
  await account.click()
  await setup.getByText("Other ways to connect").click()
  await setup.getByRole("button", { name: "Connect your own agent" }).click()
  await setup.getByText("[mcp_servers.sorvane]").waitFor()
  await setup.getByRole("button", { name: "Use an API service" }).click()
  // Typed only to be dropped: the strict comparison below allows no model beside the preset chosen
  // after it. It also shows that the setup's choice was saved, not the Claude account whose click
  // opened it.
  await setup.locator('[name="llmModel"]').fill("of another service")
  await setup.locator("#preset").selectOption("moonshot")
  await setup.getByRole("button", { name: "Start with this service" }).click()
  await setup.waitFor({ state: "detached" })
  await page.locator("#agentProviderList input:enabled").waitFor()
  // The application writes the settings in another process, so they may appear a little later.
  await until(async () => (await getSettings()).llm)
  assert.deepEqual((await getSettings()).llm, { provider: "openai-compatible", preset: "moonshot" })

  // `void` keeps `evaluate` from waiting for the promise, so the test goes on to the dialog
  // whether or not the call has been answered.
  await page.evaluate(`void api.settings({ body: { firstRun: { action: "open" } } })`)
  await page.locator("#setup").getByText("Ready", { exact: true }).waitFor()
  await page.getByRole("button", { name: "Start with Claude" }).click()
  await page.locator("#createView").waitFor()
  // The earlier service is replaced, so this can't pass on what was saved before.
  assert.equal((await getSettings()).llm?.provider, "claude-cli")
})
