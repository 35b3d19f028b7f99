import { isTextField } from '#common/utils/focus.ts';
import type { Point } from '#common/utils/geometry.ts';
import { isDialogOpen } from '#common/widgets/dialog.ts';
import type { SeenThing } from '#contract/ai/autopilot.ts';
import { displayTitleOf, kindTitleOf, writtenText } from '#editor/components/base/layers.ts';
import { uprightBox } from '#editor/model/box-around.ts';
import { isGroup } from '#editor/model/PropertyStore.ts';
import type { QZ_Component } from '#editor/model/QZ_Component.ts';
import type { BoardController } from '#mindcove/canvas/BoardController.ts';
import { closenessTo } from './closeness.ts';
import { colourWord } from './colour-word.ts';
import { isTypable } from './kinds.ts';
import { clean, controlLabel } from './naming.ts';
import { type Control, collapseNested, dedupe } from './nesting.ts';
import { scan } from './scan.ts';
import { closest, hitState, isDisabled, regionOf, stateText } from './telling.ts';

/** Something that can be worked: a component of the board, or a control of the window. */
export type Resolved = { readonly comp: QZ_Component; readonly el?: undefined } | { readonly el: Element; readonly comp?: undefined };

/** How near to a point a component counts as beside it, in board units, besides half its larger side. */
const neighbourhood = 260;
const mostNamed = 12;
const mostComponents = 60;
/** How many other controls are told while a menu, a dialog or a field is open. */
const mostBeside = 25;

/** Reads what the window offers at this moment, for whoever works it in the user's place. It changes nothing. */
export class Perception {
  /** What a control is called. */
  readonly label = controlLabel;
  private refs = new WeakMap<object, string>();
  private readonly known = new Map<string, WeakRef<Element> | string>();
  private count = 0;

  constructor(private readonly editor: BoardController) {}

  /**
   * What can be reached now. An open menu or dialog comes first, with little besides; then what the goal names, what belongs to the `last`
   * element that was worked, and what is selected.
   */
  snapshot(goal = '', last?: Element | null): SeenThing[] {
    const closeness = closenessTo(goal);
    const region = last && this.regionOf(last);
    const controls = collapseNested(dedupe(scan())).flatMap((control) => {
      const hit = hitState(control.el, control.rect);
      if (hit === 'covered' || isDisabled(control.el)) return [];
      const thing = this.tell(control);
      const isOpen = closest(control.el, '[popover], dialog') !== null || isWriting(control.el);
      const rank = closeness(`${thing.name} ${thing.says} ${thing.region}`) + (isOpen ? 10 : 0) + (thing.region === region ? 0.5 : 0);
      return [{ thing, isOpen, rank: hit === 'offscreen' ? rank - 1 : rank }];
    });
    const selected = this.selectedIds();
    const components = this.shownComponents().map((component) => {
      const thing = this.tellComponent(component);
      return { thing, isOpen: false, rank: closeness(thing.name) + (selected.has(component.eid) ? 0.5 : 0.1) };
    });
    const all = [...controls, ...components].sort((one, other) => other.rank - one.rank);
    const open = all.filter(({ isOpen }) => isOpen).length;
    return all.slice(0, open > 0 ? open + mostBeside : all.length).map(({ thing }) => thing);
  }

  /** Tells the components and controls that are called like that, and where they are, also if they do not show now. */
  find(words: string): string[] {
    const sought = words.toLowerCase();
    const controls = dedupe(scan(true)).filter((control) => control.label.text.toLowerCase().includes(sought));
    const components = this.components().filter((component) => this.nameOf(component).toLowerCase().includes(sought));
    return [
      ...components.slice(0, 6).map((component) => this.nameOf(component)),
      ...controls.slice(0, 6).map((control) => {
        const { name, says, region } = this.tell(control);
        return `"${name}" ${says} in ${region}${control.rect.width > 0 ? '' : ', which does not show now'}`;
      }),
    ];
  }

  /** The names of what was seen start anew with each run, and hold for all of it. */
  resetRefs(): void {
    this.refs = new WeakMap();
    this.known.clear();
    this.count = 0;
  }

  resolve(ref: string): Resolved | null {
    const known = this.known.get(ref);
    if (typeof known === 'string') {
      const comp = this.editor.getComponentByCId(known);
      return comp ? { comp } : null;
    }
    const el = known?.deref();
    return el?.isConnected && el.checkVisibility() ? { el } : null;
  }

  /** What something is called to the user. */
  nameFor(ref: string): string {
    const found = this.resolve(ref);
    if (!found) return 'it';
    return found.comp ? this.nameOf(found.comp) : quoted(controlLabel(found.el).text);
  }

