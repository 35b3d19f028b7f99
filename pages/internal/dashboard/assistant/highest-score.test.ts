/*
 * Pins how checkHighestScoreType weighs packs against articles, down to a tie and empty lists.
 */
import { expect, test } from 'vitest';
import { checkHighestScoreType } from './highest-score.ts';

const scored = (...scores: number[]) => scores.map((score) => ({ id: '', name: '', score }));

// In the first row 0.5 sets the bar to 0.6, which 0.55 does not pass, so the article at 0.65 wins.
test.each([
  [[0.5, 0.55], [0.65], 'articles'],
  [[0.5, 0.55], [0.6], 'uipacks'],
  [[0.5, 0.7], [0.75], 'uipacks'],
  [[], [], 'articles'],
  [[0], [0], 'articles'],
])('packs of %j and articles of %j are about %s', (packs, articles, type) => {
  expect(checkHighestScoreType({ uipacks: scored(...packs), relevantArticles: scored(...articles) })).toBe(type);
});
