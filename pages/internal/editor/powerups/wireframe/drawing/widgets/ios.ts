/*
 * Draws wireframe widgets in the style of iOS: alert, action sheet, menu, notification, search
 * field, switch row, wheel picker and toolbar. Most lay a glass panel first and then put texts and
 * icons over it, so the panel has to come before its content. Two exported helpers draw a row of
 * answer buttons and a round glass button; the alert and the toolbar use them here. Heights and
 * widths are shared out among the items, and optional parts left empty give up their room or are
 * skipped.
 */
import { glassSwitch } from '../pen/marks.ts';
import type { WidgetPen } from '../pen/pen.ts';
import { button, glass } from '../pen/pieces.ts';
import { iconProp, iconsProp, prop } from '../props.ts';
import { widget } from '../widget.ts';

/** Two buttons at most, side by side; the one that goes back comes first. */
export function drawAnswers(
  pen: WidgetPen,
  { primary, secondary }: { primary: string; secondary: string },
  { margin, gap, bottom }: { margin: number; gap: number; bottom: number },
): void {
  // The order of the keys puts secondary on the left. An answer with an empty label is left out,
  // and the other one then takes the whole width.
  const answers = Object.entries({ secondary, primary }).filter(([, label]) => label) as ['primary' | 'secondary', string][];
  // In a width of 300 with margins of 16 and a gap of 8, two answers get 130 each and a single one
  // 268.
  const wide = (pen.w - 2 * margin - gap * (answers.length - 1)) / answers.length;
  for (const [index, [variant, label]] of answers.entries()) {
    // Here bottom is measured from the lower edge of the pen to the top of the buttons: 60 with a
    // height of 44 leaves 16 below them. The variant also names the prop that holds the label.
    button(pen, margin + index * (wide + gap), pen.h - bottom, wide, 44, label, { variant, size: 16, prop: variant, keepCase: true });
  }
}

/** A round button of glass with an icon in its middle. */
export function glassButton(pen: WidgetPen, x: number, d: number, name: string, size = 22): void {
  // Takes x from the caller but centres itself on the height of the pen.
  glass(pen, x, (pen.h - d) / 2, d, d);
  pen.icon(name, x + (d - size) / 2, (pen.h - size) / 2, size);
}

