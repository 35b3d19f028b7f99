/** Users add it to their words, and can take it out again. */
export const picturesToken = '(include images)';
