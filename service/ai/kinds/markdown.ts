import { markdown } from '../../../contract/ai/writing.ts';
import { kind } from '../kind.ts';
import { changeable } from '../long-text.ts';

export default kind({
  asked: ['QZ_Markdown2_ID'],
  answers: markdown,
  reply: ({ markdown }) => ({ generatedDoc: markdown }),
  changes: { as: 'whole', read: (present) => ({ markdown: changeable(present) }) },
});
