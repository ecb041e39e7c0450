// Makes the icon set that scenes draw and agents search, from the packaged drawings and the words below.
import { mkdir, readFile, writeFile } from "node:fs/promises"
import { dirname, join } from "node:path"
import { appDir } from "../../service/base/disk/paths.ts"

const TARGET = "capabilities/shared/icons/bootstrap-filled.json"

/**
 * Each line is the name of a Bootstrap icon file, a colon with one space, and the keywords with
 * single spaces between them. The text is cut at exactly these marks: a second colon with a space
 * would lose what follows it, a double space would give an empty keyword, and a phrase such as
 * "first aid" becomes two keywords. A blank line in the middle would look for a file without a
 * name and stop the run. The order of the lines is the order of the records in the output.
 */
const WORDS = `
airplane-fill: airplane flight travel plane 飞机 航班 旅行 出行
alarm-fill: alarm clock wake reminder 闹钟 提醒 起床
archive-fill: archive box storage 归档 存档 资料
arrow-down-circle-fill: arrow down decrease download 向下 下降 下载
arrow-left-circle-fill: arrow left back previous 向左 返回 上一步
arrow-right-circle-fill: arrow right next forward 向右 下一步 前进
arrow-up-circle-fill: arrow up increase rise 向上 上升 增长
award-fill: award medal prize honor 奖章 奖项 荣誉
bag-fill: bag shopping purchase 购物袋 购物 袋子
balloon-fill: balloon birthday party celebration 气球 生日 派对 庆祝
bandaid-fill: bandage heal fix first aid 创可贴 修复 急救
bar-chart-fill: chart bars statistics data 柱状图 图表 统计 数据
bar-chart-line-fill: growth trend increase chart 增长 趋势 上升 图表
basket-fill: basket shopping groceries 购物篮 购物 买菜
beaker-fill: beaker chemistry lab experiment 烧杯 化学 实验
bell-fill: bell notification alert 铃铛 通知 提醒
binoculars-fill: search find look explore 搜索 查找 寻找 望远镜
book-fill: book reading knowledge education 书 书本 阅读 知识
bookmark-fill: bookmark save favorite 书签 收藏 标记
box-fill: box package product cube 箱子 包裹 产品
briefcase-fill: briefcase work business job 公文包 工作 商务 职业
brush-fill: brush paint art design 画笔 绘画 艺术 设计
bucket-fill: bucket pail water 水桶 桶
bug-fill: bug error insect debug 虫子 错误 缺陷 调试
building-fill: building office company city 大楼 公司 办公 城市
buildings-fill: buildings city bank skyline institution 楼群 城市 银行 机构
bus-front-fill: bus public transport traffic 公交 巴士 交通
calculator-fill: calculator math count finance 计算器 数学 计算
calendar-fill: calendar date schedule 日历 日期 日程
camera-fill: camera photo picture 相机 照片 拍照 摄影
camera-reels-fill: film camera movie shooting cinema 摄影机 电影 拍摄
camera-video-fill: video camera recording meeting 摄像机 视频 录像 会议
car-front-fill: car vehicle traffic drive 汽车 车辆 驾驶 交通
cart-fill: cart shopping ecommerce 购物车 电商 购买
chat-fill: chat message bubble talk 聊天 消息 对话 气泡
chat-quote-fill: chat quote testimonial saying 引用 评价 对话
check-circle-fill: check done success correct yes 完成 成功 正确 对勾
clipboard-fill: clipboard copy paste notes 剪贴板 复制 记录
clock-fill: clock time hour 时钟 时间 钟表
cloud-fill: cloud weather storage online 云 云朵 天气 云端
cloud-rain-fill: rain cloud weather 下雨 雨 天气
cloud-snow-fill: snow winter cold weather 下雪 雪 冬天 天气
collection-play-fill: playlist collection video library 播放列表 合集 视频库
compass-fill: compass direction navigation explore 指南针 方向 导航 探索
cpu-fill: cpu chip processor hardware 芯片 处理器 硬件 算力
credit-card-fill: credit card payment bank 信用卡 银行卡 支付
cursor-fill: cursor pointer arrow click 光标 指针 点击
dash-circle-fill: dash minus remove less 减号 减少 移除
database-fill: database data storage server 数据库 数据 存储
disc-fill: disc record vinyl cd music 光盘 唱片 音乐
display-fill: display screen monitor computer 显示器 屏幕 电脑
dpad-fill: game controller gamepad play 手柄 游戏 按键
droplet-fill: droplet water liquid drop 水滴 水 液体
ear-fill: ear listen hearing 耳朵 听 听力
egg-fill: egg food breakfast 鸡蛋 食物 早餐
emoji-frown-fill: frown sad unhappy face 难过 不开心 表情
emoji-smile-fill: smile happy face emoji 微笑 开心 表情
envelope-fill: envelope mail email letter 信封 邮件 信件
exclamation-triangle-fill: warning caution danger attention 警告 注意 危险 感叹号
eye-fill: eye view see visible vision 眼睛 查看 可见 视觉
fast-forward-fill: fast forward speed skip 快进 加速 速度
file-earmark-text-fill: document file text article 文档 文件 文章
film: film movie strip video 胶片 电影 影片 视频
flag-fill: flag goal milestone country 旗帜 目标 里程碑 国家
folder-fill: folder directory files 文件夹 目录 资料
funnel-fill: funnel filter conversion 漏斗 筛选 转化
gear-fill: gear settings configuration machine 齿轮 设置 配置 机械
geo-alt-fill: location place pin map 位置 地点 定位 地图
gift-fill: gift present surprise 礼物 礼品 惊喜
globe2: globe world earth internet global 地球 世界 全球 互联网
grid-fill: grid tiles layout apps 网格 布局 应用
hand-index-thumb-fill: hand tap click touch finger 手指 点击 触摸
hand-thumbs-down-fill: thumbs down dislike bad 踩 反对 不喜欢
hand-thumbs-up-fill: thumbs up like good 点赞 赞同 喜欢
hdd-network-fill: server network cloud hosting 服务器 网络 主机
heart-fill: heart love like favorite 心 爱心 喜欢 爱
heart-pulse-fill: heart health pulse medical 健康 心跳 医疗
hospital-fill: hospital medical health 医院 医疗 健康
house-door-fill: house home building 房子 家 首页 住宅
image-fill: image picture photo landscape 图片 图像 照片
info-circle-fill: info information about help 信息 说明 提示
key-fill: key password access unlock 钥匙 密码 权限 解锁
laptop-fill: laptop computer notebook 笔记本 电脑 办公
layers-fill: layers stack levels 图层 层次 叠加
leaf-fill: leaf nature plant green ecology 叶子 自然 环保 植物
lightbulb-fill: lightbulb idea light inspiration 灯泡 想法 灵感 创意
lightning-charge-fill: lightning fast energy power 闪电 快速 电 能量
lock-fill: lock security private closed 锁 安全 隐私 加密
magnet-fill: magnet attract physics 磁铁 吸引 物理
map-fill: map location route travel 地图 路线 旅行
megaphone-fill: megaphone announce marketing speaker 喇叭 宣传 营销 公告
mic-fill: microphone voice recording audio podcast 麦克风 话筒 录音 声音
moon-fill: moon night dark sleep 月亮 夜晚 夜间 睡眠
mortarboard-fill: graduation education school student 学士帽 毕业 教育 学习
music-note-beamed: music note song melody 音乐 音符 歌曲 旋律
nut-fill: nut hardware tool repair engineering 螺母 工具 维修 工程
palette-fill: palette color art design 调色板 颜色 艺术 设计
patch-check-fill: verified badge quality certificate 认证 质量 证书 保证
pause-circle-fill: pause stop break 暂停 停顿
pencil-fill: pencil edit write draw 铅笔 编辑 写作 绘制
people-fill: people team group users 人群 团队 用户 多人
person-badge-fill: identity badge pass card 身份 工牌 证件
person-fill: person user profile human 人 用户 个人 头像
phone-fill: phone smartphone mobile device 手机 智能手机 移动
pie-chart-fill: pie chart share proportion 饼图 占比 比例 图表
piggy-bank-fill: piggy bank saving money 存钱罐 储蓄 省钱
pin-fill: pin fix attach important 图钉 固定 置顶
play-circle-fill: play start video 播放 开始 视频
plug-fill: plug power energy electricity charge 插头 电源 电力 充电
plus-circle-fill: plus add more new 加号 添加 增加 新建
puzzle-fill: puzzle piece plugin solution 拼图 插件 方案
question-circle-fill: question help unknown ask 问号 问题 疑问 帮助
record-circle-fill: record target focus circle 录制 目标 聚焦 圆点
rocket-fill: rocket launch startup fast space 火箭 发射 启动 太空
send-fill: send message paper plane 发送 纸飞机 消息
share-fill: share connect link spread 分享 连接 链接 传播
shield-fill: shield security protection safe 盾牌 安全 保护 防护
star-fill: star favorite rating best 星星 收藏 评分 优秀
stopwatch-fill: stopwatch timer speed 秒表 计时 速度
sun-fill: sun light day weather 太阳 阳光 白天 天气
tag-fill: tag label price category 标签 价格 分类
terminal-fill: terminal code command programming developer 终端 代码 命令 编程
ticket-perforated-fill: ticket admission coupon event 门票 票 优惠券 活动
trash-fill: trash delete remove bin 垃圾桶 删除 移除
tree-fill: tree forest nature plant 树 森林 自然 植物
trophy-fill: trophy winner champion prize 奖杯 冠军 胜利
truck-front-fill: truck delivery logistics transport 卡车 物流 运输 送货
unlock-fill: unlock open access security 解锁 打开 开放 权限
volume-up-fill: volume sound speaker audio listen 音量 声音 扬声器 音频
wallet-fill: wallet money payment 钱包 钱 支付
x-circle-fill: cross wrong close cancel no 错误 关闭 取消 叉号
`

