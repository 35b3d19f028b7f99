/*
 * Merges the colour maps of the selected pictures into one row of pickers, whose edits and
 * previews go through `settings` to each picture that has the colour.
 */
import { colord } from 'colord';
import { html } from 'lit';
import { colorButton } from '#common/widgets/controls.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { type ColorMap, resetColorMap } from './recolouring.ts';
import type { Settings } from './Settings.ts';

type Recoloured = QZ_Component & { currentColors: ColorMap };

/** A picker for each colour of the selected vector pictures, and a reset. Nothing while they have none. */
export function colorMapRows<Picture extends Recoloured>(settings: Settings<Picture>): unknown[] | undefined {
  // Pictures that share a key get one picker, and the last of them decides the colour it shows.
  const colors = Object.entries(Object.assign({}, ...settings.components.map(({ currentColors }) => currentColors)) as ColorMap);
  if (colors.length === 0) return undefined;
  const picker = ([own, shown]: [string, string]) => {
    const replace = (color: string) => (picture: Picture) => {
      // A picture without this key stays as it is, so none gains a colour from another. The map is
      // replaced by a copy, not changed in place.
      if (own in picture.currentColors) picture.currentColors = { ...picture.currentColors, [own]: color.toLowerCase() };
    };
    return colorButton(`Replace ${own}`, {
      value: colord(shown).isValid() ? colord(shown).toHex() : shown,
      write: (color) => settings.edit(replace(color)),
      preview: (color) => settings.preview(replace(color)),
    });
  };
  const reset = () => {
    settings.edit((picture) => Object.assign(picture, { currentColors: resetColorMap(picture.currentColors) }));
    settings.editor.clearSelection();
  };
  return [
    html`<div class="is-wide" style="display: flex; flex-wrap: wrap">${colors.map(picker)}</div>`,
    html`<button class="qz-btn is-wide" @click=${reset}>Reset colours</button>`,
  ];
}
