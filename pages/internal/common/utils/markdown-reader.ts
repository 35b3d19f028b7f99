import { Marked, type MarkedExtension } from 'marked';

/** In letters: how far the ends of signs are looked for in one text, which takes half a second. Long documents need a tenth of it. */
const longestSearch = 10_000_000;
/** In letters: how much the library copies for the escapes, code and tags in one paragraph, which takes about as long. */
const mostCopied = 5_000_000_000;

const word = /^[\w.!#$%&'*+/=?`{|}~-]*/;
const link = /^(?:http|ftp|www)\S*/i;
const nextBlock = /\n(?=[ \t]*(?:\n|[|>#*+-]|\d+[.)]))/;
const item = /^ {0,3}(?:[*+-]|\d{1,9}[.)])(?:\s|$)/;

/**
 * Reads markdown that others have written. The library looks for the end of each "*" up to the end of its paragraph: a page of nothing but
 * these would stop the window. From some point on they stay as they are typed. Throws where nothing can be read in time.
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
  const begin = (text: string) => {
    searched = 0;
    for (const paragraph of text.split(nextBlock))
      if (paragraph.length * (paragraph.match(/[\\`<]/g)?.length ?? 0) > mostCopied)
        throw new RangeError('This text takes too long to read.');
    return text;
  };
  marked.lexer = (text, ...options) => lexer(begin(text), ...options);
  return marked.use({
    tokenizer: {
      emStrong: inTime(/^[*_]/),
      del: inTime(/^~/),
      link: inTime(/^!?\[/),
      // A list within a list is read again with each list around it.
      list(text) {
        return this.lexer.state.top ? false : inTime(item)(text);
      },
      url(text) {
        searched += link.exec(text)?.[0].length ?? 0;
        return searched > longestSearch ? undefined : false;
      },
      // At each sign that ends a piece of text, the library looks whether the word from there on is an address of mail.
      inlineText(text) {
        searched += word.exec(text)?.[0].length ?? 0;
        return searched > longestSearch ? { type: 'text', raw: text, text, escaped: false } : false;
      },
    },
    hooks: { preprocess: begin },
  });
}
