/** Taken to come back under the names that they are uploaded with; what does not come is not shown. */
export interface AssumedOfTrack {
  name?: string
  startAddr?: string
  /** The travel mode. */
  type?: string | number
  /** The lie of the land. */
  dishizouxiang?: string | number
}
