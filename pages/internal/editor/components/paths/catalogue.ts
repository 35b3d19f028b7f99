/*
 * Registers the arrow path as the one kind in the group 'Lines and arrows'.
 */
import { type Family, kind } from '../base/family.ts';

export default {
  order: 20.5,
  groups: {
    'Lines and arrows': [
      kind('QZ_ArrowPath', 'Arrow Path', 'elbow curve bend label connector', 'M24 42.5h18q6 0 6-6v-15q0-6 6-6h18M65 9.5l7 6l-7 6'),
    ],
  },
} satisfies Family;
