/*
 * Draws the picture-like blocks of a wireframe: image, icon, avatar, group of avatars, carousel,
 * video and map. Each entry pairs a default size and props with a draw function that receives a
 * pen, the prop values and, where needed, theme colours. Places are worked out from the current
 * width and height on every call, and nothing is kept between calls. Shapes are laid from back to
 * front, so the order of pen calls decides what covers what.
 */
import { clamp } from '#contract/clamp.ts';
import { drawInitials } from '../../pen/marks.ts';
import { choiceProp, iconProp, pictureProp, prop } from '../../props.ts';
import { isUrl } from '../../values.ts';
import { widget } from '../../widget.ts';

export default {
  image: widget({
    label: 'Image',
    w: 240,
    h: 160,
    common: true,
    minW: 40,
    tile: true,
    lift: true,
    props: {
      src: pictureProp,
      crop: prop([0, 0, 0, 0], { auto: true, hidden: true }),
      corners: choiceProp(['auto', 'square', 'circle'], { labels: ['As the theme', 'Square', 'Circle'], follows: { radius: 'auto' } }),
    },
    draw({ w, h, image }, { src, crop, corners }) {
      // Auto passes no radius and leaves it to the pen's image call; square has to send an
      // explicit 0, since undefined would mean auto.
      image(0, 0, w, h, { src, crop, round: corners === 'circle', r: corners === 'square' ? 0 : undefined });
    },
  }),
  icon: widget({
    label: 'Icon',
    w: 32,
    h: 32,
    common: 'always',
    fixed: true,
    props: {
      name: iconProp('star'),
      iconColor: choiceProp(['default', 'muted', 'accent'], { label: 'Icon colour', labels: ['Default', 'Muted', 'Accent'] }),
    },
    draw({ w, h, icon: draw, theme }, { name, iconColor }) {
      // The smaller side sets the size and the rest is split evenly: a 48 by 32 box gives a 32
      // icon at x 8, y 0.
      const size = Math.min(w, h);
      // Each choice of iconColor needs an entry here; without one the colour would be undefined.
      const color = { default: theme.icon, muted: theme.muted, accent: theme.accent }[iconColor];
      draw(name, (w - size) / 2, (h - size) / 2, size, { color });
    },
  }),
  avatar: widget({
    label: 'Avatar',
    w: 48,
    h: 48,
    common: true,
    fixed: true,
    props: { initials: 'AB', src: pictureProp, status: false },
    draw(pen, { initials: words, src, status }, { fill, accent, bg }) {
      const { w, h, image, circle } = pen;
      const r = Math.min(w, h) / 2;
      if (isUrl(src)) image(0, 0, w, h, { src, round: true });
      else drawInitials(pen, w / 2, h / 2, r - 1, words, { size: 0.8 * r, maxW: 1.8 * r, fill });
      // An offset of 0.7 r both ways is about 0.99 r from the centre, so the dot sits on the rim.
      // The stroke in the background colour parts it from the picture, which is why it is drawn
      // last.
      if (status) circle(w / 2 + 0.7 * r, h / 2 + 0.7 * r, 0.22 * r, { fill: accent, stroke: bg, sw: 2 });
    },
  }),
  avatarstack: widget({
    label: 'Avatar group',
    w: 168,
    h: 40,
    fixed: true,
    props: { initials: ['AL', 'BK', 'CM', 'DN'], more: prop(8, { label: 'More count' }) },
    draw(pen, { initials: people, more }, theme) {
      const { w, h, rect } = pen;
      const { setSurface, paper, accent, accentText } = theme;
      const d = Math.min(h, 48);
      // The circles overlap by 28% of their width, and this stroke in the colour behind them keeps
      // neighbours apart.
      const ring = { stroke: setSurface ?? paper, sw: 2.5 };
      const step = 0.72 * d;
      const others = Math.max(0, Math.round(more));
      if (setSurface) rect(0, 0, w, h, { fill: setSurface, stroke: 'none' });
      // The furthest left edge a circle may have, with half a unit of tolerance.
      const room = w + 0.5 - d;
      // One step is held back for the counter. At 168 by 40 with 8 more, d is 40, step 28.8 and
      // room 128.5, so floor(99.7 / 28.8) + 1 gives 4 people. The outer max matters because slice
      // would read a negative end from the back of the list.
      const shown = people.slice(0, Math.max(0, Math.floor((room - (others ? step : 0)) / step) + 1));
      // Four people put the counter at 115.2, within 128.5. In a box one circle wide nobody is
      // shown and the counter stands alone; in a narrower one it is dropped too.
      const isCounted = others > 0 && shown.length * step <= room;
      for (const [index, words] of shown.entries()) {
        // The next one covers a part of this one, and none of its letters.
        const away = isCounted || index < shown.length - 1 ? 0.12 * d : 0;
        const look = { size: 0.3 * d, maxW: step - 4, away, fill: index % 2 ? theme.fill2 : theme.fill };
        drawInitials(pen, d / 2 + index * step, h / 2, d / 2 - 1, words, { ...look, ...ring });
      }
      if (!isCounted) return;
      const look = { size: 0.31 * d, maxW: d - 6, fill: accent, color: accentText };
      drawInitials(pen, d / 2 + shown.length * step, h / 2, d / 2 - 1, `+${others}`, { ...look, ...ring });
    },
  }),
  carousel: widget({
    label: 'Carousel',
    w: 360,
    h: 200,
    props: { slides: 3, active: 0, src: pictureProp },
    draw({ w, h, image, circle, icon: draw }, { slides, active, src }, { bg, accent, fill }) {
      // The lowest 20 units belong to the dots, so the arrows are centred on the picture and not
      // on the box.
      const middle = (h - 20) / 2;
      image(0, 0, w, h - 20, { src });
      for (const [x, name] of [
        [24, 'chevron-left'],
        [w - 24, 'chevron-right'],
      ] as const) {
        circle(x, middle, 16, { fill: bg });
        draw(name, x - 8, middle - 8, 16);
      }
      // As many as fit, however many a document asks for.
      const count = clamp(Math.round(slides), 1, Math.max(1, Math.floor(w / 14)));
      for (let index = 0; index < count; index++) {
        const isActive = index === Math.round(active);
        // Dots spread evenly around the centre: three in a width of 360 stand at 166, 180 and 194.
        circle(w / 2 + (index - (count - 1) / 2) * 14, h - 8, 4, { fill: isActive ? accent : fill, sw: 1 });
      }
    },
  }),
  video: widget({
    label: 'Video player',
    w: 320,
    h: 200,
    tile: true,
    props: { title: '' },
    draw({ w, h, rect, circle, path, line, text }, { title }, theme) {
      const r = Math.min(28, h / 5);
      // Raised by 8 to balance the progress line near the lower edge.
      const [x, y] = [w / 2, h / 2 - 8];
      rect(0, 0, w, h, { fill: theme.fill });
      circle(x, y, r, { fill: theme.bg });
      // The triangle is written in units of the radius, so it grows with the disc. Its middle lies
      // close to the origin, which makes it look centred.
      path('M-.3-.45L.5 0L-.3.45Z', { x, y, scale: r, fill: theme.icon, stroke: 'none' });
      line(14, h - 16, w - 14, h - 16, { stroke: theme.soft, sw: 3 });
      // Laid over the full track, covering a fixed 35% of it.
      line(14, h - 16, 14 + 0.35 * (w - 28), h - 16, { stroke: theme.accent, sw: 3 });
      text(14, 18, title, { size: 13, weight: 600, maxW: w - 28 });
    },
  }),
  map: widget({
    label: 'Map',
    w: 320,
    h: 200,
    tile: true,
    props: { pin: true },
    draw({ w, h, rect, line, icon: draw }, { pin }, { fill, soft: stroke, accent }) {
      rect(0, 0, w, h, { fill });
      // The roads run between shares of the width and height, so the pattern stretches with the
      // box.
      line(0, 0.35 * h, w, 0.5 * h, { stroke, sw: 3 });
      line(0.3 * w, 0, 0.45 * w, h, { stroke, sw: 3 });
      line(0.7 * w, 0, 0.6 * w, h, { stroke, sw: 2 });
      line(0, 0.75 * h, w, 0.7 * h, { stroke, sw: 2 });
      if (pin) draw('location', w / 2 - 16, h / 2 - 20, 32, { color: accent });
    },
  }),
};