  components(): readonly QZ_Component[] {
    return this.editor.page?.childComponents.data ?? [];
  }

  selectedIds(): ReadonlySet<string> {
    const { selectedItems } = this.editor;
    return new Set(selectedItems.flatMap((item) => (isGroup(item) ? item.components : [item])).map(({ eid }) => eid));
  }

  /** The kind of a component, and what it says. */
  nameOf(component: QZ_Component): string {
    const text = clean(displayTitleOf(component) || writtenText(component), 40);
    return text ? `${kindTitleOf(component)} "${text}"` : kindTitleOf(component);
  }

  boardToScreen({ x, y }: Readonly<Point>): Point {
    const { clientX, clientY } = this.editor.canvas.toWindow({ x, y }, this.editor.SCALE);
    return { x: clientX, y: clientY };
  }

  screenToBoard({ x, y }: Readonly<Point>): Point {
    return this.editor.canvas.toPage({ clientX: x, clientY: y }, this.editor.SCALE);
  }

  /** What lies around a point of the board. */
  near({ x, y }: Readonly<Point>): readonly QZ_Component[] {
    const isNear = (component: QZ_Component) => {
      const { x: left, y: top, width, height } = uprightBox(component);
      return Math.hypot(left + width / 2 - x, top + height / 2 - y) < neighbourhood + Math.max(width, height) / 2;
    };
    return this.components().filter(isNear).slice(0, mostNamed);
  }

  describeFocus(point: Readonly<Point>): string {
    const near = this.near(point).map((component) => this.nameOf(component));
    const place = `board point (${Math.round(point.x)},${Math.round(point.y)})`;
    return near.length > 0 ? `${place} near: ${near.join(', ')}` : `${place}, empty area`;
  }

  describeSelection(): string {
    const ids = this.selectedIds();
    const selected = this.components().filter(({ eid }) => ids.has(eid));
    const names = selected.slice(0, mostNamed).map((component) => this.nameOf(component));
    return names.length > 0 ? `the selected objects: ${names.join(', ')}` : '';
  }

  /** The component that an element belongs to. */
  private readonly componentNameAt = ({ id }: Element): string | undefined => {
    const component = id ? this.editor.getComponentById(id) : null;
    return component ? this.nameOf(component) : undefined;
  };

  regionOf(element: Element): string {
    return regionOf(element, this.componentNameAt);
  }

  private tell({ el, kind, label: { text } }: Control): SeenThing {
    const takes = kind === 'select' ? 'option' : isTypable(kind) ? 'text' : 'press';
    return {
      ref: this.refOf(el),
      takes,
      region: this.regionOf(el),
      name: colourWord(text) ?? text,
      says: `${kind}${stateText(el, kind)}`,
    };
  }

  private tellComponent(component: QZ_Component): SeenThing {
    const { x, y, width, height } = uprightBox(component);
    const box = `at ${Math.round(x)},${Math.round(y)}, ${Math.round(width)} by ${Math.round(height)}`;
    const isSelected = this.selectedIds().has(component.eid);
    const says = `${box}${isSelected ? ' {selected}' : ''}`;
    return { ref: this.refOf(component), takes: 'press', region: 'On the board', name: this.nameOf(component), says };
  }

  /** The components in the viewport. */
  private shownComponents(): readonly QZ_Component[] {
    if (isDialogOpen()) return [];
    const { left, top, right, bottom } = this.editor.canvas.holder.getBoundingClientRect();
    const [from, to] = [this.screenToBoard({ x: left, y: top }), this.screenToBoard({ x: right, y: bottom })];
    const isShown = (component: QZ_Component) => {
      const { x, y, width, height } = uprightBox(component);
      return x < to.x && y < to.y && x + width > from.x && y + height > from.y;
    };
    return this.components().filter(isShown).slice(-mostComponents);
  }

  private refOf(thing: Element | QZ_Component): string {
    const known = this.refs.get(thing);
    if (known) return known;
    const isElement = thing instanceof Element;
    const ref = `${isElement ? 'e' : 'c'}${++this.count}`;
    this.refs.set(thing, ref);
    this.known.set(ref, isElement ? new WeakRef(thing) : thing.cid);
    return ref;
  }
}

const isWriting = (element: Element) => isTextField(element) && (element.getRootNode() as Document).activeElement === element;

/** A colour also has its name. */
function quoted(text: string): string {
  const word = colourWord(text);
  return word ? `"${text}" (${word})` : `"${text}"`;
}
