/*
 * Checks atomCount against four formulas, covering an element that occurs twice, two-letter
 * symbols and a leading coefficient, which must not multiply the atoms.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { atomCount } from "./kit.tsx"

test("atoms are counted from the formula's text", () => {
  const cases: [string, Record<string, number>][] = [
    ["C6H12O6", { C: 6, H: 12, O: 6 }],
    ["CH3COOH", { C: 2, H: 4, O: 2 }],
    ["NaCl", { Na: 1, Cl: 1 }],
    ["6CO2", { C: 1, O: 2 }],
  ]
  for (const [formula, atoms] of cases) assert.deepEqual(atomCount(formula), atoms, formula)
})
