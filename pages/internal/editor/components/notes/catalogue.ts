/*
 * Offers six kinds of annotation under a single group. Each entry joins an id and a title with a
 * few extra words and the path data of its drawing. Sticky Tab alone passes a second path.
 * `satisfies` checks the whole against `Family` without widening its type.
 */
import { type Family, kind } from '../base/family.ts';

export default {
  order: 21,
  groups: {
    Annotations: [
      kind('QZ_Note2', 'Note', 'sticky paper memo', 'M29.5 9.5h37v27l-10 10h-27zM66.5 36.5h-10v10M36 19.5h24M36 26.5h16'),
      kind('QZ_StickyTab', 'Sticky Tab', 'sticker tag note', 'M22.5 18.5h51v19h-51zM36 28.5h28', 'M22 18h8v20h-8z'),
      kind('QZ_StickyStack', 'Sticky Stack', 'notes pile pad', 'M28.5 16.5h31v31h-31zM32.5 16.5v-4h31v31h-4M36.5 12.5v-4h31v31h-4'),
      kind('QZ_Callout', 'Callout', 'annotation number marker', 'M32.5 28a15.5 15.5 0 1 0 31 0a15.5 15.5 0 1 0 -31 0zM45 24l4-3v14'),
      kind(
        'QZ_ChatBubble',
        'Chat Bubble',
        'speech message',
        'M29 11.5h38q4.5 0 4.5 4.5v17q0 4.5-4.5 4.5h-24l-10 9v-9h-4q-4.5 0-4.5-4.5v-17q0-4.5 4.5-4.5z',
      ),
      kind('QZ_Banner', 'Banner', 'ribbon flag label', 'M20.5 17.5h55l-7 11l7 11h-55l7-11zM38 28.5h20'),
    ],
  },
} satisfies Family;
