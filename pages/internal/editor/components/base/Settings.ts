import { nothing } from 'lit';
import { guidGenerator } from '#common/utils/ids.ts';
import type { Property } from '#common/widgets/controls.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import type { Owner } from '../../model/PropertyStore.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import { type QZ_Component, valuesAt } from '../../model/QZ_Component.ts';
import type { Redrawable } from '../../model/render-queue.ts';
import { isSame } from '../../model/values.ts';
import { assignVisibly } from './assign-visibly.ts';
import { areMany, editLetters } from './edit-letters.ts';
import { growToText, isOfLook } from './fitting-size.ts';
import { fillRows } from './rows.ts';

type Values<C extends QZ_Component> = C['defaults'];
type EntryOf<List> = List extends readonly (infer Entry)[] ? Entry : NonNullable<List>;

/** The panel or toolbar that holds a part, as far as the part uses it. */
export interface SettingsHolder<C extends QZ_Component> extends Redrawable {
  readonly editor: EditorController;
  readonly components: readonly C[];
  /** What is selected, groups too. */
  readonly items?: readonly Owner[];
  /** What stands beside the size of the letters for this kind alone. */
  fontTools?(): unknown;
}

/** Controls that edit properties of components: a panel, a toolbar, or a part of both. */
export abstract class Settings<C extends QZ_Component> implements SettingsHolder<C> {
  readonly eid = guidGenerator();
  /** Sections of one name are open or closed together, in every panel. */
  readonly NAME: string = this.constructor.name.replace('QZ_', '');
  abstract readonly components: readonly C[];

  constructor(readonly editor: EditorController) {}

  /** The own controls; `false` leaves one out. */
  controls(): unknown[] {
    return [];
  }

  /** The own controls as they are drawn: what is left out keeps its place, so that the others stay the same elements. */
  get content(): unknown[] {
    return this.controls().map((control) => control || nothing);
  }

  /** Lets `assign` change every component. All that it changes is one undo step, and co-editors hear of it. */
  edit(assign: (component: C) => void): void {
    this.editor.stopEditingText();
    QZ_ChangeManager.edit(this.components, assign);
  }

  /** Shows what `edit` would do while a slider or picker still moves. */
  preview(assign: (component: C) => void): void {
    QZ_ChangeManager.preview(this.components, assign);
  }

  abstract renderNow(): void;

  /** One component of each selected kind: which properties there are, and what the kind says of itself, goes for all of them. */
  protected get kinds(): readonly C[] {
    return byKind(this.components).flatMap(([component]) => component ?? []);
  }

  /** Whether a selected component has the property, and its kind does not hide the control for it. */
  protected has(name: keyof Values<C>): boolean {
    return this.kinds.some((kind) => name in kind && !this.hides(kind, name as string));
  }

  private hides({ hiddenControls, ownControls }: C, name: string): boolean {
    return hiddenControls?.includes(name) || (ownControls?.includes(name) && byKind(this.components).length === 1) || false;
  }

  /** The value that the components share; if they differ, that of the last one that has the property. */
  protected value<Name extends keyof Values<C>>(...names: Name[]): Values<C>[Name] | undefined {
    const component = this.components.findLast((component) => names.some((name) => Reflect.get(component, name) !== undefined));
    return component?.[names.find((name) => name in component) as never];
  }

  /** Connects a control with a property. Of a mixed selection, only components that have it take part. */
  protected property<Name extends keyof Values<C>>(name: Name): Property<NonNullable<Values<C>[Name]>> {
    return this.connect(
      [name],
      () => this.common([name], (value) => value),
      (value) => value,
    );
  }

  /**
   * Connects a control with one entry of a list, or with all; other entries stay as each component has them. Components that
   * keep a single value in place of the list take part in "all". Of several names, each component's first one counts.
   */
  protected entry<Name extends keyof Values<C>>(names: Name | Name[], index: number | 'all'): Property<EntryOf<Values<C>[Name]>> {
    const all = [names].flat() as Name[];
    const change = (value: unknown, old: unknown) => {
      if (!Array.isArray(old)) return index === 'all' ? value : old;
      return index === 'all' ? old.map(() => value) : old.with(index, value);
    };
    const shown = (value: unknown) => (Array.isArray(value) ? value[index === 'all' ? 0 : index] : value);
    return this.connect<EntryOf<Values<C>[Name]>>(all, () => this.common(all, shown, index), change);
  }

