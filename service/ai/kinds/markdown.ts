import { markdown } from '../../../contract/ai/writing.ts';
import { kind } from '../kind.ts';
import { changeable, withLineBreaks } from '../long-text.ts';

export default kind({
  asked: ['QZ_Markdown2_ID', 'QZ_Document_ID'],
  answers: markdown,
  reply: ({ markdown }, { present }) => ({ generatedDoc: withOwnBreaks(withLineBreaks(markdown, present), present) }),
  changes: { as: 'whole', read: (present) => ({ markdown: changeable(present) }) },
});

/** It may do so for some of them only. In code the same signs mean what they say. */
const withOwnBreaks = (text: string, present: unknown): string =>
  text.includes('`') || String(present ?? '').includes('\\n') ? text : text.replaceAll('\\n', '\n');