export default {
  iosalert: widget({
    label: 'Alert (iOS)',
    w: 300,
    h: 176,
    props: {
      title: 'Allow notifications?',
      message: 'Alerts, sounds and badges can be turned off in Settings.',
      primary: 'Allow',
      secondary: "Don't allow",
    },
    draw(pen, { title, message, ...answers }, { muted }) {
      const { w, h } = pen;
      glass(pen, 0, 0, w, h, { r: 34 });
      pen.text(w / 2, 34, title, { size: 17, weight: 600, anchor: 'middle', maxW: w - 40, keepCase: true });
      // The message gets what lies between the title and the buttons: at a height of 176 it runs
      // from 50 to 104, and the buttons start at 116.
      pen.lines(20, 50, w - 40, h - 122, message, { size: 14, color: muted, anchor: 'middle', keepCase: true });
      drawAnswers(pen, answers, { margin: 16, gap: 8, bottom: 60 });
    },
  }),
  iosactionsheet: widget({
    label: 'Action sheet (iOS)',
    w: 358,
    h: 300,
    props: { title: 'Delete this photo?', items: ['Delete photo', 'Duplicate', 'Share'], cancel: 'Cancel' },
    draw(pen, { title, items, cancel }, { soft, muted, accent: color }) {
      const { w, h, line, text } = pen;
      const head = title ? 52 : 0;
      const foot = cancel ? 64 : 0;
      // Rows shrink to fit but grow no higher than 56. At 300 high with title and cancel, 184 / 3
      // is about 61, so 56 is taken. The lower bound keeps a very low box from giving negative
      // heights.
      const row = Math.max(0, Math.min(56, (h - head - foot) / Math.max(1, items.length)));
      // The panel is as high as its content, so the cancel button follows it directly and does not
      // stick to the lower edge.
      const high = head + row * items.length;
      const look = { anchor: 'middle', maxW: w - 40 } as const;
      if (high) glass(pen, 0, 0, w, high, { r: 26 });
      text(w / 2, 26, title, { size: 13, color: muted, ...look, keepCase: true });
      for (const [i, item] of items.entries()) {
        const y = head + i * row;
        // Without a title the first row starts at 0 and needs no line above it.
        if (y) line(0, y, w, y, { stroke: soft, sw: 0.6 });
        text(w / 2, y + row / 2, item, { size: 17, color, ...look, keepCase: true, prop: { k: 'items', i } });
      }
      if (!cancel) return;
      // The 64 kept in foot is this gap of 8 and the height of 56.
      glass(pen, 0, high + 8, w, 56, { r: 26 });
      text(w / 2, high + 36, cancel, { size: 17, weight: 600, color, ...look, prop: 'cancel' });
    },
  }),
  iosmenu: widget({
    label: 'Context menu (iOS)',
    w: 250,
    h: 200,
    props: { items: ['Copy', 'Share', 'Favourite', 'Delete'], icons: iconsProp(['copy', 'share', 'heart', 'trash']) },
    draw(pen, { items, icons: names }, { soft }) {
      const { w, h } = pen;
      const row = h / Math.max(1, items.length);
      glass(pen, 0, 0, w, h, { r: 22 });
      for (const [i, item] of items.entries()) {
        const middle = (i + 0.5) * row;
        if (i) pen.line(0, i * row, w, i * row, { stroke: soft, sw: 0.6 });
        pen.text(18, middle, item, { size: 17, maxW: w - 64, keepCase: true, prop: { k: 'items', i } });
        // Icons pair with items by index, and an item without one leaves its place blank. The text
        // stops 8 before that place in either case.
        if (names[i]) pen.icon(names[i], w - 38, middle - 10, 20);
      }
    },
  }),
  iosnotification: widget({
    label: 'Notification (iOS)',
    w: 358,
    h: 76,
    props: { title: 'Ada', body: 'Are we still on for lunch?', time: 'now', icon: iconProp('message') },
    draw(pen, { title, body, time, icon: name }, { accent, accentText, muted }) {
      const { w, h, text } = pen;
      const middle = h / 2;
      glass(pen, 0, 0, w, h, { r: 24 });
      pen.rect(14, middle - 19, 38, 38, { r: 9, fill: accent, stroke: 'none' });
      // An empty name falls back to the message icon, so the coloured tile is never bare.
      pen.icon(name || 'message', 22, middle - 11, 22, { color: accentText });
      // Measured with the size and case used for drawing below, and capped at the same third of
      // the width, so the title can make way for it.
      const timeW = Math.min(w / 3, pen.textWidth(time, 13, { keepCase: true }));
      // The title keeps 8 clear of the time. In a width of 358, a time 60 wide leaves it 210,
      // while a short one such as 26 leaves the upper limit of 234.
      text(64, middle - 11, title, { size: 15, weight: 600, maxW: Math.min(w - 124, w - 88 - timeW), keepCase: true });
      text(w - 16, middle - 11, time, { size: 13, color: muted, anchor: 'end', maxW: w / 3, keepCase: true });
      text(64, middle + 11, body, { size: 15, maxW: w - 80, keepCase: true });
    },
  }),
  iossearch: widget({
    label: 'Search field (iOS)',
    w: 358,
    h: 44,
    control: 'text',
    props: { placeholder: 'Search', mic: prop(true, { label: 'Microphone' }) },
    draw(pen, { placeholder, mic }, { muted: color }) {
      const { w, h } = pen;
      glass(pen, 0, 0, w, h);
      pen.icon('search', 14, h / 2 - 9, 18, { color });
      if (mic) pen.icon('mic', w - 32, h / 2 - 9, 18, { color });
      // Keeps 40 free on both sides, with or without the microphone.
      pen.text(40, h / 2, placeholder, { size: 17, color, maxW: w - 80, keepCase: true });
    },
  }),
  iosswitch: widget({
    label: 'Switch row (iOS)',
    w: 358,
    h: 44,
    props: { text: 'Notifications', on: true },
    draw(pen, { text, on }, { dark, text: ink, bg, line }) {
      // The switch comes first because the x it returns bounds the width of the label.
      const x = glassSwitch(pen, Math.min(28, pen.h - 4), on, dark ? ink : bg, { stroke: line });
      pen.text(0, pen.h / 2, text, { size: 17, maxW: x - 12, keepCase: true });
    },
  }),
  iospicker: widget({
    label: 'Wheel picker (iOS)',
    w: 358,
    h: 200,
    props: { columns: ['Mon|Tue|Wed|Thu|Fri', '8|9|10|11|12', '00|15|30|45|00'] },
    draw({ w, h, rect, text }, { columns }, { fill, muted, ...theme }) {
      // Five rows are shown and the third is the chosen one, so the band starts two rows down: 80
      // to 120 at a height of 200.
      const row = h / 5;
      const wide = w / Math.max(1, columns.length);
      rect(8, 2 * row, w - 16, row, { r: Math.min(10, row / 2), fill, stroke: 'none', plain: true });
      for (const [i, column] of columns.entries()) {
        // Values are parted by a bar, and those after the fifth are ignored. With fewer, the lower
        // rows stay empty, and the third value is still the chosen one.
        for (const [j, value] of column.split('|', 5).entries()) {
          const isOuter = j === 0 || j === 4;
          // The chosen value is larger and in the text colour; the outermost rows fade, like a
          // wheel turning away.
          const look = j === 2 ? { size: 21, color: theme.text } : { size: 18, color: muted, opacity: isOuter ? 0.45 : undefined };
          const place = { anchor: 'middle', maxW: wide - 12, keepCase: true, prop: { k: 'columns', i, j } } as const;
          text((i + 0.5) * wide, (j + 0.5) * row, value.trim(), { ...look, ...place });
        }
      }
    },
  }),
  iostoolbar: widget({
    label: 'Toolbar (iOS)',
    w: 390,
    h: 72,
    props: { left: iconProp('share'), icons: iconsProp(['heart', 'message', 'bookmark']), right: iconProp('more') },
    draw(pen, { left, icons: names, right }) {
      const { w, h } = pen;
      const d = Math.min(48, h - 16);
      if (left) glassButton(pen, 16, d, left);
      if (right) glassButton(pen, w - 16 - d, d, right);
      // The side buttons are already drawn, so with no icons just the middle panel is left out.
      if (names.length === 0) return;
      // Each icon takes 48, with 8 more for the ends. Three give a panel of 152, which starts at
      // 119 in a width of 390.
      const wide = 48 * names.length + 8;
      const x = (w - wide) / 2;
      glass(pen, x, (h - d) / 2, wide, d);
      // Starting 17 in leaves the same 17 after the last icon: 17 + 2 * 48 + 22 = 135 of 152.
      for (const [index, name] of names.entries()) pen.icon(name, x + 17 + index * 48, h / 2 - 11, 22);
    },
  }),
};
