/*
 * Checks that the wording of the prompts and the recognition of things in free text agree. The
 * first test runs over the real catalogue and its prompt files, so a new card or example is
 * covered without a change here. The two tables fix single phrases, including ones that must name
 * no thing.
 */
import { expect, test } from 'vitest';
import { addsTo, thingNamedIn } from '#contract/ai/named-thing.ts';
import { outputOf } from '#contract/ai/things.ts';
import type { PromptFile } from './examples.ts';
import { QZ_AITypes } from './types.ts';

const files = import.meta.glob<PromptFile>('../../../public/images/mindcove/prompts/*.json', { eager: true, import: 'default' });
/**
 * The slash before the name matters: without it `diagram` would also match `erdiagram.json`.
 */
const fileOf = (list: string) => Object.entries(files).find(([path]) => path.endsWith(`/${list}.json`))?.[1];

test('what a card or one of its examples asks for is what the card says', () => {
  // A text is said, not made.
  const cards = QZ_AITypes.flatMap(({ children }) => children).filter(({ makes }) => makes && makes !== 'text');
  const asked = cards.flatMap(({ prompt, ex, makes = 'text' }) => {
    // A card whose file is not found still puts "no filehoney" through the check instead of
    // dropping out.
    const { prompts = [], inputPrefix = 'no file' } = fileOf(ex) ?? {};
    // The card's prompt and the file's prefix are unfinished sentences, so "honey" stands in for
    // what the user would type.
    return [`${prompt}honey`, `${inputPrefix}honey`, ...prompts.map((example) => example.prompt)].map((words) => [words, outputOf(makes)]);
  });
  // Both sides go through `outputOf`, so two names with the same output count as equal. The words
  // stay in each pair so that a failure shows which phrase was misread.
  expect(asked.map(([words = '']) => [words, outputOf(thingNamedIn(words) ?? 'text')])).toEqual(asked);
});

test.each([
  ['Packing checklist for a hike', 'checklist'],
  ['please make me a weekly meal table', 'table'],
  // From the box on a new board, the quick launcher and the tools of the AI.
  ['Generate new: Create image of a lighthouse', 'image'],
  ['Generate new: Generate image of software office', 'image'],
  ['Generate image: a calm desk (photo style)', 'image'],
  ['Generate whiteboard: a school trip', 'notes'],
  ['mobile layout diagram: sign in', 'flowchart'],
  ['Write five sticky notes with ideas for our picnic', 'notes'],
  ['Add a table of prices', 'table'],
  ['Write down the notes of today', undefined],
  ['Two screens for a bike rental', undefined],
  ['A mind map about bees and a table of flowers', undefined],
  ['Make the table wider', undefined],
  ['Summarise the document', undefined],
  ['Show me the map of Prague', undefined],
  ['Add a branch about honey to the mind map', undefined],
  ['Where is the budget table?', undefined],
])('“%s” asks for: %s', (words, thing) => expect(thingNamedIn(words)).toBe(thing));

// The selection decides as much as the words: adding three notes suits a section but not a mind
// map.
test.each([
  ['Add three notes about slow reviews', 'QZ_Section', true],
  ['Fill this section with ideas for our meetings', 'QZ_Section', true],
  ['please add a branch about honey', 'QZ_MindMap_ID', true],
  ['Add three notes about honey', 'QZ_MindMap_ID', false],
  ['Add a table of prices', 'QZ_Section', false],
  ['Three notes about slow reviews', 'QZ_Section', false],
])('“%s” adds to the selected %s: %s', (words, componentType, isMeant) => {
  expect(addsTo([{ cid: 'a', componentType, componentLabel: '', canModify: true }], words)).toBe(isMeant);
});
