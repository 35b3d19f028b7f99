/*
 * Makes the controls for a page size and for a background colour, which the dialog and the panel
 * at the right share. They keep no state: the caller passes in the present value and a function
 * that takes the next one, and so decides whether page or project changes. A change of size hands
 * over a whole set of settings, not just the field that was touched.
 */
import { html } from 'lit';
import { icon } from '#common/icons.ts';
import { checkBox, colorBox, dropDown, numberBox } from '#common/widgets/controls.ts';
import { pagePresetArray } from '#subjects/files/page-presets.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { settingsOfPreset } from '../../model/page-presets.ts';
import type { SizeSettings } from '../../model/page-size.ts';
import type { GridController } from '../grid/GridController.ts';

export type PageSizeValues = Required<SizeSettings>;

/**
 * From the value of a preset to its text, in the form that the drop-down takes as options.
 */
const presets: Record<string, string> = Object.fromEntries(pagePresetArray.map(({ value, text }) => [value, text]));

/** A size that is typed is a custom one; every size can be turned. */
export function sizeControls(
  editor: EditorController,
  label: string,
  size: PageSizeValues,
  change: (size: PageSizeValues) => unknown,
): unknown[] {
  const { sizeType, origWidth, origHeight, autoResize } = size;
  // Another version may know more presets.
  const value = Object.hasOwn(presets, sizeType) ? sizeType : 'custom';
  const list = dropDown(label, { value, write: (chosen) => change(settingsOfPreset(chosen)) }, presets, { width: 'wide' });
  // This type has no sides to type or to turn, so the list stands alone.
  if (value === 'sizeless') return [list];
  const limits = { min: 10, max: editor.RESTRICT_SIZE_LIMIT, decimals: 0, unit: 'px' };
  const side = (name: 'origWidth' | 'origHeight') => ({
    value: size[name],
    // A length that reaches the upper limit brings up the notice and is still applied.
    write: (length: number) => {
      if (length === limits.max) editor.displaySizeRestiction();
      change({ ...size, sizeType: 'custom', [name]: length });
    },
  });
  // Swaps the sides and keeps the type: a phone of 390 by 844 becomes 844 by 390 and is still a
  // phone. The button names what it leads to, so a page that is wider than high offers Portrait; a
  // square one offers Landscape.
  const turn = () => change({ ...size, origWidth: origHeight, origHeight: origWidth });
  return [
    list,
    numberBox('W', side('origWidth'), limits),
    numberBox('H', side('origHeight'), limits),
    html`<button class="qz-btn" @click=${turn}>${icon('arrows-exchange')}${origWidth > origHeight ? 'Portrait' : 'Landscape'}</button>`,
    checkBox('Grow with content', { value: autoResize, write: (autoResize) => change({ ...size, autoResize }) }, { width: 'wide' }),
  ];
}

export function colorControls(label: string, value: string, write: (color: string) => void, grids: GridController): unknown[] {
  const isClear = value === 'transparent';
  // The colour box cannot show `transparent`, so it is disabled and shows this colour meanwhile.
  // Taking the tick away writes the same colour back.
  const remembered = grids.backgroundColorGlobalTransparent;
  return [
    colorBox(label, { value: isClear ? remembered : value, write }, { disabled: isClear }),
    checkBox('Transparent', { value: isClear, write: (isOn) => write(isOn ? 'transparent' : remembered) }),
  ];
}
