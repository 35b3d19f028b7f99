/*
 * Defines the larger Android surfaces of the wireframe: bars, card, list, dialog, sheet and
 * snackbar, plus a few helpers exported for use elsewhere. Each draw paints its background first,
 * then works out what fits in the current size and gives titles, bodies and actions the room that
 * is left. Where the theme carries a setSurface, the top bar, card, list and snackbar use it ahead
 * of their usual background. Rows and text room shrink with the widget, and parts without room are
 * dropped.
 */
import { readableInk } from '../../looks/colors.ts';
import { drawGrip, drawTabCells, type TabCell } from '../../pen/marks.ts';
import type { WidgetPen } from '../../pen/pen.ts';
import { button } from '../../pen/pieces.ts';
import { choiceProp, iconProp, iconsProp, indexOf, pictureProp, prop } from '../../props.ts';
import { rowCells } from '../../values.ts';
import { widget } from '../../widget.ts';

/** A cell of a navigation bar, whose active one stands out by a pill behind its icon. */
export function drawDestination({ theme, rect, icon, text }: WidgetPen, cell: TabCell, top: number, labelY: number): void {
  const { middle, w, isActive, item, prop } = cell;
  // The pill is 32 high and the icon 24, so the icon's offset of 4 centres it. The pill has to be
  // drawn first to lie behind the icon.
  if (isActive) rect(middle - 32, top, 64, 32, { r: 16, fill: theme.fill2, stroke: 'none' });
  icon(cell.icon, middle - 12, top + 4, 24);
  const look = isActive ? { weight: 700 } : { weight: 500, color: theme.muted };
  text(middle, labelY, item, { size: 12, ...look, anchor: 'middle', maxW: w - 8, keepCase: true, prop });
}

/** The room below its title that a card needs for its action. */
const actionRoom = 94;
/**
 * Where a card's text begins: 16 below the picture, or 16 from the top without one. At h 300 the
 * picture is 0.42 * 300 = 126 high, so this gives 142. The card's draw subtracts the same 16 to
 * get the picture's height back, so the two must change together.
 */
export const cardTop = (h: number, hasImage: boolean): number => 16 + (hasImage ? Math.min(0.42 * h, 140) : 0);
/**
 * True when at least 18 is left after the title and action have their room. At h 300 with a
 * picture that is 300 - 142 - 94 = 64; without a picture the smallest height that passes is 128.
 * The card's own draw does not ask this, but compares the button's place with the start of the
 * body.
 */
export const hasRoomForAction = (h: number, hasImage: boolean): boolean => h - cardTop(h, hasImage) - actionRoom >= 18;

