import { markdown } from '#contract/ai/writing.ts';
import { changeable, withLineBreaks } from '../long-text.ts';
import { writer } from '../writer.ts';

export default writer({
  asked: ['QZ_Markdown2_ID', 'QZ_Document_ID'],
  answers: markdown,
  reply({ markdown }, { present, brand }) {
    const text = withOwnBreaks(withLineBreaks(markdown, present), present);
    // One that is changed has its logo where people want it.
    const logo = present ? undefined : brand?.logo;
    return { generatedDoc: logo ? `![Logo](${logo.url.replaceAll(/[()\s]/g, encodeURIComponent)})\n\n${text}` : text };
  },
  changes: { as: 'whole', read: (present) => ({ markdown: changeable(present) }) },
});

/** It may do so for some of them only. In code the same signs mean what they say. */
const withOwnBreaks = (text: string, present: unknown): string =>
  text.includes('`') || String(present ?? '').includes('\\n') ? text : text.replaceAll('\\n', '\n');
