/*
 * Lists the text and shape kinds, each with its label, further words for it and the path of its
 * picture. The circle, ellipse and rectangle without a text are not among them, only their
 * successors with one.
 */
import { type Family, kind } from '../base/family.ts';

export default {
  order: 10,
  groups: {
    'Text and shapes': [
      kind('QZ_Text', 'Text', 'paragraph label heading title', 'M35 20v-6h26v6M48 14v28M43 42h10'),
      kind('QZ_Rectangle2', 'Rectangle', 'box square panel shape', 'M24.5 10.5h47v35h-47z'),
      kind('QZ_Circle2', 'Circle', 'round dot shape', 'M29.5 28a18.5 18.5 0 1 0 37 0a18.5 18.5 0 1 0 -37 0z'),
      kind('QZ_Ellipse2', 'Ellipse', 'oval round shape', 'M22.5 28a25.5 16.5 0 1 0 51 0a25.5 16.5 0 1 0 -51 0z'),
      kind('QZ_Rhombus', 'Rhombus', 'diamond decision shape', 'M48 8.5L72 28L48 47.5L24 28z'),
      kind('QZ_Triangle2', 'Triangle', 'arrow play corner shape', 'M48 10.5L69.5 45.5h-43z'),
    ],
  },
} satisfies Family;
