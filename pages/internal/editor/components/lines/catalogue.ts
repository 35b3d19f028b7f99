/*
 * Lists the line and arrow kinds as plain data: each entry has a kind name, a title, extra words
 * and path data for its picture, and `satisfies` checks the whole against `Family`.
 */
import { type Family, kind } from '../base/family.ts';

export default {
  order: 20,
  groups: {
    'Lines and arrows': [
      kind('QZ_Line2', 'Line', 'stroke straight', 'M28 43L68 13'),
      kind('QZ_Arrowa', 'Arrow Pointer', 'straight direction', 'M28 43L68 13M57 14L68 13L64 23'),
      kind('QZ_Arrow2', 'Two-way Arrow', 'straight heads', 'M30 28h36', 'M22 28l9-5v10zM74 28l-9-5v10z'),
      kind('QZ_CurvedArrow', 'Curved Arrow', 'bow bend', 'M28 44Q28 16 68 16M61 10l7 6l-7 6'),
      kind('QZ_Dimension', 'Dimension', 'measure distance', 'M24.5 28.5h47M24.5 21v15M71.5 21v15'),
    ],
  },
} satisfies Family;
