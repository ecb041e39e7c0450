import { APP_USER_DATA_NAME } from "../contracts/app-constants.ts"

/** Apart from the window itself, because it is needed before anything else is loaded. */
export const MAIN_WINDOW = { width: 1280, height: 850, title: APP_USER_DATA_NAME }
