/*
 * Draws messages and waiting states: a modal, an alert, a toast, a notification row, a skeleton
 * and a spinner. Text that shares a line with a button or icon gets a width reduced by what stands
 * beside it, often after measuring that part first. The alert, skeleton and spinner also derive
 * their sizes from the height at hand, so they show fewer lines or smaller marks in a low widget.
 * Nothing is remembered between draws.
 */
import { clamp } from '#contract/clamp.ts';
import { linesIn } from '../../pen/pen.ts';
import { button } from '../../pen/pieces.ts';
import { choiceProp, prop } from '../../props.ts';
import { widget } from '../../widget.ts';
import { lineH } from '../../words/measure.ts';
import { paragraphH } from '../../words/wrapping.ts';

/**
 * Turns an alert's kind into the name of its icon. The keys must cover the choices offered by the
 * alert's kind prop.
 */
const kinds = { info: 'info', success: 'check', warning: 'zap', error: 'x' } as const;

export default {
  modal: widget({
    label: 'Modal',
    w: 400,
    h: 240,
    common: true,
    props: {
      title: 'Delete project?',
      body: 'This removes the project and everything in it. This cannot be undone.',
      primary: 'Delete',
      secondary: 'Cancel',
    },
    draw(pen, { title, body, primary, secondary }, { surface, radius, muted }) {
      const { w, h, rect, text, icon, lines, textWidth } = pen;
      rect(0, 0, w, h, { r: radius + 4, fill: surface });
      text(24, 30, title, { size: 18, weight: 700, maxW: w - 70 });
      icon('x', w - 36, 20, 18, { color: muted });
      // The body ends at h - 72, which leaves 12 above the buttons at h - 60.
      lines(24, 54, w - 48, h - 126, body, { size: 13, color: muted, keepCase: true });
      const wideOf = (label: string) => (label ? Math.max(90, textWidth(label, 13, { weight: 600 }) + 32) : 0);
      let right = w - 24;
      // Runs from the right edge to the left, so primary comes first and ends up rightmost. The
      // third entry is the label still to come on the left, for which room is held back; secondary
      // has none.
      for (const [variant, label, beside] of [
        ['primary', primary, secondary],
        ['secondary', secondary, ''],
      ] as const) {
        if (!label) continue;
        // A long label leaves room for the other button.
        const room = right - 24 - Math.min(100, wideOf(beside) + 10);
        // At w 400 with two labels that need 90, primary has 376 - 24 - 100 = 252 of room, takes
        // 90 and starts at 286. Secondary then ends at 276. The floor of 40 keeps a button visible
        // even when the room runs out.
        const wide = Math.min(wideOf(label), Math.max(40, room));
        button(pen, right - wide, h - 60, wide, 40, label, { variant, prop: variant });
        right -= wide + 10;
      }
    },
  }),
  alert: widget({
    label: 'Alert',
    w: 320,
    h: 56,
    props: { text: 'Your changes have been saved.', kind: choiceProp(['info', 'success', 'warning', 'error']), close: true },
    draw({ w, h, rect, icon, lines }, { text, kind, close }, theme) {
      const { radius, muted } = theme;
      // The corners stay round.
      const straight = Math.max(0, h - 2 * radius);
      rect(0, 0, w, h, { fill: theme.fill });
      // The stripe leaves out one radius at the top and at the bottom, so it does not stick out
      // over the rounded corners. When the radii use up the whole height, its length is 0.
      rect(0, (h - straight) / 2, 5, straight, { r: 2, fill: theme.accent, stroke: 'none', plain: true });
      icon(kinds[kind], 16, h / 2 - 10, 20);
      // The text starts at 46, so with a cross it ends at w - 36, a gap of 8 before the cross.
      const wide = w - (close ? 82 : 58);
      const pitch = lineH(13, theme);
      // Takes the smaller of the whole lines that fit and the height the text needs. Short text is
      // thereby centred by its real height, and long text is cut at a full line.
      const high = Math.min(linesIn(h - 12, pitch) * pitch, paragraphH(text, 13, wide, theme));
      lines(46, (h - high) / 2, wide, high, text, { size: 13, keepCase: true });
      if (close) icon('x', w - 28, h / 2 - 7, 14, { color: muted });
    },
  }),
  toast: widget({
    label: 'Toast',
    w: 280,
    h: 48,
    props: { text: 'Message sent', action: 'Undo' },
    draw({ w, h, rect, text: write, textWidth }, { text, action }, { accent, accentText: color, radius }) {
      const actionW = Math.min(w / 2, textWidth(action, 13, { weight: 700 }));
      rect(0, 0, w, h, { r: radius + 2, fill: accent, stroke: 'none' });
      // The message stops 12 before the action, which begins at w - 16 - actionW. The other limit,
      // w - 90, holds when the action is short or empty: at w 280 and an action of 32, the room is
      // 190 and not 204.
      write(16, h / 2, text, { size: 13, color, maxW: Math.min(w - 90, w - 44 - actionW), keepCase: true });
      write(w - 16, h / 2, action, { size: 13, weight: 700, color, underline: true, anchor: 'end', maxW: w / 2 });
    },
  }),
  notification: widget({
    label: 'Notification row',
    w: 320,
    h: 64,
    props: { title: 'New comment on your post', time: '2m', unread: true },
    draw({ w, h, circle, icon, text }, { title, time, unread }, { fill, muted, accent }) {
      const middle = h / 2;
      circle(24, middle, 18, { fill });
      icon('bell', 15, middle - 9, 18, { color: muted });
      text(56, middle - 8, title, { size: 13, weight: unread ? 700 : 500, maxW: w - 100, keepCase: true });
      text(56, middle + 10, `${time} ago`, { size: 11, color: muted, keepCase: true });
      if (unread) circle(w - 16, middle, 5, { fill: accent, stroke: 'none' });
    },
  }),
  skeleton: widget({
    label: 'Skeleton loader',
    w: 320,
    h: 88,
    props: {
      image: prop(false, { label: 'Picture' }),
      avatar: true,
      lines: prop(2, { min: 0, max: 6, label: 'Text lines' }),
    },
    draw({ w, h, rect, theme }, { image, avatar, lines }) {
      // Draws each grey shape of the skeleton. The default radius of half the height gives round
      // ends and turns the square avatar into a circle; only the picture passes its own radius.
      // Widths are held to at least 4, so a narrow widget cannot ask for a negative one.
      const bar = (x: number, y: number, wide: number, high: number, r = high / 2) =>
        rect(x, y, Math.max(4, wide), high, { r, fill: theme.placeholder, stroke: 'none', plain: true });
      const imageH = image ? Math.min(0.55 * h, 0.6 * w) : 0;
      if (image) bar(0, 0, w, imageH, theme.radius);
      const y = image ? imageH + 14 : 0;
      // The avatar shrinks to the height left under the picture. At 320 by 88 with a picture, that
      // is 88 - 62.4 = 25.6 instead of 44.
      const d = Math.min(44, h - y);
      if (avatar) bar(0, y, d, d);
      const x = avatar ? d + 14 : 0;
      bar(x, y + 4, 0.55 * (w - x), 12);
      // A count of n ends at y + 18 + 18n, so this takes the most lines that end within h. At h 88
      // without a picture up to 3 fit. A negative count in a very low widget just skips the loop.
      const count = Math.min(Math.round(lines), Math.floor((h - y - 18) / 18));
      for (let index = 0; index < count; index++) {
        // Only the last line asked for is short, as at the end of a paragraph. If the height cuts
        // lines off, the last one drawn stays long, and a single line does too.
        const isShort = index > 0 && index === Math.round(lines) - 1;
        bar(x, y + 26 + 18 * index, (isShort ? 0.7 : 0.95) * (w - x), 10);
      }
    },
  }),
  spinner: widget({
    label: 'Loading spinner',
    w: 120,
    h: 88,
    props: { text: 'Loading…', style: choiceProp(['ring', 'dots']) },
    draw({ w, h, circle, path, text: write }, { text, style }, theme) {
      const band = text ? 22 : 0;
      // The words keep a band of 22 at the bottom, and the mark takes the rest up to 48 across. At
      // 120 by 88 with text, 66 is free and r becomes 24; without any room r is 0.
      const r = clamp(Math.min(w, h - band), 0, 48) / 2;
      const [cx, cy] = [w / 2, (h - band) / 2];
      const { muted, soft, placeholder } = theme;
      if (style === 'dots') {
        for (const [index, fill] of [theme.text, muted, muted, soft, soft, placeholder, placeholder, placeholder].entries()) {
          // Starts at the top and steps an eighth of a turn counterclockwise, since y points down.
          // The colours run from the strongest to the faintest in that order, like a trail behind
          // a dot that moves clockwise.
          const angle = -((index + 2) * Math.PI) / 4;
          circle(cx + (r - 4) * Math.cos(angle), cy + (r - 4) * Math.sin(angle), Math.max(2, 0.16 * r), { fill, stroke: 'none' });
        }
      } else {
        const sw = Math.max(3, 0.2 * r);
        // A stroke lies half outside its line, so the radius is reduced by half the stroke to end
        // at r. With r 24 the stroke is 4.8 and reach is 21.6.
        const reach = r - sw / 2;
        circle(cx, cy, reach, { stroke: theme.fill2, sw });
        // A quarter arc from the top to the right, around the centre given as x and y. For an r of
        // 1.5 or less the minimum stroke leaves no positive reach, and the arc is skipped.
        if (reach > 0) path(`M0 ${-reach}A${reach} ${reach} 0 0 1 ${reach} 0`, { x: cx, y: cy, stroke: theme.accent, sw });
      }
      write(w / 2, h - 9, text, { size: 12, color: muted, anchor: 'middle', maxW: w, keepCase: true });
    },
  }),
};
