import { matchArtwork } from '#contract/match-artwork.ts';
import { isRecord } from '#contract/plain-data.ts';
import { pieceWords } from '../../ai/layouts/frame-lines.ts';
import { withAttributes } from './markup.ts';

/** A picture of a project with what is written to it. */
export interface LabelledPicture {
  readonly id: string;
  readonly l: string;
}

/** The pictures that lie on a frame, whatever its kind, each by its id or its address. */
export function picturesIn(frame: unknown): LabelledPicture[] {
  const found = new Map<string, LabelledPicture>();
  const visit = (value: unknown, label: string): void => {
    if (Array.isArray(value)) for (const each of value) visit(each, label);
    if (!isRecord(value)) return;
    const words = pieceWords({ text: value.prompt ?? value.alt ?? value.text ?? value.name }) || label;
    for (const [name, each] of Object.entries(value)) {
      const isNamed = name === 'iid' || name === 'imageID';
      const id =
        typeof each === 'string' && (isNamed ? /^(?:.*\/)?([\w-][\w.-]*)$/ : /\/projects\/[^/]+\/images\/([\w-][\w.-]*)$/).exec(each)?.[1];
      if (id) found.set(id, { id, l: words });
      else visit(each, words);
    }
  };
  visit(frame, '');
  return [...found.values()];
}

/** Shows them in the empty places for pictures: the one that fits the words, else the next. */
export function withPictures(html: string, pictures: readonly LabelledPicture[]): string {
  const left = new Set(pictures);
  return withAttributes(html, ({ name, attribs }) => {
    if (name !== 'img' || attribs.src) return '';
    const picture = matchArtwork(attribs.alt ?? '', [...left]) ?? [...left][0];
    if (!picture) return '';
    left.delete(picture);
    return `src="qzlib:${picture.id}"`;
  });
}
