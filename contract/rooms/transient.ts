import type { ChangeFields } from './changes.ts';

/** Records that show something for a moment and change nothing that is stored. Sender and receiver ask the same. */
export function isTransientChange(type: keyof ChangeFields): boolean {
  return transient.has(type);
}

/** Whether a change only says where somebody points or looks. Reviewers send such changes too. */
export function isPointing(type: keyof ChangeFields): boolean {
  return pointing.includes(type);
}

/** Whether a change moves the views of the others. Only who presents sends such changes. */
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
