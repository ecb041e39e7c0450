// Quantities as English texts write them: "$3.4 billion", "1,200 people", "a 35-minute ride".
const SCALES: Record<string, string> = {
  ...{ thousand: "thousand", million: "million", billion: "billion", trillion: "trillion" },
  ...{ k: "thousand", m: "million", mn: "million", b: "billion", bn: "billion", t: "trillion", tn: "trillion" },
}
const NOUNS =
  `people persons residents inhabitants employees workers staff customers users patients students pupils children women
men adults visitors tourists passengers voters members families households companies businesses firms shops stores
countries nations states cities towns villages homes houses hospitals schools jobs years months weeks days nights hours
minutes seconds milliseconds times percent miles kilometres kilometers metres meters centimetres centimeters millimetres
millimeters feet inches yards acres hectares tonnes tons kilograms kilos grams pounds ounces litres liters gallons barrels
degrees watts kilowatts megawatts gigawatts dollars euros cents points units pieces items copies pages words cars vehicles
trucks trains flights ships trees animals species books films games orders downloads views votes deaths cases meals devices
mph mpg MW GW TW MWh GWh TWh kbps lb lbs ft mi hrs mins secs`.split(/\s+/)

const anyOf = (words: readonly string[]) => words.toSorted((a, b) => b.length - a.length).join("|")
/** As before a hyphen. */
const singular = (noun: string) => noun.replace(/ies$/, "y").replace(/(?<=[^s])s$/, "")

const NOUN = anyOf([...new Set(NOUNS.flatMap(noun => [noun, singular(noun)]))])
const WORDY = "thousand|million|billion|trillion"
/** The short scales could as well be metres or tonnes: only a sum of money or a noun tells. */
const SHORT = "bn|mn|tn|[kmbtKMBT]"

export const ENGLISH_UNIT = [
  "percentage points?|per cent",
  `(?:${WORDY})(?:[ -](?:${NOUN}))?`,
  `(?:${SHORT}) (?:${NOUN})`,
  NOUN,
].join("|")

export const CURRENCY = String.raw`(?:US|AU|CA|HK|[AC])?\$|[€£¥￥]|(?:USD|EUR|GBP|CNY|RMB|JPY)\s?`
export const MONEY_SCALE = `${WORDY}|${SHORT}`

/** Short enough for a card: the noun of a large number is in its sentence. */
export function englishUnit(unit: string): string {
  if (unit === "percent" || unit === "per cent") return "%"
  if (unit.startsWith("percentage")) return "% points"
  return SCALES[unit.split(/[ -]/)[0].toLowerCase()] ?? unit
}

export const moneyUnit = (currency: string, scale = ""): string =>
  [SCALES[scale.toLowerCase()], currency.trim()].filter(Boolean).join(" ")
