/*
 * Checks how printed output becomes an answer, how an answer becomes results for notes, and how
 * progress lines become activities. The tests call the functions directly with made-up output, so
 * no agent tool is started. Time is a variable that the last test moves by hand, which makes the
 * pause between activities exact.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { type Activity, followActivity } from "./agent-activity.ts"
import { agentOutput, parseAgentResult } from "./agent-answer.ts"

const lines = (...values: unknown[]) => values.map(value => JSON.stringify(value)).join("\n")

// The half-written Codex answer gives `answer: undefined` and no error; it is `parseAgentResult`
// that would refuse it.
test("the answer is found in a fence, in chatter and in a last message; a tool's error is told apart", () => {
  const answer = { notes: [] }
  const said = (text: string) => ({ item: { type: "agent_message", text } })
  for (const [provider, stdout, expected] of [
    ["codex-cli", `noise\n${lines(said("{}"), said('Done! {"notes":[]} Bye.'), null)}`, { answer }],
    ["codex-cli", lines(said('{"notes":[')), { answer: undefined }],
    ["claude-cli", lines({ type: "result", result: '```json\n{"notes":[]}\n```' }), { answer }],
    [
      "claude-cli",
      lines({ type: "result", is_error: true, result: "Run /login" }),
      { error: "AGENT_FAILED", detail: "Run /login" },
    ],
    ["claude-cli", "nothing", { error: "AGENT_OUTPUT_INVALID" }],
    ["gemini-cli", 'Loaded.\n{"error":{"code":401}}', { error: "AGENT_FAILED", detail: '{"code":401}' }],
    ["gemini-cli", '{"notes":[]}', { answer }],
  ] as const) {
    assert.deepEqual(agentOutput(provider, stdout, ""), expected, stdout)
  }
})

// The "working" item does not use up n2, so the "done" one after it counts and the later "wontfix"
// is dropped. The moon takes two UTF-16 units, which shows that the 500 are counted in whole
// characters. n1 loses its blank reply and its time given as a string.
test("only the first valid item for each of the run's notes counts", () => {
  const notes = [
    null,
    { id: "n9", status: "done" },
    { id: "n2", status: "working" },
    { id: "n2", status: "done", agentReply: "🌙".repeat(600), focus: { atSeconds: -1, sceneId: " moon " } },
    { id: "n2", status: "wontfix" },
    { id: "n1", status: "done", agentReply: " ", focus: { atSeconds: "3" } },
  ]
  assert.deepEqual(parseAgentResult({ notes }, ["n1", "n2", "n3"]), {
    answers: [
      { id: "n2", status: "done", agentReply: "🌙".repeat(500), focus: { sceneId: "moon" } },
      { id: "n1", status: "done" },
    ],
    unanswered: ["n3"],
  })
})

test("activity comes from whole lines, at most one in 400 ms, also after a flood", () => {
  const shown: Activity[] = []
  let time = 0
  const write = followActivity(
    "/copy",
    activity => shown.push(activity),
    () => new Date(time),
  )
  const tool = (name: string) =>
    `${lines({ message: { content: [{ type: "tool_use", name, input: { file_path: "/copy/scenes/a.tsx" } }] } })}\n`
  // The first tool line arrives in two pieces and is shown once complete, at 0. "Write" at 200
  // falls within the pause.
  write(`plain\n${tool("Read").slice(0, 20)}`)
  write(tool("Read").slice(20))
  time = 200
  write(tool("Write"))
  // The unended line exceeds the limit of 2,000,000 and is thrown away, so "Edit" is read cleanly
  // at exactly 400.
  time = 400
  write("x".repeat(3_000_000))
  write(`\n${tool("Edit")}`)
  assert.deepEqual(shown, [{ text: "Read scenes/a.tsx" }, { text: "Edit scenes/a.tsx", file: "scenes/a.tsx" }])
})
