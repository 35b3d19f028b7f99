import { type Family, kind } from '../base/family.ts';

export default {
  order: 11,
  groups: {
    'Text and shapes': [
      kind(
        'QZ_Icon',
        'Font icon',
        'glyph symbol star hamburger',
        'M48 11l5.3 10.8 11.9 1.7-8.6 8.4 2 11.8-10.6-5.6-10.6 5.6 2-11.8-8.6-8.4 11.9-1.7z',
      ),
    ],
  },
} satisfies Family;
