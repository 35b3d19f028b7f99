import { markdown } from '#contract/ai/writing.ts';
import { numberAnew } from '../lines/numbered-lists.ts';
import { linesOfText, textOfLines } from '../lines/text-lines.ts';
import { writer } from '../writer.ts';

export default writer({
  asked: ['QZ_Markdown2_ID', 'QZ_Document_ID'],
  answers: markdown,
  reply({ markdown }, { brand }) {
    const logo = brand?.logo;
    return { generatedDoc: logo ? `![Logo](${logo.url.replaceAll(/[()\s]/g, encodeURIComponent)})\n\n${markdown}` : markdown };
  },
  changes: {
    as: 'lines',
    read: linesOfText,
    write: (changed, present) => ({ generatedDoc: numberAnew(textOfLines(changed), String(present ?? '')) }),
  },
});
