/*
 * Checks the reading rules on pairs of written and read text, then the cache keys and the wrapper
 * around a speech engine. The last test shares one temporary data folder between saved dictionary
 * and batch manifest. Its steps depend on their order, because a wrapper takes the dictionary as
 * it stands when it is made.
 */
import assert from "node:assert/strict"
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { after, test } from "node:test"
import { getPronunciationText, normalizeZh, savePronunciationText, withZhPronunciation } from "./pronunciation.ts"

const data = mkdtempSync(join(tmpdir(), "sorvane-pronunciation-"))
// Imports run before this assignment, so the data folder has to be looked up when it is used and
// not when the module loads.
process.env.PXN_DATA = data
after(() => rmSync(data, { recursive: true }))

test("Chinese is rewritten as it is read aloud", () => {
  // Text without Chinese, such as the English, Russian and Japanese lines, must come back
  // unchanged. The same digits depend on what stands next to them: 2024 alone is an amount, while
  // 1998 before 年 is read digit by digit. Where a character has two readings, one that sounds like
  // the wanted reading replaces it, as 掌 does for 长.
  const cases = [
    ["It costs 15% more.", "It costs 15% more."],
    ["2024", "二千零二十四"],
    ["10、110、1005、100,010、20,000,000、100001000", "十、一百一十、一千零五、十万零一十、二千万、一亿零一千"],
    ["2025-03-08 的 9:05、10:00 和 10:00:30", "二零二五年三月八日 的 九点零五分、十点整 和 十点零分三十秒"],
    ["1998 年涨了 15%，跌了-3.5%，共 10-20%", "一九九八年涨了 百分之十五,跌了负百分之三点五,共 百分之十到百分之二十"],
    ["2个、第2个、12个、0.2个、2月、2层级、2km、2ms", "两个、第二个、十二个、零点二个、二月、二层级、两公里、二毫秒"],
    ["3~5 天，80km/h，8km/s", "三到五 天,八十公里每小时,八每秒公里"],
    ["AI 用 1080p 和 v-12，不是 OpenAI", "A I 用 一零八零P 和 v 一二,不是 OpenAI"],
    ["电话：138-0000", "电话:一三八，零零零零"],
    ["见 https://a.cn/2?x=10，第 3 页", "见 https://a.cn/2?x=10,第 三 页"],
    ["比光的波长大得多，他长大了", "比光的波长大得多,他掌大了"],
    ["从头数一遍牛的头数", "从头数一遍牛的头树"],
    ["В 2024 году 15% воды.", "В 2024 году 15% воды."],
    ["重要な会議は2024年3月です。", "重要な会議は2024年3月です。"],
    ["俄语的“Привет, друзья”有12个字母，角α等于30度", "俄语的“Привет, друзья”有十二个字母,角α等于三十度"],
    ["怪\ue000\ue001\ue000iPad\ue000字", "怪\ue000\ue001\ue000iPad\ue000字"],
  ]
  for (const [written, read] of cases) assert.equal(normalizeZh(written).text, read)
  // A dictionary reading goes in untouched, so its full-width letters and its 2 remain. Words also
  // match inside longer ones and inside links, while the other digits of a link stay as written.
  const dictionary = { 银行: "ＢＡＮＫ 2个", Open: "欧喷", "a.cn": "诶" }
  assert.equal(normalizeZh("银行用 OpenAI：https://a.cn/10", dictionary).text, "ＢＡＮＫ 2个用 欧喷A I:https://诶/10")
})

