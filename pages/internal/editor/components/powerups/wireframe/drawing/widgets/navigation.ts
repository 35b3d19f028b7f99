/*
 * Defines the two navigation widgets, a bar across the top and a column at the side. Both fill
 * their surface first, then place fixed parts, and give the items only the room that remains. On a
 * surface set by the theme the ink is derived from that surface. Each drawn item carries its index
 * in the list, which ties the words on the screen to the entry they came from.
 */
import { inkOn } from '../looks/colors.ts';
import { button } from '../pen/pieces.ts';
import { icons, indexOf, prop } from '../props.ts';
import { widget } from '../widget.ts';

export default {
  navbar: widget({
    label: 'Navigation bar',
    w: 1280,
    h: 64,
    common: true,
    minW: 600,
    shell: true,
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
      const ink = theme.setSurface ? inkOn(theme.setSurface) : theme.text;
      rect(0, 0, w, h, { r: 0, fill: theme.setSurface ?? theme.bg, stroke: 'none' });
      line(0, h - 0.5, w, h - 0.5, { stroke: theme.soft, sw: 1 });
      rect(24, h / 2 - 13, 26, 26, { r: Math.min(8, theme.radius), fill: theme.accent, stroke: 'none' });
      text(60, h / 2, brand, { size: 17, weight: 700, color: ink, maxW: 160 });
      // The right end of the free room, moved left by each part placed there. At 1280 wide it
      // starts at 1256; a button of 90 takes it to 1150, and the search icon to 1112.
      let right = w - 24;
      if (cta) {
        const wide = Math.max(90, pen.textWidth(cta, 13, { weight: 600 }) + 36);
        button(pen, right - wide, h / 2 - 18, wide, 36, cta);
        right -= wide + 16;
      }
      if (search) {
        icon('search', right - 22, h / 2 - 11, 22, { color: ink });
        right -= 38;
      }
      // The brand counts for no more than the 160 it may be drawn in. A brand 50 wide puts the
      // first item at 60 + 50 + 36 = 146.
      let x = 60 + Math.min(160, pen.textWidth(brand, 17, { weight: 700 })) + 36;
      for (const [i, item] of items.entries()) {
        const wide = pen.textWidth(item, 14, { weight: 500 });
        // An item that does not fit is passed over without moving x, so a shorter one after it can
        // still take the place.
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
      icons: icons(['home', 'folder', 'users', 'chart', 'settings']),
      active: indexOf('items'),
      account: 'Ada Lovelace',
    },
    draw({ w, h, rect, line, circle, text, icon }, { title, items, icons: names, active, account }, theme) {
      const ink = theme.setSurface ? inkOn(theme.setSurface) : theme.text;
      rect(0, 0, w, h, { r: 0, fill: theme.setSurface ?? theme.fill, stroke: 'none' });
      line(w - 0.5, 0, w - 0.5, h, { stroke: theme.soft, sw: 1 });
      text(20, 32, title, { size: 16, weight: 700, color: ink, maxW: w - 40 });
      // Keeps the items clear of the account row. At a height of 600 they must end by 540, which
      // lets twelve in: the last one ends at 60 + 11 * 40 + 36 = 536.
      const end = h - (account ? 60 : 8);
      for (const [i, item] of items.entries()) {
        const top = 60 + i * 40;
        if (top + 36 > end) break;
        // A fraction selects the nearest item, and an index outside the list marks none.
        const isActive = i === Math.round(active);
        if (isActive) rect(10, top, w - 20, 36, { fill: theme.fill2, stroke: 'none' });
        const color = isActive && !theme.setSurface ? theme.text : ink;
        // The icons may be fewer than the items; the rest get a grid.
        icon(names[i] ?? 'grid', 20, top + 9, 18, { color });
        text(48, top + 18, item, { size: 14, weight: isActive ? 600 : 400, color, maxW: w - 64, prop: { k: 'items', i } });
      }
      if (!account) return;
      line(0, h - 60, w, h - 60, { stroke: theme.soft, sw: 1 });
      circle(34, h - 30, 14, { fill: theme.fill2, stroke: theme.soft, sw: 1 });
      text(58, h - 30, account, { size: 13, color: ink, maxW: w - 74, keepCase: true, prop: 'account' });
    },
  }),
};
