/*
 * Describes `QZ_ImageComp` for the group 'Images and web'; `satisfies` checks the entry against
 * `Family` without widening its type.
 */
import { type Family, kind } from '../base/family.ts';

export default {
  order: 25,
  groups: {
    'Images and web': [
      kind(
        'QZ_ImageComp',
        'Image',
        'picture photo placeholder screenshot logo avatar',
        'M22.5 9.5h51v37h-51zM22.5 40l15-14l13 12l8-7l15 13',
        'M58 19a3.5 3.5 0 1 0 7 0a3.5 3.5 0 1 0 -7 0z',
      ),
    ],
  },
} satisfies Family;