test("digits that are no amount are read as what they are", () => {
  // Several pairs differ only in context. 21:15 is a score before 胜 and a time before 开始, and 120
  // is a number to dial after 拨打 but an amount in 打120分.
  const cases = [
    ["3/4的人，占1/3，24/7在线，第1/3页，5/6月", "四分之三的人,占三分之一,二十四斜杠七在线,第一斜杠三页,五斜杠六月"],
    ["1990-2020年间，2008、2012和2016年", "一九九零到二零二零年间,二零零八、二零一二和二零一六年"],
    ["2023/24赛季，5000年文明，2000-3000元", "二零二三到二四赛季,五千年文明,二千到三千元"],
    ["3月5日-8日，18:00-20:00", "三月五日到八日,十八点整到二十点整"],
    ["400-800-8888或13800138000", "四零零，八零零，八八八八或一三八零零一三八零零零"],
    ["密码是0123，密码是12位，手机2000元", "密码是零一二三,密码是十二位,手机二千元"],
    ["拨打120，打120分", "拨打一二零,打一百二十分"],
    ["00后、80、90后，满90后再减", "零零后、八零、九零后,满九十后再减"],
    ["007和2.0.1，2024.3.5，05月，0.05", "零零七和二点零点一,二零二四年三月五日,五月,零点零五"],
    ["价格是100，200元，共1,200元", "价格是一百,二百元,共一千二百元"],
    ["密码5678，分两次，航班CA1234，TOP100", "密码五六七八,分两次,航班C A一二三四,TOP一百"],
    ["0571-8888 8888，10086客服，985高校", "零五七一，八八八八 八八八八,一零零八六客服,九八五高校"],
    ["以21:15胜，3:2，16:9的画面，21:15开始", "以二十一比十五胜,三比二,十六比九的画面,二十一点十五分开始"],
    ["3+2=5，5-3=2，1/2+1/3=5/6", "三加二等于五,五减三等于二,二分之一加三分之一等于六分之五"],
    ["共1+1个，10/5=2", "共一加一个,十除以五等于二"],
    ["$20，¥1,200元，€5-€8，5元/斤", "二十美元,一千二百元,五欧元到八欧元,五元每斤"],
    ["-5℃~8℃，5km²，12万㎡，90°，3‰", "负五摄氏度到八摄氏度,五平方公里,十二万平方米,九十度,千分之三"],
  ]
  for (const [written, read] of cases) assert.equal(normalizeZh(written).text, read)
})

test("a later revision of the rules changes the keys of only what it reads otherwise", () => {
  // The empty dictionary keeps the stored one out of these keys.
  const { pronunciationKey } = withZhPronunciation({}, {})
  // The first two entries are the rule version and the dictionary hash, so a revision can only be
  // the third.
  const revisionOf = (text: string) => pronunciationKey(text)[2]
  assert.deepEqual(["共15%", "电话：138-0000", "Прилив."].map(revisionOf), [undefined, undefined, undefined])
  // The second sentence holds something from both revisions, and its key names the later one.
  assert.deepEqual(["占1/3", "2个人占1/3", "В 2024 году"].map(revisionOf), Array(3).fill("zh-reading-r3"))
  assert.equal(revisionOf("有2个"), "zh-reading-r2")
})

test("a dictionary changes the keys of only those sentences that hold its words", async () => {
  const heard: string[] = []
  const engine = {
    synthesizeOne: ({ text }: { text: string }) => heard.push(text),
    // The manifest is read during the call, because the wrapper deletes its copy afterwards.
    synthesizeBatch: (file: string) => heard.push(JSON.parse(readFileSync(file, "utf8"))[0].text),
  }
  // Nothing is saved yet, so this wrapper holds the dictionary from the configuration and keeps it
  // after the save below.
  const before = withZhPronunciation(engine)
  const text = '# 地名\n{"六安": "路安"}\n'
  await savePronunciationText(text)
  // In order: no object, an empty reading, two words that are equal once their width is folded, a
  // comment behind the value, and 65,537 bytes, one more than allowed.
  const refused = ["[]", '{"a": ""}', '{"Ａ": "诶", "A": "啊"}', '{"a": "b"} # no', `{"a": "b"}${" ".repeat(65_527)}`]
  for (const wrong of refused) await assert.rejects(savePronunciationText(wrong), { status: 400 })
  // A refused text must leave the stored one in place.
  assert.equal(getPronunciationText(), text)

  const now = withZhPronunciation(engine)
  assert.deepEqual(now.pronunciationKey("Hello"), [])
  // The dictionary has changed, but not for a word in this sentence, so speech that was already
  // made stays usable.
  assert.deepEqual(now.pronunciationKey("合肥有2个"), before.pronunciationKey("合肥有2个"))
  assert.equal(now.pronunciationKey("合肥有2个").at(-1), "zh-reading-r2")
  assert.notDeepEqual(now.pronunciationKey("到六安"), before.pronunciationKey("到六安"))
  writeFileSync(join(data, "batch.json"), '[{"text": "六安有3个"}]')
  await now.synthesizeOne({ text: "到六安" })
  await now.synthesizeBatch(join(data, "batch.json"))
  assert.deepEqual(heard, ["到路安", "路安有三个"])
  // Neither the rewritten copy of the manifest nor a temporary file of the save is left behind.
  assert.deepEqual(readdirSync(data).sort(), ["batch.json", "pronunciation.json"])
})
