import { getRefactoredText } from '../components/base/layers.ts';
import { type CompactComponent, type CompactLayout, compactOf } from '../model/compact-form.ts';
import type { QZ_Component } from '../model/QZ_Component.ts';
import type { QZ_Page } from '../model/QZ_Page.ts';
import { reword } from './words/looks.ts';
import { isRich } from './words/rich.ts';

/** The changes of an answer to a page, by the ids there. */
export interface NamedChanges extends CompactLayout {
  readonly removed: readonly { readonly id: string }[];
}

interface Named {
  readonly c: CompactComponent[];
  /** Takes off what is to go, inside an edit, and answers the components that the rest names. */
  remove(): ReadonlyMap<string, QZ_Component>;
}

/** Plain words take the place of those that stand there, whose looks stay. */
function withLooks(record: CompactComponent, component: QZ_Component | null): CompactComponent {
  const { text } = record;
  if (!component || !isRich(component) || typeof text !== 'string' || /<(?!br\b)/i.test(text)) return record;
  return { ...record, text: reword(component.text, getRefactoredText(text), false) };
}

/** Finds the components that an answer names. One that somebody has deleted meanwhile does not come back. */
export function namedOn(page: QZ_Page, { removed, ...layout }: NamedChanges): Named {
  const there = (id = '') => (id ? page.getComponentByCID(id) : null);
  // Connectors find what is new by such a name.
  const c = compactOf(layout)
    .filter(({ id }) => !id || id.startsWith('new ') || there(id))
    .map((record) => withLooks(record, there(record.id)));
  const remove = () => {
    for (const { id } of removed) {
      const component = there(id);
      if (!component) continue;
      page.removeComponent(component.eid);
      page.connections.removeLoose(component);
    }
    return new Map(c.flatMap(({ id }) => there(id) ?? []).map((component) => [component.cid, component]));
  };
  return { c, remove };
}