/**
 * All icons are read before anything is written, so one missing or unsuitable drawing rejects the
 * whole run and leaves the earlier icon set in place. Promise.all returns the records in the order
 * of the lines, however the reads finish, which keeps the output the same from run to run.
 */
export async function main(): Promise<number> {
  // Without the trim, the line breaks just inside the backticks would count as two empty lines.
  const icons = await Promise.all(WORDS.trim().split("\n").map(readIcon))
  const target = join(appDir(), TARGET)
  await mkdir(dirname(target), { recursive: true })
  await writeFile(target, `[\n${icons.map(recordText).join(",\n")}\n]\n`)
  console.log(`${icons.length} icons in ${TARGET}`)
  return 0
}

/** One line for each field, as the formatter leaves it. */
function recordText(icon: Awaited<ReturnType<typeof readIcon>>): string {
  // The fields come out in the order in which readIcon builds its object, so reordering them there
  // rewrites every record. A list stays on one line with a space after each comma, which
  // JSON.stringify with an indent would not do: it puts each keyword on its own line.
  const fields = Object.entries(icon).map(([name, value]) => {
    const text = Array.isArray(value)
      ? `[${value.map(word => JSON.stringify(word)).join(", ")}]`
      : JSON.stringify(value)
    return `    "${name}": ${text}`
  })
  return `  {\n${fields.join(",\n")}\n  }`
}

