/** What a user hears who has no language model. */
export const noModel = 'No AI model is set up. "AI" in the account settings says how to get one.';

/** What a user hears who has no server for such files, as for "voices". */
export const noModelFor = (files: string): string => `No model for ${files} is set up.`;

export const tellsOfNoModel = (sentence: string): boolean => /^No model for .+ is set up\.$/.test(sentence);
