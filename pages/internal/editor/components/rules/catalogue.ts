/*
 * Lists the rules, the splitter and the bracket for the catalogue, each with a title, search words
 * and icon paths; the class names given are those of the newer variants.
 */
import { type Family, kind } from '../base/family.ts';

export default {
  order: 22,
  groups: {
    'Lines and arrows': [
      kind('QZ_VRuler2', 'Vertical Line', 'ruler rule divider separator', 'M48.5 9v38'),
      kind('QZ_HRuler2', 'Horizontal Line', 'ruler rule divider separator', 'M22 28.5h52'),
      kind('QZ_VDivider_html', 'Splitter', 'vertical divider grip', 'M43.5 9v38M53.5 9v38', 'M47 21h3v3h-3zM47 26.5h3v3h-3zM47 32h3v3h-3z'),
    ],
    Annotations: [kind('QZ_VerticalBracket_html', 'Bracket', 'brace curly', 'M55 9q-7 0-7 7v5q0 7-7 7q7 0 7 7v5q0 7 7 7')],
  },
} satisfies Family;
