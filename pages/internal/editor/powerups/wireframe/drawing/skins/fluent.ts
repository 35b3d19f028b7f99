/*
 * Five common widgets get a Fluent look here, drawn straight with the pen and the colours of the
 * theme. Dropdown and input leave their label and box to `field`, which calls them back with the
 * middle of the box, so their words and icons land on top of it. Sidebar and tabs lay out their
 * items one by one and leave out those that do not fit.
 */
import type { WireframeTheme } from '../looks/themes.ts';
import { drawSwitch } from '../pen/marks.ts';
import type { WidgetPen } from '../pen/pen.ts';
import { fieldLabel, type LabelPosition } from '../pen/pieces.ts';
import { skin } from '../widget.ts';
import choices from '../widgets/choices.ts';
import controls from '../widgets/controls.ts';
import navigation from '../widgets/navigation.ts';

export default {
  dropdown: skin(choices.dropdown, (pen, { label, value, labelPos }, theme) =>
    field(pen, { label, labelPos }, theme, (middle) => {
      // The words end at most 34 from the right edge, which is 8 before the arrow.
      pen.text(10, middle, value, { prop: 'value', maxW: pen.w - 44, keepCase: true });
      pen.icon('chevron-down', pen.w - 26, middle - 8, 16, { color: theme.muted });
    }),
  ),
  input: skin(controls.input, (pen, { label, value, placeholder, icon, labelPos }, theme) =>
    field(pen, { label, labelPos }, theme, (middle) => {
      const { muted } = theme;
      // The icon covers 9 to 25, so words beside it begin at 32.
      const x = icon ? 32 : 10;
      if (icon) pen.icon(icon, 9, middle - 8, 16, { color: muted });
      // The words are marked with the prop they come from, so an empty value shows the
      // placeholder, muted and under its own name.
      const look = value ? { prop: 'value' } : { color: muted, prop: 'placeholder' };
      pen.text(x, middle, value || placeholder, { ...look, maxW: pen.w - x - 10, keepCase: true });
    }),
  ),
  sidebar: skin(navigation.sidebar, (pen, { title, items, icons, active, account }, theme) => {
    const { w, h, rect, line, text, icon } = pen;
    rect(0, 0, w, h, { r: 0, fill: theme.setSurface ?? theme.paper, stroke: 'none' });
    // Half a unit inwards keeps the whole width of the line inside the box.
    line(w - 0.5, 0, w - 0.5, h, { stroke: theme.soft, sw: 1 });
    icon('menu', 18, 18, 20);
    text(18, 62, title, { weight: 600, maxW: w - 36 });
    // The account takes the lowest 56, and without one a margin of 8 stays free.
    const end = h - (account ? 56 : 8);
    for (const [i, item] of items.entries()) {
      const top = 84 + i * 40;
      // Later rows lie lower still, so the first that does not fit ends the list. With a height of
      // 300 and an account the end is 244: rows at 84, 124, 164 and 204 fit, and the one at 244
      // does not.
      if (top + 36 > end) break;
      // The stored number may be a fraction, and one outside the list marks no item.
      const isActive = i === Math.round(active);
      if (isActive) {
        rect(6, top, w - 12, 36, { fill: theme.fill2, stroke: 'none' });
        rect(6, top + 10, 3, 16, { r: 1.5, fill: theme.accent, stroke: 'none', plain: true });
      }
      // A list of icons that is shorter than the items is filled up with `grid`.
      icon(icons[i] ?? 'grid', 18, top + 8, 20);
      text(50, top + 18, item, { weight: isActive ? 600 : 400, maxW: w - 64, prop: { k: 'items', i } });
    }
    if (!account) return;
    // Its centre is the middle of the 56 kept free above.
    pen.circle(28, h - 28, 12, { fill: theme.fill2, stroke: 'none' });
    text(50, h - 28, account, { maxW: w - 64, prop: 'account' });
  }),
  tabs: skin(navigation.tabs, ({ w, h, rect, text, textWidth }, { items, active }, { accent, muted }) => {
    let x = 0;
    for (const [i, item] of items.entries()) {
      const wide = textWidth(item, 14) + 24;
      // A tab that is too wide is passed over without moving `x`, so a later, narrower one may
      // take its place. In a width of 200, tabs of 80, 150 and 60 leave the first at 0 and the
      // third at 80. The index still counts the one left out, so `prop` points at the right item.
      if (x + wide > w + 1) continue;
      const isActive = i === Math.round(active);
      const look = isActive ? { weight: 600 } : { color: muted };
      text(x + wide / 2, h / 2 - 2, item, { anchor: 'middle', ...look, prop: { k: 'items', i } });
      // The mark is as wide as the words, without the 12 of space at either side.
      if (isActive) rect(x + 12, h - 4, wide - 24, 3, { r: 1.5, fill: accent, stroke: 'none', plain: true });
      x += wide;
    }
  }),
  toggle: skin(controls.toggle, (pen, { text, on }, { accent, accentText, strong }) => {
    // Switched on, the track is filled and has no outline; switched off, it has only the outline.
    const track = on ? { fill: accent, stroke: 'none' } : { stroke: strong, sw: 1 };
    drawSwitch(pen, { x: 0, w: 40, h: 20, isOn: on, track, r: 7, knob: { fill: on ? accentText : strong, stroke: 'none' } });
    pen.text(50, pen.h / 2, text, { anchor: 'left', maxW: pen.w - 50, keepCase: true });
  }),
};

/** A box with a stronger line at its foot. */
function field(
  pen: WidgetPen,
  words: { readonly label: string; readonly labelPos: LabelPosition },
  { field: fill, radius, strong }: WireframeTheme,
  drawInside: (middle: number) => void,
): void {
  fieldLabel(pen, { ...words, size: 13 }, (y, h) => {
    // A box is at least 28 high even where the label leaves less, and the line and the middle
    // follow this height, not `h`.
    const high = Math.max(28, h);
    pen.rect(0, y, pen.w, high, { fill, sw: 1 });
    // The line stops short of the rounded corners by their radius, so it does not stick out of
    // them.
    pen.line(radius, y + high - 0.5, pen.w - radius, y + high - 0.5, { stroke: strong, sw: 1 });
    drawInside(y + high / 2);
  });
}
