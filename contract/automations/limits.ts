/** In characters. */
export const longest = { name: 120, prompt: 2000, source: 1000, filter: 500, sentence: 600, templateName: 160, description: 500 } as const;

/** In runs, for a new automation. */
export const newMonthlyCap = 30;
/** Enough for every hour of a month. */
export const highestMonthlyCap = 1000;
