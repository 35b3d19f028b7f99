/*
 * Draws the widgets made of words, from headings and paragraphs to code, quotes and grey bars that
 * stand in for text. Those that grow with their content pair a fit function, which computes a
 * height from the words and the width, with a draw method that lays out the same words. Text sizes
 * and margins therefore appear in both and have to agree, or the words would not match the height
 * computed for them.
 */
import type { WireframeTheme } from '../looks/themes.ts';
import type { Anchor } from '../pen/notes.ts';
import { codeFont } from '../pen/pen.ts';
import { bars } from '../pen/pieces.ts';
import { choiceProp, prop } from '../props.ts';
import { type Sized, widget } from '../widget.ts';
import { lineH } from '../words/measure.ts';
import { paragraphH } from '../words/wrapping.ts';

/** The sizes of headings, by their levels. */
export const HSIZE = { h1: 36, h2: 28, h3: 22, h4: 18, h5: 16, h6: 14 } as const;

interface Heading {
  text: string;
  level: keyof typeof HSIZE;
}

/**
 * The larger of one line and the wrapped paragraph, so a heading without words keeps the height of
 * a line. Used both when the text is fitted and when the level changes.
 */
const headingH = ({ w, props: { text, level } }: Sized<Heading>, theme: WireframeTheme) =>
  Math.max(lineH(HSIZE[level], theme), paragraphH(text, HSIZE[level], w, theme, true));

/**
 * Shared by the heading and the paragraph. The kind comes after the spread so that it replaces one
 * set by choiceProp.
 */
const align = {
  ...choiceProp<Anchor | 'left'>(['start', 'middle', 'end', 'left'], { labels: ['Left', 'Centre', 'Right'] }),
  kind: 'start|middle|end',
};

export default {
  heading: widget({
    label: 'Heading',
    w: 320,
    h: 41,
    common: true,
    minW: 80,
    wrap: true,
    textSize: false,
    props: {
      text: prop('Heading', { para: true }),
      level: choiceProp(['h1', 'h2', 'h3', 'h4', 'h5', 'h6'], { d: 'h2', labels: ['1', '2', '3', '4', '5', '6'], reshape: true }),
      align,
    },
    presets: [
      { id: 'title', label: 'Title', w: 320, h: 52, props: { text: 'Title', level: 'h1' } },
      { id: 'subheading', label: 'Subheading', w: 280, h: 26, props: { text: 'Subheading', level: 'h4' } },
    ],
    fit: headingH,
    // A new level means a new text size, so the height is computed again while the width stays as
    // it was.
    reshape: (node, theme) => ({ w: node.w, h: headingH(node, theme) }),
    draw({ w, h, lines }, { text, level, align: anchor }) {
      lines(0, 0, w, h, text, { size: HSIZE[level], weight: 700, anchor });
    },
  }),
  text: widget({
    label: 'Text',
    w: 320,
    h: 60,
    common: true,
    minW: 60,
    wrap: true,
    props: {
      text: prop('A few words that tell people what they can do here, and why they would want to.', { para: true }),
      align,
      muted: false,
    },
    // The 14 must match the size used in draw. As with headings, empty text still gets the height
    // of one line.
    fit: ({ w, props: { text } }, theme) => Math.max(lineH(14, theme), paragraphH(text, 14, w, theme)),
    draw({ w, h, lines }, { text, align: anchor, muted }, theme) {
      lines(0, 0, w, h, text, { size: 14, anchor, keepCase: true, color: muted ? theme.muted : theme.text });
    },
  }),
  code: widget({
    label: 'Code',
    w: 320,
    h: 141,
    minW: 160,
    props: {
      title: 'welcome.js',
      code: prop("const name = 'Ada';\n\nif (name) {\n  greet(name);\n}", { pre: true, font: codeFont }),
    },
    // Counts line breaks only, blank lines included, and does not depend on the width. The default
    // code has five lines, so it needs 32 for the title, five line heights and 24 of margin.
    fit: ({ props: { title, code } }, theme) => (title ? 32 : 0) + code.split('\n').length * lineH(12, theme) + 24,
    draw({ w, h, rect, line, text, code: write }, { title, code }, theme) {
      // The same 32 as in fit; without a title the code moves up to the top.
      const top = title ? 32 : 0;
      rect(0, 0, w, h, { fill: theme.setSurface ?? theme.fill });
      if (title) {
        text(14, top / 2, title, { size: 12, color: theme.muted, maxW: w - 28, keepCase: true });
        line(0, top, w, top, { stroke: theme.soft, sw: 1 });
      }
      // Uses the 24 that fit adds as 12 above and 12 below the code.
      write(14, top + 12, w - 28, h - top - 24, code, { size: 12 });
    },
  }),
  label: widget({
    label: 'Label',
    w: 120,
    h: 24,
    props: { text: 'Label', muted: false },
    draw({ w, h, text: write }, { text, muted }, theme) {
      write(0, h / 2, text, { size: 13, weight: 600, color: muted ? theme.muted : theme.text, maxW: w });
    },
  }),
  link: widget({
    label: 'Link',
    w: 120,
    h: 24,
    common: true,
    props: { text: 'Read more' },
    draw: ({ w, h, text: write }, { text }) => write(0, h / 2, text, { size: 13, underline: true, maxW: w }),
  }),
  quote: widget({
    label: 'Quote',
    w: 320,
    h: 96,
    wrap: true,
    props: { text: prop('A short quotation that supports the message of the page.', { para: true }), author: 'Someone, Role' },
    // Measures at w - 16 because draw starts the words 16 in, beside the bar. The 36 covers the 30
    // that draw keeps back from the height, mostly for the author, and 6 to spare.
    fit: ({ w, props: { text } }, theme) => paragraphH(text, 14, w - 16, theme) + 36,
    draw({ w, h, line, lines, text: write }, { text, author }, { muted }) {
      line(2, 6, 2, h - 6, { sw: 3 });
      lines(16, 4, w - 16, h - 30, text, { size: 14, italic: true, keepCase: true });
      write(16, h - 12, `— ${author}`, { size: 12, color: muted, maxW: w - 16 });
    },
  }),
  placeholder: widget({
    label: 'Text placeholder',
    w: 280,
    h: 64,
    props: { lines: 4, tone: choiceProp(['light', 'medium', 'dark'], { label: 'Colour', labels: ['Light', 'Medium', 'Dark'] }) },
    draw(pen, { lines, tone }, { soft, placeholder }) {
      // Taller widgets spread the bars, but the space is never less than 6: four lines at h 64
      // give 32 / 3 - 8, about 2.7, so 6 is used. A single line divides by 1 instead of 0.
      const gap = Math.max(6, (pen.h - 8 * lines) / Math.max(1, lines - 1) - 8);
      // Light and medium share one colour and differ in opacity; dark takes another colour.
      const paint = tone === 'dark' ? { fill: soft } : { fill: placeholder, opacity: tone === 'light' ? 0.55 : undefined };
      bars(pen, 0, 2, pen.w, pen.h - 4, { bar: 8, gap, ...paint });
    },
  }),
};
