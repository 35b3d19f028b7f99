/*
 * Checks the brand that brandOf draws from an attached page when no kit is named.
 */
import { expect, test } from 'vitest';
import { brandOf } from './brand-of.ts';

test('the colours and fonts of a page that the user has attached go like those of a brand, the greys last', () => {
  const fonts = [
    { fontType: 'Lato', isGoogleFont: true, fontSize: 14, count: 9 },
    { fontType: 'Lobster', isGoogleFont: true, fontSize: 40, count: 1 },
  ];
  const colors = ['#333333', '#AA2266'].map((hex) => ({ hex, count: 1 }));
  const asking = { data: { reqid: 'a', prompt: '', style: { colors, fonts } } } as never;
  // #333333 has no saturation and goes last. Lobster is largest, so it heads; Lato comes first in
  // the list, so it is the body font.
  expect(brandOf(asking, 'screen')).toMatchObject({ colors: ['#aa2266', '#333333'], headingFont: 'Lobster', bodyFont: 'Lato' });
  expect(brandOf({ data: { reqid: 'a', prompt: '', style: { colors: [], fonts: [] } } } as never, 'screen')).toBeUndefined();
});
