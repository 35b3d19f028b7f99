/*
 * Runs fitToScreen on a page that holds one rectangle, with the chosen size written into the
 * project first, then compares the page size and the place of the rectangle.
 */
import { expect, test } from 'vitest';
import { openTestEditor } from '../../testing/openTestEditor.ts';
import { fitToScreen } from './screen-pages.ts';

const screenOf = (width: number, height: number) =>
  `<component type="Page" w="0" h="0"><settings></settings><children><component type="QZ_Rectangle2" eid="r" cid="r" x="40" y="60" w="${width}" h="${height}"><settings/></component></children></component>`;
const phone = { sizeType: 'phone', origWidth: 390, origHeight: 844, autoResize: false };

// Against a chosen 390 by 844, a height of 300 fits, 1200 keeps the width and grows, and a width
// of 1280 gives the choice up for a custom size.
test.each([
  ['that fits keeps the size that was chosen', phone, [390, 300], { width: 390, height: 844 }],
  ['that is longer has it grow', phone, [390, 1200], { width: 390, height: 1200 }],
  ['for another device gives it its own', phone, [1280, 700], { width: 1280, height: 700 }],
  ['gives a page without a size its own', { sizeType: 'sizeless' }, [1280, 700], { width: 1280, height: 700 }],
] as const)('a screen %s', async (_what, chosen, [width, height], size) => {
  const { editor, pageOf } = await openTestEditor({ one: screenOf(width, height) });
  Object.assign(editor.projectObj ?? {}, chosen);
  fitToScreen(editor, pageOf('one'));
  // The rectangle starts at x 40, so 0 shows that it was moved into the corner.
  expect([editor.pageSize, editor.getComponentById('r')?.x]).toEqual([size, 0]);
});
