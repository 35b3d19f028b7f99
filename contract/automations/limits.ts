/** The largest lengths of an automation's texts, in characters. */
export const longest = { name: 120, prompt: 2000, source: 1000, filter: 500, sentence: 600, templateName: 160, description: 500 } as const;

/** The most runs in a month that a new automation may have. */
export const newMonthlyCap = 30;
/** The highest monthly limit that can be set: enough for a run in every hour. */
export const highestMonthlyCap = 1000;
