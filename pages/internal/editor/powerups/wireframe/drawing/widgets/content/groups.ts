/*
 * Draws containers that group content: a card, a list of rows and an accordion. Each one divides
 * its height first and then fits pictures, text and arrows into the parts, dropping a body or an
 * action that has too little room. In the card and the list a setSurface in the theme replaces the
 * background, and the ink for the text is then derived from that colour. The accordion walks down
 * its items with a running y, so each header's place depends on whether an earlier one was open.
 */
import { readableInk } from '../../looks/colors.ts';
import { button } from '../../pen/pieces.ts';
import { choiceProp, iconsProp, indexOf, pictureProp, prop } from '../../props.ts';
import { rowCells } from '../../values.ts';
import { widget } from '../../widget.ts';

/** The height of an accordion's headers. */
const headH = 44;

export default {
  card: widget({
    label: 'Card',
    w: 280,
    h: 280,
    common: true,
    minW: 160,
    tile: true,
    lift: true,
    also: ['blocks'],
    props: {
      image: prop(true, { label: 'Picture on top' }),
      src: pictureProp,
      title: 'Card title',
      body: prop('Two lines that say what people find behind this card.', { para: true }),
      action: 'Read more',
    },
    draw(pen, { image, src, title, body, action }, theme) {
      const { w, h } = pen;
      const ink = theme.setSurface ? readableInk(theme.setSurface) : theme.text;
      pen.rect(0, 0, w, h, { fill: theme.setSurface ?? theme.surface });
      const pictureH = image ? Math.min(0.5 * h, 180) : 0;
      // The picture lies 8 inside the card, and its corners are 4 less round than the theme's so
      // that they follow the card's own. The floor of 0 covers themes with a radius below 4.
      if (image) pen.image(8, 8, w - 16, pictureH - 8, { src, r: Math.max(0, theme.radius - 4) });
      const top = pictureH + 16;
      pen.text(16, top + 10, title, { size: 16, weight: 700, color: ink, maxW: w - 32 });
      // The button stays only if it starts at or below the body's first line. At h 280 the picture
      // takes 140, top is 156 and 230 is well past 182. The bottom is then 220 and the body gets
      // 220 - 156 - 26 = 38.
      const hasAction = action && h - 50 >= top + 26;
      const bottom = h - (hasAction ? 60 : 16);
      if (bottom - top - 28 > 8) {
        // The muted colour is chosen for the theme's own surfaces, so on a set surface the body
        // takes the derived ink.
        const color = theme.setSurface ? ink : theme.muted;
        pen.lines(16, top + 26, w - 32, bottom - top - 26, body, { size: 13, color, keepCase: true });
      }
      if (hasAction) {
        const wide = Math.min(w - 32, Math.max(90, pen.textWidth(action, 13, { weight: 600 }) + 36));
        button(pen, 16, h - 50, wide, 34, action, { variant: 'secondary' });
      }
    },
  }),
  list: widget({
    label: 'List',
    w: 320,
    h: 224,
    common: true,
    minW: 160,
    also: ['data'],
    props: {
      items: prop(
        [
          'Ada Lovelace · Wrote the first computer program',
          'Grace Hopper · Built the first compiler',
          'Alan Turing · Asked whether machines think',
          'Katherine Johnson · Found the way to the moon',
        ],
        { hint: 'a second text after " · "' },
      ),
      avatars: prop(true, { label: 'Pictures or icons' }),
      leading: choiceProp(['avatar', 'icon'], { labels: ['Picture', 'Icon'] }),
      icons: iconsProp(['user', 'mail', 'calendar', 'star']),
      chevrons: prop(true, { label: 'Arrows' }),
    },
    // The natural height uses 56 for a row, while the draw lets rows stretch to 72 when the widget
    // is made taller.
    fit: ({ props: { items } }) => Math.max(1, items.length) * 56,
    draw({ w, h, rect, line, circle, icon, text }, { items, avatars, leading, icons: names, chevrons }, theme) {
      const row = Math.min(72, h / Math.max(1, items.length));
      if (theme.setSurface) rect(0, 0, w, h, { fill: theme.setSurface, stroke: 'none' });
      const ink = theme.setSurface ? readableInk(theme.setSurface) : theme.text;
      // The picture keeps 6 free above and below in a low row: 36 across in a row of 56, but 28 in
      // a row of 40. The text's left edge follows from it and so moves along.
      const size = Math.min(36, row - 12);
      const left = avatars ? size + 14 : 0;
      const room = w - left - (chevrons ? 28 : 4);
      for (const [index, item] of items.entries()) {
        const middle = (index + 0.5) * row;
        // Only a row above 36 is split into title and detail. In a lower one the whole item,
        // separator included, becomes the title.
        const [title = '', detail = ''] = row > 36 ? rowCells(item) : [item];
        if (index) line(left, index * row, w, index * row, { stroke: theme.soft, sw: 1 });
        if (avatars && leading === 'avatar') circle(size / 2 + 1, middle, size / 2, { fill: theme.fill2, stroke: 'none' });
        if (avatars && leading === 'icon') icon(names[index] ?? 'grid', size / 2 - 10, middle - 11, 22);
        text(left, detail ? middle - 9 : middle, title, { size: 14, weight: 600, color: ink, maxW: room, keepCase: true });
        text(left, middle + 10, detail, { size: 12, color: theme.setSurface ? ink : theme.muted, maxW: room, keepCase: true });
        if (chevrons) icon('chevron-right', w - 20, middle - 8, 16, { color: theme.muted });
      }
    },
  }),
  accordion: widget({
    label: 'Accordion',
    w: 320,
    h: 180,
    props: {
      items: ['How does billing work?', 'Can I cancel any time?', 'Is there a free trial?'],
      open: indexOf('items'),
      body: 'Yes. Plans renew monthly and can be changed or cancelled from the billing page.',
    },
    draw({ w, h, rect, line, lines, icon, text }, { items, open, body }, { soft, muted }) {
      rect(0, 0, w, h);
      let y = 0;
      for (const [i, item] of items.entries()) {
        // Stops at the first header that would not fit whole, so a low accordion shows fewer items
        // and none is cut.
        if (y + headH > h) break;
        // Rounding lets a fractional open still match an item. A number outside the list opens
        // nothing.
        const isOpen = i === Math.round(open);
        if (i) line(0, y, w, y, { stroke: soft, sw: 1 });
        text(14, y + headH / 2, item, { size: 13, weight: 600, maxW: w - 50, keepCase: true, prop: { k: 'items', i } });
        icon(isOpen ? 'chevron-up' : 'chevron-down', w - 30, y + headH / 2 - 8, 16, { color: muted });
        y += headH;
        // The open body may take up to 60, but must leave the headers still to come their room.
        // With three items at h 180 and the first open, y is 44 and 180 - 44 - 88 = 48 remains, so
        // the last header ends exactly at 180.
        const bodyH = isOpen ? Math.min(60, h - y - headH * (items.length - 1 - i)) : 0;
        // A closed item has height 0 and also leaves here. An open one with 20 or less shows its
        // arrow up but no body, and y does not move.
        if (bodyH <= 20) continue;
        lines(14, y, w - 28, bodyH - 8, body, { size: 12, color: muted, keepCase: true });
        y += bodyH;
      }
    },
  }),
};
