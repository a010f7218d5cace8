/** The server is assumed to give these members the names that the upload gives them. One that is missing is not shown. */
export interface AssumedOfTrack {
  name?: string
  startAddr?: string
  /** The travel mode. */
  type?: string | number
  /** The lie of the land. */
  dishizouxiang?: string | number
}
