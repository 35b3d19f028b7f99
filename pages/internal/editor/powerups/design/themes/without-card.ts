import type { DesignElement, DesignPage } from '#contract/powerups/design.ts';
import { walkColors } from './walk-colors.ts';

/** A page before its last card, and in the colours of that. */
export interface Recoloring {
  readonly before: DesignPage;
  readonly after: DesignPage;
}

/**
 * The page without its last card, so that each card finds what the first one found, and going back to a card gives what it gave before.
 * What has been done since stays; colours that were taken from the card become those that the card had replaced.
 */
export function withoutCard(page: DesignPage, { before, after }: Recoloring): DesignPage {
  const given = new Map<string, object>(after.els.map((element) => [element.id, element]));
  const old = new Map<string, object>(before.els.map((element) => [element.id, element]));
  const isWorn = ({ id, ...now }: DesignElement) =>
    Object.keys(now).some((key) => isAlike(now, given.get(id), key) && !isAlike(now, old.get(id), key));
  // The user may have undone the theme.
  if (page.id !== after.id || !page.els.some(isWorn)) return page;

  const former = new Map<string, string>();
  for (const [id, element] of [['', { bg: after.bg }] as const, ...given]) {
    const [colors, replaced] = [colorsOf(element), colorsOf(id ? old.get(id) : { bg: before.bg })];
    if (colors.length !== replaced.length) continue;
    for (const [index, color] of colors.entries()) if (!former.has(color)) former.set(color, replaced[index] as string);
  }
  const undone = <Thing extends object>(now: Thing, worn?: object, bare?: object): Thing => {
    const rest = walkColors(now, (color) => former.get(color));
    const fields = Object.keys(now).map((key) => [key, Reflect.get(bare && isAlike(now, worn, key) ? bare : rest, key)]);
    return Object.fromEntries(fields) as Thing;
  };
  const els = page.els.map((element) => undone(element, given.get(element.id), old.get(element.id)));
  return { ...page, ...undone({ bg: page.bg }, after, before), els };
}

const isAlike = (one: object, other: object = {}, key: string) =>
  JSON.stringify(Reflect.get(one, key)) === JSON.stringify(Reflect.get(other, key));

function colorsOf(thing: unknown): string[] {
  const colors: string[] = [];
  walkColors(thing, (color) => {
    colors.push(color);
    return undefined;
  });
  return colors;
}
