/*
 * Describes this family for the catalogue: two groups of kinds, each with its class name, caption,
 * search words and the paths of its picture.
 */
import { type Family, kind } from '../base/family.ts';

/**
 * A circle of radius 2 about (29, y), made of two half arcs.
 */
const bullet = (y: number) => `M27 ${y}a2 2 0 1 0 4 0a2 2 0 1 0 -4 0z`;
/**
 * A dashed box from (24.5, 12.5) to (71.5, 43.5), with its corners drawn whole.
 */
const dashes =
  'M24.5 18v-5.5H30M38 12.5h6M52 12.5h6M66 12.5h5.5V18M71.5 25v6M71.5 38v5.5H66M58 43.5h-6M44 43.5h-6M30 43.5h-5.5V38M24.5 31v-6';

export default {
  order: 23,
  groups: {
    'Text and shapes': [
      kind('QZ_Label', 'Label', 'caption heading title icon badge tag', 'M24 35l5.5-14l5.5 14M26 30.5h7M42 28.5h30'),
      kind('QZ_BulletList_html', 'Bullet list', 'items numbered points', 'M37 17h32M37 28h24M37 39h28', [17, 28, 39].map(bullet).join('')),
    ],
    Annotations: [
      kind(
        'QZ_Tooltip',
        'Tooltip',
        'hint popover bubble help',
        '',
        'M27 16h42q3 0 3 3v13q0 3-3 3h-15l-6 6l-6-6h-15q-3 0-3-3v-13q0-3 3-3zM34 24.5v2h28v-2z',
      ),
      kind('QZ_Hotspot_html', 'Hotspot', 'link click area prototype interaction', dashes, 'M43 20l13 8l-6 2l-3 6z'),
    ],
  },
} satisfies Family;
