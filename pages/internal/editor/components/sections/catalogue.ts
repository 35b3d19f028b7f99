import { type Family, kind } from '../base/family.ts';
import { card, line } from '../base/path-data.ts';

const outline = `${card(19.5, 9.5, 57, 37)}M19.5 20.5h57${card(26.5, 26.5, 14, 14, 1)}${card(45.5, 26.5, 14, 14, 1)}`;

const steps = `${card(35.5, 8.5, 25, 10, 2)}${card(19.5, 33.5, 25, 10, 2)}${card(51.5, 33.5, 25, 10, 2)}`;
const ways = 'M48 18.5v7M32 33.5v-8h32v8';

export default {
  order: 22,
  groups: {
    Annotations: [
      { ...kind('QZ_Section', 'Section', 'frame slide area container', outline, line(25, 15, 20)), tags: ['frames'] },
      { ...kind('QZ_DiagramFrame', 'Diagram', 'AI flow chart architecture database messages', steps, ways), tags: ['frames'] },
    ],
  },
} satisfies Family;
