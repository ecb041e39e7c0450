/*
 * Plays an agent that talks to the real `mcp` command over standard input and output and follows
 * its guides to the letter. The sample files are cut out of each guide, written to the workspace,
 * previewed and compiled. The work from the last round is then exported, and the session must end
 * without a message that the client could not read.
 */
import assert from "node:assert/strict"
import { existsSync, mkdirSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { after, test } from "node:test"
import { Client } from "@modelcontextprotocol/sdk/client/index.js"
import { StdioClientTransport } from "@modelcontextprotocol/sdk/client/stdio.js"
import { PATIENT } from "../service/agents/mcp/agent.fixture.ts"
import { appDir, dataDir } from "../service/base/disk/paths.ts"
import { openTestWorkspace } from "../service/production/work.fixture.ts"

after(openTestWorkspace())

const SMALL = { width: 1280, height: 720, fps: 24, concurrency: 1, brandOutro: "off", musicFile: "library:none" }

test("an agent that does what its guide says gets from nothing to a film", async t => {
  const client = new Client({ name: "agent", version: "1" })
  const args = [join(appDir(), "cli", "sorvane.mjs"), "mcp"]
  const env = process.env as Record<string, string>
  const unreadable: Error[] = []
  // Standard output belongs to the protocol, so a stray line printed there by the server ends up
  // in this list, which must be empty at the end.
  client.onerror = error => unreadable.push(error)
  await client.connect(new StdioClientTransport({ command: process.execPath, args, env, stderr: "ignore" }))
  t.after(() => client.close())
  const read = async (uri: string) => ((await client.readResource({ uri })).contents[0] as { text: string }).text
  // The tools answer with JSON as text in the first content item. The `undefined` leaves the
  // result schema at its default, so that the options can follow it.
  const call = async (name: string, input: Record<string, unknown>) =>
    JSON.parse(
      ((await client.callTool({ name, arguments: input }, undefined, PATIENT)).content as { text: string }[])[0].text,
    )
  // One call waits for 50 seconds at most, and a timeout only means asking again. The loop has no
  // limit of its own.
  const settled = async (jobId: string, waitFor: string) => {
    for (;;) {
      const answer = await call("wait_job", { jobId, waitFor, timeoutMs: 50_000 })
      if (!answer.timedOut) return answer
    }
  }

  // If the guide no longer has this sentence, there is no match and the test fails here.
  const [, workspace] = /工作区是 (.+?) 。/.exec(await read("sorvane://guide"))!
  const codeDir = "works/tide"
  let jobId = ""
  // Both rounds write to the same folder, and `jobId` keeps the work of the second for the export.
  for (const guide of [await read("sorvane://guide"), await read("sorvane://manual/agent/en")]) {
    mkdirSync(join(workspace, codeDir), { recursive: true })
    // Finds a line that starts with a path such as `works/tide/a.tsx`, then an empty line and a
    // fenced block. The first group is the path, the second the code to write there.
    const files = [...guide.matchAll(/^`?(works\/tide\/[\w.]+).*\n\n```\w+\n([\s\S]*?)```/gm)]
    assert.equal(files.length, 2)
    for (const [, name, content] of files) writeFileSync(join(workspace, name), content)

    const frame = await call("preview_scene", { module: "moon", codeDir, props: { label: "Moon" } })
    assert.deepEqual([frame.ok, frame.warnings], [true, undefined], JSON.stringify(frame))
    jobId = (await call("make_video", { codeDir, settings: SMALL })).jobId
    const { status, runtimeErrors, play } = await settled(jobId, "verified")
    assert.deepEqual([status, runtimeErrors], ["compiled", []])
    // The path starts with a slash, so only the origin of the play link is kept: this proves that
    // a workbench answers there and knows the work.
    assert.equal((await fetch(new URL(`/api/jobs/${jobId}`, play.open.url))).status, 200)
  }
  await call("make_video", { jobId, export: true })
  const { status, mp4Path } = await settled(jobId, "compiled")
  assert.deepEqual([status, existsSync(join(workspace, mp4Path))], ["done", true], mp4Path)

  // Closed before the last check, which wants no workbench record left in the data folder once the
  // session is over.
  await client.close()
  assert.deepEqual([unreadable, existsSync(join(dataDir(), "workbench.json"))], [[], false])
})
