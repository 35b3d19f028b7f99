import type { KitBefore } from '#contract/brand-kit-calls.ts';
import type { BrandColor } from '#contract/brand-kits.ts';

type Fields = Omit<KitBefore, 'logos'>;

/** What one person has written over `before`, and beside it what others have changed meanwhile. Where both changed the same, the writer's counts. */
export function mergeKit(before: Fields, written: Fields, present: Fields): Fields {
  const pick = <Name extends 'name' | 'headingFont' | 'bodyFont' | 'notes'>(name: Name) =>
    written[name] === before[name] ? present[name] : written[name];
  return {
    name: pick('name'),
    headingFont: pick('headingFont'),
    bodyFont: pick('bodyFont'),
    notes: pick('notes'),
    colors: mergeColors(before.colors, written.colors, present.colors),
  };
}

/** Each colour by its name and its value; new ones of both stay, and the order is that of who has changed it. */
function mergeColors(before: readonly BrandColor[], written: readonly BrandColor[], present: readonly BrandColor[]): BrandColor[] {
  const [mine, theirs] = [originsOf(before, written), originsOf(before, present)];
  const isMoved = mine.filter((origin) => origin >= 0).some((origin, index, all) => index > 0 && origin < (all[index - 1] ?? 0));
  const [list, origins, others, otherOrigins] = isMoved ? [written, mine, present, theirs] : [present, theirs, written, mine];
  const merged = list.flatMap((color, index) => {
    const origin = origins[index] ?? -1;
    const [old, other] = [before[origin], others[otherOrigins.indexOf(origin)]];
    if (!old) return [color];
    // Removed by the one: gone, unless the other has changed it meanwhile.
    if (!other) return isSame(color, old) ? [] : [color];
    const [own, foreign] = isMoved ? [color, other] : [other, color];
    return [{ name: own.name === old.name ? foreign.name : own.name, hex: own.hex === old.hex ? foreign.hex : own.hex }];
  });
  const added = others.filter((color, index) => {
    const old = before[otherOrigins[index] ?? -1];
    return old ? !origins.includes(otherOrigins[index] ?? -1) && !isSame(color, old) : !merged.some((each) => isSame(each, color));
  });
  return [...merged, ...added];
}

/** Which colour of `before` each of these was, or -1 for a new one: the same, one with its value or its name, or what stands in its place. */
function originsOf(before: readonly BrandColor[], colors: readonly BrandColor[]): number[] {
  const origins = colors.map(() => -1);
  const ways: ((old: BrandColor, color: BrandColor, isInPlace: boolean) => boolean)[] = [
    (old, color, isInPlace) => isInPlace && isSame(old, color),
    isSame,
    (old, color) => old.hex === color.hex,
    (old, color) => old.name !== '' && old.name === color.name,
    (_old, _color, isInPlace) => isInPlace && colors.length === before.length,
  ];
  for (const isOrigin of ways)
    for (const [index, color] of colors.entries())
      if (origins[index] === -1)
        origins[index] = before.findIndex((old, place) => !origins.includes(place) && isOrigin(old, color, place === index));
  return origins;
}

const isSame = (one: BrandColor, other: BrandColor) => one.name === other.name && one.hex === other.hex;
