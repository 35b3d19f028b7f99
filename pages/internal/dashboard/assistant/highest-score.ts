import type { AssistantReply } from '#contract/ai/assistant.ts';

/** Decides whether an answer is rather about UI packs or about articles. Packs win unless an article is clearly better. */
export function checkHighestScoreType({ uipacks = [], relevantArticles = [] }: AssistantReply): 'uipacks' | 'articles' {
  let best = 0;
  for (const { score } of uipacks) if (score > best) best = score + 0.1;
  const hasPack = best > 0;
  return hasPack && relevantArticles.every(({ score }) => score <= best) ? 'uipacks' : 'articles';
}
