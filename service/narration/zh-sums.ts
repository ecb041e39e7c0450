// Signs beside digits that engines pass over in silence: of money, of measures, of sums and scores.

const CURRENCIES: Record<string, string> = {
  ...{ "¥": "元", "￥": "元", $: "美元", US$: "美元", HK$: "港元", NT$: "新台币", "€": "欧元", "£": "英镑" },
}
const SCALE = "(?:万亿|[千万亿])"
/**
 * A currency word that is already written wins over the sign, so "¥5元" does not get a second 元.
 * The scale belongs to the sum: "$3万" becomes 3万美元. The lookahead for a further digit keeps the
 * match from ending inside a longer number.
 */
const MONEY = new RegExp(
  String.raw`(?<![A-Za-z])((?:US|HK|NT)?\$|[¥￥€£])\s?((?:\d{1,3}(?:,\d{3})+|\d+)(?:\.\d+)?(?:\s*${SCALE})?)(?!,?\d)(\s*(?:[美欧港]?元|英镑|块))?`,
  "g",
)
const MEASURE = "(?:[美欧港]?元|英镑|公里|千?米|千?克|升|吨|度|[人次个件]|k?m|k?g|[KMGT]B)"
/** "5元/斤" */
const PER = new RegExp(String.raw`(?<=\d\s*(?:${SCALE}${MEASURE}?|${MEASURE}))/(?=\p{sc=Han})`, "gu")
const LENGTHS: Record<string, string> = { km: "公里", m: "米", cm: "厘米", mm: "毫米" }
const AREA = /(?<=\d\s*(?:万亿|[千万亿])?\s*)(km|cm|mm|m)([²³])/g
const OPERATORS: Record<string, string> = { "+": "加", "×": "乘", "*": "乘", "÷": "除以", "/": "除以", "=": "等于" }
const MINUS = "减"
const TERM = String.raw`\d+(?:\.\d+)?`
/**
 * The equals sign is required, since "3-1" alone may be a range or a score.
 */
const SUM = new RegExp(String.raw`(?<![\w.])${TERM}(?:\s*[-+−–×*÷/]\s*${TERM})+\s*=\s*(?![-−])`, "g")
const RATIO = new RegExp(String.raw`(?<![\w.:])${TERM}(?::${TERM})+(?![\d:]|\.\d)`, "g")
const CLOCK = /^\d{1,2}(?::[0-5]\d){1,2}$/
const BEFORE_SCORE = /(?:比[分例率]|[赢输]了?|以)(?:是|为|:)?\s*$/

export function readSums(text: string): string {
  // Money comes first because the price rule needs its word: "¥5/斤" turns into 5元/斤 and then into
  // 5元每斤.
  return text
    .replace(MONEY, (_, sign, sum, word = CURRENCIES[sign]) => sum + word)
    .replace(PER, "每")
    .replace(/(?<=\d\s*)(?:℃|°C)/g, "摄氏度")
    .replace(/(?<=\d)°/g, "度")
    .replace(/(\d+(?:\.\d+)?)\s*‰/g, "千分之$1")
    .replace(/(?<=\d\s*(?:万亿|[千万亿])?)㎡/g, "平方米")
    .replace(AREA, (_, unit, power) => (power === "²" ? "平方" : "立方") + LENGTHS[unit])
    .replace(SUM, sum => {
      // Fractions go before the operators, which would read every slash as a division: "1/2+1/3="
      // gives 2分之1加3分之1等于, but 6/2 stays for 除以.
      const shares = sum.replace(/(\d+)\/(\d+)/g, (all, part, whole) => (+part < +whole ? `${whole}分之${part}` : all))
      return shares.replace(/\s*([-+−–×*÷/=])\s*/g, (_, sign) => OPERATORS[sign] ?? MINUS)
    })
    .replace(/(?<=\d)\s*\+\s*(?=\d)/g, OPERATORS["+"])
    .replace(RATIO, (ratio, at: number, whole: string) => {
      // What looks like a clock time keeps its colon for the later time rule, unless the words
      // before it announce a score: "3:15" stays, "以3:15" becomes 以3比15. "2:1" is no time, as its
      // second part has one digit.
      const isTime = CLOCK.test(ratio) && !BEFORE_SCORE.test(whole.slice(0, at))
      return isTime ? ratio : ratio.replaceAll(":", "比")
    })
}