  /** The controls of a fill by the beginning of its properties' names: `this.fillControls('Knob', 'button')`. */
  protected fillControls(label: string, prefix: string): unknown[] {
    const [list, single, type, alpha] = ['Colors', 'Color', 'Type', 'Alpha'].map((ending) => prefix + ending) as [
      never,
      never,
      never,
      never,
    ];
    const entry = (index: number) => this.entry(index ? list : [list, single], index) as Property<unknown> as Property<string>;
    const colors = [entry(0), entry(1)] as const;
    // The order of the last component's colours is turned round, and all selected ones take it.
    const exchange = () => this.property(list).write((this.value(list) as string[] | undefined)?.toReversed() as never);
    const controls = fillRows(label, {
      type: this.property(type) as never,
      colors,
      exchange,
      alpha: this.has(alpha) && (this.property(alpha) as never),
    });
    return controls.map((control) => control || nothing);
  }

  /** What a control shows: nothing where the components differ. A switch stands as the last one has it, and one press evens all. */
  private common<Value>(
    names: (keyof Values<C>)[],
    shown: (value: unknown) => unknown,
    index: number | 'all' | '' = '',
  ): Value | undefined {
    const last = shown(this.value(...names)) ?? undefined;
    if (typeof last === 'boolean' || this.components.length < 2) return last as Value;
    const nameIn = (kind: C) => (names as string[]).find((name) => name in kind && !this.hides(kind, name));
    const differs = (components: readonly C[]) => {
      const [first] = components as [C];
      const name = nameIn(first);
      if (name === undefined) return false;
      const isStored = name in first.defaults;
      let former: unknown = last;
      for (const { [name]: value } of (isStored ? storedOf(components) : components) as readonly Stored[]) {
        // Of thousands, nearly all have the very value of the one before.
        if (value !== former && !isSame(shown(value), last)) return true;
        former = value;
      }
      return false;
    };
    const isOneValue = this.known(`${names.join()} ${index}`, () => !byKind(this.components).some(differs));
    return isOneValue ? (last as Value) : undefined;
  }

  /** What thousands have in common is found out once for all parts, until one has another value: a drag leaves that as it is. */
  protected known<Found>(what: string, find: () => Found): Found {
    return knownOf(this.components, what, find);
  }

  /** The values of the components that have this property. */
  protected storedWith(name: string): readonly Stored[] {
    return byKind(this.components).flatMap((components) => (components[0] && name in components[0] ? storedOf(components) : []));
  }

  private connect<Value>(
    names: PropertyKey[],
    read: () => Value | undefined,
    change: (value: Value, old: unknown) => unknown,
  ): Property<Value> {
    // Among several kinds, one that hides a control may mean something else by its property.
    const isMixed = names.some((name) => this.has(name as never));
    const assign = (value: Value, grows: boolean) => (component: C) => {
      const name = (names as string[]).find((name) => name in component && !(isMixed && this.hides(component, name)));
      if (name) assignVisibly(component, name, change(value, Reflect.get(component, name)));
      if (grows) growToText(component, name ?? '');
    };
    const write = (value: Value) => {
      if ((names as string[]).every(isOfLook)) {
        this.edit(assign(value, false));
        return;
      }
      this.editor.stopEditingText();
      void editLetters(this.components, assign(value, true));
    };
    const stored = () => {
      QZ_ChangeManager.endPreview();
      return read();
    };
    // While a slider still moves, many do not get the room that they need with each step.
    const preview = (value: Value) => this.preview(assign(value, !areMany(this.components)));
    return { value: read(), write, preview, stored };
  }
}

const knownLists = new WeakMap<object, { readonly at: number; readonly found: Map<string, unknown> }>();

function knownOf<Found>(components: object, what: string, find: () => Found): Found {
  let known = knownLists.get(components);
  if (known?.at !== valuesAt()) {
    known = { at: valuesAt(), found: new Map() };
    knownLists.set(components, known);
  }
  if (!known.found.has(what)) known.found.set(what, find());
  return known.found.get(what) as Found;
}

type Stored = Readonly<Record<string, unknown>>;

/** The values of each. With thousands, the way to them through the components takes several times as long as to compare them. */
const storedOf = (components: readonly QZ_Component[]): readonly Stored[] =>
  knownOf(components, 'stored', () => components.map(({ e2xml }) => e2xml.settings.properties));

/** What was sorted, as each control asks for it. */
const sorted = new WeakMap<object, readonly object[][]>();

function byKind<C extends object>(components: readonly C[]): readonly C[][] {
  const known = sorted.get(components);
  if (known) return known as readonly C[][];
  const kinds = new Map<unknown, C[]>();
  for (const component of components) {
    const same = kinds.get(component.constructor);
    if (same) same.push(component);
    else kinds.set(component.constructor, [component]);
  }
  const all = [...kinds.values()];
  sorted.set(components, all);
  return all;
}
