/*
 * Compiles each .tsx file at any depth below the examples folder and, when one fails, shows the
 * compiler's whole result as the message.
 */
import assert from "node:assert/strict"
import { readdirSync, readFileSync } from "node:fs"
import { join } from "node:path"
import { test } from "node:test"
import { appDir } from "../../service/base/disk/paths.ts"
import { compileSceneCode } from "../../service/scenes/compile/scene-compiler.ts"

test("every example is a scene that compiles", async () => {
  const folder = join(appDir(), "packages/scene/examples")
  const files = readdirSync(folder, { recursive: true, encoding: "utf8" }).filter(file => file.endsWith(".tsx"))
  // Without a fixed count the loop would pass on an empty list. Adding or removing an example
  // means changing this number.
  assert.equal(files.length, 29)
  for (const file of files) {
    const result = await compileSceneCode(readFileSync(join(folder, file), "utf8"), { fileName: file })
    assert.ok(result.ok, JSON.stringify(result))
  }
})
