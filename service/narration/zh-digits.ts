// Digits that are no amount, or one of another kind than the general rules take them for: numbers to dial and codes,
// years, fractions, scores. What this gives is spelled out and left alone by the rules that follow.
import { digitByDigit, readZhNumber } from "./zh-numbers.ts"
import { readSums } from "./zh-sums.ts"

const LABEL =
  "(?:电话|手机|热线|密码|口令|验证码|邮编|邮政编码|QQ|代码|号码|房间号|分机|[编序单卡账帐学工证房群牌尾]号|拨打?|致电)(?:号码?)?"
/** What follows a count, but never a code. */
const COUNTED = "[%元块万亿千百多余个位名人家部台款件条张次项种岁天年月日号时点分秒小周倍折]"
const WHOLE = String.raw`(?![ -]*\d|\.\d)`
const JOINED = String.raw`\s*(?:[~～–—/、-]|到|至|和|与|及)\s*`
const YEAR = String.raw`(?:1\d|20)\d\d`
const SCHOOL_YEAR = "(?:赛季|学年|财年)"
/** The start of a number. A comma may also be a sentence's own. */
const START = String.raw`(?<![\d.]|\d,)`

const DIALLED = [
  String.raw`(?:\+?86[ -]?)?1[3-9]\d[ -]?\d{4}[ -]?\d{4}`,
  String.raw`[48]00(?:-?\d{3}-?\d{4}|-\d{4}-\d{3})`,
  String.raw`\+86[ -]?\d{2,3}[ -]\d{7,8}`,
  String.raw`\(?0\d{2,3}(?:\)|[ -])\s*\d{3,4}[ -]?\d{4}`,
].join("|")

const all = (source: string) => new RegExp(source, "g")
/** A hyphen is a short rest. */
const spelled = (code: string) => digitByDigit(code).replaceAll("-", "，")
const spelledYears = (years: string) => digitByDigit(years).replace(/\s*[~～–—/-]\s*/g, "到")

const ANY_DIALLED = all(String.raw`${START}(?<!\d-)(?:${DIALLED})${WHOLE}(?!\s*[%元万亿])`)
const COUNT_AFTER_LABEL = all(String.raw`(?<=${LABEL}\s*)\d+(?:,\d{3})*(?:\.\d+)?(?=\s*${COUNTED})`)
const LABELLED = all(
  String.raw`(?<=${LABEL}\s*(?:是|为|:)?\s*(?:\+|[一-龥]?[A-Z]{1,4})?)\d[\d -]*\d${WHOLE}(?!\s*${COUNTED})`,
)
const JOINED_YEARS = all(String.raw`${START}${YEAR}(?:${JOINED}${YEAR})+(?=\s*(?:年|${SCHOOL_YEAR}))`)
const BARE_YEARS = all(
  String.raw`${START}(?:19|20)\d\d\s*[~～–—-]\s*(?:19|20)\d\d${WHOLE}(?!\s*(?:[A-Za-z/-]|${COUNTED}))`,
)
const SEASON = all(String.raw`${START}(${YEAR})(?:[/-](\d\d))?(?=\s*${SCHOOL_YEAR})`)
const DOTTED_DATE = /(?<![\d.])((?:19|20)\d\d)\.(0?[1-9]|1[0-2])\.(0?[1-9]|[12]\d|3[01])(?![\d.])/g
/** Versions, sections and addresses. */
const DOTTED = all(String.raw`${START}\d+(?:\.\d+){2,}(?![\d.])`)
const YEARS_LONG = all(
  String.raw`${START}(?:[3-9]\d{3}|(?<=(?:距今|将近|长达|[约近有])\s*)[12]\d00|[12]\d00(?=\s*年的?(?:历史|文明)))(?=\s*年)`,
)
const BORN = all(String.raw`${START}(?:[5-9][05]|8090|10)(?:[、和与到至/~-]\d[05])*(?=后(?![再又才就即会将可还]))`)
const LEADING_ZERO = all(String.raw`${START}(?<![:/-])(?:00\d*(?![\d.:/-])|0\d+(?![\d.:/-]|\s*[月日号时点分秒]))`)
const EMERGENCY = all(String.raw`(?<=打\s*)1[12]\d${WHOLE}(?!\s*${COUNTED})`)
const SERVICE = all(
  String.raw`${START}(?:1[12]\d|1[02]\d{3}|9[56]\d{3})(?=\s*(?:报警|急救|火警|热线|客服|短信|网站|官网))`,
)
/** Known by their digits. */
const NAMED = all(
  String.raw`${START}(?:985|211|996|618|315|520|911)(?=(?:[、/和]\d{3})?(?:高校|大学|院校|工程|工作制|大促|晚会|事件))`,
)
const TRAIN = /(?<=[A-Z])\d{3,4}(?=\s*(?:次|航班))/g
/** Letters before a number that is not round make a name: a plane, a road, a number plate. */
const MODEL = all(
  String.raw`(?<=(?<![A-Za-z])(?!USD|RMB|CNY|EUR|GBP|HKD|JPY)[A-Z]{1,4}|波音\s*)\d{1,3}(?!00)\d\d${WHOLE}(?![A-Za-z]|,\d|\s*${COUNTED})`,
)
const UNIT_RANGE =
  /(?<=\d(?::\d\d|\s*(?:年|月|日|号|点|天|岁|[美欧港]?元|英镑|摄氏度|万|亿|米|公里|小时|分钟)))\s*(?:[~–-]|—(?!—))\s*(?=\d|[上下]午|晚|周|次日)/g
