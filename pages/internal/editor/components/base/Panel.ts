import type { QZ_Component } from './QZ_Component.ts';
import { followers } from './render-queue.ts';
import { Settings } from './Settings.ts';
import type { AnyPart } from './SettingsPart.ts';

/** Shows components and follows them: whatever changes a component, an edit, an undo or a co-editor, the panel is filled again. */
export abstract class Panel<C extends QZ_Component> extends Settings<C> {
  readonly element = Object.assign(document.createElement('div'), { id: this.eid });
  components: readonly C[] = [];
  abstract readonly parts: readonly AnyPart[];

  show(components: readonly C[]): void {
    this.components = components;
    followers.add(this);
    this.renderNow();
  }

  close(): void {
    followers.delete(this);
  }
}
