/** The largest number of rooms in a plan. */
export const MAX_ROOMS = 100;
export const MAX_ITEMS = 600;
export const MAX_LABELS = 200;
/** The smallest side of a room, in grid units. */
export const MIN_ROOM = 1;
