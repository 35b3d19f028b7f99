/*
 * Holds the list of things that can be made against the code that makes them, so that a thing
 * without a maker fails here.
 */
import { expect, test } from 'vitest';
import { classesOf, madeNames, thingOf } from '#contract/ai/things.ts';
import { askedForThing } from '../skills/output-types.ts';
import { illustrators } from './illustrating.ts';
import { canFill, toolFor } from './writing.ts';

// `toolFor` throws when nothing answers, so calling it is the check. The other two compare with an
// empty list, which makes a failure show the names.
test('somebody makes each thing, in all its forms, and draws the pictures that are offered with it', () => {
  expect(madeNames.flatMap((name): string[] => [...classesOf(name)]).filter((comp) => !canFill(comp))).toEqual([]);
  for (const { aitype, frame } of madeNames.map(thingOf)) for (const asked of [aitype, frame?.aitype]) if (asked) toolFor(asked);
  const illustrated = madeNames.filter((name) => thingOf(name).hasPictures && name !== 'prototype').map(askedForThing);
  expect(illustrated.filter((asked) => !Object.hasOwn(illustrators, asked ?? ''))).toEqual([]);
});
