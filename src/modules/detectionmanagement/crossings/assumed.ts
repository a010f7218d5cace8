/** The members of crossing points and their checks that no server is known to send. What does not come is not shown. */

/** The names are those under which a point is saved. */
export interface PointFacts {
  kydQz?: string
  spanName?: string
}

/** What the server adds to a check. The names are guessed after the conditions by which checks are searched for. */
export interface CheckFacts {
  acrossPointName?: string
  lineName?: string
  towerNo?: string
  checkUserName?: string
  deptName?: string
  checkDate?: string
}
