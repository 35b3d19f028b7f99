import { htmlEncode } from '#common/utils/escaping.ts';
import { markdownReader } from '#common/utils/markdown-reader.ts';
import { sanitisedNodes } from '#common/utils/sanitise.ts';

/** Tags show as they were written: an answer may be about them. A picture is a link, since its address could carry off what was said. */
const marked = markdownReader({
  gfm: true,
  breaks: true,
  renderer: {
    html: ({ text }) => (/^<br\s*\/?>$/i.test(text.trim()) ? '<br>' : htmlEncode(text)),
    image: ({ href, text }) => `<a href="${htmlEncode(href)}">${htmlEncode(text || href)}</a>`,
    checkbox: ({ checked }) => (checked ? '☑ ' : '☐ '),
  },
});

/** A part of a text that stands for itself. Empty lines are one too, without markup. */
interface Block {
  readonly text: string;
  readonly markup: string;
}

/** Shows markdown that grows: what has not changed stays as it is, with what the user has selected in it. */
export class AnswerText {
  private blocks: readonly Block[] = [];

  constructor(readonly element: HTMLElement) {}

  write(markdown: string): void {
    const { element } = this;
    const before = this.blocks.filter(hasMarkup);
    this.blocks = blocksOf(markdown, this.blocks);
    const now = this.blocks.filter(hasMarkup);
    const changed = now.findIndex(({ markup }, index) => markup !== before[index]?.markup);
    const from = changed < 0 ? now.length : changed;
    while (element.children.length > from) element.lastElementChild?.remove();
    const added = now.slice(from).map(({ markup }) => `<div dir="auto">${markup}</div>`);
    if (added.length > 0) element.append(sanitisedNodes(added.join('')));
  }
}

const hasMarkup = ({ markup }: Block) => markup !== '';

/** Reads on behind those of the earlier blocks that no further words can change: all but the last two, and empty lines beside them. */
function blocksOf(markdown: string, earlier: readonly Block[]): readonly Block[] {
  const finished = earlier.slice(0, -4);
  const text = finished.map((block) => block.text).join('');
  // An address that is defined anywhere, as in "[name]: address", counts for the whole text.
  if (finished.length > 0 && (!markdown.startsWith(text) || markdown.includes(']:'))) return blocksOf(markdown, []);
  const read = marked.lexer(markdown.slice(text.length));
  return [...finished, ...read.map((token) => ({ text: token.raw, markup: token.type === 'space' ? '' : marked.parser([token]) }))];
}
