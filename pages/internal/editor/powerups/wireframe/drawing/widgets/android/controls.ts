/*
 * Defines the Android-style controls of the wireframe, each as a starting size, a set of props
 * with defaults and a draw function. A draw gets the pen, the current prop values and the theme,
 * and places its marks from the current width and height, so a resized widget is laid out anew.
 * Nothing is kept between draws. Shapes are laid down before the icons and words that sit on them,
 * so the order of the calls matters.
 */
import { drawSwitch, drawTabCells } from '../../pen/marks.ts';
import { fieldLabel } from '../../pen/pieces.ts';
import { choiceProp, iconProp, indexOf, prop } from '../../props.ts';
import { widget } from '../../widget.ts';

export default {
  androidbutton: widget({
    label: 'Button (Android)',
    w: 140,
    h: 40,
    props: { text: 'Button', variant: choiceProp(['filled', 'tonal', 'outlined', 'elevated', 'text']), icon: iconProp() },
    draw(
      { w, h, rect, icon: draw, text: write, textWidth },
      { text, variant, icon: name },
      { accent, accentText, fill, fill2, soft, ...theme },
    ) {
      // Each variant picks a pair of face and ink. The two without a face take the accent as ink,
      // since the accent text colour is meant for an accent face.
      const [face, color] = {
        filled: [accent, accentText],
        tonal: [fill2, theme.text],
        elevated: [fill, accent],
        outlined: ['none', accent],
        text: ['none', accent],
      }[variant] as [string, string];
      rect(0, 0, w, h, { r: h / 2, fill: face, stroke: variant === 'outlined' ? soft : 'none', sw: 1 });
      // An icon takes 18 plus a gap of 8. Icon and label are centred as one group, with the
      // label's measured width capped at what may be drawn. At w 140 with an icon and a label 50
      // wide, the group starts at (140 - 26 - 50) / 2 = 32 and the label at 58. The measuring
      // weight must match the drawing weight, or the group sits off centre.
      const slot = name ? 26 : 0;
      const maxW = w - 32 - slot;
      const x = (w - slot - Math.min(maxW, textWidth(text, 14, { weight: 600 }))) / 2;
      if (name) draw(name, x, h / 2 - 9, 18, { color });
      write(x + slot, h / 2, text, { weight: 600, color, maxW });
    },
  }),
  androidfab: widget({
    label: 'FAB (Android)',
    w: 56,
    h: 56,
    fixed: true,
    props: { icon: iconProp('plus'), text: '' },
    draw({ w, h, rect, icon: draw, text: write }, { icon: name, text }, { fill2 }) {
      rect(0, 0, w, h, { r: Math.min(16, h / 2), fill: fill2, stroke: 'none' });
      // With a label the icon moves to a fixed 16 from the left. At the default width of 56 that
      // equals the centred place, 56 / 2 - 12 = 16.
      draw(name || 'plus', text ? 16 : w / 2 - 12, h / 2 - 12, 24);
      // The label starts at 52 and keeps 16 free on the right, so at a width of 68 or less no room
      // is left for it.
      if (w > 68) write(52, h / 2, text, { size: 16, weight: 600, maxW: w - 68 });
    },
  }),
  androidchip: widget({
    label: 'Chip (Android)',
    w: 96,
    h: 32,
    fixed: true,
    props: {
      text: 'Filter',
      variant: choiceProp(['assist', 'filter', 'input', 'suggestion'], { d: 'filter' }),
      selected: false,
      icon: iconProp(),
    },
    draw({ w, h, rect, icon: draw, text: write }, { text, variant, selected, icon: own }, { fill2, soft, muted }) {
      rect(0, 0, w, h, { r: 8, ...(selected ? { fill: fill2, stroke: 'none' } : { stroke: soft, sw: 1 }) });
      // On a selected filter chip the check takes the place of the chip's own icon, so a chip that
      // has one keeps its label still when selected. The other variants show selection by their
      // fill alone.
      const name = selected && variant === 'filter' ? 'check' : own;
      if (name) draw(name, 8, h / 2 - 9, 18);
      if (variant === 'input') draw('x', w - 24, h / 2 - 8, 16, { color: muted });
      const x = name ? 32 : 16;
      // The cross of an input chip starts at w - 24, so holding back 28 leaves a gap of 4 before
      // it.
      write(x, h / 2, text, { weight: 500, maxW: w - x - (variant === 'input' ? 28 : 12), keepCase: true });
    },
  }),
  androidsegmented: widget({
    label: 'Segmented button (Android)',
    w: 312,
    h: 40,
    props: { items: ['Day', 'Week', 'Month'], active: indexOf('items') },
    draw(pen, props, { fill2, line: stroke }) {
      const { w, h, rect, line, icon: draw, text, textWidth } = pen;
      const face = { fill: fill2, stroke: 'none', plain: true };
      // Only the ends of the row are round.
      const chosen = (x: number, wide: number, index: number) => {
        // Draws a pill first, then covers its inner halves with square ones. The first of three
        // cells gets only its right half squared, the middle one both, and the last only its left.
        rect(x, 0, wide, h, { r: h / 2, ...face });
        if (index > 0) rect(x, 0, wide / 2, h, { r: 0, ...face });
        if (index < props.items.length - 1) rect(x + wide / 2, 0, wide / 2, h, { r: 0, ...face });
      };
      // The icons are emptied because this callback draws its own check. The check and label are
      // centred together on the cell's middle, as in the button above.
      drawTabCells(pen, { ...props, icons: [] }, ({ x, w: wide, middle, item, isActive, prop }) => {
        if (isActive) chosen(x, wide, prop.i);
        const slot = isActive ? 26 : 0;
        const maxW = wide - 24 - slot;
        const left = middle - (slot + Math.min(maxW, textWidth(item, 14, { weight: 500, keepCase: true }))) / 2;
        if (isActive) draw('check', left, h / 2 - 9, 18);
        text(left + slot, h / 2, item, { weight: 500, anchor: 'left', maxW, keepCase: true, prop });
        if (prop.i) line(x, 0, x, h, { stroke, sw: 1 });
      });
      // The frame comes after the cells, so its stroke runs over the edge of the chosen cell's
      // fill.
      rect(0, 0, w, h, { r: h / 2, sw: 1 });
    },
  }),
  androidswitch: widget({
    label: 'Switch row (Android)',
    w: 358,
    h: 48,
    props: { text: 'Wi-Fi', on: true },
    draw(pen, { text, on }, { accent, accentText, fill2, soft }) {
      const { w, h } = pen;
      const track = on ? { fill: accent, stroke: 'none' } : { fill: fill2, stroke: soft, sw: 2 };
      const knob = { fill: on ? accentText : soft, stroke: 'none' };
      // The x that comes back is used as the knob's centre: the check is 16 wide and starts at x -
      // 8. The knob also grows from radius 8 to 12 when on, which makes room for that check.
      const x = drawSwitch(pen, { x: w - 52, w: 52, h: 32, isOn: on, track, r: on ? 12 : 8, knob });
      if (on) pen.icon('check', x - 8, h / 2 - 8, 16, { color: accent });
      pen.text(0, h / 2, text, { size: 16, maxW: w - 68, keepCase: true });
    },
  }),
  androidtextfield: widget({
    label: 'Text field (Android)',
    w: 320,
    h: 62,
    control: 'text',
    props: {
      label: 'Label',
      value: '',
      placeholder: 'Placeholder',
      icon: iconProp(),
      variant: choiceProp(['outlined', 'filled']),
    },
    draw(pen, { label, value, placeholder, icon: name, variant }, theme) {
      // The callback must place everything from the y and h it is handed, which describe the box
      // and not the whole widget.
      fieldLabel(pen, { label, labelPos: 'floating' }, (y, h) => {
        const isFilled = variant === 'filled';
        pen.rect(0, y, pen.w, h, {
          r: Math.min(4, theme.radius),
          fill: isFilled ? theme.fill : theme.field,
          stroke: isFilled ? 'none' : undefined,
        });
        if (isFilled) pen.line(0, y + h, pen.w, y + h);
        if (name) pen.icon(name, 12, y + h / 2 - 12, 24, { color: theme.muted });
        const x = name ? 48 : 16;
        // The look also names the prop that the shown words come from, so it has to switch
        // together with the choice between value and placeholder.
        const look = value ? { prop: 'value' } : { color: theme.muted, prop: 'placeholder' };
        pen.text(x, y + h / 2, value || placeholder, { size: 16, ...look, maxW: pen.w - x - 16, keepCase: true });
      });
    },
  }),
  androidsearch: widget({
    label: 'Search bar (Android)',
    w: 358,
    h: 56,
    control: 'text',
    props: { placeholder: 'Search', leading: iconProp('menu'), avatar: prop(true, { label: 'Picture' }) },
    draw({ w, h, rect, circle, icon: draw, text }, { placeholder, leading, avatar }, { fill, fill2, muted }) {
      rect(0, 0, w, h, { r: h / 2, fill, stroke: 'none' });
      if (leading) draw(leading, 16, h / 2 - 12, 24);
      // With a leading icon the words run from 56 to w - 56, which clears both the picture, whose
      // left edge is at w - 47, and the microphone at w - 40.
      text(leading ? 56 : 20, h / 2, placeholder, { size: 16, color: muted, maxW: w - 112, keepCase: true });
      if (avatar) circle(w - 32, h / 2, 15, { fill: fill2, stroke: 'none' });
      else draw('mic', w - 40, h / 2 - 12, 24);
    },
  }),
};
