/**
 * Reads a sample's number from the digits after its first letter and uses it to find neighbours
 * and to shorten a list in any order: S043, S040 and S041 become "S040-S041" and "S043".
 */
type Numbered = { no: string }

const numberOf = ({ no }: Numbered) => Number(no.slice(1))

export const isFollowedBy = (entry: Numbered, next: Numbered) => numberOf(next) === numberOf(entry) + 1

/** "S040-S043" for numbers that follow each other, "S051" for one alone. */
export function numberRanges(entries: readonly Numbered[]): string[] {
  const runs: Numbered[][] = []
  for (const entry of [...entries].sort((a, b) => numberOf(a) - numberOf(b))) {
    const run = runs.at(-1)
    // A repeated number is not one higher than the last, so it starts a run of its own.
    if (run && isFollowedBy(run[run.length - 1], entry)) run.push(entry)
    else runs.push([entry])
  }
  return runs.map(run => (run.length > 1 ? `${run[0].no}-${run[run.length - 1].no}` : run[0].no))
}
