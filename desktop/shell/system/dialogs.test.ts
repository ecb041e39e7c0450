/*
 * Checks how `createDialogs` behaves once `closeAll` is called, with a script in place of zenity
 * that logs its first argument.
 */
import assert from "node:assert/strict"
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { delimiter, join } from "node:path"
import { test } from "node:test"
import { setTimeout as pause } from "node:timers/promises"
import { createDialogs } from "./dialogs.ts"

test("a question that the application's end closes is no failure, and no dialog opens after it", async t => {
  const folder = mkdtempSync(join(tmpdir(), "dialogs-"))
  t.after(() => rmSync(folder, { recursive: true }))
  const calls = join(folder, "calls")
  // `exec` makes the sleep the very process that is killed; a child left behind would hold the
  // output pipe open.
  const zenity = `#!/bin/sh\necho "$1" >> '${calls}'\nif [ "$1" = --question ]; then exec sleep 60; fi\n`
  writeFileSync(join(folder, "zenity"), zenity, { mode: 0o755 })
  Object.assign(process.env, { PATH: `${folder}${delimiter}${process.env.PATH}`, DISPLAY: ":0" })

  const dialogs = createDialogs(folder)
  const answer = dialogs.ask({ title: "Quit", message: "Now?", buttons: ["Quit", "Wait"] })
  // Waits for the log, so that the question is really open when it is closed.
  while (!existsSync(calls) || !readFileSync(calls, "utf8")) await pause(20)
  dialogs.closeAll()
  // 1 is the default `cancelId`.
  assert.equal(await answer, 1)
  await dialogs.error("Late", "Too late")
  // One line proves that the late error started no program.
  assert.equal(readFileSync(calls, "utf8"), "--question\n")
})
