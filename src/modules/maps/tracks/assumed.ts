/** Members that the server is assumed to name as the upload does. One that is missing is not shown. */
export interface AssumedOfTrack {
  name?: string
  startAddr?: string
  /** The travel mode. */
  type?: string | number
  /** The lie of the land. */
  dishizouxiang?: string | number
}
