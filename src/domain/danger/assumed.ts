/** Where a new hidden-danger case is filed. No server is known to speak it; see docs/servers/. */
export const insertHazardUrl = '/olvuHiddenDangerYJ/insertDangerous'
