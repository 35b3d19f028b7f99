import type { Change } from '../../../../contract/rooms/changes.ts';
import type { QZ_Component } from '../components/base/QZ_Component.ts';
import { readComponent, type Unread, writeComponent } from './component-element.ts';
import { QZ_ChangeManager } from './QZ_ChangeManager.ts';
import type { UndoAction } from './QZ_UndoDAO.ts';
import { openPage, services } from './services.ts';
import { noteProperty } from './step.ts';
import { getArrayType, isSame } from './values.ts';

/** Keeps the stored values of one component; its fields read and write them here. */
export class QZ_ComponentXML {
  readonly settings: { readonly properties: Record<string, unknown> };
  private unread: Unread | null = null;

  constructor(readonly component: QZ_Component) {
    this.settings = { properties: { ...component.defaults } };
  }

  /** An edit of one property. With "default" it leaves no undo entry, and co-editors hear of it only with `share`. */
  addPropSingle(name: string, value: unknown, undo: 'true' | UndoAction = 'true', share = false): void {
    if (undo !== 'default') {
      QZ_ChangeManager.edit([this.component], () => this.write(name, value));
      return;
    }
    this.setProperty(name, value);
    if (share) this.share(name);
  }

  /** Like `addPropSingle`. The type of the items is read from them. */
  addPropArray(name: string, value: readonly unknown[], _arrayType?: string, undo?: 'true' | UndoAction, share?: boolean): void {
    this.addPropSingle(name, value, undo, share);
  }

  addPropObject(name: string, value: object, undo?: 'true' | UndoAction, share?: boolean): void {
    this.addPropSingle(name, value, undo, share);
  }

  /** What assigning a field does: an edit under way records it. */
  write(name: string, value: unknown): void {
    const old = this.settings.properties[name];
    if (isSame(old, value)) return;
    noteProperty(this.component, name, old);
    this.setProperty(name, value);
  }

  /** Stores a value, without an undo entry and without telling anyone. */
  setProperty(name: string, value: unknown): void {
    this.settings.properties[name] = value;
    this.component.render(name);
  }

  /** Sends co-editors the present value of a property. */
  share(name: string): void {
    const page = openPage();
    if (page && !this.component.GENONLY) services().rtc?.changeSync(this.changeOf(name), page);
  }

  /** Takes over a stored element. What it lacks or has broken keeps its present value. */
  applySettings(element: Element): void {
    this.unread = readComponent(element, this.component);
    this.component.render();
  }

  /** The component's element as text. */
  formXML(): string {
    return writeComponent(this.component, this.unread);
  }

  private changeOf(propName: string): Change<'propSingle' | 'propArray' | 'propObject'> {
    const { eid, cid } = this.component;
    const propValue = this.settings.properties[propName];
    const change = { eid, cid, propName, action: QZ_ChangeManager.getAction() };
    if (Array.isArray(propValue))
      return { type: 'propArray', eid, cid, propName, propValue, arrayType: getArrayType(propValue) ?? 'Object' };
    if (typeof propValue === 'object' && propValue) return { type: 'propObject', ...change, propValue };
    return { type: 'propSingle', ...change, propValue };
  }
}
