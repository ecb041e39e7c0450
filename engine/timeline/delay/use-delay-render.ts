import { cancelRender, continueRender, delayRender } from "./delays.ts"

const DELAYS = Object.freeze({ delayRender, continueRender, cancelRender })

/** The same functions at every draw, so that effects may depend on them. */
export const useDelayRender = () => DELAYS
