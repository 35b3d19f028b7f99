/*
 * Offers the texts of the library. Plain roles such as heading or body come from one table and are
 * sized by the page's width and height together, while lists and decorated words are written out
 * singly and scale with the one length s that they are given. Both ways end in a draft made by T.
 */
import { centreAligned, type LibraryPiece, localItem, T } from './builders.ts';

interface Role {
  readonly text: string;
  /** The size of the letters, as a share of the page's width, or of the height on a wide one. */
  readonly share: number;
  readonly weight: number;
  readonly lh: number;
  /**
   * Options that are laid over the shared ones, so a role can replace the centring or the line
   * height.
   */
  readonly more?: Parameters<typeof T>[7];
}

const roles: Readonly<Record<string, Role>> = {
  heading: { text: 'Add a heading', share: 0.075, weight: 700, lh: 1.1 },
  subheading: { text: 'Add a subheading', share: 0.045, weight: 600, lh: 1.15 },
  body: { text: 'Add a little bit of body text', share: 0.028, weight: 400, lh: 1.4 },
  label: { text: 'LABEL TEXT', share: 0.022, weight: 700, lh: 1.2, more: { ls: 0.18, upper: true } },
  quote: { text: '“Make it memorable.”', share: 0.04, weight: 400, lh: 1.25, more: { italic: true, font: 'Playfair Display' } },
  display: { text: 'BIG IDEA', share: 0.13, weight: 400, lh: 0.95, more: { font: 'Anton' } },
  meme: { text: 'WHEN THE DESIGN JUST WORKS', share: 0.08, weight: 400, lh: 1.05, more: { font: 'Anton', upper: true, color: '#ffffff' } },
};

const textItem = (key: string, label: string, role: keyof typeof roles): LibraryPiece => ({
  key,
  label,
  // The later spreads win: the centring and line height first, then the role's own options, then
  // the outline.
  els({ w, h }) {
    const { text, share, weight, lh, more } = roles[role] as Role;
    // The width counts up to 1.4 times the height. A heading gets 81 on a page of 1080 by 1080,
    // and 105 on one of 2000 by 1000, where 1400 is used instead of 2000. Letters never get
    // smaller than 10.
    const size = Math.max(10, Math.round(Math.min(w, 1.4 * h) * share));
    // Grows with the letters: size 86 gets an outline of 7, and it is at least 2. For other roles
    // this is false, and spreading false adds nothing.
    const outline = role === 'meme' && { stroke: { color: '#000000', w: Math.max(2, Math.round(0.08 * size)) } };
    return [T(text, 0, 0, Math.round(0.7 * w), size, weight, undefined, { ...centreAligned, lh, ...more, ...outline })];
  },
});

export const textPieces: readonly LibraryPiece[] = [
  textItem('text-heading', 'Heading', 'heading'),
  textItem('text-subheading', 'Subheading', 'subheading'),
  textItem('text-body', 'Body text', 'body'),
  textItem('text-label', 'Label', 'label'),
  textItem('text-quote', 'Quotation', 'quote'),
  textItem('text-display', 'Display', 'display'),
  textItem('text-meme', 'Meme', 'meme'),
  localItem('text-bullets', 'Bulleted list', (s) => [
    T('Say what it is\nShow how it works\nAsk for the next step', 0, 0, 0.5 * s, 0.03 * s, 400, '#1f2937', {
      list: 'bullet',
      lh: 1.5,
      accent: '#1c7ce2',
    }),
  ]),
  localItem('text-numbers', 'Numbered list', (s) => [
    T('Choose a day\nInvite your friends\nBring something to eat', 0, 0, 0.5 * s, 0.03 * s, 500, '#1f2937', { list: 'number', lh: 1.5 }),
  ]),
  localItem('text-gradient', 'Gradient heading', (s) => {
    const stops = [
      { o: 0, c: '#7c3aed' },
      { o: 1, c: '#ec4899' },
    ];
    return [
      T('Bright ideas', 0, 0, 0.6 * s, 0.09 * s, 800, '#7c3aed', { lh: 1.05, ls: -0.02, fill: { type: 'linear', angle: 90, stops } }),
    ];
  }),
  localItem('text-highlight', 'Highlighted word', (s) => [
    T('Good ==morning==', 0, 0, 0.6 * s, 0.07 * s, 800, '#111827', { lh: 1.1, accent: '#f97316' }),
  ]),
  localItem('text-mixed', 'Mixed weights', (s) => [T('Make it **simple**', 0, 0, 0.6 * s, 0.06 * s, 300, '#111827', { lh: 1.15 })]),
];
