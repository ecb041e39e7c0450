// What the framework that scene code imports as "remotion" offers here. No installed package answers for it.
import * as framework from "../../../engine/timeline/index.ts"

export const FRAMEWORK_VERSION: string = framework.VERSION
export const FRAMEWORK_EXPORTS: readonly string[] = Object.keys(framework)
