/*
 * Defines a button, a checkbox and a text input as drawable widgets: each pairs a default size and
 * props with a draw function. The button and the input lean on shared helpers, while the checkbox
 * paints straight onto the pen. Positions are worked out from the current size, so a resized
 * widget is laid out anew.
 */
import { borders, button as drawButton, fieldLabel, LABEL_PROP } from '../pen/pieces.ts';
import { choice, icon, prop } from '../props.ts';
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
      variant: choice(['primary', 'secondary', 'ghost']),
      icon: icon(),
      iconSide: choice(['left', 'right'], { label: 'Icon position', labels: ['Left', 'Right'] }),
      corners: choice(['auto', 'square', 'round', 'pill'], { follows: { radius: 'auto' } }),
      border: choice(['auto', ...borders]),
    },
    presets: [{ id: 'withicon', label: 'Button with icon', w: 160, h: 40, props: { text: 'Add item', icon: 'plus' } }],
    draw(pen, { text, variant, icon, iconSide, corners, border }) {
      // Auto yields undefined, which leaves the radius to drawButton. A pill takes half the
      // height, so a button 40 high gets 20.
      const r = { auto: undefined, square: 0, round: 8, pill: pen.h / 2 }[corners];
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
      // Centres the box of 18: at a height of 24 it starts at 3, and the tick moves down by the
      // same amount.
      const top = h / 2 - 9;
      rect(0, top, 18, 18, { r: 3, fill: checked ? theme.accent : 'none' });
      if (checked) path('M4 9.5L7.5 13L14 6', { y: top, stroke: theme.accentText, sw: 2 });
      write(28, h / 2, text, { size: 13, maxW: w - 28, keepCase: true });
    },
  }),
  input: widget({
    label: 'Text input',
    w: 260,
    h: 64,
    common: true,
    control: 'text',
    props: { label: 'Label', placeholder: 'Placeholder', value: prop('', { hidden: true }), icon: icon(), labelPos: LABEL_PROP },
    draw(pen, { label, placeholder, value, icon, labelPos }, theme) {
      fieldLabel(pen, { label, labelPos }, (y, h) => {
        const high = Math.max(28, h);
        const middle = y + high / 2;
        // An icon fills 10 to 28, so the words start at 34. In a field 260 wide that leaves them
        // 260 - 34 - 10 = 216.
        const x = icon ? 34 : 12;
        pen.rect(0, y, pen.w, high, { fill: theme.field });
        if (icon) pen.icon(icon, 10, middle - 9, 18, { color: theme.muted });
        const color = value ? theme.text : theme.muted;
        pen.text(x, middle, value || placeholder, { size: 13, color, maxW: pen.w - x - 10, keepCase: true });
      });
    },
  }),
};