export default {
  androidtopbar: widget({
    label: 'Top app bar (Android)',
    w: 390,
    h: 64,
    props: {
      title: 'Title',
      variant: choiceProp(['small', 'centred']),
      nav: iconProp('menu'),
      actions: iconsProp(['search', 'more-vertical']),
    },
    draw({ w, h, theme, rect, icon: draw, text }, { title, variant, nav, actions }) {
      rect(0, 0, w, h, { r: 0, fill: theme.setSurface ?? theme.bg, stroke: 'none' });
      if (nav) draw(nav, 16, h / 2 - 12, 24);
      // Places the actions from the right, 40 apart, with the last at w - 40. At w 390 two actions
      // land at 310 and 350, in the order they are listed.
      for (const [index, name] of actions.entries()) draw(name, w - 40 - (actions.length - 1 - index) * 40, h / 2 - 12, 24);
      const left = nav ? 56 : 16;
      const maxW = w - left - actions.length * 40 - 16;
      // A centred title gives up the left margin a second time, because it grows to both sides of
      // the middle. At w 390 with a menu icon and two actions, maxW is 238 and the centred title
      // gets 238 - 56 = 182.
      if (variant === 'centred') text(w / 2, h / 2, title, { size: 20, anchor: 'middle', maxW: maxW - left, keepCase: true });
      else text(left, h / 2, title, { size: 20, maxW, keepCase: true });
    },
  }),
  androidnavbar: widget({
    label: 'Navigation bar (Android)',
    w: 390,
    h: 80,
    shell: 'bottom',
    props: {
      items: ['Home', 'Explore', 'Saved', 'Profile'],
      icons: iconsProp(['home', 'globe', 'bookmark', 'user']),
      active: indexOf('items'),
    },
    draw(pen, props, { fill }) {
      pen.rect(0, 0, pen.w, pen.h, { r: 0, fill, stroke: 'none' });
      // The pill then covers 12 to 44 and the label is placed at 58, below it.
      drawTabCells(pen, props, (cell) => drawDestination(pen, cell, 12, 58));
    },
  }),
  androidcard: widget({
    label: 'Card (Android)',
    w: 320,
    h: 300,
    lift: true,
    props: {
      variant: choiceProp(['filled', 'elevated', 'outlined']),
      image: prop(true, { label: 'Picture on top' }),
      src: pictureProp,
      title: 'Card title',
      subtitle: 'A few words',
      body: 'Two lines that say what people find behind this card.',
      action: 'Open',
    },
    draw(pen, { variant, image, src, title, subtitle, body, action }, theme) {
      const { w, h } = pen;
      const faces = { filled: theme.fill, elevated: theme.surface, outlined: theme.bg };
      const outline = variant === 'outlined' ? { stroke: theme.soft, sw: 1 } : { stroke: 'none' };
      pen.rect(0, 0, w, h, { r: 12, fill: theme.setSurface ?? faces[variant], ...outline });
      const top = cardTop(h, image);
      if (image) pen.image(0, 0, w, top - 16, { src, r: 12, isInside: true });
      pen.text(16, top + 10, title, { size: 16, weight: 500, maxW: w - 32, keepCase: true });
      pen.text(16, top + 30, subtitle, { color: theme.muted, maxW: w - 32, keepCase: true });
      const y = top + (subtitle ? 42 : 26);
      // The button goes at h - 56 and is shown only if that is not above the start of the body. At
      // h 300 with picture and subtitle, y is 142 + 42 = 184 and the button sits at 244, so it
      // stays.
      const hasAction = action && h - 56 >= y;
      // Holds back 64 for the button and the gap above it, or 12 as a plain margin. In the same
      // example the body gets 300 - 184 - 64 = 52. Under 18 the body is left out, while the button
      // may still show.
      const room = h - y - (hasAction ? 64 : 12);
      if (room >= 18) pen.lines(16, y, w - 32, room, body, { size: 14, color: theme.muted, keepCase: true });
      if (!hasAction) return;
      const wide = Math.min(w - 32, pen.textWidth(action, 14, { weight: 600 }) + 48);
      button(pen, w - 16 - wide, h - 56, wide, 40, action, { size: 14, r: 20, prop: 'action' });
    },
  }),
  androidlist: widget({
    label: 'List (Android)',
    w: 390,
    h: 216,
    props: {
      items: ['Ada Lovelace · Mathematician', 'Grace Hopper · Rear admiral', 'Alan Turing · Logician'],
      leading: choiceProp(['none', 'icon', 'avatar'], { d: 'avatar' }),
      icons: iconsProp(['user', 'mail', 'calendar']),
      dividers: false,
      chevrons: prop(false, { label: 'Arrows' }),
    },
    // An empty list still counts as one row, so it keeps a height of 72.
    fit: ({ props: { items } }) => Math.max(1, items.length) * 72,
    draw({ w, h, rect, line, circle, icon: draw, text }, { items, leading, icons: names, dividers, chevrons }, theme) {
      if (theme.setSurface) rect(0, 0, w, h, { r: 0, fill: theme.setSurface, stroke: 'none' });
      // Rows shrink to fit a low widget but do not grow past 72, so a tall one has free space at
      // the bottom. The floor of one item avoids a division by zero.
      const row = Math.min(72, h / Math.max(1, items.length));
      const left = { none: 16, icon: 56, avatar: 72 }[leading];
      const look = { maxW: w - left - (chevrons ? 48 : 16), keepCase: true };
      for (const [index, item] of items.entries()) {
        const middle = (index + 0.5) * row;
        // Rows of 36 or less have no room for a second line, so the whole item is shown as the
        // title and the detail stays empty. Six items at h 216 give rows of exactly 36 and fall in
        // this case.
        const [title = '', detail = ''] = row > 36 ? rowCells(item) : [item];
        if (dividers && index) line(left, index * row, w, index * row, { stroke: theme.soft, sw: 1 });
        if (leading === 'avatar') circle(36, middle, Math.min(20, row / 2 - 2), { fill: theme.fill2, stroke: 'none' });
        if (leading === 'icon') draw(names[index] ?? 'grid', 16, middle - 12, 24, { color: theme.muted });
        text(left, middle - (detail ? 11 : 0), title, { size: 16, ...look });
        text(left, middle + 11, detail, { size: 14, color: theme.muted, ...look });
        if (chevrons) draw('chevron-right', w - 36, middle - 10, 20, { color: theme.muted });
      }
    },
  }),
  androiddialog: widget({
    label: 'Dialog (Android)',
    w: 312,
    h: 232,
    props: {
      icon: iconProp(),
      title: 'Discard draft?',
      body: 'Your message will be deleted and cannot be recovered.',
      confirm: 'Discard',
      dismiss: 'Cancel',
    },
    draw({ w, h, rect, icon: draw, text, lines, textWidth }, { icon: name, title, body, confirm, dismiss }, { surface, muted, accent }) {
      rect(0, 0, w, h, { r: 28, fill: surface });
      if (name) draw(name, w / 2 - 12, 24, 24);
      const y = name ? 64 : 24;
      const anchor = name ? 'middle' : 'start';
      text(name ? w / 2 : 24, y + 14, title, { size: 24, anchor, maxW: w - 48, keepCase: true });
      // The body starts at y + 40 and ends 72 above the bottom, which leaves the actions their
      // strip. At h 232 without an icon it runs from 64 to 160; the floor of 0 keeps a low dialog
      // from asking for a negative height.
      lines(24, y + 40, w - 48, Math.max(0, h - y - 112), body, { size: 14, color: muted, anchor, keepCase: true });
      const look = { weight: 600, color: accent, anchor: 'end' } as const;
      // An empty label takes no room at all, not even the padding of 32.
      const wideOf = (label: string) => (label ? textWidth(label, 14, { weight: 600 }) + 32 : 0);
      // A long label leaves room for the other one.
      const most = w - 48 - Math.min(96, wideOf(dismiss));
      text(w - 24, h - 40, confirm, { ...look, maxW: most, prop: 'confirm' });
      // How far the confirm label pushes the dismiss label to the left. At w 312, with words 50
      // and 45 wide, the widths are 82 and 77, most is 187 and right is 82, so dismiss ends at 206
      // and confirm begins at 238. The cap of most + 32 mirrors the cut made to a long confirm
      // label.
      const right = Math.min(most + 32, wideOf(confirm));
      text(w - 24 - right, h - 40, dismiss, { ...look, maxW: w - 48 - right, prop: 'dismiss' });
    },
  }),
  androidsheet: widget({
    label: 'Bottom sheet (Android)',
    w: 390,
    h: 300,
    trim: true,
    props: {
      title: '',
      items: ['Share', 'Get link', 'Edit name', 'Delete'],
      icons: iconsProp(['share', 'link', 'edit', 'trash']),
    },
    draw(pen, { title, items, icons: names }, { surface }) {
      const { w, h, text } = pen;
      // Drawn 28 taller than the widget, the same as the corner radius, so the lower round corners
      // fall below the bottom edge and only the top ones count.
      pen.rect(0, 0, w, h + 28, { r: 28, fill: surface });
      drawGrip(pen, 22, 32, 4);
      text(24, 56, title, { size: 16, weight: 600, maxW: w - 48, keepCase: true });
      const top = title ? 80 : 44;
      // Without a title at h 300, four items could have (300 - 8 - 44) / 4 = 62 each and are held
      // to 56.
      const row = Math.min(56, (h - 8 - top) / Math.max(1, items.length));
      // On a sheet lower than its header the row height is zero or negative, and then no items are
      // drawn.
      for (const [i, item] of (row > 0 ? items : []).entries()) {
        const middle = top + (i + 0.5) * row;
        const name = names[i];
        if (name) pen.icon(name, 24, middle - 12, 24);
        text(name ? 68 : 24, middle, item, { size: 16, maxW: w - 92, keepCase: true, prop: { k: 'items', i } });
      }
    },
  }),
  androidsnackbar: widget({
    label: 'Snackbar (Android)',
    w: 358,
    h: 48,
    props: { text: 'Message archived', action: 'Undo' },
    draw({ w, h, rect, text: write, textWidth }, { text, action }, { setSurface, inverse, inverseText }) {
      // A surface of the user's own needs an ink worked out from its colour, as the theme's
      // inverse text only goes with the inverse background.
      const color = setSurface ? readableInk(setSurface) : inverseText;
      rect(0, 0, w, h, { r: 4, fill: setSurface ?? inverse, stroke: 'none' });
      write(w - 16, h / 2, action, { weight: 700, color, anchor: 'end', maxW: w / 2 });
      // The action is measured with the same weight and the same cap of half the width as it is
      // drawn with. An action 35 wide at w 358 begins at 307, and the message, with 358 - 32 - 67
      // = 259 of room, ends by 275.
      const room = action ? Math.min(w / 2, textWidth(action, 14, { weight: 700 })) + 32 : 0;
      write(16, h / 2, text, { color, maxW: w - 32 - room, keepCase: true });
    },
  }),
};
