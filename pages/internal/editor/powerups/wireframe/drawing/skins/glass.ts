/*
 * Holds one draw function per widget, each laying out its parts from the pen's own width and
 * height, so coordinates are local to the widget's box. `skin` hands each function back as it is
 * and only ties its props to the type of the widget named beside it. Most entries call `glass`
 * first and put words and icons on it afterwards, since what is drawn later lies on top. Where a
 * bar has tabs, `drawTabCells` works out the cells and calls back to have each one drawn.
 */
import { clamp } from '#contract/clamp.ts';
import { drawGrip, drawTabCells, glassSwitch } from '../pen/marks.ts';
import { button, glass } from '../pen/pieces.ts';
import { skin } from '../widget.ts';
import messages from '../widgets/content/messages.ts';
import controls from '../widgets/controls.ts';
import { drawAnswers, glassButton } from '../widgets/ios.ts';
import mobile from '../widgets/mobile.ts';
import navigation from '../widgets/navigation.ts';

export default {
  appbar: skin(mobile.appbar, (pen, { title, left, right }) => {
    const { w, h } = pen;
    // A button is at most 44 high and leaves 4 free above and below, so a bar of 44 gets buttons
    // of 36. The title gives up 16 + d + 16 on both sides even if only one button is there, which
    // keeps it centred and clear of either.
    const d = Math.min(44, h - 8);
    pen.text(w / 2, h / 2, title, { size: 17, weight: 600, anchor: 'middle', maxW: w - 2 * (d + 32) });
    if (left) glassButton(pen, 16, d, left);
    if (right) glassButton(pen, w - 16 - d, d, right);
  }),
  chip: skin(controls.chip, (pen, { text, selected, close }, { accent, accentText, muted, ...theme }) => {
    const { w, h } = pen;
    const color = selected ? accentText : theme.text;
    glass(pen, 0, 0, w, h, { tint: selected ? accent : undefined });
    // With a cross, the words move 6 to the left and lose 34 of the width, so they span 11 to w -
    // 23 at most and end just before the icon at w - 22.
    const look = { size: 13, weight: 600, color, maxW: w - (close ? 34 : 16) };
    pen.text(w / 2 - (close ? 6 : 0), h / 2, text, { anchor: 'middle', ...look });
    if (close) pen.icon('x', w - 22, h / 2 - 6, 12, { color: selected ? accentText : muted });
  }),
  modal: skin(messages.modal, (pen, { title, body, ...answers }, { muted }) => {
    const { w, h } = pen;
    glass(pen, 0, 0, w, h, { r: 34 });
    pen.text(w / 2, 36, title, { size: 17, weight: 600, anchor: 'middle', maxW: w - 48 });
    pen.lines(24, 56, w - 48, h - 132, body, { size: 14, color: muted, anchor: 'middle', keepCase: true });
    drawAnswers(pen, answers, { margin: 20, gap: 10, bottom: 64 });
  }),
  navbar: skin(navigation.navbar, (pen, { brand, items, cta, search }, { accent }) => {
    const { w, h, text, textWidth } = pen;
    const high = Math.min(52, h - 8);
    glass(pen, 8, (h - high) / 2, w - 16, high);
    pen.rect(22, h / 2 - 14, 28, 28, { r: 8, fill: accent, stroke: 'none', plain: true });
    text(60, h / 2, brand, { size: 17, weight: 700, anchor: 'left', maxW: 160 });
    // The right edge of the free room. The button and the search each move it to the left, so both
    // must come before the items, which are measured against it.
    let right = w - 24;
    if (cta) {
      // The outer limit wins over the least width of 90: in a bar of 240 the button is 80 wide.
      const wide = Math.min(Math.max(90, textWidth(cta, 14, { weight: 600 }) + 36), w / 3);
      button(pen, right - wide, h / 2 - 18, wide, 36, cta, { prop: 'cta' });
      right -= wide + 12;
    }
    if (search) {
      glassButton(pen, right - 36, 36, 'search', 20);
      right -= 36;
    }
    // Items begin at 30% of the width, at most 240, but not before the brand ends: 60 + its width
    // (up to 160) + 32. With a brand of 100, a bar of 1000 starts them at 240 and one of 400 at
    // 192.
    let x = Math.max(Math.min(240, 0.3 * w), 92 + Math.min(160, textWidth(brand, 17, { weight: 700 })));
    for (const [i, item] of items.entries()) {
      const wide = textWidth(item, 15, { weight: 500 }) + 8;
      // An item that doesn't fit is skipped without ending the loop, so a shorter one after it may
      // still be drawn. `i` remains its index in `items`, which `prop` relies on.
      if (x + wide > right - 16) continue;
      text(x, h / 2, item, { size: 15, weight: 500, prop: { k: 'items', i } });
      x += wide + 24;
    }
  }),
  search: skin(controls.search, (pen, { placeholder }, { muted: color }) => {
    const { w, h } = pen;
    glass(pen, 0, 0, w, h);
    pen.icon('search', 14, h / 2 - 9, 18, { color });
    pen.text(40, h / 2, placeholder, { size: clamp(0.4 * h, 13, 17), color, maxW: w - 54, keepCase: true });
  }),
  segmented: skin(controls.segmented, (pen, props, { fill, raised }) => {
    const { w, h } = pen;
    pen.rect(0, 0, w, h, { r: h / 2, fill, stroke: 'none', plain: true });
    drawTabCells(pen, { ...props, icons: [] }, ({ x, w: wide, middle, item, isActive, prop }) => {
      if (isActive) glass(pen, x + 2, 2, wide - 4, h - 4, { tint: raised });
      pen.text(middle, h / 2, item, { size: 13, weight: isActive ? 600 : 500, anchor: 'middle', maxW: wide - 12, prop });
    });
  }),
  sheet: skin(mobile.sheet, (pen, { title, items }, { soft }) => {
    const { w, h, line, text } = pen;
    const maxW = w - 56;
    glass(pen, 8, 0, w - 16, h - 8, { r: 36 });
    drawGrip(pen, 8, 36, 5);
    text(w / 2, 36, title, { size: 17, weight: 600, anchor: 'middle', maxW });
    // The rows share what is left below 60 and above the last 12: six items in a height of 300 get
    // 38 each. The lower limit of 1 avoids a division by zero when there are no items.
    const row = Math.min(52, (h - 72) / Math.max(1, items.length));
    for (const [i, item] of items.entries()) {
      const y = 60 + i * row;
      if (row <= 0 || y + row > h - 6) break;
      if (i) line(28, y, w - 8, y, { stroke: soft, sw: 0.6 });
      text(28, y + row / 2, item, { size: 17, maxW, keepCase: true, prop: { k: 'items', i } });
    }
  }),
  sidebar: skin(navigation.sidebar, (pen, { title, items, icons, active, account }, { fill2, accent }) => {
    const { w, h, rect, text, icon } = pen;
    glass(pen, 8, 8, w - 16, h - 16, { r: 26 });
    text(26, 42, title, { size: 20, weight: 700, maxW: w - 52 });
    // The account takes 60 at the bottom. In a height of 400 that leaves room for six rows of 44,
    // and for seven without an account.
    const end = h - (account ? 60 : 8);
    for (const [i, item] of items.entries()) {
      const top = 72 + i * 44;
      if (top + 40 > end) break;
      const isActive = i === Math.round(active);
      if (isActive) rect(16, top, w - 32, 40, { r: 20, fill: fill2, stroke: 'none', plain: true });
      icon(icons[i] ?? 'grid', 28, top + 10, 20, { color: accent });
      text(60, top + 20, item, { size: 15, weight: isActive ? 600 : 400, maxW: w - 82, prop: { k: 'items', i } });
    }
    if (!account) return;
    pen.circle(38, h - 38, 14, { fill: fill2, stroke: 'none' });
    text(62, h - 38, account, { size: 15, maxW: w - 86, prop: 'account' });
  }),
  tabbar: skin(mobile.tabbar, (pen, props, { fill, accent, ...theme }) => {
    const { w, h } = pen;
    const side = Math.min(20, 0.05 * w);
    const high = Math.min(62, h - 4);
    const top = (h - high) / 2;
    glass(pen, side, top, w - 2 * side, high);
    // `x` and `w` stand after the spread so that they win over the same names in `props`; they
    // keep the cells 4 inside the surface.
    drawTabCells(pen, { ...props, x: side + 4, w: w - 2 * side - 8 }, ({ x, w: wide, middle, icon, item, isActive, prop }) => {
      const r = Math.min(wide - 4, high - 8) / 2;
      if (isActive) pen.rect(x + 2, top + 4, wide - 4, high - 8, { r, fill, stroke: 'none', plain: true });
      const color = isActive ? accent : theme.text;
      pen.icon(icon, middle - 12, h / 2 - 19, 24, { color });
      pen.text(middle, h / 2 + 15, item, { size: 10, weight: 600, color, anchor: 'middle', maxW: wide - 8, prop });
    });
  }),
  toggle: skin(controls.toggle, (pen, { text, on }) => {
    // The switch comes first because the x that it returns limits how wide the words may be.
    const x = glassSwitch(pen, Math.min(28, pen.h), on, '#ffffff');
    pen.text(0, pen.h / 2, text, { size: clamp(0.55 * pen.h, 13, 17), maxW: x - 12, keepCase: true });
  }),
};
