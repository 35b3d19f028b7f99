import { coversPage } from '../design/boxes.ts';
import type { ElementEntrance } from '../design/scenes.ts';
import type { DesignElement, DesignPage, ElementOf } from '../design.ts';

/** The marks of bold, italic and accented words. */
const marks = /\*\*|\*|==/g;

/** How an element comes in that is left to the video. `head` is the size of the scene's headline. */
export function entranceFor(element: DesignElement, { w, h }: Pick<DesignPage, 'w' | 'h'>, head?: number): string {
  switch (element.type) {
    case 'text':
      return entranceOfText(element, head);
    case 'line':
      return 'draw';
    case 'chart':
      return 'count';
    case 'icon':
      return 'pop';
    case 'shape':
      return element.w * element.h < w * h * 0.08 ? 'pop' : 'fade';
    default:
      return 'fade';
  }
}

function entranceOfText({ text, size }: ElementOf<'text'>, head?: number): string {
  const { length } = text.replace(marks, '');
  if (length < 14 && /\d/.test(text)) return 'count';
  if (head && size >= 0.85 * head && length <= 60) return 'mask';
  return length <= 70 && (!head || size >= head / 2) ? 'words' : 'rise';
}

/** How long each of them takes, in seconds; the others take the usual time. */
const lengths: Readonly<Record<string, number>> = { count: 1.2, mask: 0.7, words: 0.9, draw: 0.8, pop: 0.5 };

/** Entrances for some elements of a scene, one after the other as one reads them. The members of a group come in together. */
export function entrancesFor(scene: DesignPage, elements: readonly DesignElement[], length: number): ReadonlyMap<string, ElementEntrance> {
  const head = Math.max(0, ...scene.els.map((element) => (element.type === 'text' ? element.size : 0)));
  const isGround = (element: DesignElement) => coversPage(scene, element);
  const parties = new Map<string, DesignElement[]>();
  for (const element of elements.filter((each) => !isGround(each))) {
    const party = element.g ?? element.id;
    parties.set(party, [...(parties.get(party) ?? []), element]);
  }
  const topOf = (party: readonly DesignElement[]) => Math.min(...party.map(({ y }) => y));
  const leftOf = (party: readonly DesignElement[]) => Math.min(...party.map(({ x }) => x));
  const inOrder = [...parties.values()].sort((one, other) => topOf(one) - topOf(other) || leftOf(one) - leftOf(other));
  // All have come in by the middle of the scene.
  const step = Math.min(0.2, length / 2 / Math.max(1, inOrder.length));
  const entrance = (element: DesignElement, at: number): [string, ElementEntrance] => {
    const fx = entranceFor(element, scene, head || undefined);
    return [element.id, { fx, at: Math.round(at * 100) / 100, dur: lengths[fx] ?? 0.6 }];
  };
  return new Map([
    ...elements.filter(isGround).map((element) => entrance(element, 0)),
    ...inOrder.flatMap((party, index) => party.map((element) => entrance(element, 0.1 + index * step))),
  ]);
}
