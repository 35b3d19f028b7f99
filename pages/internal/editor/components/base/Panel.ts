import type { EditorController } from '../../canvas/EditorController.ts';
import { isGroup, type Owner } from '../../model/PropertyStore.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { type Follower, followers, type Redrawable } from '../../model/render-queue.ts';
import { layerId } from './layers.ts';
import { leaveKeysToText } from './leave-keys.ts';
import { Settings } from './Settings.ts';
import type { AnyPart } from './SettingsPart.ts';

/** Shows what is selected and follows it: whatever changes a component, an edit, an undo or a co-editor, the panel is filled again. */
export abstract class Panel<C extends QZ_Component> extends Settings<C> implements Follower {
  /** The selected components and groups. */
  items: readonly Owner[] = [];
  /** The selected components without those in groups: a group only moves and grows as a whole. */
  components: readonly C[] = [];
  /** All components that the selection moves. */
  members: readonly QZ_Component[] = [];
  abstract readonly parts: readonly AnyPart[];

  constructor(
    editor: EditorController,
    readonly element: HTMLElement = document.createElement('div'),
  ) {
    super(editor);
    element.addEventListener('mousedown', leaveKeysToText);
  }

  /** A group is not drawn when it changes, but its page or the window is. */
  get followed(): readonly Redrawable[] {
    const { page, view } = this.editor;
    return this.items.some(isGroup) ? [...this.members, page, view].filter((drawn) => drawn !== null) : this.members;
  }

  show(items: readonly Owner[]): void {
    this.element.id = this.eid;
    // What is cut off in a field here is offered for no other component.
    this.element.dataset.about = items.length === 1 && items[0] ? layerId(items[0]) : '';
    // What is known of a list of thousands stays with it. A group may have other members by now.
    const isKnown = items.length === this.items.length && items.every((item, index) => item === this.items[index] && !isGroup(item));
    if (!isKnown) {
      // The toolbar and the panel are filled with the same list, and what one finds out about thousands goes for the other.
      const hasGroups = items.some(isGroup);
      this.items = items;
      this.components = (hasGroups ? items.filter((item) => !isGroup(item)) : items) as readonly unknown[] as readonly C[];
      this.members = hasGroups ? items.flatMap((item) => (isGroup(item) ? item.manager.componentsOf([item]) : item)) : this.components;
    }
    followers.add(this);
    this.renderNow();
  }

  /** A kind may leave out a part that its own controls make needless. */
  protected shows(part: AnyPart): boolean {
    return part.isNeeded;
  }

  close(): void {
    followers.delete(this);
  }
}
