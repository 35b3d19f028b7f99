const segmenter = new Intl.Segmenter();

/** The letters as people see them: an emoji of several parts is one. */
export const graphemes = (text: string): string[] => Array.from(segmenter.segment(text), ({ segment }) => segment);
