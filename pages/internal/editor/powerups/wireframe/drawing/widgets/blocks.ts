/*
 * Draws ready-made page blocks, such as a form, a product card and a cookie banner, out of the
 * pen's basic marks and the shared button and bubble pieces. Each draw anchors some parts to the
 * top and others to the bottom or right, and the text between takes what is left. The feature and
 * testimonial also have a fit that answers the height their text needs, and its numbers repeat the
 * offsets in their draw, so the two have to change together.
 */
import { clamp } from '#contract/clamp.ts';
import { star } from '../pen/marks.ts';
import type { WidgetPen } from '../pen/pen.ts';
import { bubble, button } from '../pen/pieces.ts';
import { iconProp, pictureProp, prop } from '../props.ts';
import { widget } from '../widget.ts';
import { paragraphH } from '../words/wrapping.ts';

/** The height of a field of a form, with its label. */
const fieldH = 72;

/**
 * Used for both measuring and drawing the testimonial, so the marks are counted when the quote
 * wraps.
 */
const quoted = (quote: string) => `\u201c${quote}\u201d`;

/** A button that is as wide as its words, and ends at a place; answers where it begins. */
function buttonUpTo(pen: WidgetPen, right: number, label: string, variant: 'primary' | 'ghost', prop: string): number {
  // Without a label nothing is drawn and the edge is handed back as it came, so the next button
  // moves into the free place.
  if (!label) return right;
  // The cap of a third of the widget beats the minimum of 80: at w 180 a button is 60 wide.
  const wide = Math.min(Math.max(80, pen.textWidth(label, 12, { weight: 600 }) + 28), pen.w / 3);
  button(pen, right - wide, pen.h / 2 - 17, wide, 34, label, { variant, size: 12, prop });
  // The answer includes a gap of 8, so it can be passed straight on as the right edge of the next
  // button.
  return right - wide - 8;
}

