/*
 * Starts the task process by handing control to workerMain.
 */
import { workerMain } from "./worker-main.ts"

await workerMain()
