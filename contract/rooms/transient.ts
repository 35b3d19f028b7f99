import type { ChangeFields } from './changes.ts';

/** Records that show something for a moment and change nothing that is stored. Sender and receiver ask the same. */
export function isTransientChange(type: keyof ChangeFields): boolean {
  return transient.has(type);
}

/** Those of them that only say where somebody points or looks: reviewers send them too. */
export function isPointing(type: keyof ChangeFields): boolean {
  return pointing.includes(type);
}

/** Those that move the views of the others: only who presents sends them. */
export const isPresenting = (type: keyof ChangeFields): boolean => type === 'presenterScroll' || type === 'presenterZoom';

const pointing: (keyof ChangeFields)[] = ['showCursor', 'hideCursor', 'chatCursor', 'locateCursor', 'locatedCursor'];

const transient = new Set<keyof ChangeFields>([
  'resetSelectors',
  ...pointing,
  'presenterScroll',
  'presenterZoom',
  'updateDraw',
  'loadScripts',
]);
