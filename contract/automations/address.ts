/**
 * The path that automation calls go beneath, closed by a slash.
 */
export const automationsPath = '/call/api/automations/';
