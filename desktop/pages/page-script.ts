// What runs in every document of the window before the document's own scripts.
import { openChannels } from "../shell/page/channels.ts"
import { installMenuList } from "../shell/page/menu-list.ts"
import { installWindowManners } from "../shell/page/window-manners.ts"
import { createBridge } from "./bridge.ts"

const channels = openChannels()
if (channels) {
  Object.defineProperty(window, "api", { value: createBridge(channels), enumerable: true })
  installWindowManners(channels)
  installMenuList(channels)
}
