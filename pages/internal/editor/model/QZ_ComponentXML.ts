import type { Change } from '#contract/rooms/changes.ts';
import { getArrayType } from '#contract/saved-property.ts';
import { PropertyStore } from './PropertyStore.ts';
import { QZ_ChangeManager } from './QZ_ChangeManager.ts';
import type { QZ_Component } from './QZ_Component.ts';
import { type ChangeAttribute, readComponent, type Unread, writeComponent } from './saved/component-element.ts';
import { openPage } from './services.ts';
import { writeIfBrought } from './sharing/bringing.ts';
import { isMerged, withPatch } from './sharing/merge.ts';

/** "default" leaves no undo entry; the others do, also those that a replay gives. */
type UndoArgument = 'true' | 'false' | 'redo' | 'default';

/** A component that is stored in another form than it has. */
export interface StoredOtherwise {
  /** Called when the stored element was read, whose position is the corner of the box. */
  wasRead(): void;
}

/** Keeps the stored values of one component. */
export class QZ_ComponentXML extends PropertyStore {
  private unread: Unread | null = null;

  constructor(readonly component: QZ_Component & Partial<StoredOtherwise>) {
    super(component);
  }

  get current(): PropertyStore | null {
    const { eid, NAME, GENONLY } = this.component;
    const component = openPage()?.getComponentByID(eid);
    return component?.NAME === NAME && !GENONLY ? component.e2xml : null;
  }

  /** An edit of one property. With "default" it leaves no undo entry, and co-editors hear of it only with `share`. */
  addPropSingle(name: string, value: unknown, undo: UndoArgument = 'true', share = false): void {
    if (undo !== 'default') {
      QZ_ChangeManager.edit([this.component], () => this.write(name, value));
      return;
    }
    const before = this.settings.properties[name];
    this.setProperty(name, value);
    if (share) this.share(name, before);
  }

  /** Changes a list as `addPropSingle` does a value. The type of the items is read from them. @public */
  addPropArray(name: string, value: readonly unknown[], _arrayType?: string, undo?: UndoArgument, share?: boolean): void {
    this.addPropSingle(name, value, undo, share);
  }

  /** @public */
  addPropObject(name: string, value: object, undo?: UndoArgument, share?: boolean): void {
    this.addPropSingle(name, value, undo, share);
  }

  /** A text that only few components store. */
  optionalText(name: string): string {
    return String(this.settings.properties[name] ?? '');
  }

  /** An undo goes back to the empty text: co-editors cannot be told that a property is gone. */
  writeOptionalText(name: string, text: string): void {
    this.settings.properties[name] ??= '';
    this.write(name, text);
  }

  override setProperty(name: string, value: unknown): void {
    writeIfBrought(this.component);
    super.setProperty(name, value);
    if (name === 'GROUPID') this.component.onPage?.groupManager.regroup();
    // Nothing of it shows.
    if (name !== 'lacksRoom') this.component.render(name);
  }

  override share(name: string, before?: unknown): void {
    if (!this.component.GENONLY) super.share(name, before);
  }

  /** Takes over a stored element. What it lacks or has broken keeps its present value. */
  applySettings(element: Element): void {
    this.unread = readComponent(element, this.component);
    this.component.wasRead?.();
    this.component.render();
  }

  /** The component's element as text. `change` gives its attributes the values that they have elsewhere, as in a copy. */
  formXML(change?: ChangeAttribute): string {
    return writeComponent(this.component, this.unread, change);
  }

  changeOf(propName: string, before?: unknown): Change<'propSingle' | 'propArray' | 'propObject'> {
    const { eid, cid } = this.component;
    const propValue = this.settings.properties[propName];
    const named = { eid, cid, propName, ...(this.component.followEdit && { isFollowed: true }) };
    const change = { ...named, action: QZ_ChangeManager.getAction() };
    if (Array.isArray(propValue)) return { type: 'propArray', ...named, propValue, arrayType: getArrayType(propValue) };
    if (typeof propValue === 'object' && propValue) return { type: 'propObject', ...change, propValue };
    const single = { type: 'propSingle', ...change, propValue } as const;
    return isMerged(this.component, propName) ? withPatch(single, before, this.component) : single;
  }
}
