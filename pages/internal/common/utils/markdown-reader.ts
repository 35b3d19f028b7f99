import { Marked, type MarkedExtension } from 'marked';

/** In letters: how far the ends of signs are looked for in one text, which takes half a second. Long documents need a tenth of it. */
const longestSearch = 10_000_000;

/**
 * Reads markdown that others have written. The library looks for the end of each "*" up to the end of its paragraph: a page of nothing but
 * these would stop the window. From some point on they stay as they are typed.
 */
export function markdownReader(...extensions: MarkedExtension[]): Marked {
  const marked = new Marked(...extensions);
  const lexer = marked.lexer.bind(marked);
  let searched = 0;
  // False leaves it to the library.
  const inTime = (signs: RegExp) => (text: string) => {
    if (!signs.test(text)) return false;
    searched += text.length;
    return searched > longestSearch ? undefined : false;
  };
  marked.lexer = (...given) => {
    searched = 0;
    return lexer(...given);
  };
  const preprocess = (text: string) => {
    searched = 0;
    return text;
  };
  return marked.use({ tokenizer: { emStrong: inTime(/^[*_]/), del: inTime(/^~/), link: inTime(/^!?\[/) }, hooks: { preprocess } });
}
