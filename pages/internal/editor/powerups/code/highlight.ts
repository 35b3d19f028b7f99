import { LanguageDescription, type LanguageSupport } from '@codemirror/language';
import { languages } from '@codemirror/language-data';
import { classHighlighter, highlightCode } from '@lezer/highlight';
import { htmlEncode } from '#common/utils/escaping.ts';
import type { CodeLanguage } from '#contract/powerups/code.ts';

/** What reads a language; nothing for plain text and for one that cannot be loaded. */
export async function loadLanguage({ id, name, ext }: CodeLanguage): Promise<LanguageSupport | undefined> {
  if (id === 'plaintext') return undefined;
  const found =
    LanguageDescription.matchLanguageName(languages, name, false) ??
    LanguageDescription.matchLanguageName(languages, id, false) ??
    LanguageDescription.matchFilename(languages, `code.${ext}`);
  return found?.load().catch(() => undefined);
}

/** Each line as HTML, with the class names that the editor gives to its letters. */
export function highlightLines(text: string, language: LanguageSupport | undefined): string[] {
  if (!language) return text.split('\n').map(htmlEncode);
  const lines = [''];
  const put = (letters: string, classes: string) => {
    const shown = htmlEncode(letters);
    lines[lines.length - 1] += classes ? `<span class="${classes}">${shown}</span>` : shown;
  };
  highlightCode(text, language.language.parser.parse(text), classHighlighter, put, () => lines.push(''));
  return lines;
}
