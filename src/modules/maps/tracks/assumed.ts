/** The server is assumed to answer these members under the names of the upload; one that is missing is not shown. */
export interface AssumedOfTrack {
  name?: string
  startAddr?: string
  /** The travel mode. */
  type?: string | number
  /** The lie of the land. */
  dishizouxiang?: string | number
}
