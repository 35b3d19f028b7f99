/*
 * Draws the form controls of a wireframe, from buttons and fields to sliders, ratings and badges.
 * Each entry gives default props and a draw function that turns their current values into pen
 * calls; the controls hold no state of their own. Values a document may set freely are clamped or
 * rounded before they become places, and empty lists are kept from dividing by zero. Buttons,
 * labelled fields, switches and stars go through shared helpers, while the rest is drawn straight
 * with the pen. Texts get a maximum width that leaves room for the icons and marks beside them.
 */
import { clamp } from '#contract/clamp.ts';
import { drawSwitch, star } from '../pen/marks.ts';
import { borders, button as drawButton, fieldLabel, LABEL_PROP, signedField } from '../pen/pieces.ts';
import { choiceProp, iconProp, indexOf, prop } from '../props.ts';
import { widget } from '../widget.ts';

export default {
  button: widget({
    label: 'Button',
    w: 140,
    h: 40,
    common: true,
    lift: true,
    props: {
      text: 'Button',
      variant: choiceProp(['primary', 'secondary', 'ghost']),
      icon: iconProp(),
      iconSide: choiceProp(['left', 'right'], { label: 'Icon position', labels: ['Left', 'Right'] }),
      corners: choiceProp(['auto', 'square', 'round', 'pill'], { follows: { radius: 'auto' } }),
      border: choiceProp(['auto', ...borders]),
    },
    presets: [{ id: 'withicon', label: 'Button with icon', w: 160, h: 40, props: { text: 'Add item', icon: 'plus' } }],
    draw(pen, { text, variant, icon, iconSide, corners, border }) {
      // Undefined for auto leaves the radius to the shared button helper. A pill takes half of the
      // current height, so it stays fully round when resized.
      const r = { auto: undefined, square: 0, round: 8, pill: pen.h / 2 }[corners];
      // The word auto is a choice of this widget and not a border, so it must not reach the
      // helper.
      const outline = border === 'auto' ? undefined : border;
      drawButton(pen, 0, 0, pen.w, pen.h, text, { variant, icon, iconRight: iconSide === 'right', r, border: outline, prop: 'text' });
    },
  }),
  checkbox: widget({
    label: 'Checkbox',
    w: 180,
    h: 24,
    common: true,
    control: 'checkbox',
    props: { text: 'Remember me', checked: true },
    draw({ w, h, rect, path, text: write }, { text, checked }, theme) {
      const top = h / 2 - 9;
      rect(0, top, 18, 18, { r: 3, fill: checked ? theme.accent : 'none' });
      // The tick is written in the coordinates of the 18-unit box at x 0, so moving it down by top
      // is enough to place it.
      if (checked) path('M4 9.5L7.5 13L14 6', { y: top, stroke: theme.accentText, sw: 2 });
      write(28, h / 2, text, { size: 13, anchor: 'left', maxW: w - 28, keepCase: true });
    },
  }),
  input: widget({
    label: 'Text input',
    w: 260,
    h: 64,
    common: true,
    control: 'text',
    props: { label: 'Label', placeholder: 'Placeholder', value: prop('', { hidden: true }), icon: iconProp(), labelPos: LABEL_PROP },
    draw(pen, { label, placeholder, value, icon, labelPos }, theme) {
      // The helper draws the label and hands back the strip left for the field; everything inside
      // must be placed from that y and not from 0.
      fieldLabel(pen, { label, labelPos }, (y, h) => {
        // A field is at least 28 high, even when the label leaves less.
        const high = Math.max(28, h);
        const middle = y + high / 2;
        // With an icon the text starts at 34: 10 before the icon, 18 for it and 6 after.
        const x = icon ? 34 : 12;
        pen.rect(0, y, pen.w, high, { fill: theme.field });
        if (icon) pen.icon(icon, 10, middle - 9, 18, { color: theme.muted });
        // Colour and prop name switch together with the text, so a placeholder is muted and tied
        // to its own prop. An empty value counts as none.
        const look = value ? { prop: 'value' } : { color: theme.muted, prop: 'placeholder' };
        pen.text(x, middle, value || placeholder, { size: 13, ...look, maxW: pen.w - x - 10, keepCase: true });
      });
    },
  }),
  textarea: widget({
    label: 'Text area',
    w: 260,
    h: 110,
    common: true,
    control: 'text',
    props: { label: 'Message', placeholder: 'Type here', labelPos: LABEL_PROP },
    draw(pen, { label, placeholder, labelPos }, theme) {
      const { w, rect, text, line } = pen;
      fieldLabel(pen, { label, labelPos }, (y, h) => {
        rect(0, y, w, h, { fill: theme.field });
        text(12, y + 18, placeholder, { size: 13, color: theme.muted, maxW: w - 24, keepCase: true });
        // A short diagonal in the lower right corner, the grip for resizing.
        line(w - 12, y + h - 4, w - 4, y + h - 12, { stroke: theme.soft, sw: 1 });
      });
    },
  }),
  search: widget({
    label: 'Search box',
    w: 260,
    h: 40,
    common: true,
    control: 'text',
    props: { placeholder: 'Search' },
    draw({ w, h, rect, icon, text }, { placeholder }, { field, muted }) {
      rect(0, 0, w, h, { r: h / 2, fill: field });
      icon('search', 12, h / 2 - 9, 18, { color: muted });
      // The 50 taken off is 38 before the text and 12 after it.
      text(38, h / 2, placeholder, { size: 13, color: muted, maxW: w - 50, keepCase: true });
    },
  }),
  datefield: widget({
    label: 'Date field',
    w: 200,
    h: 64,
    control: 'text',
    props: { label: 'Date', value: '12 Mar 2026', labelPos: LABEL_PROP },
    draw: (pen, { label, value, labelPos }, theme) => signedField(pen, { label, value, labelPos }, 'calendar', theme),
  }),
  radio: widget({
    label: 'Radio',
    w: 180,
    h: 24,
    common: true,
    control: 'radio',
    props: { text: 'Option', checked: true },
    draw({ w, h, circle, text: write }, { text, checked }, { accent }) {
      // The ring is drawn whether checked or not; the dot of radius 5 goes on top and leaves a
      // band of 4 around it.
      circle(9, h / 2, 9);
      if (checked) circle(9, h / 2, 5, { fill: accent, stroke: 'none' });
      write(28, h / 2, text, { size: 13, anchor: 'left', maxW: w - 28, keepCase: true });
    },
  }),
  toggle: widget({
    label: 'Toggle',
    w: 180,
    h: 28,
    common: true,
    props: { text: 'Notifications', on: true },
    draw(pen, { text, on }, theme) {
      const track = on ? { fill: theme.accent } : { fill: theme.fill };
      // Track and knob change colour as a pair, so the knob stands out against the track in both
      // states. The thin outline serves the off state.
      const knob = on ? { fill: theme.accentText, stroke: 'none' } : { fill: theme.bg, sw: 1 };
      drawSwitch(pen, { x: 0, w: 40, h: 22, isOn: on, track, r: 8, knob });
      pen.text(50, pen.h / 2, text, { size: 13, anchor: 'left', maxW: pen.w - 50, keepCase: true });
    },
  }),
  segmented: widget({
    label: 'Segmented control',
    w: 240,
    h: 36,
    props: { items: ['Day', 'Week', 'Month'], active: indexOf('items') },
    draw({ w, h, rect, text }, { items, active }, { fill, raised, radius }) {
      // At least 1, so that an empty list does not divide by zero.
      const wide = w / Math.max(1, items.length);
      rect(0, 0, w, h, { fill });
      for (const [i, item] of items.entries()) {
        const isActive = i === Math.round(active);
        // The raised part is inset by 3 within its segment: at 240 wide with three items, the
        // second one spans 83 to 157. Its radius is one less than the theme's, and never below 0.
        // It has to come before the text it lies under.
        if (isActive) rect(i * wide + 3, 3, wide - 6, h - 6, { r: Math.max(0, radius - 1), fill: raised, sw: 1 });
        const look = { size: 12, weight: isActive ? 700 : 500, maxW: wide - 12 };
        text((i + 0.5) * wide, h / 2, item, { anchor: 'middle', ...look, prop: { k: 'items', i } });
      }
    },
  }),
  stepper: widget({
    label: 'Stepper',
    w: 120,
    h: 36,
    fixed: true,
    props: { value: 1 },
    draw({ w, h, rect, line, icon, text }, { value }) {
      rect(0, 0, w, h);
      // The two lines cut off a square at each end with the height as its side. At 120 by 36 they
      // stand at 36 and 84, and the icons are centred in those squares.
      for (const x of [h, w - h]) line(x, 0, x, h, { sw: 1 });
      icon('minus', h / 2 - 8, h / 2 - 8, 16);
      icon('plus', w - h / 2 - 8, h / 2 - 8, 16);
      text(w / 2, h / 2, String(value), { anchor: 'middle', weight: 600 });
    },
  }),
  slider: widget({
    label: 'Slider',
    w: 240,
    h: 32,
    props: { value: 60, label: '' },
    draw({ w, h, line, circle, text }, { value, label }, { soft, accent, muted, bg }) {
      // A label takes the upper part, so the track moves down by 6.
      const y = h / 2 + (label ? 6 : 0);
      // Clamped so the knob stays on the track: 60 at a width of 240 gives 144, and 130 gives 240.
      const x = (w * clamp(value, 0, 100)) / 100;
      text(0, 8, label, { size: 11, color: muted, maxW: w });
      line(0, y, w, y, { stroke: soft, sw: 4 });
      line(0, y, x, y, { stroke: accent, sw: 4 });
      circle(x, y, 8, { fill: bg, sw: 2 });
    },
  }),
  range: widget({
    label: 'Range slider',
    w: 260,
    h: 48,
    props: {
      label: 'Price',
      value: prop('$250 – $750', { hint: 'the chosen range as shown' }),
      low: prop(25, { min: 0, max: 100 }),
      high: prop(75, { min: 0, max: 100 }),
    },
    draw({ w, h, line, circle, text }, { label, value, low, high }, { fill2, accent, muted, bg }) {
      // Either text pushes the track down, to 30 at the least, so that it clears the line of text.
      // Without both it runs through the middle.
      const y = label || value ? Math.max(30, h - 12) : h / 2;
      // The 9 at each end holds a knob of radius 8 and half of its stroke. In a width of 260, 25
      // lands at 69.5 and 75 at 190.5.
      const at = (share: number) => 9 + ((w - 18) * clamp(share, 0, 100)) / 100;
      // Sorted first, so a low above the high still gives a stretch from left to right.
      const ends = [Math.min(low, high), Math.max(low, high)].map(at) as [number, number];
      text(0, 9, label, { size: 12, weight: 600, maxW: w / 2 });
      text(w, 9, value, { size: 12, color: muted, anchor: 'end', maxW: w / 2, keepCase: true });
      line(9, y, w - 9, y, { stroke: fill2, sw: 4 });
      line(ends[0], y, ends[1], y, { stroke: accent, sw: 4 });
      for (const x of ends) circle(x, y, 8, { fill: bg, stroke: accent, sw: 2 });
    },
  }),
  progress: widget({
    label: 'Progress bar',
    w: 240,
    h: 28,
    props: { value: 60, label: 'Progress' },
    draw({ w, h, rect, text }, { value, label }, { muted, fill, accent }) {
      const share = clamp(value, 0, 100);
      const y = label ? 16 : h / 2 - 5;
      text(0, 6, label, { size: 11, color: muted, maxW: w - 40 });
      if (label) text(w, 6, `${Math.round(share)}%`, { size: 11, color: muted, anchor: 'end' });
      rect(0, y, w, 10, { r: 5, fill, sw: 1 });
      // Never narrower than 10, twice the corner radius, so a value of 0 still shows a round end.
      // At 60 in a width of 240 it is 144 wide.
      rect(0, y, Math.max(10, (w * share) / 100), 10, { r: 5, fill: accent, stroke: 'none' });
    },
  }),
  rating: widget({
    label: 'Rating',
    w: 120,
    h: 24,
    fixed: true,
    props: { value: 4, max: 5 },
    draw(pen, { value, max }) {
      const count = clamp(Math.round(max), 1, 10);
      // The stars are squares that fit both the height and their share of the width.
      const side = Math.min(pen.h, pen.w / count);
      // Equals 1.6 divided by the scale, rounded to two decimals: 1.6 at a side of 24, 0.8 at 48.
      // The lower bound of 0.4 stops it at 4 for tiny stars.
      const sw = Math.round(160 / Math.max(side / 24, 0.4)) / 100;
      // The value is not rounded, so 3.5 fills four stars. One above the count fills them all, and
      // 0 fills none.
      for (let index = 0; index < count; index++) star(pen, index * side, (pen.h - side) / 2, side / 24, index < value, sw);
    },
  }),
  chip: widget({
    label: 'Chip',
    w: 96,
    h: 28,
    fixed: true,
    props: { text: 'Filter', selected: false, close: false },
    draw({ w, h, rect, text: write, icon }, { text, selected, close }, theme) {
      const color = selected ? theme.accentText : theme.text;
      rect(0, 0, w, h, { r: h / 2, fill: selected ? theme.accent : theme.fill });
      const maxW = w - (close ? 34 : 16);
      // The cross shifts the text left by 6 and narrows it. At a width of 96 the text may span 11
      // to 73, and the cross starts at 74; without it the span is 8 to 88.
      write(w / 2 - (close ? 6 : 0), h / 2, text, { anchor: 'middle', size: 12, weight: 600, color, maxW });
      if (close) icon('x', w - 22, h / 2 - 6, 12, { color: selected ? theme.accentText : theme.muted });
    },
  }),
  badge: widget({
    label: 'Badge',
    w: 64,
    h: 22,
    fixed: true,
    props: { text: 'New', filled: true },
    draw({ w, h, rect, text: write }, { text, filled }, theme) {
      rect(0, 0, w, h, { r: h / 2, fill: filled ? theme.accent : 'none', sw: 1 });
      // The text colour must follow the fill: the accent needs its own ink, while an unfilled
      // badge shows what is behind it.
      const color = filled ? theme.accentText : theme.text;
      write(w / 2, h / 2, text, { anchor: 'middle', size: 11, weight: 700, color, maxW: w - 10 });
    },
  }),
};
