import { Parser } from 'htmlparser2';
import { escapedForChat } from '#contract/rooms/chat-markup.ts';
import { shallow } from '../../base/shallow.ts';

/** Writes a message anew from its text, its line breaks and its links to the web: nothing else of its markup passes. */
export function cleanMessage(markup: string): string {
  const parts: string[] = [];
  const endings: string[] = [];
  let hiddenFrom = Number.POSITIVE_INFINITY;
  const write = (part: string) => endings.length <= hiddenFrom && parts.push(part);
  const handler = shallow({
    onopentag(name, { href = '' }) {
      if (['script', 'style', 'template'].includes(name)) hiddenFrom = Math.min(hiddenFrom, endings.length);
      const isLink = name === 'a' && /^(?:https?|mailto):/i.test(href);
      endings.push(isLink ? '</a>' : '');
      if (isLink) write(`<a href="${escapedForChat(href)}" class="">`);
      if (name === 'br') write('\n');
    },
    ontext: (text) => write(escapedForChat(text)),
    onclosetag() {
      write(endings.pop() ?? '');
      if (endings.length <= hiddenFrom) hiddenFrom = Number.POSITIVE_INFINITY;
    },
  });
  new Parser(handler).end(markup);
  return parts.join('').trim();
}
