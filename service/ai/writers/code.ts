import { code } from '#contract/ai/writing.ts';
import { isRecord } from '#contract/plain-data.ts';
import { changeable, withLineBreaks } from '../long-text.ts';
import { writer } from '../writer.ts';

export default writer({
  asked: ['QZ_CodeBlock_ID'],
  answers: code,
  reply: ({ title, language, code }, { present }) => ({
    generatedDoc: withLineBreaks(code, isRecord(present) ? present.code : ''),
    codeLanguage: language,
    codeTitle: title,
  }),
  changes: {
    as: 'whole',
    read(present) {
      const { title, language, code } = isRecord(present) ? present : {};
      return { title: String(title || 'Code'), language: String(language || 'plaintext'), code: changeable(code) };
    },
  },
});