const FRACTION_RANGE = /(?<=\d\/\d+)\s*[~～–—-]\s*(?=\d+\/\d)/g
const FRACTION = /(?<![\d/.A-Za-z-]|第\s*)(\d{1,4})\/(\d{1,7})(?![\d/]|\.\d|\s*[页分月日号])/g

export function readDigits(text: string): string {
  return readSums(text)
    .replace(ANY_DIALLED, spelled)
    .replace(COUNT_AFTER_LABEL, readZhNumber)
    .replace(LABELLED, spelled)
    .replace(EMERGENCY, digitByDigit)
    .replace(SERVICE, digitByDigit)
    .replace(NAMED, digitByDigit)
    .replace(TRAIN, digitByDigit)
    .replace(MODEL, digitByDigit)
    .replace(DOTTED_DATE, (_, year, month, day) => {
      return `${digitByDigit(year)}年${readZhNumber(month)}月${readZhNumber(day)}日`
    })
    .replace(DOTTED, code => digitByDigit(code).replaceAll(".", "点"))
    .replace(UNIT_RANGE, "到")
    .replace(JOINED_YEARS, spelledYears)
    .replace(BARE_YEARS, spelledYears)
    .replace(SEASON, (_, year, next) => digitByDigit(next ? `${year}到${next}` : year))
    .replace(YEARS_LONG, readZhNumber)
    .replace(BORN, spelledYears)
    .replace(LEADING_ZERO, digitByDigit)
    .replace(FRACTION_RANGE, "到")
    .replace(FRACTION, (written, part: string, whole: string, at: number, around: string) => {
      const isShare = isFraction(Number(part), Number(whole), around.slice(0, at), around.slice(at + written.length))
      return isShare ? `${readZhNumber(whole)}分之${readZhNumber(part)}` : written
    })
}

/** Month and day look the same, and so do "24/7" and its like. */
function isFraction(part: number, whole: number, before: string, after: string): boolean {
  if (!part || part >= whole) return false
  const couldBeDate = part <= 12 && whole > 10 && whole <= 31
  return (
    !couldBeDate || /[占约近超过到足仅有是为达又]\s*$/.test(before) || /^\s*(?:的|以[上下]|左右|[强弱])/.test(after)
  )
}
