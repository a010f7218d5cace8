import { qavdb } from '@/core/database'

/** How many of the user's tracks are being recorded (1) or paused (2). */
export const openTracks = (userId: string) =>
  qavdb.count(`SELECT count(1) FROM BAS_C_MAP_PLACEMARK WHERE user_id = ? AND CAST(status AS TEXT) IN ('1', '2')`, [
    userId,
  ])
