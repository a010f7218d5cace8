/** Where a hazard that was made of a note is filed. No server is known to speak it; see docs/servers.md. */
export const insertHazardUrl = '/olvuHiddenDangerYJ/insertDangerous'
