import type { Page } from 'playwright';
import type { Family } from '#editor/components/base/family.ts';
import web from '#editor/components/web/catalogue.ts';
import workshop from '#editor/components/workshop/catalogue.ts';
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

/** Kinds without a document that have fields of their own. */
export const widgets = [workshop, web].flatMap(({ groups }: Family) => Object.values(groups).flatMap((kinds) => kinds.map(({ n }) => n)));

/**
 * Goes inside the component of this kind, as a double click does, and puts one there first, also in the place of one on which a button is
 * gone. Others go, so that the window stays quick.
 */
const inside = (kind: string) => ({
  name: kind,
  go: (page: Page, isAnew: boolean) =>
    page.evaluate(
      async ({ kind, isAnew }) => {
        const editor = qz_main.editorController;
        const all = [...(editor?.page?.childComponents.data ?? [])];
        const own = isAnew ? undefined : all.find((each) => each.NAME === kind);
        if (!own && all.length > 0) editor?.editManager.deleteComponent(all as never);
        const item = own ?? (await editor?.createComponent(kind, 200, 200));
        if (!editor || !item) return;
        editor.selectItems([item as never]);
        editor.scrollToComponent(item as never);
        editor.editText();
        finder.component = String(item.eid);
        const { inside } = editor;
        finder.isInside = (name) => {
          const isAlone = editor.selectedItems.length === 1 && editor.selectedItems[0] === item;
          // What fills the window covers the bars and panels.
          return name === kind && isAlone && editor.inside === inside && !editor.focusComp && !document.fullscreenElement;
        };
      },
      { kind, isAnew },
    ),
});

/** Writes into all that these kinds have, on a board, and answers what was lost. */
export const walkKinds = (kinds: readonly string[]): Promise<string[]> => walkEditor('mindcove', ...kinds.map((kind) => [inside(kind)]));
