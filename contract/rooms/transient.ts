import type { ChangeFields } from './changes.ts';

/** Records that show something for a moment and change nothing that is stored. Sender and receiver ask the same. */
export function isTransientChange(type: keyof ChangeFields): boolean {
  return transient.has(type);
}

const transient = new Set<keyof ChangeFields>([
  'resetSelectors',
  'showCursor',
  'hideCursor',
  'chatCursor',
  'locateCursor',
  'locatedCursor',
  'presenterScroll',
  'presenterZoom',
  'updateDraw',
  'loadScripts',
]);
