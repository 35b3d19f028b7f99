/** Whether the user is following a presentation, and so only watches. */
export const isWatching = (): boolean => Boolean(qz_main.PRESENTER_MODE && !qz_main.PRESENTER_OWNER);
