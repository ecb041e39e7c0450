/*
 * Checks how sceneErrorInWords turns served addresses into project paths. A file under external/
 * loses everything up to its own project, a work's own file starts at public/jobs/, and a foreign
 * address or a broken escape stays as written.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { sceneErrorInWords } from "./scene-errors.ts"

test("a file has the name that it has in its project", () => {
  const served = "public/jobs/20260101-a1/external/source-0f/public"
  const cases = [
    [
      `The picture http://127.0.0.1:4000/t-0K_en/${served}/elements/x.png cannot`,
      "The picture public/elements/x.png cannot",
    ],
    [`the sound of ${served}/%E6%B5%B7%201.mp3: HTTP 404`, "the sound of public/海 1.mp3: HTTP 404"],
    ["http://localhost:4000/token/public/jobs/a1/assets/50%.png", "public/jobs/a1/assets/50%.png"],
    ["https://example.com/public/x.png", "https://example.com/public/x.png"],
  ]
  for (const [message, words] of cases) assert.equal(sceneErrorInWords(message), words)
})
