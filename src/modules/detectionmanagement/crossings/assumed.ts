/** The members of crossing points and their checks that no server is known to send. What does not come is not shown. */

/** A point is taken to come back under the names that it was saved with. */
export interface PointFacts {
  kydQz?: string
  spanName?: string
}

/** What the server adds to a check: named after the conditions that ask for them. */
export interface CheckFacts {
  acrossPointName?: string
  lineName?: string
  towerNo?: string
  checkUserName?: string
  deptName?: string
  checkDate?: string
}
