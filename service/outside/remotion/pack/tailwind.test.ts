/*
 * Compiles small projects whose style sheets use Tailwind and checks two things: the CSS text
 * inside the bundled code, and the names of what was left out. Each test hands `packed` a sheet
 * and the class names of one heading. Since the CSS stands in JavaScript strings there, the
 * patterns have to allow for escaped quotes and line breaks.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { type Files, newProject, square } from "../project.fixture.ts"
import { compileExternalRemotionProject } from "../remotion-pack.ts"

async function packed(sheet: string, classes: string, files: Files = {}) {
  // `classes` goes in as source text, so it has to be a quoted string or an expression in braces.
  const title = `import "./styles/index.css"\nexport const Title = () => <h1 className=${classes}>Tide</h1>`
  const folder = newProject({ "src/styles/index.css": sheet, "src/Title.tsx": title, ...files })
  const result = await compileExternalRemotionProject(folder, { budgetMs: 120_000 })
  assert.ok(result.ok, JSON.stringify(result.diagnostics))
  const left = result.report.warnings.filter(({ code }) => code.startsWith("EXTERNAL_STYLE"))
  return { code: result.code, left: left.map(({ messageEn }) => /.*?(?= was left out)/.exec(String(messageEn))?.[0]) }
}

test("Tailwind's classes come from the sources and the sheets' own theme", async () => {
  const sheet = `@import "tailwindcss"; @import "./theme.css"; @import "waves"; @import url("https://fonts.example/a.css");
    .card { @apply px-4 bg-tide }`
  const { code, left } = await packed(sheet, `{"2xl:mt-1.5 before:content-['→'] " + (tide ? "text-tide" : "")}`, {
    "src/styles/theme.css": `@theme { --color-tide: #123456 } .logo { background: url("../art/dot.svg") }`,
    "src/art/dot.svg": square("red"),
    "node_modules/waves/package.json": { exports: { ".": { style: "./waves.css" } } },
    "node_modules/waves/waves.css": "@utility wavy { rotate: 3deg } .of-waves { color: red }",
  })
  assert.deepEqual(left, [])
  // A class name can't start with a bare digit in CSS, so the 2 of `2xl` is written as the escape
  // `\32`, which the fourth pattern looks for.
  for (const part of [
    /\.text-tide/,
    /#123456/,
    /--tw-content: *\S*→/,
    /32 ?xl[^{]*mt-1/,
    /\.of-waves/,
    /\.card \{[^}]*padding-inline/,
  ]) {
    assert.match(code, part)
  }
  // `wavy` is defined by the package but used nowhere, so no rule may come of it.
  assert.doesNotMatch(code, /\.wavy|@theme|@apply/)
  assert.match(code, /"@import \\"https:\/\/fonts/)
})

test("of an older sheet only what its configuration would have told is missing", async () => {
  const sheet = `@tailwind base;\n@tailwind components;\n@tailwind utilities;
    @layer components {
      .button { @apply rounded bg-brand; border-width: 7px }
      .wide { @apply button p-4; color: theme("colors.brand"); margin: theme('spacing.8') }
    }
    @screen md { .late { order: 9 } }`
  // The configuration throws when it is run, so a successful result also shows that it was only
  // noticed by its name.
  const { code, left } = await packed(sheet, `"flex text-brand bg-black bg-opacity-50"`, {
    "tailwind.config.js": "throw Error('never run')",
  })
  assert.deepEqual(left.sort(), ["@apply bg-brand", "tailwind.config.js", "theme(colors.brand)"])
  assert.match(code, /\.bg-black \{[^}]*color-mix\([^}]*--old-bg-opacity/)
  // The 7px come from the body of `.button`, and `spacing.8` is 2rem in Tailwind's default theme.
  assert.match(code, /\.wide \{[^}]*padding[^}]*border-width: 7px[^}]*margin: 2rem/)
  assert.match(code, /48rem\)[^}]*order: 9/)
})

test("a sheet that only applies classes gets no more than those", async () => {
  const { code, left } = await packed(".own { @apply p-4 text-red-500 }", `"flex"`)
  assert.deepEqual(left, [])
  assert.match(code, /\.own \{[^}]*padding/)
  // The second half looks for Tailwind's reset, with the line break as the two characters it has
  // inside a string.
  assert.doesNotMatch(code, /\.flex|box-sizing: border-box;\\n *margin/)
})

test("plugins are left out, and a sheet that Tailwind can't read keeps its other rules", async () => {
  const configured = `@import "tailwindcss"; @config "../../a.js"; @plugin "typography"; .own { order: 8 }`
  const { code, left } = await packed(configured, `"flex"`)
  assert.deepEqual(left, ['@config "../../a.js"', '@plugin "typography"'])
  assert.match(code, /order: 8/)
  const broken = await packed(`@import "tailwindcss"; @theme { color: red } .own { order: 8 }`, `"flex"`)
  assert.match(broken.code, /order: 8/)
  assert.equal(broken.left.length, 2)
})
