/*
 * Draws a website and a recipe app in a hand-drawn look and exports both as templates. Frames,
 * pictures, buttons and inputs come from small helpers that create sketch pieces directly, while
 * headings and notes come from a kit with the same handwriting font. The website is one page with
 * fixed positions; the app passes three phone screens to screenFlow.
 */
import type { StartingTemplate } from '../index.ts';
import { bold, centredText, Kit } from '../kit.ts';
import { at, type PieceBox, type Pieces, piece, screenFlow, spreadAcross, spreadDown } from '../pieces.ts';

export default [
  {
    id: 'sketchy-magazine',
    name: 'Sketchy magazine',
    type: 'sketchy',
    pieces: magazine,
    description: 'A hand-drawn website for first talks: lead story, articles and a newsletter.',
  },
  {
    id: 'sketchy-recipes',
    name: 'Sketchy recipe app',
    type: 'sketchy',
    pieces: recipes,
    description: 'Three hand-drawn mobile screens: sign in, a list and its detail.',
  },
] satisfies StartingTemplate[];

/**
 * Needed in two ways: the kit takes it once for its own texts, but pieces made directly through
 * piece must each name it as fontType.
 */
const font = 'architectsdaughter';
const kit = new Kit({ font });
const frame = (box: PieceBox, borderRadius = 0) => piece('QZ_SketchRectangle', box, { borderRadius });
const picture = (box: PieceBox) => piece('QZ_SketchImagePlaceholder', box);
const button = (text: string, box: PieceBox) => piece('QZ_SketchButton', box, { text, fontType: font, fontSize: 16, fillColor: '#F5C542' });
const input = (text: string, box: PieceBox) => piece('QZ_SketchTextInput', box, { text, fontType: font, fontSize: 16 });

function magazine(): Pieces {
  // Articles are 256 wide and 280 apart, so three from 40 end at 856, 24 before the newsletter box
  // at 880. A fourth would lie beneath that box.
  const article = (name: string) => [
    picture([0, 0, 256, 150]),
    kit.text(name, [0, 162, 256], 20, bold),
    kit.note('5 minutes to read', [0, 192, 256], 15),
  ];
  return [
    [frame([0, 0, 1200, 750]), kit.text('The Weekly Walk', [40, 24, 340], 30, bold), input('Search', [940, 26, 220, 40])],
    at(
      440,
      34,
      spreadAcross(110, ['Cities', 'Coasts', 'Hills', 'Gear'], (name) => kit.text(name, [0, 0, 100], 18)),
    ),
    [picture([40, 104, 620, 340]), kit.text('Six days along<br>the northern coast', [700, 124, 460], 40, bold)],
    [
      kit.note('Wind, cliffs and a bakery at the end of<br>every stage. A route for beginners.', [700, 252, 460], 20),
      button('Read the story', [700, 340, 190, 48]),
    ],
    at(40, 488, spreadAcross(280, ['A city in ten bridges', 'Boots that last', 'Walking with children'], article)),
    [
      frame([880, 488, 280, 216], 12),
      kit.text('A walk every Friday', [900, 512, 240], 21, bold),
      input('Your email', [900, 568, 240, 44]),
      button('Subscribe', [900, 632, 240, 44]),
    ],
  ];
}

function recipes(): Pieces {
  // One frame, 360 wide, is used in all three screens; the step of 400 leaves 40 between them. It
  // comes first in each list, as the ground for the rest.
  const phone = frame([0, 0, 360, 760], 36);
  // Four dishes from 192 end at 192 + 3 * 116 + 96 = 636, above the button at 672; a fifth would
  // cover it.
  const dish = (name: string) => [
    picture([0, 0, 96, 96]),
    kit.text(name, [112, 16, 200], 20, bold),
    kit.note('30 minutes', [112, 48, 200], 16),
  ];
  // Ticks the first two ingredients, here the tomatoes and the onion, whatever their text, so
  // reordering the list changes which ones are ticked.
  const ingredient = (text: string, index: number) =>
    piece('QZ_SketchCheckBox', [0, 0, 280, 28], { text, selected: index < 2, fontType: font, fontSize: 18 });
  return screenFlow(400, {
    'Sign in': [
      phone,
      picture([110, 110, 140, 140]),
      kit.text('Supper', [24, 280, 312], 38, { ...bold, ...centredText }),
      input('Email', [24, 390, 312, 48]),
      input('Password', [24, 456, 312, 48]),
      button('Sign in', [24, 536, 312, 52]),
      kit.note('New here? Join us', [24, 616, 312], 16, centredText),
    ],
    'This week': [
      phone,
      kit.text('This week', [24, 56, 312], 30, bold),
      input('Find a recipe', [24, 116, 312, 48]),
      at(24, 192, spreadDown(116, ['Tomato soup', 'Green curry', 'Baked beans', 'Apple pie'], dish)),
      button('Add a recipe', [24, 672, 312, 52]),
    ],
    'Tomato soup': [
      phone,
      picture([24, 56, 312, 230]),
      kit.text('Tomato soup', [24, 306, 312], 30, bold),
      kit.note('For four · 30 minutes', [24, 350, 312], 17),
      at(24, 408, spreadDown(48, ['8 tomatoes', '1 onion', 'Garlic', 'Olive oil', 'Basil'], ingredient)),
      button('Start cooking', [24, 672, 312, 52]),
    ],
  });
}
