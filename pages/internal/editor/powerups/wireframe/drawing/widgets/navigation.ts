/*
 * Draws the widgets people use to find their way: bars, lists, tabs, trails and page numbers. Most
 * walk through a list of items while a running position or a shared row size decides where the
 * next one goes, and several leave out items that do not fit. Words are measured with the same
 * size and weight as they are drawn, since the positions depend on it. An active index is rounded
 * before it is compared, so a fractional value still picks an entry.
 */
import { clamp } from '#contract/clamp.ts';
import { readableInk } from '../looks/colors.ts';
import { button } from '../pen/pieces.ts';
import { iconsProp, indexOf, prop } from '../props.ts';
import { widget } from '../widget.ts';

export default {
  navbar: widget({
    label: 'Navigation bar',
    w: 1280,
    h: 64,
    common: true,
    minW: 600,
    shell: 'top',
    compact: { type: 'appbar', props: { brand: 'title' } },
    thumb: { w: 360, props: { items: ['Home'], cta: 'Join' } },
    props: {
      brand: 'Brand',
      items: ['Home', 'Features', 'Pricing', 'About'],
      cta: prop('Sign up', { label: 'Button' }),
      search: false,
    },
    draw(pen, { brand, items, cta, search }, theme) {
      const { w, h, rect, line, text, icon } = pen;
      // On a surface set by the theme the usual text colour may not stand out, so the ink is
      // derived from that surface.
      const ink = theme.setSurface ? readableInk(theme.setSurface) : theme.text;
      rect(0, 0, w, h, { r: 0, fill: theme.setSurface ?? theme.bg, stroke: 'none' });
      line(0, h - 0.5, w, h - 0.5, { stroke: theme.soft, sw: 1 });
      rect(24, h / 2 - 13, 26, 26, { r: Math.min(8, theme.radius), fill: theme.accent, stroke: 'none' });
      text(60, h / 2, brand, { size: 17, weight: 700, color: ink, anchor: 'left', maxW: 160 });
      // The right edge of the free space. The button and then the search icon each take their part
      // and move it left, so the items must be laid out after both.
      let right = w - 24;
      if (cta) {
        // At least 90 wide, but no more than a third of the bar, which wins when they conflict. A
        // 90 wide button at w 1280 moves the free edge from 1256 to 1150.
        const wide = Math.min(Math.max(90, pen.textWidth(cta, 13, { weight: 600 }) + 36), w / 3);
        button(pen, right - wide, h / 2 - 18, wide, 36, cta);
        right -= wide + 16;
      }
      if (search) {
        icon('search', right - 22, h / 2 - 11, 22, { color: ink });
        right -= 38;
      }
      // The 160 repeats the greatest width of the brand above; if one changes, so must the other.
      // A brand 50 wide puts the first item at 146.
      let x = 60 + Math.min(160, pen.textWidth(brand, 17, { weight: 700 })) + 36;
      for (const [i, item] of items.entries()) {
        const wide = pen.textWidth(item, 14, { weight: 500 });
        // Skipping instead of stopping lets a shorter item further on take the space, as x has not
        // moved.
        if (x + wide > right - 16) continue;
        text(x, h / 2, item, { size: 14, weight: 500, color: ink, prop: { k: 'items', i } });
        x += wide + 28;
      }
    },
  }),
  sidebar: widget({
    label: 'Sidebar',
    w: 240,
    h: 600,
    common: true,
    fixed: true,
    compact: { type: 'tabbar', props: { items: 'items', icons: 'icons', active: 'active' } },
    thumb: { w: 200, h: 260 },
    props: {
      title: 'Workspace',
      items: ['Dashboard', 'Projects', 'Team', 'Reports', 'Settings'],
      icons: iconsProp(['home', 'folder', 'users', 'chart', 'settings']),
      active: indexOf('items'),
      account: 'Ada Lovelace',
    },
    draw({ w, h, rect, line, circle, text, icon }, { title, items, icons: names, active, account }, theme) {
      const ink = theme.setSurface ? readableInk(theme.setSurface) : theme.text;
      rect(0, 0, w, h, { r: 0, fill: theme.setSurface ?? theme.fill, stroke: 'none' });
      line(w - 0.5, 0, w - 0.5, h, { stroke: theme.soft, sw: 1 });
      text(20, 32, title, { size: 16, weight: 700, color: ink, maxW: w - 40 });
      // Keeps the bottom 60 free for the account, or just a margin of 8 without one.
      const end = h - (account ? 60 : 8);
      for (const [i, item] of items.entries()) {
        const top = 60 + i * 40;
        // Rows have equal heights, so once one does not fit, no later one can. At h 600 with an
        // account the limit is 540, which holds 12 rows.
        if (top + 36 > end) break;
        const isActive = i === Math.round(active);
        if (isActive) rect(10, top, w - 20, 36, { fill: theme.fill2, stroke: 'none' });
        const color = isActive && !theme.setSurface ? theme.text : ink;
        // The list of icons may be shorter than the items; the rest get a grid icon.
        icon(names[i] ?? 'grid', 20, top + 9, 18, { color });
        text(48, top + 18, item, { size: 14, weight: isActive ? 600 : 400, color, maxW: w - 64, prop: { k: 'items', i } });
      }
      if (!account) return;
      line(0, h - 60, w, h - 60, { stroke: theme.soft, sw: 1 });
      circle(34, h - 30, 14, { fill: theme.fill2, stroke: theme.soft, sw: 1 });
      text(58, h - 30, account, { size: 13, color: ink, maxW: w - 74, keepCase: true, prop: 'account' });
    },
  }),
  tabs: widget({
    label: 'Tabs',
    w: 360,
    h: 40,
    common: true,
    props: { items: ['Overview', 'Activity', 'Settings'], active: indexOf('items') },
    draw({ w, h, rect, line, text, textWidth }, { items, active }, theme) {
      line(0, h - 1, w, h - 1, { stroke: theme.soft, sw: 1 });
      let x = 0;
      for (const [i, item] of items.entries()) {
        // Includes 12 of space on each side of the words.
        const wide = textWidth(item, 14) + 24;
        // A later, narrower one may still fit.
        if (x + wide > w + 1) continue;
        const isActive = i === Math.round(active);
        const look = isActive ? { weight: 700 } : { weight: 500, color: theme.muted };
        text(x + wide / 2, h / 2 - 2, item, { anchor: 'middle', ...look, prop: { k: 'items', i } });
        // Lies over the rule drawn first and stops 4 short of the tab at both ends.
        if (isActive) rect(x + 4, h - 3, wide - 8, 3, { r: 0, fill: theme.accent, stroke: 'none' });
        x += wide;
      }
    },
  }),
  menu: widget({
    label: 'Menu',
    w: 200,
    h: 160,
    props: { items: ['Profile', 'Billing', 'Team', 'Log out'], icons: iconsProp(['user', 'credit-card', 'user', 'logout']) },
    draw({ w, h, rect, icon, text }, { items, icons: names }, { surface, muted }) {
      // Rows shrink to fit between margins of 4, up to 40 high. Four items at h 160 get 38 each,
      // with their middles at 23, 61, 99 and 137.
      const row = Math.min(40, (h - 8) / Math.max(1, items.length));
      rect(0, 0, w, h, { fill: surface });
      for (const [i, item] of items.entries()) {
        const middle = 4 + (i + 0.5) * row;
        const name = names[i];
        if (name) icon(name, 12, middle - 8, 16, { color: muted });
        // Words move left when their own row has no icon, so rows in one menu can start at
        // different places.
        text(name ? 38 : 14, middle, item, { size: 13, maxW: w - 50, prop: { k: 'items', i } });
      }
    },
  }),
  breadcrumb: widget({
    label: 'Breadcrumb',
    w: 320,
    h: 24,
    props: { items: ['Home', 'Library', 'Data'] },
    draw({ w, h, icon, text, textWidth }, { items }, theme) {
      let x = 0;
      for (const [i, item] of items.entries()) {
        const isLast = i === items.length - 1;
        const look = isLast ? { weight: 600 } : { color: theme.muted };
        // The last piece in view is limited to what remains of the width.
        if (x < w) text(x, h / 2, item, { size: 13, ...look, anchor: 'left', maxW: w - x, prop: { k: 'items', i } });
        // Moves on even when nothing was drawn, so that everything after the overflow stays out as
        // well.
        x += textWidth(item, 13) + 8;
        if (isLast) break;
        if (x + 14 <= w) icon('chevron-right', x, h / 2 - 7, 14, { color: theme.soft });
        // The arrow's 14 and a space of 6.
        x += 20;
      }
    },
  }),
  pagination: widget({
    label: 'Pagination',
    w: 280,
    h: 36,
    props: { pages: 5, active: 1 },
    draw({ w, h, rect, icon, text }, { pages, active }, theme) {
      // The 2 are the arrows at both ends, so five pages make seven squares.
      const count = clamp(Math.round(pages), 1, 9) + 2;
      // Seven squares have six spaces, so one space is added to the width before dividing: 286 / 7
      // - 6 is about 34.9, just under the height of 36. Squares stay at least 16, even if the row
      // then becomes wider than the widget.
      const side = Math.max(16, Math.min(h, (w + 6) / count - 6));
      const [left, top] = [(w - count * side - (count - 1) * 6) / 2, (h - side) / 2];
      for (let page = 0; page < count; page++) {
        const x = left + page * (side + 6);
        const isArrow = page === 0 || page === count - 1;
        // Index 0 is the left arrow, so the index equals the page number and active counts from 1,
        // unlike the zero-based index in the other widgets here.
        const isActive = !isArrow && page === Math.round(active);
        rect(x, top, side, side, { fill: isActive ? theme.accent : 'none' });
        const color = isActive ? theme.accentText : theme.text;
        if (isArrow) icon(page ? 'chevron-right' : 'chevron-left', x + side / 2 - 7, h / 2 - 7, 14);
        else text(x + side / 2, h / 2, String(page), { anchor: 'middle', size: 13, weight: 600, color });
      }
    },
  }),
  iconbar: widget({
    label: 'Icon bar',
    w: 240,
    h: 44,
    props: {
      icons: iconsProp(['home', 'search', 'heart', 'bell', 'user']),
      active: indexOf('icons'),
      framed: prop(true, { label: 'Outline' }),
    },
    draw({ w, h, rect, circle, icon }, { icons: names, active, framed }, theme) {
      const cell = w / Math.max(1, names.length);
      // Follows the tighter of height and cell width: at 240 by 44 with five icons, min(22, 28.8)
      // gives 22.
      const size = clamp(Math.min(h * 0.5, cell * 0.6), 12, 24);
      if (framed) rect(0, 0, w, h, { r: Math.min(h / 2, theme.radius), fill: theme.bg });
      for (const [i, name] of names.entries()) {
        const cx = (i + 0.5) * cell;
        const isActive = i === Math.round(active);
        // The smaller of cell and height sets the circle, so it stays clear of its neighbours and
        // the bar's edges.
        if (isActive) circle(cx, h / 2, Math.min(cell, h) / 2 - 4, { fill: theme.fill2, stroke: 'none' });
        icon(name, cx - size / 2, (h - size) / 2, size, { color: isActive ? theme.accent : theme.icon });
      }
    },
  }),
};
