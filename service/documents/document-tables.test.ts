/*
 * Checks the readers of tables and numbers against strings written in place: single cells,
 * Markdown, lined-up text, running Chinese and English sentences. Small local helpers press each
 * result into short strings, so that one comparison covers many cases and also their order. The
 * last test joins both halves: a table and the output of extractNumbers go into
 * suggestComponentParams, whose cards and charts are compared.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { extractNumbers, layoutTables, markdownTables, parseCellNumber } from "./document-tables.ts"
import { numberLabel, suggestComponentParams } from "./suggestions.ts"

test("a cell is a number only when it holds nothing else", () => {
  // A cell that is no number gives null and so an empty string, while "-3|" is a number without a
  // unit.
  const read = (cell: string) => Object.values(parseCellNumber(cell) ?? {}).join("|")
  const cells = [
    " 12.5％",
    "1,234元",
    "\u22123",
    "3.5 亿",
    "N/A",
    "约 3",
    "3 to 4",
    "-$5",
    "€3.4 billion",
    "2.45 million",
  ]
  // The last three cells do not fit the plain pattern: two have a currency sign before the digit,
  // and "million" is longer than the six characters allowed to a unit. They get their values from
  // quantityOf.
  const numbers = ["12.5|%", "1234|元", "-3|", "3.5|亿", "", "", "", "-5|$", "3.4|billion €", "2.45|million"]
  assert.deepEqual(cells.map(read), numbers)
})

test("a Markdown table takes the caption next to it, and is cut to what a scene can show", () => {
  assert.deepEqual(markdownTables("|a|b|\n|--|--|\n|**Total**|**1,200**|")[0].rows, [["Total", "1,200"]])
  const wide = `|${"x|".repeat(10)}\n`
  // The first table has a header and no rows, and its caption stands beyond a blank line. "Table
  // 9" must not name the second one, because 正文 stands between them; the line right below does.
  // Its 30 rows of 10 cells come out as 20 rows of 8.
  const text = `表 1 收支\r\n\r\n| a | b |\r\n|:--|--:|\r\n\r\nTable 9\n正文\n${wide}---\n${wide.repeat(30)}Table 2. Wide`
  const [empty, large] = markdownTables(text)
  assert.deepEqual(empty, { caption: "表 1 收支", header: ["a", "b"], rows: [] })
  assert.deepEqual([large.caption, large.rows.length, large.rows[0].length], ["Table 2. Wide", 20, 8])
})

test("lined-up text is a table from two rows of numbers on", () => {
  const rows = (text: string) => layoutTables(text, 3).map(table => table.rows.map(([label]) => label).join(""))
  // Two blank lines end the table after "b". "c  3" is then tried as a header, but a single row
  // follows it, so there is no second table.
  assert.deepEqual(rows("h  k\n\na  1\n\nb  2\n\n\nc  3\nd  4"), ["ab"])
  assert.deepEqual(rows("h  k\na  1\nb  2  3\nc  4"), [])
  const [{ caption, page }] = layoutTables("h  k\na  1\nb  2\n\n  表二：潮位", 3)
  assert.deepEqual([caption, page], ["表二：潮位", 3])
})

test("numbers are found with their units, sentence by sentence", () => {
  const found = (text: string) => extractNumbers(text).map(({ value, unit, group }) => `${group}:${value}${unit}`)
  // The year 2024年 is no quantity. A sentence without numbers takes no group number: 300年 stands
  // in the third sentence but has group 1.
  assert.deepEqual(found("2024年增长12.5％，达 3,400 万元。无。历时300年；5万亿"), [
    "0:12.5%",
    "0:3400万元",
    "1:300年",
    "2:5万亿",
  ])
  // Rows of tables, piped or lined up, are left to the table readers; here only 10Gbps counts.
  assert.deepEqual(found("3 more, v2米, 10Gbps\n| 1米 | 2米 |\n1米  2米  3米"), ["0:10Gbps"])
  // A single line break keeps 5米 and 9米 in one group, a blank line begins the next.
  assert.deepEqual(found(`${"潮".repeat(20)}高 5 米\n宽 9 米\n\n长 1 米`), ["0:5米", "0:9米", "1:1米"])
  assert.equal(found("1米。".repeat(61)).length, 60)
})

test("English quantities are found as they are written", () => {
  const found = (text: string) => extractNumbers(text).map(({ value, unit, group }) => `${group}:${value} ${unit}`)
  assert.deepEqual(found("It cost $3.4 billion. About 1,200 people waited 35 minutes. In 2023 visitors paid US$5."), [
    ...["0:3.4 billion $", "1:1200 people", "1:35 minutes", "2:5 US$"],
  ])
  // "m" means million beside a currency or before a noun, but stays as it is in "5 m". The noun
  // after a scale is dropped from the unit.
  assert.deepEqual(found("€420m, £50k, 12 per cent, a 35-minute ride, 1.2m visitors, 2.5 million homes, 5 m, 3 more"), [
    ...["0:420 million €", "0:50 thousand £", "0:12 %", "0:35 minute", "0:1.2 million", "0:2.5 million", "0:5 m"],
  ])
  assert.deepEqual(found("12 000 visitors, 65 m², 80 km/h, 5 kg/month, €1 250"), [
    ...["0:12000 visitors", "0:65 m²", "0:80 km/h", "0:5 kg/month", "0:1250 €"],
  ])
  // The line break inside the quantity becomes a space in raw, and the label is then looked up
  // with that joined form.
  const [wrapped] = extractNumbers("The harbour was closed, and 1,200\npeople had to wait.\n")
  assert.deepEqual([wrapped.raw, numberLabel(wrapped.context, wrapped.raw)], ["1,200 people", "had to wait"])
  assert.equal(numberLabel("The repairs cost about $3 billion", "$3 billion"), "repairs")
  const rise = "Visitors rose from 1.2 million to 3.4 million, prices by 45% and rents by 60%"
  const labels = ["1.2 million", "3.4 million", "45%", "60%"].map(raw => numberLabel(rise, raw))
  assert.deepEqual(labels, ["Visitors", "Visitors", "prices", "rents"])
})

test("tables and sentences come with parameters for the templates", () => {
  // Q2 has its cost in percent while its revenue is in 万元, so its card below has no comparison.
  // The second column holds no numbers and is passed over.
  const rows = [1, 2, 3, 4, 5, 6].map(n => [`Q${n}`, "high", `${n}0`, n === 2 ? "5%" : `${n}`])
  const table = { id: "tab-1", caption: "", header: ["Quarter", "Tide", "Revenue (万元)", "Cost（万元）"], rows }
  const numbers = extractNumbers("其中营收达到12亿元，利润 3 亿元。只有 1 个。")
  const [cards, sentence, ...others] = suggestComponentParams([table], numbers, { chartTemplate: true })
  assert.ok(cards.module === "metrics-cards" && sentence.module === "metrics-cards")
  assert.deepEqual(cards.props.metrics.slice(0, 2), [
    { label: "Q1", value: 10, unit: "万元", compareTo: 1, comparisonLabel: "Cost（万元）" },
    { label: "Q2", value: 20, unit: "万元" },
  ])
  assert.equal(cards.props.heading, "Revenue (万元)")
  // A sentence with a single number makes no cards, and six rows make no chart, though the first
  // three of them do below.
  assert.deepEqual([sentence.props.metrics.map(({ label }) => label), others], [["营收", "利润"], []])

  // The chart comes right after the cards of its table; undefined means that none was suggested.
  const chartOf = (rows: string[][], caption = "") =>
    suggestComponentParams([{ ...table, caption, rows }], [], { chartTemplate: true })[1]?.props
  const labels = ["Q1", "Q2", "Q3"]
  assert.deepEqual(chartOf(rows.slice(0, 3)), { heading: "Revenue (万元)", mode: "bar", labels, values: [10, 20, 30] })
  assert.equal(chartOf(rows.slice(0, 3), "各季度的营业收入一览表与同比")?.heading, "各季度的营业收入一览表 (万元)")
  assert.equal(chartOf([...rows.slice(0, 2), ["Q3", "", "3亿", "1"]]), undefined, "bars of 万 beside 亿 would lie")
  // Twelve tables and one sentence would make thirteen suggestions, so this also checks the upper
  // limit.
  assert.equal(suggestComponentParams(Array(12).fill(table), numbers).length, 12)
  assert.deepEqual([numberLabel("约3米的潮差", "3米"), numberLabel("3米", "3米")], ["约的潮差", "数值"])
})
