// Numbers as they are spoken in Chinese.
const DIGITS = "零一二三四五六七八九"
const PLACES = ["", "十", "百", "千"]
const GROUPS = ["", "万", "亿", "万亿"]

export const digitByDigit = (text: string) => text.replace(/\d/g, digit => DIGITS[Number(digit)])

export function readZhNumber(number: string): string {
  const text = String(number)
  const [whole, fraction] = text
    .replace(/^[-−+]/, "")
    .replaceAll(",", "")
    .split(".")
  return `${/^[-−]/.test(text) ? "负" : ""}${integer(whole)}${fraction ? `点${digitByDigit(fraction)}` : ""}`
}

function integer(text: string): string {
  const digits = text.replace(/^0+/, "") || "0"
  // GROUPS has names for four blocks of four digits, so a seventeenth digit would have no unit:
  // longer numbers are spelled out digit by digit. Zero goes the same way, because its only group
  // would be read as nothing.
  if (digits.length > 16 || digits === "0") return digitByDigit(digits)
  const groups = digits.padStart(Math.ceil(digits.length / 4) * 4, "0").match(/\d{4}/g)!
  const words = groups.map((group, i) => {
    if (group === "0000") return ""
    // A run of skipped places is heard as one 零: 10005 is split into 0001 and 0005 and becomes
    // 一万零五, while in 100002000 the empty middle group puts the 零 before 二千.
    const hasGap = i > 0 && (group[0] === "0" || groups[i - 1] === "0000")
    return `${hasGap ? "零" : ""}${readGroup(group)}${GROUPS[groups.length - 1 - i]}`
  })
  return words.join("").replace(/^一十/, "十")
}

function readGroup(group: string): string {
  const words = [...group].map((digit, i) => (digit === "0" ? "零" : DIGITS[Number(digit)] + PLACES[3 - i]))
  return words
    .join("")
    .replace(/^零+|零+$/g, "")
    .replace(/零+/g, "零")
}
