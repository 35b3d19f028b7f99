import { vi } from 'vitest';
import type { Enterable } from '../powerups/base/Enterable.ts';

/** A power-up without an editor, a page or a drawing: for its keys, its document, and what the AI is told and answers. */
export function powerUpAlone<Kind extends Enterable>(powerUp: Kind, values: Partial<Kind> = {}, mayWorkInside = true): Kind {
  const quiet = { checkLoaded() {}, updateFullSettings() {}, updateQuickSettings() {} };
  const editorController = { rights: { mayWorkInside }, selectedItems: [], ...quiet };
  vi.stubGlobal('qz_main', { editorController });
  return Object.assign(powerUp, values);
}
