/**
 * Writes 1 to 19 in Chinese numerals, 12 as 十二, and larger numbers in digits; expects a whole
 * number from 1.
 */
export function chineseNumber(number: number): string {
  const digits = "一二三四五六七八九十"
  if (number >= 20) return String(number)
  return number > 10 ? `十${digits[number - 11]}` : digits[number - 1]
}
