import { type Family, kind } from '../base/family.ts';

export default {
  order: 21,
  groups: {
    Annotations: [
      kind('QZ_Note2', 'Note', 'sticky paper memo', 'M29.5 9.5h37v27l-10 10h-27zM66.5 36.5h-10v10M36 19.5h24M36 26.5h16'),
      kind('QZ_StickyTab', 'Sticky Tab', 'sticker tag note', 'M22.5 18.5h51v19h-51zM36 28.5h28', 'M22 18h8v20h-8z'),
      kind('QZ_StickyStack', 'Sticky Stack', 'notes pile pad', 'M28.5 16.5h31v31h-31zM32.5 16.5v-4h31v31h-4M36.5 12.5v-4h31v31h-4'),
    ],
  },
} satisfies Family;