export default {
  form: widget({
    label: 'Form',
    w: 320,
    h: 300,
    minW: 280,
    props: { title: 'Sign in', fields: ['Email', 'Password'], cta: 'Continue', footnote: 'Forgot password?' },
    draw(pen, { title, fields, cta, footnote }, { muted }) {
      const { w, h, rect, text } = pen;
      rect(0, 0, w, h);
      text(24, 32, title, { size: 20, weight: 700, maxW: w - 48 });
      // How many fields fit between the title and the button. The first needs a height of 194 and
      // each further one 72 more: at h 300, floor(106 / 72) + 1 = 2, and at h 193 the result is 0.
      // Fields past this count are not drawn.
      const count = Math.max(0, Math.floor((h - 70 - 64 - 60) / fieldH) + 1);
      for (const [i, field] of fields.slice(0, count).entries()) {
        const y = 60 + i * fieldH;
        text(24, y + 8, field, { size: 12, weight: 600, maxW: w - 48, prop: { k: 'fields', i } });
        rect(24, y + 20, w - 48, 40);
      }
      // From 0, where all that is below the fields just fits, to 1, where it has room.
      const room = clamp((h - 122 - count * fieldH) / 40, 0, 1);
      // The space under the button widens with the room. At h 300 with two fields, room is (300 -
      // 122 - 144) / 40 = 0.85, so foot is 44.7 and the button starts at 213.3, below the last
      // field's end at 192. The footnote's own offset uses the same room and so moves along with
      // it.
      const foot = footnote ? 26 + 22 * room : 24;
      button(pen, 24, h - foot - 42, w - 48, 42, cta, { prop: 'cta' });
      text(w / 2, h - 14 - 16 * room, footnote, { size: 12, color: muted, underline: true, anchor: 'middle', keepCase: true });
    },
  }),
  feature: widget({
    label: 'Feature',
    w: 280,
    h: 160,
    minW: 240,
    wrap: true,
    tile: true,
    props: {
      icon: iconProp('zap'),
      title: 'Fast by default',
      text: 'Two lines that describe the feature and why it matters to the reader.',
    },
    // 84 is where the draw starts the paragraph, and 8 is spare room below it. Size 13 and the
    // full width must match the draw, or the text would wrap differently from what was measured.
    fit: ({ w, props: { text } }, theme) => 84 + paragraphH(text, 13, w, theme) + 8,
    draw({ w, h, rect, icon: drawIcon, text: write, lines }, { icon: name, title, text }, { fill, muted }) {
      rect(0, 0, 44, 44, { r: 10, fill });
      drawIcon(name, 10, 10, 24);
      write(0, 68, title, { size: 16, weight: 700, maxW: w });
      lines(0, 84, w, h - 84, text, { size: 13, color: muted, keepCase: true });
    },
  }),
  testimonial: widget({
    label: 'Testimonial',
    w: 320,
    h: 160,
    minW: 260,
    wrap: true,
    tile: true,
    props: {
      quote: 'This product changed how our team ships work. We would not go back.',
      name: 'Ada Lovelace',
      role: 'Head of Product',
    },
    // The 18 above the quote, the 80 kept for the person below and the side margins of 20 are the
    // same as in the draw.
    fit: ({ w, props: { quote } }, theme) => 18 + paragraphH(quoted(quote), 14, w - 40, theme) + 80,
    draw({ w, h, rect, circle, text, lines }, { quote, name, role }, { fill, muted }) {
      rect(0, 0, w, h);
      lines(20, 18, w - 40, h - 80, quoted(quote), { size: 14, italic: true, keepCase: true });
      circle(40, h - 32, 18, { fill });
      text(68, h - 40, name, { size: 13, weight: 700, maxW: w - 90, keepCase: true });
      text(68, h - 24, role, { size: 11, color: muted, maxW: w - 90, keepCase: true });
    },
  }),
  product: widget({
    label: 'Product card',
    w: 220,
    h: 300,
    minW: 180,
    tile: true,
    props: { name: 'Product name', price: '$49', rating: 4, src: pictureProp, cta: 'Add to cart' },
    draw(pen, { name, price, rating, src, cta }) {
      const { w, h, rect, image, text } = pen;
      const top = h * 0.5;
      rect(0, 0, w, h);
      // Inset by 1 on the left, top and right, so the picture does not cover the card's outline
      // there.
      image(1, 1, w - 2, top, { src, isInside: true });
      text(14, top + 22, name, { weight: 600, maxW: w - 28, keepCase: true });
      text(14, top + 44, price, { size: 16, weight: 700, keepCase: true });
      // The rating is rounded to whole stars: 3.5 fills four of the five. A rating above 5 simply
      // fills them all.
      for (let index = 0; index < 5; index++) star(pen, 14 + 16 * index, top + 56, 0.6, index < Math.round(rating), 2);
      button(pen, 14, h - 50, w - 28, 36, cta, { size: 12, prop: 'cta' });
    },
  }),
  profile: widget({
    label: 'Profile header',
    w: 390,
    h: 180,
    props: {
      name: 'Ada Lovelace',
      handle: '@ada',
      stats: ['128 Posts', '4.2k Followers', '310 Following'],
      cta: 'Follow',
      src: pictureProp,
    },
    draw(pen, { name, handle, stats, cta, src }, { fill, bg, muted }) {
      const { w, h, image, circle, text } = pen;
      image(0, 0, w, 80, { src, r: 0 });
      // Covers 48 to 120 and so overlaps the picture's lower edge at 80. Drawn after the picture,
      // its stroke in the background colour makes a ring that parts the two.
      circle(56, 84, 36, { fill, stroke: bg, sw: 4 });
      // From 104 this room ends at w - 116, exactly where the button begins.
      text(104, 104, name, { size: 18, weight: 700, maxW: w - 220, keepCase: true });
      text(104, 124, handle, { size: 12, color: muted, maxW: w - 220, keepCase: true });
      const wide = (w - 40) / Math.max(1, stats.length);
      for (const [i, stat] of stats.entries()) {
        const look = { size: 12, anchor: 'middle', maxW: wide - 8, keepCase: true } as const;
        text(20 + (i + 0.5) * wide, h - 20, stat, { ...look, prop: { k: 'stats', i } });
      }
      button(pen, w - 116, 92, 100, 34, cta, { size: 12, prop: 'cta' });
    },
  }),
  cookie: widget({
    label: 'Cookie banner',
    w: 600,
    h: 64,
    props: { text: 'We use cookies to improve your experience.', accept: 'Accept', decline: 'Decline' },
    draw(pen, { text, accept, decline }, { fill }) {
      const { w, h } = pen;
      pen.rect(0, 0, w, h, { fill });
      // The inner call runs first and puts the accept button at the right edge; its answer is
      // where decline must end. At w 600 with two buttons of 80, accept starts at 504, decline
      // ends at 496 and starts at 416, and left is 408. The text then has 384 of room and ends by
      // 400.
      const left = buttonUpTo(pen, buttonUpTo(pen, w - 16, accept, 'primary', 'accept'), decline, 'ghost', 'decline');
      pen.text(16, h / 2, text, { size: 13, maxW: left - 24, keepCase: true });
    },
  }),
  typing: widget({
    label: 'Typing indicator',
    w: 220,
    h: 44,
    props: { text: 'Ada is typing…', avatar: prop(true, { label: 'Picture' }) },
    draw(pen, { text, avatar }, theme) {
      const { w, h, circle } = pen;
      const { fill, line, muted } = theme;
      const high = Math.min(36, h - 8);
      const x = avatar ? 38 : 2;
      if (avatar) circle(16, h - 18, 14, { fill: theme.fill2, stroke: 'none' });
      const wide = Math.min(64, w - x - 8);
      // Bubble and tail are centred together, with 6 held back for the tail below. At h 44 the
      // bubble is 36 high and starts at 1.
      const top = (h - 6 - high) / 2;
      const middle = top + high / 2;
      bubble(pen, x, top, wide, high, { fill, stroke: line, r: high / 2, tail: { corner: 'bl', length: 6 } });
      // The index less one gives -1, 0 and 1, which puts the three dots 12 apart around the
      // bubble's middle.
      for (const [index, dot] of [muted, theme.mark, theme.placeholder].entries())
        circle(x + wide / 2 + (index - 1) * 12, middle, 4, { fill: dot, stroke: 'none' });
      const look = { size: 12, color: muted, italic: true, keepCase: true };
      pen.text(x + wide + 10, middle, text, { ...look, anchor: 'left', maxW: w - x - wide - 12 });
    },
  }),
};
