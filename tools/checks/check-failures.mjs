// Names every failure that brings its sentence with it instead of the key of one in the catalogue, and every one that
// leaves a placeholder of its sentence empty.
import { readFileSync } from "node:fs"
import { join } from "node:path"
import { parseSync } from "oxc-parser"
import { ROOT, sources } from "../esbuild.mjs"

const ROOMS = /^(service|contracts|desktop|cli)\//
const MAKERS = /^(errorSaying|failure|refus(e|al|ed)|badInput|fail|(bad|invalid|unusable)[A-Z]\w*|\w*(Error|Refusal))$/
const HAN = /\p{Script=Han}/u
/** Where only text gets through, a failure has its code in front. */
const CODED = /^[A-Z][A-Z_]+: /
const TEXTS = JSON.parse(readFileSync(join(ROOT, "web/locales/zh-CN/errors.json"), "utf8"))

const isChecked = file => ROOMS.test(file) && /\.tsx?$/.test(file) && !/\.(test|fixture|page)\.tsx?$/.test(file)
const faults = sources(file => isChecked(file.replaceAll("\\", "/"))).flatMap(findingsOf)
for (const { file, line, fault } of faults) console.error(`${file}:${line}: ${fault}`)
process.exitCode = faults.length ? 1 : 0

function findingsOf(path) {
  const file = path.replaceAll("\\", "/")
  const text = readFileSync(join(ROOT, file), "utf8")
  const nodes = nodesIn(parseSync(file, text).program)
  const declared = nodes.filter(({ type, init }) => type === "VariableDeclarator" && init)
  const namesOf = declarations => new Set(declarations.map(({ id }) => id.name))
  const worded = namesOf(declared.filter(({ init }) => isWorded(init)))
  // What a schema finds wrong is no failure: it becomes a finding, with a sentence of its own.
  const issues = namesOf(declared.filter(({ init }) => text.slice(init.start, init.end).includes("addIssue(")))
  return nodes
    .filter(({ type, callee }) => /^(Call|New)Expression$/.test(type) && !issues.has(callee.name))
    .map(call => ({ file, line: text.slice(0, call.start).split("\n").length, fault: faultOf(call, worded) }))
    .filter(({ fault }) => fault)
}

function faultOf({ callee, arguments: given }, worded) {
  const name = callee.name ?? callee.property?.name ?? ""
  if (!MAKERS.test(name)) return undefined
  if (given.some(argument => isWorded(argument, worded))) {
    return "this failure needs the key of a sentence in web/locales, not the sentence itself"
  }
  const [{ value: key } = {}, details] = given
  if (!["failure", "refusal", "refused"].includes(name) || !Object.hasOwn(TEXTS, key ?? "")) return undefined
  const empty = emptyPlaceholders(key, details)
  return empty.length ? `${key} needs ${empty.join(", ")} in its params` : undefined
}

/** Chinese words, or a name that stands for some. */
function isWorded({ type, name, value, quasis, consequent, alternate }, worded) {
  if (type === "Identifier") return worded?.has(name)
  if (type === "ConditionalExpression") return [consequent, alternate].some(branch => isWorded(branch, worded))
  const text = type === "TemplateLiteral" ? quasis.map(({ value }) => value.raw).join("") : value
  return typeof text === "string" && HAN.test(text) && !CODED.test(text)
}

/** As far as the names of the values are written at the call. */
function emptyPlaceholders(key, details) {
  const given = propertiesOf(details)
  const params = given?.find(({ key }) => key.name === "params")
  const values = params ? propertiesOf(params.value) : given && []
  if (!values) return []
  const needed = [...TEXTS[key].matchAll(/\{(\w+)\}/g)].map(([, name]) => name)
  return needed.filter(name => !values.some(({ key }) => name === (key.name ?? key.value)))
}

/** Nothing for a record that is put together elsewhere. */
function propertiesOf(record = { type: "ObjectExpression", properties: [] }) {
  const isWritten =
    record.type === "ObjectExpression" && !record.properties.some(({ type }) => type === "SpreadElement")
  return isWritten ? record.properties : undefined
}

function nodesIn(node) {
  if (typeof node !== "object" || node === null) return []
  const inner = Object.values(node).flatMap(nodesIn)
  return typeof node.type === "string" ? [node, ...inner] : inner
}
