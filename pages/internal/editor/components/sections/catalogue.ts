import { type Family, kind } from '../base/family.ts';
import { card, line } from '../base/path-data.ts';

const outline = `${card(19.5, 9.5, 57, 37)}M19.5 20.5h57${card(26.5, 26.5, 14, 14, 1)}${card(45.5, 26.5, 14, 14, 1)}`;

export default {
  order: 22,
  groups: {
    Annotations: [{ ...kind('QZ_Section', 'Section', 'frame slide area container', outline, line(25, 15, 20)), tags: ['frames'] }],
  },
} satisfies Family;