/**
 * Turns one line of words into a record: the name picks the drawing, whose paths are then merged
 * into a single one. A name without a drawing fails in readFile; a drawing that cannot be merged
 * fails in the check below.
 */
async function readIcon(line: string) {
  const [name, words] = line.split(": ")
  const svg = await readFile(join(appDir(), "node_modules/bootstrap-icons/icons", `${name}.svg`), "utf8")
  const viewBox = /viewBox="([^"]+)"/.exec(svg)?.[1]
  // Takes the d attribute of each path tag. The word boundary keeps an attribute such as id from
  // matching, and the search cannot run past the end of its tag.
  const shapes = [...svg.matchAll(/<path [^>]*?\bd="([^"]+)"/g)].map(([, path]) => startAbsolute(path))
  // One path holds the whole icon, so nothing else may be drawn.
  const isPlain = !/<(?!\/?svg|path|\/path)/.test(svg) && shapes.length === svg.split("<path").length - 1
  // Two things make a drawing plain. No tag other than svg and path may occur, so a circle or a
  // group is refused. And each path tag must have given a shape: two tags split the text into
  // three pieces, 3 - 1 = 2, which must equal the number of shapes, or a part of the icon would
  // silently be missing.
  if (!viewBox || !isPlain) throw Error(`${name} is not made of paths alone`)
  // The paths can be joined without a separator because each starts with a move command, whose
  // letter ends the last number before it. That move has to be absolute, or a later path would
  // start from where the previous one ended.
  return { name, keywords: words.split(" "), viewBox, path: shapes.join("") }
}

/** A path that begins with a relative move only stands for itself at the beginning. */
function startAbsolute(path: string): string {
  // Splits a leading relative move into its two coordinates and the rest. The separator may be
  // missing, as a minus sign also starts a new number: "m10-20" gives 10 and -20.
  const [, x, y, rest] = /^m\s*(-?[\d.]+)[\s,]*(-?\d*\.?\d+)([\s\S]*)$/.exec(path) ?? []
  // A path that starts with a capital M does not match and is already absolute, so it is kept as
  // it is.
  if (x === undefined) return path
  // Coordinate pairs directly after a move are lines, relative after m but absolute after M. The
  // added l keeps them relative: "m8 3 2 1z" becomes "M8 3l 2 1z". When a command letter follows,
  // as in "m8 3v5z", only the m changes, giving "M8 3v5z".
  return `M${x} ${y}${/^\s*[a-z]/i.test(rest) ? "" : "l"}${rest}`
}
