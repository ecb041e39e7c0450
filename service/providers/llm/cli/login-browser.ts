import { missingFeature } from "../../../base/messages/missing-feature.ts"

export const installedLoginBrowsers = missingFeature("登录浏览器选择")
export const openLoginBrowser = missingFeature("登录浏览器选择")
