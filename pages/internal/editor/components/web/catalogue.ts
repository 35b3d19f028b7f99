/*
 * Describes three kinds under one group, each by its name, title, a string of keywords and SVG
 * paths; `satisfies` checks the shape against `Family` while keeping the literal's own type.
 */
import { type Family, kind } from '../base/family.ts';

export default {
  order: 26,
  groups: {
    'Images and web': [
      {
        ...kind('QZ_Embed', 'Embed', 'web address url iframe video player', 'M20.5 10.5h55v35h-55z', 'M43 20l13 8l-13 8z'),
        isHolder: true,
        o: true,
      },
      {
        ...kind(
          'QZ_URLComp',
          'Link card',
          'web address url bookmark preview',
          'M16.5 15.5h63v25h-63zM42 24h30M42 32h20',
          'M23 22h12v12h-12z',
        ),
        o: true,
      },
      kind('QZ_BYOC', 'Custom HTML', 'code markup block tailwind', 'M36 18L25 28l11 10M60 18l11 10l-11 10M52 14l-8 28'),
    ],
  },
} satisfies Family;
