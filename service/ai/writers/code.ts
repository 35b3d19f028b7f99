/*
 * Writes a block of code, and changes it as lines with the language as an extra line in front,
 * which `write` takes out again.
 */
import { code } from '#contract/ai/writing.ts';
import { linesOfText, textOfLines } from '../lines/text-lines.ts';
import { writer } from '../writer.ts';

/**
 * Serves both as the beginning of that line and as the mark in its `of`.
 */
const language = 'Language: ';

export default writer({
  asked: ['QZ_CodeBlock_ID'],
  answers: code,
  reply: ({ title, language, code }) => ({ generatedDoc: code, codeLanguage: language, codeTitle: title }),
  changes: {
    as: 'lines',
    /** The first line names the language. */
    read(present) {
      const { title, language: named, code } = Object(present);
      const { lines } = linesOfText(code);
      return { title: String(title || 'Code'), isText: true, lines: [{ text: language + (named || 'plaintext'), of: language }, ...lines] };
    },
    write({ title, lines }) {
      // Found by its mark and not by its text, so code that begins with "Language: " stays code.
      // Without this line the language falls back to plaintext.
      const named = lines.find(({ of }) => of === language);
      const code = textOfLines({ title, lines: lines.filter((line) => line !== named) });
      return { generatedDoc: code, codeLanguage: named?.text.replace(language, '') || 'plaintext', codeTitle: title };
    },
  },
});
