import { focusedElement } from '#common/utils/focus.ts';
import { type Told, tellSelected } from '#common/widgets/tell-selected.ts';
import { layerId } from '../../components/base/layers.ts';
import { toldItems, toldOwner } from '../../components/base/told.ts';
import { isGroup, type Owner } from '../../model/PropertyStore.ts';
import { valuesAt } from '../../model/QZ_Component.ts';
import type { EditorController } from '../EditorController.ts';

/** Answers what tells a screen reader the selection, as long as `host` has the focus. It may be asked with every frame. */
export function teller(editor: EditorController, host: HTMLElement): () => void {
  let known: readonly unknown[] = [];
  const tell = () => {
    const { selectedItems: items, selectorResize, draggedComponents, nudge, page } = editor;
    // Where things lie is known once a drag is over.
    if (focusedElement() !== host || draggedComponents.length > 0 || nudge.isUnderWay) return;
    const [item] = items;
    const part = items.length === 1 && item && !isGroup(item) ? item.toldPart?.() : undefined;
    const state = [page, page?.undo.at(-1), valuesAt(), part?.id, ...items];
    if (state.length === known.length && state.every((each, index) => each === known[index])) return;
    known = state;
    tellSelected(host, part ?? toldSelection(items), selectorResize.selector?.element);
  };
  host.addEventListener('focusin', tell);
  // Elsewhere one reads the page itself.
  host.addEventListener('focusout', () => {
    known = [];
    tellSelected(host);
  });
  return tell;
}

function toldSelection(items: readonly Owner[]): Told | undefined {
  const [item, other] = items;
  if (!item) return undefined;
  const told = toldOwner(item);
  if (!other) return told;
  const named = items.slice(0, 10).map((each) => toldItems([each]));
  return { id: items.map(layerId).join(' '), words: `${items.length} selected: ${named.join(', ')}`, kind: 'selection' };
}
