import { markdown } from '../../../contract/ai/writing.ts';
import { kind } from '../kind.ts';
import { changeable, withLineBreaks } from '../long-text.ts';

export default kind({
  asked: ['QZ_Markdown2_ID'],
  answers: markdown,
  reply: ({ markdown }, { present }) => ({ generatedDoc: withLineBreaks(markdown, present) }),
  changes: { as: 'whole', read: (present) => ({ markdown: changeable(present) }) },
});
