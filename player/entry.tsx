import "./own-address.ts"
import { mountPlayer } from "./app.tsx"
import { confinePage } from "./confine.ts"
import { page } from "./page-globals.ts"
import { playerText } from "./text.ts"
import "./page.css"

const root = document.getElementById("root")
const boot = page.__zrLive

confinePage()
if (root && boot) void mountPlayer(root, boot)
else if (root) root.textContent = playerText("noData", "没有可播放的作品数据")
