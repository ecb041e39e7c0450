// A stock Chromium takes no private scheme as a page's origin. The browser shows one text, the application's rules
// see another, and only the shell translates.
import { DESKTOP_PAGE_ORIGIN } from "../../contracts/app-constants.ts"

export const APP_ORIGIN = "quenlomir://app"
export const PAGE_HOST = new URL(DESKTOP_PAGE_ORIGIN).host

const swap = (url: string, from: string, to: string) => (url.startsWith(`${from}/`) ? to + url.slice(from.length) : url)

export const forApplication = (url: string) => swap(url, DESKTOP_PAGE_ORIGIN, APP_ORIGIN)
export const forBrowser = (url: string) => swap(url, APP_ORIGIN, DESKTOP_PAGE_ORIGIN)
