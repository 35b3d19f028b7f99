import type { Page } from 'playwright';
import type { Family } from '#editor/components/base/family.ts';
import powerups from '#editor/powerups/catalogue.ts';
import { walkEditor } from './walk-editor.ts';

const { groups } = powerups as Family;

/** Each has a file of its own, so that they run side by side. */
const inTurns = {
  plans: ['Planning', 'Grid and charts', 'Simulation'],
  drawings: ['Design', 'Screens', 'Plans', 'Diagrams'],
} as const;

/** A group that nobody has put into a turn is in the last one. */
export function powerupsOf(turn: keyof typeof inTurns | 'others'): string[] {
  const known: readonly string[] = Object.values(inTurns).flat();
  const isIn = (group: string) => (turn === 'others' ? !known.includes(group) : (inTurns[turn] as readonly string[]).includes(group));
  return Object.entries(groups).flatMap(([group, kinds]) => (isIn(group) ? kinds.map(({ n }) => n) : []));
}

/** Goes inside the component of this kind, as a double click does, and puts one there first. Others go, so that the window stays quick. */
const inside = (kind: string) => ({
  name: kind,
  go: (page: Page) =>
    page.evaluate(async (kind) => {
      const editor = qz_main.editorController;
      const all = [...(editor?.page?.childComponents.data ?? [])];
      const own = all.find((each) => each.NAME === kind);
      if (!own && all.length > 0) editor?.editManager.deleteComponent(all as never);
      const item = own ?? (await editor?.createComponent(kind, 200, 200));
      if (!editor || !item) return;
      editor.selectItems([item as never]);
      editor.scrollToComponent(item as never);
      editor.editText();
      finder.component = String(item.eid);
      await finder.rest();
    }, kind),
});

/** Writes into all that these kinds have, on a board, and answers what was lost. */
export const walkKinds = (kinds: readonly string[]): Promise<string[]> => walkEditor('mindcove', 2, ...kinds.map((kind) => [inside(kind)]));
