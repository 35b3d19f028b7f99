import type { Token, Tokens } from 'marked';
import { seenThroughService } from '#common/media/outside-picture.ts';
import { addressNow } from '#common/media/picture-address.ts';
import { htmlEncode } from '#common/utils/escaping.ts';
import { markdownReader } from '#common/utils/markdown-reader.ts';

interface Media extends Tokens.Generic {
  readonly type: 'media';
  readonly kind: 'video' | 'audio';
  readonly address: string;
}

const mediaLine = /^!(video|audio)\[[^\]]*\]\((?:<([^<>\n]*)>|([^()\s]*))\)/;

/** The renderer writes the very elements that the editor draws, so that nothing moves when it opens. */
const marked = markdownReader({
  gfm: true,
  extensions: [
    {
      name: 'media',
      level: 'inline',
      tokenizer(text): Media | undefined {
        const [raw, kind, inBrackets, plain = ''] = mediaLine.exec(text) ?? [];
        return raw ? { type: 'media', raw, kind: kind as Media['kind'], address: inBrackets ?? plain } : undefined;
      },
      renderer: (token) => mediaElement(token as Media),
    },
  ],
  renderer: {
    code: ({ text, lang }) => `<pre><code${lang ? ` class="language-${htmlEncode(lang)}"` : ''}>${htmlEncode(text)}</code></pre>`,
    html: ({ text, block }) => markupElement(text, block),
    def: ({ raw }) => `<div data-source="${htmlEncode(raw.trim())}" hidden></div>`,
    hr: () => '<hr>',
    checkbox: () => '',
    list({ ordered, start, items }) {
      const tag = ordered ? 'ol' : 'ul';
      const first = ordered && start !== 1 ? ` start="${start}"` : '';
      return `<${tag}${first} dir="auto">${items.map((item) => this.listitem(item)).join('')}</${tag}>`;
    },
    listitem({ task, checked, tokens }) {
      const content = this.parser.parse(tokens.map(asParagraph));
      return `<li${task ? ` data-checked="${checked === true}"` : ''}>${content || '<p></p>'}</li>`;
    },
    tablecell({ header, align, tokens }) {
      const tag = header ? 'th' : 'td';
      return `<${tag}${align ? ` style="text-align: ${align}"` : ''}><p>${this.parser.parseInline(tokens)}</p></${tag}>`;
    },
    table({ header, rows }) {
      const row = (cells: Tokens.TableCell[]) => `<tr>${cells.map((cell) => this.tablecell(cell)).join('')}</tr>`;
      return `<table><tbody>${[header, ...rows].map(row).join('')}</tbody></table>`;
    },
    image({ href, title, text }) {
      return `<img src="${htmlEncode(seenThroughService(addressNow(href) || href))}" data-address="${htmlEncode(href)}" alt="${htmlEncode(text)}"${titleOf(title)}>`;
    },
    link({ href, title, tokens }) {
      return `<a href="${htmlEncode(href)}"${titleOf(title)}>${this.parser.parseInline(tokens)}</a>`;
    },
  },
});

export interface MarkdownBlock {
  /** The text as it stands in the source, without the line breaks behind it. */
  readonly text: string;
  /** What stands before it: the space between it and the last one. */
  readonly gap: string;
  readonly html: string;
}

/** The blocks of a document, and what follows the last one. */
export function blocksOf(text: string): { readonly blocks: readonly MarkdownBlock[]; readonly rest: string } {
  const source = text.replace(/\r\n?/g, '\n');
  const tokens = tokensOf(source);
  const blocks: MarkdownBlock[] = [];
  let place = 0;
  let end = 0;
  for (const token of tokens) {
    const start = source.indexOf(token.raw, place);
    // A tab or the like that was replaced: the text is found by its length.
    const from = start < 0 ? place : start;
    place = from + token.raw.length;
    const html = token.type === 'space' ? '' : marked.parser([token]);
    if (!html) continue;
    const own = token.raw.replace(/\n+$/, '');
    blocks.push({ text: source.slice(from, from + own.length), gap: source.slice(end, from), html });
    end = from + own.length;
  }
  return { blocks, rest: source.slice(end) };
}

export const markdownToHTML = (text: string): string => marked.parser(tokensOf(text));

function tokensOf(text: string): Token[] {
  const [raw] = frontMatter.exec(text) ?? [];
  return raw ? [{ type: 'def', raw } as Token, ...readTokens(text.slice(raw.length))] : readTokens(text);
}

/** A text whose quotes lie in each other by the thousand shows as it was typed. */
function readTokens(text: string): Token[] {
  try {
    return marked.lexer(text);
  } catch {
    return [{ type: 'code', raw: text, text }];
  }
}

/** What programs note above a text for themselves, between two lines of dashes. */
const frontMatter = /^---\r?\n(?:(?:[ \t]*(?:[\w-]+:|- |#).*|[ \t]*)\r?\n)+---(?:\r?\n|$)/;

/** The paragraphs of a list whose items lie close together are none to the parser. */
const asParagraph = (token: Token): Token => (token.type === 'text' ? ({ ...token, type: 'paragraph' } as Token) : token);

const titleOf = (title?: string | null) => (title ? ` title="${htmlEncode(title)}"` : '');

function mediaElement({ kind, address }: Media): string {
  return `<${kind} src="${htmlEncode(addressNow(address) || address)}" data-address="${htmlEncode(address)}" controls preload="metadata"></${kind}>`;
}

/** Markup shows as it was typed, but for a line break. What only the source needs does not show. */
function markupElement(text: string, isBlock: boolean): string {
  if (/^<br\s*\/?>$/i.test(text)) return '<br>';
  const source = htmlEncode(text.replace(/\n+$/, ''));
  if (!isBlock) return `<code data-markup>${source}</code>`;
  return /^\s*<!--[\s\S]*-->\s*$/.test(text)
    ? `<div data-source="${source}" hidden></div>`
    : `<div data-source="${source}">${source}</div>`;
}
