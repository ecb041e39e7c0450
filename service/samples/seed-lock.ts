// The record of the narration seeds that a release holds, and the gate that packing has to pass.
export { verifyNarrationSeeds } from "./seeds/gate.ts"
export {
  localSeedNumbers,
  readSeedLock,
  type SeedLock,
  snapshotSeed,
  updateSeedLock,
  verifyLockedSeed,
  verifySeedLock,
} from "./seeds/lock.ts"
