/** Whether some of the words are in Hebrew, Arabic or another script that is written from the right. */
export const isFromRight = (words: string): boolean => /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc]/.test(words);

/** Whether a paragraph runs from the right: its first letter tells. */
export const runsFromRight = (paragraph: string): boolean => isFromRight(/\p{L}/u.exec(paragraph)?.[0] ?? '');
