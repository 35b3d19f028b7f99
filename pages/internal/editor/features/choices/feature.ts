/*
 * Keeps what a viewer ticks in the viewed state of components, apart from their stored properties.
 * A click puts it there and notes the component; once the editor is no longer viewing, viewChanged
 * clears the state of those noted and draws them again.
 */
import type { QZ_Component, Viewed } from '../../model/QZ_Component.ts';
import { isWatching } from '../../window/presenting.ts';
import type { Feature } from '../Feature.ts';
import { buttonsOfSet } from './buttons-of-set.ts';

const changed = new Set<QZ_Component>();

/** Lets those who play or only look tick check boxes and choose among options. Nothing of it is stored. */
export const choices: Feature = {
  isPublic: true,
  viewerClick(component, event) {
    const chosen = isWatching() || qz_main.editorController?.CURRENTMODE ? undefined : component?.playClick?.(event);
    if (!component || !chosen) return;
    // The set includes the pressed button itself, so its own new state must be shown after this
    // loop.
    if (component.isOneOfSeveral) for (const other of buttonsOfSet(component)) show(other, { isTicked: false });
    show(component, chosen);
  },
  viewChanged(editor) {
    if (editor.isViewing) return;
    for (const component of changed) {
      component.viewed = null;
      component.render();
    }
    changed.clear();
  },
};

function show(component: QZ_Component, chosen: Viewed): void {
  changed.add(component);
  component.viewed = { ...component.viewed, ...chosen };
  component.render();
}
