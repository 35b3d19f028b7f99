import { cleanPage, type DesignPage, type ElementOf, textColorFor } from '#contract/powerups/design.ts';

export type Text = ElementOf<'text'>;

export const isText = (element: DesignPage['els'][number]): element is Text => element.type === 'text' && !element.hidden && !element.lock;

const titleWord = /(?<![\p{L}-])(?:title|heading|headline|titel|überschrift)(?![\p{L}-])/iu;
const subtitleWord = /(?<![\p{L}-])(?:sub-?title|sub-?heading|tagline|untertitel)(?![\p{L}-])/iu;

/** A page has no titles, only texts: the largest is what its user calls so. */
const titleOf = ({ els }: Pick<DesignPage, 'els'>): Text | undefined =>
  els.filter(isText).sort((one, other) => other.size - one.size || one.y - other.y)[0];

/** The words with what stands there now as the title, and below it as the subtitle. */
export function withTitles(page: Pick<DesignPage, 'els'>, words: string): string {
  const title = titleOf(page);
  const below = page.els.filter(isText).filter((text) => text !== title && text.y > (title?.y ?? 0));
  const subtitle = below.sort((one, other) => one.y - other.y)[0];
  const name = (said: string, word: RegExp, text: Text | undefined) =>
    text && !said.includes(text.text) ? said.replace(word, (found) => `${found} (now “${text.text.replaceAll(/\s+/g, ' ')}”)`) : said;
  return name(name(words, subtitleWord, subtitle), titleWord, title);
}

/** Asked for another title, a small model may give that to the whole design. Answers whether the page has taken it. */
export function takeTitle(page: Pick<DesignPage, 'els'>, title: string, words: string, before: Pick<DesignPage, 'els'>): boolean {
  const text = titleOf(page);
  const isMeant = titleWord.test(words) && text?.text === titleOf(before)?.text;
  if (text && isMeant) text.text = title;
  return Boolean(text && isMeant);
}

/** A new text in the look of the one before it, and below that. */
export function addText(page: DesignPage, text: string, before: Text | undefined): Text {
  const size = Math.round(page.w * 0.036);
  const place = before
    ? { ...before, y: before.y + before.h + before.size * 0.4 }
    : { x: page.w * 0.1, y: page.h * 0.4, w: page.w * 0.8, size, color: textColorFor(page) };
  const [added] = cleanPage({ els: [{ ...place, type: 'text', id: undefined, h: undefined, text }] }).els as Text[];
  page.els.splice(before ? page.els.indexOf(before) + 1 : page.els.length, 0, added as Text);
  return added as Text;
}
