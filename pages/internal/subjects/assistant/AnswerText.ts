import { Marked } from 'marked';
import { htmlEncode } from '../../common/utils/escaping.ts';
import { sanitisedNodes } from '../../common/utils/sanitise.ts';

/** Tags show as they were written: an answer may be about them. A picture is a link, since its address could carry off what was said. */
const marked = new Marked({
  gfm: true,
  breaks: true,
  renderer: {
    html: ({ text }) => (/^<br\s*\/?>$/i.test(text.trim()) ? '<br>' : htmlEncode(text)),
    image: ({ href, text }) => `<a href="${htmlEncode(href)}">${htmlEncode(text || href)}</a>`,
    checkbox: ({ checked }) => (checked ? '☑ ' : '☐ '),
  },
});

/** Shows markdown that grows: what has not changed stays as it is, with what the user has selected in it. */
export class AnswerText {
  /** The markup of each child of the element. */
  private shown: readonly string[] = [];

  constructor(readonly element: HTMLElement) {}

  write(markdown: string): void {
    const blocks = marked.lexer(markdown).flatMap((token) => (token.type === 'space' ? [] : marked.parser([token])));
    const { element, shown } = this;
    const changed = blocks.findIndex((block, index) => block !== shown[index]);
    const from = changed < 0 ? blocks.length : changed;
    while (element.children.length > from) element.lastElementChild?.remove();
    const added = blocks.slice(from).map((block) => `<div>${block}</div>`);
    if (added.length > 0) element.append(sanitisedNodes(added.join('')));
    this.shown = blocks;
  }
}
