import type { WindowAction } from '#contract/ai/hands.ts';

const subjects: readonly (readonly [WindowAction, RegExp])[] = [
  ['gotoLayers', /\blayers?\b/i],
  ['startMeeting', /\b(?:meetings?|video calls?|screen share|share my screen)\b/i],
  ['gotoTeamchat', /\b(?:team chat|chat with|message my)\b/i],
  ['gotoView', /\b(?:view mode|preview|play mode|look like for others)\b/i],
  ['copyComponent', /\bcopy\b/i],
  ['pasteComponent', /\bpaste\b/i],
];

/** What the window can do at once for somebody who asks how something is done there. */
export const actionsFor = (words: string): WindowAction[] =>
  /\b(?:how (?:do|can|to)|where (?:is|are|do|can))\b/i.test(words)
    ? subjects.flatMap(([action, pattern]) => (pattern.test(words) ? action : [])).slice(0, 2)
    : [];
