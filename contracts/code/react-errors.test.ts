/*
 * Feeds reactErrorsInWords messages in the shape that minified React throws and matches the words
 * that come back. The cases cover filled and empty arguments, text before the error, an escape
 * that was cut, a number without words, and a text that is no React error.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { reactErrorsInWords } from "./react-errors.ts"

const numbered = (number: number, query = "") =>
  `Minified React error #${number}; visit https://react.dev/errors/${number}${query} for the full message or use the non-minified dev environment for full errors and additional helpful warnings.`

test("React's numbers become words, with what they were about", () => {
  // The third case carries an encoded `$&`, which a plain replacement string would have expanded.
  const cases: [message: string, words: RegExp][] = [
    [numbered(130, "?args[]=undefined&args[]="), /^Element type is invalid: .* got: undefined\. A component/],
    [`Uncaught Error: ${numbered(310)}`, /^Uncaught Error: Rendered more hooks .* loops\.$/],
    [numbered(31, "?args[]=object%20with%20keys%20%7B%24%26%7D"), /found: object with keys \{\$&\}\)/],
    ["Minified React error #31; visit https://react.dev/errors/31?args[]=cut%2", /found: cut%2\)/],
    [numbered(9999), /^React could not draw this .*errors\/9999\)\.$/],
    ["x is not defined", /^x is not defined$/],
  ]
  for (const [message, words] of cases) assert.match(reactErrorsInWords(message), words)
})
