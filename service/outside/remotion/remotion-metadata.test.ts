/*
 * Packs small made-up projects and reads their compositions through the same two calls that a
 * caller would use, then compares compositions and diagnostics. The first two tests go through
 * `read`, which puts the given elements into a root file and hands over props for one composition.
 * They check that a failing or endless composition costs only itself. The last test needs no
 * project: it puts the same schema, built with two layouts of zod, through schemaSummary.
 */
import assert from "node:assert/strict"
import { createRequire } from "node:module"
import { test } from "node:test"
import * as z from "zod"
import { scratchWorkspace } from "../../api/http/server.fixture.ts"
import { schemaSummary } from "./page/schema-summary.ts"
import { type Files, newProject, rootOf, square } from "./project.fixture.ts"
import { readExternalRemotionMetadata } from "./remotion-metadata.ts"
import { compileExternalRemotionProject } from "./remotion-pack.ts"

scratchWorkspace()

/**
 * `chosen` names the composition that matters most to the caller. The props are keyed by
 * composition id, so they reach only 片头 and leave the others with their own defaults.
 */
async function read(elements: string, head = "", files: Files = {}, chosen?: string) {
  const packed = await compileExternalRemotionProject(newProject({ ...files, "src/Root.tsx": rootOf(elements, head) }))
  return readExternalRemotionMetadata(packed, { propsByComposition: { 片头: { seconds: 3 } }, chosen })
}

test("880 compositions are read, and those that fail don't take the others along", async () => {
  const { compositions, diagnostics } = await read(
    `<Folder name="a"><Folder name="b"><Still id="cover" component={Title} width={8} height={8} /></Folder></Folder>
    <Composition id="list" {...small} calculateMetadata={() => []} />
    <Composition id="big" {...small} defaultProps={{ n: 1n }} />
    <Composition id="offline" {...small} calculateMetadata={() => fetch("http://example.com")} />
    <Composition id="companion" {...small} calculateMetadata={measure} />
    <Composition id="片头" {...small} defaultProps={{ seconds: 1, logo: staticFile("/图 1.svg") }}
      calculateMetadata={async ({ props }) => ({
        durationInFrames: props.seconds * 10,
        props: { ...props, bytes: (await (await fetch(props.logo)).text()).length, env: process.env },
      })} />
    {Array.from({ length: 880 }, (_, i) => <Composition key={i} id={"shot-" + i} {...small} />)}`,
    // As some hold a frame until their first picture lets it go.
    `import { delayRender, staticFile } from "remotion"\nimport { measure } from "@remotion/kit"\ndelayRender()`,
    {
      "public/图 1.svg": square("red"),
      "node_modules/@remotion/kit/index.js": `import { Novelty } from "remotion"\nexport const measure = () => Novelty()`,
    },
  )
  // Four compositions fail, each in its own way: a result that is no object, a BigInt among the
  // props, a request to a plain http address, and a package that calls a name which the framework
  // lacks.
  assert.deepEqual(
    diagnostics.map(({ compositionId, code }) => `${compositionId} ${code.replace("EXTERNAL_METADATA_", "")}`),
    ["list ERROR", "big ERROR", "offline NETWORK_REQUIRED", "companion ERROR"],
  )
  // The message has to name the package as well as the name, since the project's own code never
  // mentions Novelty.
  assert.match(diagnostics[3].message, /@remotion\/kit.*Novelty/)
  const [cover, opening] = compositions
  // One still, 片头 and the 880 shots; the four that failed are absent. The order of the project is
  // kept, so the still comes first.
  assert.equal(compositions.length, 882)
  assert.deepEqual([cover.folders, cover.fps, cover.durationInFrames], [["a", "b"], 30, 1])
  // The props handed over replace the default of 1 second before calculateMetadata runs: 3 * 10
  // gives 30 frames.
  assert.equal(opening.durationInFrames, 30)
  // Neither the port nor the token of this reading is in it.
  const logo = "/__quenlomir_external_files__/public/%E5%9B%BE%201.svg"
  assert.deepEqual(opening.props, { seconds: 3, logo, bytes: square("red").length, env: { NODE_ENV: "development" } })
})

test("metadata that never comes is stopped and named, and costs the chosen composition nothing", async () => {
  const { compositions, diagnostics } = await read(
    `<Composition id="quick" {...small} />
    <Composition id="slow" {...small} calculateMetadata={() => new Promise(() => {})} />
    <Composition id="chosen" {...small} />`,
    "",
    {},
    "chosen",
  )
  // What was read survives the stop, in the order of the project's list and without the one that
  // hung.
  assert.deepEqual(
    compositions.map(({ id }) => id),
    ["quick", "chosen"],
  )
  const [{ code, compositionId, phase }] = diagnostics
  assert.deepEqual([code, compositionId, phase], ["EXTERNAL_METADATA_TIMEOUT", "slow", "calculateMetadata"])
})

test("both layouts of a schema give the same summary", () => {
  const fields = [
    { name: "tags", type: "array", element: { type: "string" } },
    { name: "mood", type: "optional", inner: { type: "enum", description: "Light", values: ["day", "night"] } },
  ]
  // The second layout is loaded through require from `zod/v3`. Both must give the very same
  // `fields`, including the optional wrapper around the enum.
  for (const { object, array, string, enum: oneOf } of [z, createRequire(import.meta.url)("zod/v3")] as any[]) {
    const schema = object({ tags: array(string()), mood: oneOf(["day", "night"]).describe("Light").optional() })
    const summary = schemaSummary(schema)
    // The older one hands a description up to what wraps it.
    delete summary?.fields?.[1].description
    assert.deepEqual(summary, { type: "object", fields })
  }
})
