/*
 * Holds what hand-drawn bars share: their extra properties, the drawing of items and tabs, and the
 * settings. `drawTabs` guesses a width for each item and passes it with the face and the edge to
 * `drawnItem`, which puts the figure under the item. Both take the padding from `paddingOf`, so
 * that the guessed width and the padding of the item agree.
 */
import { hexToRGB } from '#common/utils/colours.ts';
import type { ShownListItem } from '../../base/items.ts';
import { dropDown, frame, item, itemsOf, PropertiesPanel, pixelRow, slider, tones } from '../../base/kind.ts';
import type { FillStyle } from '../../base/twins.ts';
import { fillStyles } from '../../base/twins.ts';
import { guessedTextWidth } from '../../charts/plots/marks.ts';
import { within } from '../../forms/field.ts';
import type { Bar } from '../../navigation/ItemGroup.ts';
import { laidOut, pixels } from '../../navigation/ItemGroup.ts';
import type { Figure, Sketched } from '../figures.ts';
import { fillOnly, pathFigure, stretched, strokes } from '../figures.ts';
import { sketchFill } from '../twin.ts';

/** The selected item has the colour of the others, in a style and an opacity of its own. */
export const barKeys = () => ({
  ...sketchFill(tones.line),
  fillAlpha: 0.15,
  selectedFillType: 'hachure' as FillStyle,
  selectedFillAlpha: 1,
  extraPadding: 0,
});

/**
 * `drawnItem` fills the selected item from `fillColor`, which leaves these colours nothing to do.
 */
export const barLacks = ['selectedFillColors'];

type Keys = ReturnType<typeof barKeys>;
type SketchBar = Bar & Sketched & Omit<Keys, 'fillType'> & { readonly fontSize: number };

/** An item over its `face`, which takes the fill of the selected item where it is that, and its `edge`. */
export function drawnItem(bar: SketchBar, shown: ShownListItem, width: number, face: Figure, edge: Figure, inset = 0): unknown {
  const selected = { fillStyle: bar.selectedFillType, fill: hexToRGB(bar.fillColor, bar.selectedFillAlpha) };
  // An item that is not selected passes an empty object and so sets no fill of its own.
  const ink = stretched(bar, { width, height: bar.height }, [fillOnly(face, shown.isSelected ? selected : {}), edge]);
  return item(shown, { position: 'relative', paddingInline: pixels(paddingOf(bar) + inset) }, ink);
}

/** Tabs whose top and sides are `outline`; they are open towards what lies below. */
export function drawTabs(bar: SketchBar & { readonly horizontalGap: number }, inset: number, outline: (width: number) => string) {
  const tabs = itemsOf(bar).map((shown) => {
    // At a font size of 10 the padding is 6 without an extra one; with an inset of 8, a text
    // guessed at 40 gets 40 + 2 * (6 + 8) = 68, and an icon adds 17.
    const width = guessedTextWidth(shown.text.trim(), bar.fontSize) + (shown.icon ? 1.7 * bar.fontSize : 0) + 2 * (paddingOf(bar) + inset);
    // The `Z` closes the face along the bottom for its fill; the edge goes without it, so no line
    // is drawn there.
    return drawnItem(bar, shown, width, pathFigure(`${outline(width)}Z`), strokes(outline(width)), inset);
  });
  // Rough strokes can stray over the edge of the frame, and the margin keeps up to 6px of them
  // from being clipped.
  return frame(bar, laidOut('is-tabs', tabs, { gap: pixels(bar.horizontalGap) }), { overflowClipMargin: '6px' });
}

const paddingOf = ({ fontSize, extraPadding }: SketchBar) => 0.6 * fontSize + within(extraPadding, 0);

export class SketchBarSettings extends PropertiesPanel<Bar & { readonly defaults: Keys & { horizontalGap?: number } }> {
  override controls() {
    return [
      pixelRow('Extra padding', this.property('extraPadding')),
      this.has('horizontalGap') && pixelRow('Gap', this.property('horizontalGap')),
    ];
  }

  override sections() {
    return [
      this.section('Selected item', [
        dropDown('Selected fill style', this.property('selectedFillType'), fillStyles, { width: 'wide' }),
        slider('Selected opacity', this.property('selectedFillAlpha')),
      ]),
    ];
  }
}
