/*
 * Turns the verdict code stored with a measurement into a `Verdict`, with one reader for each
 * store, since the stores differ in the field and in the set of codes. The `satisfies` clause
 * makes a store without a reader a type error.
 */
import { storedVerdict } from './crossing'
import { earthingVerdicts } from './earthing'
import { foundationVerdicts } from './foundation'
import type { stores } from './kinds'
import { type Verdict, verdicts } from './measurement'
import { ratingByCode } from './sag/rating'

/** Where the stores keep their verdict. */
interface Judged {
  result?: unknown
  gaugeflag?: unknown
  isQualified?: unknown
  testResults?: unknown
  jckyRanging?: { ifhg?: unknown }
  jckyRecord?: { ifhg?: unknown }
}
const byResult = ({ result }: Judged) => verdicts().byCode(result)
const sag = ({ testResults }: Judged) => ratingByCode(testResults)

/** The verdict that the server has stored with a measurement, by its store. */
export const storedVerdicts = {
  olvuLineResistance: ({ gaugeflag }) => earthingVerdicts.byCode(gaugeflag),
  olvuTowerSlant: byResult,
  olvuTimeSpan: byResult,
  olvuTubeLine: ({ isQualified }) => verdicts().byCode(isQualified),
  facheLineApp: sag,
  fallochiLineApp: sag,
  // Anything but 1 counts as not passed, even a missing result.
  boltRate: ({ result }) => verdicts().of(String(result) === '1'),
  // `jckyRanging` is read only if `jckyRecord` is null or undefined; a record without `ifhg` still
  // takes precedence.
  detectionJcky: ({ jckyRecord, jckyRanging }) => storedVerdict((jckyRecord ?? jckyRanging)?.ifhg),
  basicInspect: ({ result }) => foundationVerdicts.byCode(result),
} satisfies Record<keyof typeof stores, (record: Judged) => Verdict | undefined>
