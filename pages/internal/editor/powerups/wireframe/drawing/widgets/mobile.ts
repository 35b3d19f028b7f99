/*
 * Draws the pieces of a phone screen, from bars and sheets to a keyboard and a code entry field.
 * Each draw method works out its geometry from the current width and height, usually capping a
 * preferred size so that a smaller widget still holds its parts. Paint order matters where shapes
 * overlap: backgrounds come first, then lines, icons and words. Nothing is kept between draws, so
 * the same size, properties and theme lead to the same calls on the pen.
 */
import { clamp } from '#contract/clamp.ts';
import { drawGrip, drawTabCells } from '../pen/marks.ts';
import { button } from '../pen/pieces.ts';
import { iconProp, iconsProp, indexOf } from '../props.ts';
import { widget } from '../widget.ts';

/**
 * Rows of 10, 9 and 7 letters. The key width is worked out for ten keys, so a longer row would not
 * fit.
 */
const keys = ['QWERTYUIOP', 'ASDFGHJKL', 'ZXCVBNM'];

export default {
  appbar: widget({
    label: 'App bar',
    w: 390,
    h: 56,
    wide: { type: 'navbar', props: { title: 'brand' }, set: { items: [], cta: '' } },
    props: { title: 'Title', left: iconProp('chevron-left'), right: iconProp('more-vertical') },
    draw({ w, h, rect, line, icon: draw, text }, { title, left, right }, { setSurface, soft }) {
      if (setSurface) rect(0, 0, w, h, { r: 0, fill: setSurface, stroke: 'none' });
      // A stroke 1 thick centred half a unit inside the edge fills exactly the last unit of the
      // height.
      line(0, h - 0.5, w, h - 0.5, { stroke: soft, sw: 1 });
      if (left) draw(left, 14, h / 2 - 12, 24);
      if (right) draw(right, w - 38, h / 2 - 12, 24);
      // Leaves 55 free on each side of the centred title, while the icons reach only 38 in from
      // the edges.
      text(w / 2, h / 2, title, { size: 17, weight: 700, anchor: 'middle', maxW: w - 110 });
    },
  }),
  tabbar: widget({
    label: 'Tab bar',
    w: 390,
    h: 64,
    common: 'compact',
    shell: 'bottom',
    props: {
      items: ['Home', 'Search', 'Cart', 'Profile'],
      icons: iconsProp(['home', 'search', 'cart', 'user']),
      active: indexOf('items'),
    },
    draw(pen, props, { setSurface, soft, accent, muted }) {
      const { w, h, rect, line, icon: draw, text } = pen;
      if (setSurface) rect(0, 0, w, h, { r: 0, fill: setSurface, stroke: 'none' });
      line(0, 0.5, w, 0.5, { stroke: soft, sw: 1 });
      // The helper works out the cells and calls back for them; this callback decides only how a
      // cell looks. Its width is renamed because w already means the whole bar.
      drawTabCells(pen, props, ({ middle, w: wide, icon: name, item, isActive, prop }) => {
        const color = isActive ? accent : muted;
        draw(name, middle - 11, 10, 22, { color });
        text(middle, 46, item, { size: 10, weight: isActive ? 700 : 500, color, anchor: 'middle', maxW: wide - 8, prop });
      });
    },
  }),
  actionbar: widget({
    label: 'Bottom action bar',
    w: 390,
    h: 88,
    common: 'compact',
    props: { label: 'Total', value: '$42.00', action: 'Checkout' },
    draw(pen, { label, value, action }, { surface, soft, muted }) {
      const { w, h, rect, line, text } = pen;
      rect(0, 0, w, h, { r: 0, fill: surface, stroke: 'none' });
      line(0, 0.5, w, 0.5, { stroke: soft, sw: 1 });
      // Keeps at least 12 above and below the button once the bar is lower than 76.
      const high = Math.min(52, h - 24);
      // With no words beside it the button spans the bar, less 16 at each end. Otherwise, at w
      // 390, it gets min(200, 171) = 171.
      const wide = label || value ? Math.min(200, w / 2 - 24) : w - 32;
      // The 48 is three margins of 16: left of the words, between words and button, and right of
      // the button.
      const maxW = w - wide - 48;
      text(16, h / 2 - 11, label, { size: 13, color: muted, maxW });
      // Without a label the value moves up to the middle of the bar.
      text(16, h / 2 + (label ? 11 : 0), value, { size: 20, weight: 700, maxW, keepCase: true });
      if (action) button(pen, w - 16 - wide, (h - high) / 2, wide, high, action, { prop: 'action' });
    },
  }),
  sheet: widget({
    label: 'Bottom sheet',
    w: 390,
    h: 280,
    common: 'compact',
    trim: true,
    props: { title: 'Options', items: ['Share', 'Copy link', 'Report', 'Cancel'] },
    draw(pen, { title, items }, { surface, soft }) {
      const { w, h, rect, line, text } = pen;
      // The extra 20 equals the corner radius, so the bottom corners curve below the widget's edge
      // and the sheet seems to run on past it.
      rect(0, 0, w, h + 20, { r: 20, fill: surface });
      drawGrip(pen, 8, 40, 4);
      text(20, 34, title, { size: 16, weight: 700, maxW: w - 40 });
      // Rows share what is left under the title, up to 52 each. Four items at h 280 could have 56,
      // so they get 52. An empty list divides by 1 instead of 0.
      const row = Math.min(52, (h - 56) / Math.max(1, items.length));
      for (const [i, item] of items.entries()) {
        const y = 56 + i * row;
        // A sheet no higher than 56 has no room for rows. The 2 of slack keeps rounding from
        // dropping a last row that ends right at h.
        if (row <= 0 || y + row > h + 2) break;
        line(20, y, w - 20, y, { stroke: soft, sw: 1 });
        text(20, y + row / 2, item, { maxW: w - 40, keepCase: true, prop: { k: 'items', i } });
      }
    },
  }),
  swiperow: widget({
    label: 'Swiped row',
    w: 358,
    h: 72,
    props: { title: 'Weekly report', subtitle: 'Sent to the whole team', actions: ['Archive', 'Delete'] },
    draw({ w, h, rect, line, circle, text }, { title, subtitle, actions }, theme) {
      const wide = Math.min(80, w / 4);
      // What the actions leave of the row: two actions at w 358 take 160, so 198 remains.
      const row = Math.max(0, w - wide * actions.length);
      for (const [i, action] of actions.entries()) {
        const isStrong = i === actions.length - 1;
        // Actions are placed back from the right edge, so the last one always ends at w. Here the
        // two start at 198 and 278.
        const x = w - (actions.length - i) * wide;
        // With too many actions the first ones would start left of the widget and are skipped; the
        // slack of 1 absorbs rounding.
        if (x < -1) continue;
        rect(x, 0, wide, h, { r: 0, fill: isStrong ? theme.accent : theme.fill2, stroke: 'none' });
        const look = { size: 13, weight: 600, color: isStrong ? theme.accentText : theme.text, maxW: wide - 8 };
        text(x + wide / 2, h / 2, action, { anchor: 'middle', ...look, prop: { k: 'actions', i } });
      }
      // The words start at 62 and keep 12 free on their right, so below 74 there is no width left
      // for them and the row's content is left out.
      if (row > 74) {
        rect(0, 0, row, h, { r: 0, fill: theme.surface, stroke: 'none' });
        circle(32, h / 2, 18, { fill: theme.fill2, stroke: 'none' });
        text(62, h / 2 - (subtitle ? 10 : 0), title, { size: 16, weight: 600, maxW: row - 74, keepCase: true });
        text(62, h / 2 + 12, subtitle, { size: 13, color: theme.muted, maxW: row - 74, keepCase: true });
      }
      line(0, h - 0.5, w, h - 0.5, { stroke: theme.soft, sw: 1 });
    },
  }),
  composer: widget({
    label: 'Message composer',
    w: 390,
    h: 60,
    props: { placeholder: 'Message' },
    draw({ w, h, rect, circle, icon: draw, text }, { placeholder }, theme) {
      // The circles and the field share this height, which leaves at least 6 above and below.
      const d = Math.min(36, h - 12);
      const middle = h / 2;
      circle(16 + d / 2, middle, d / 2, { fill: theme.fill, stroke: 'none' });
      draw('plus', 6 + d / 2, middle - 10, 20);
      circle(w - 16 - d / 2, middle, d / 2, { fill: theme.accent, stroke: 'none' });
      draw('send', w - 25 - d / 2, middle - 9, 18, { color: theme.accentText });
      // Each side gives up a margin of 16, a circle and a space of 8. At w 390 and d 36 the field
      // is 270 wide and runs from 60 to 330, while the right circle starts at 338.
      const wide = w - 2 * (d + 24);
      rect(24 + d, middle - d / 2, wide, d, { r: d / 2, fill: theme.field });
      text(38 + d, middle, placeholder, { size: 15, color: theme.muted, maxW: wide - 28, keepCase: true });
    },
  }),
  emptystate: widget({
    label: 'Empty state',
    w: 320,
    h: 260,
    props: { icon: iconProp('folder'), title: 'No projects yet', text: 'Create your first project to see it here.', action: 'New project' },
    draw(pen, { icon: name, title, text, action }, { fill, muted }) {
      const { w, h, circle } = pen;
      circle(w / 2, 44, 36, { fill, stroke: 'none' });
      // A cleared icon falls back to the folder, so the circle is not left empty.
      pen.icon(name || 'folder', w / 2 - 16, 28, 32, { color: muted });
      pen.text(w / 2, 110, title, { size: 20, weight: 700, anchor: 'middle', maxW: w - 32, keepCase: true });
      pen.lines(24, 128, w - 48, 44, text, { color: muted, size: 14, anchor: 'middle', keepCase: true });
      if (!action) return;
      // The button grows with its words, from 140 up to the width less 48. Words 80 wide need only
      // 128 and so get 140. The upper limit is applied last, so it wins in a narrow widget.
      const wide = Math.min(w - 48, Math.max(140, pen.textWidth(action, 15, { weight: 600 }) + 48));
      button(pen, (w - wide) / 2, h - 56, wide, 48, action, { prop: 'action' });
    },
  }),
  otp: widget({
    label: 'One-time code',
    w: 312,
    h: 56,
    props: { count: 6, value: '12' },
    draw({ w, h, rect, text }, { count, value }, { field, radius, accent }) {
      const boxes = clamp(Math.round(count), 1, 10);
      // Six boxes have five spaces of 8 between them: (312 - 40) / 6 gives about 45.3 each.
      const wide = (w - 8 * (boxes - 1)) / boxes;
      for (let index = 0; index < boxes; index++) {
        const x = index * (wide + 8);
        // The first box without a character is marked as the one to type in. For "12" that is
        // index 2; once the value fills the boxes, no box is marked.
        const cursor = index === value.length ? { stroke: accent, sw: 2 } : {};
        rect(x, 0, wide, h, { r: Math.min(10, radius + 4), fill: field, ...cursor });
        // Past the end of the value the index gives undefined, hence the empty string. Characters
        // beyond the last box are not drawn.
        text(x + wide / 2, h / 2, value[index] ?? '', { size: 22, weight: 600, anchor: 'middle', keepCase: true });
      }
    },
  }),
  keyboard: widget({
    label: 'Keyboard',
    w: 390,
    h: 220,
    props: {},
    draw({ w, h, rect, text }, _, { fill, raised, muted }) {
      // A tenth of the width and a quarter of the height, less the spacing. At 390 by 220 a key is
      // 33.8 by 41.
      const [wide, high] = [(w - 12) / 10 - 4, (h - 24) / 4 - 8];
      const look = { r: 4, fill: raised, sw: 1 };
      rect(0, 0, w, h, { r: 0, fill, stroke: 'none' });
      for (const [row, letters] of keys.entries()) {
        const y = 8 + row * (high + 8);
        // Centres a row whatever its length; the 4 added back is the space that would follow the
        // last key. Ten keys start at 8, nine at 26.9.
        const left = (w - letters.length * (wide + 4) + 4) / 2;
        for (const [index, letter] of [...letters].entries()) {
          const x = left + index * (wide + 4);
          rect(x, y, wide, high, look);
          text(x + wide / 2, y + high / 2, letter, { size: 13, anchor: 'middle', keepCase: true });
        }
      }
      // The space bar takes the fourth row, right under the letters.
      const y = 8 + keys.length * (high + 8);
      rect(w / 4, y, w / 2, high, look);
      text(w / 2, y + high / 2, 'space', { size: 11, color: muted, anchor: 'middle' });
    },
  }),
  pagedots: widget({
    label: 'Page indicator',
    w: 72,
    h: 12,
    fixed: true,
    props: { count: 4, active: 0 },
    draw({ w, h, rect, circle, theme }, { count, active }) {
      const dots = clamp(Math.round(count), 1, 12);
      const d = Math.min(8, h);
      // The current page is drawn 2.5 d long, the others d, with d between them, which adds up to
      // d * (2 * dots + 0.5). Four dots with d 8 take 68, so they start at 2 in a width of 72.
      let x = (w - d * (2 * dots + 0.5)) / 2;
      for (let index = 0; index < dots; index++) {
        const isActive = index === Math.round(active);
        if (isActive) rect(x, (h - d) / 2, 2.5 * d, d, { r: d / 2, fill: theme.text, stroke: 'none', plain: true });
        else circle(x + d / 2, h / 2, d / 2, { fill: theme.mark, stroke: 'none' });
        // Moves on by the shape just drawn plus a space of d, in step with the total above.
        x += (isActive ? 3.5 : 2) * d;
      }
    },
  }),
  pullrefresh: widget({
    label: 'Pull to refresh',
    w: 390,
    h: 56,
    props: { text: 'Pull to refresh' },
    draw({ w, h, path, text: write }, { text }, { muted }) {
      // With words below, the arrow sits at 18 and the words at 44; alone, it takes the middle.
      const y = text ? 18 : h / 2;
      // Three quarters of a circle with radius 10, clockwise from the top to the left, drawn
      // around the origin and placed by x and y.
      path('M0 -10A10 10 0 1 1 -10 0', { x: w / 2, y, stroke: muted, sw: 2.5 });
      write(w / 2, y + 26, text, { size: 12, color: muted, anchor: 'middle', maxW: w - 32, keepCase: true });
    },
  }),
  statusbar: widget({
    label: 'Status bar',
    w: 390,
    h: 44,
    textSize: false,
    hint: 'only when the device screen starts 0px down; any other device already draws its status bar',
    props: { time: '9:41' },
    draw({ w, h, icon: draw, text }, { time }) {
      text(24, h / 2, time, { size: 15, weight: 600, keepCase: true });
      // The numbers are distances from the right edge to an icon's left side. They differ by 22,
      // an icon of 16 and a space of 6, and the battery ends 20 from the edge.
      for (const [name, right] of [
        ['signal', 80],
        ['wifi', 58],
        ['battery', 36],
      ] as const) {
        draw(name, w - right, h / 2 - 8, 16);
      }
    },
  }),
};
