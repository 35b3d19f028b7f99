import { focusedElement, isTextField } from '#common/utils/focus.ts';
import type { Point } from '#common/utils/geometry.ts';
import type { Doing, PilotAction } from '#contract/ai/autopilot.ts';
import type { BoardController } from '#mindcove/canvas/BoardController.ts';
import { controlKindOf, isTypable } from '../perception/kinds.ts';
import { clean, controlLabel } from '../perception/naming.ts';
import type { Perception } from '../perception/Perception.ts';
import { isIgnored, liesIn, parentOf, topmostAt } from '../perception/telling.ts';
import type { SecondCursor } from '../SecondCursor.ts';
import { doDefault } from './defaults.ts';
import { drag, drawStroke } from './dragging.ts';
import { hitAt, keyEvent, type MouseOptions, mouse } from './events.ts';
import { type Combination, parseCombo } from './keys.ts';
import { sleep } from './sleep.ts';
import { focusElement, nativeSetValue, typeInto } from './typing.ts';
import { handOverFile } from './uploading.ts';

interface Target extends Point {
  readonly el?: Element;
}

/** The distance from its edge, in pixels, within which the board scrolls before something is done there. */
const edge = 10;

/** The places of an element that are tried in turn, as shares of its width and height. */
const places = [
  [0.5, 0.5],
  [0.3, 0.5],
  [0.7, 0.5],
  [0.5, 0.3],
  [0.5, 0.7],
  [0.15, 0.5],
  [0.85, 0.5],
] as const;

/** Works the page as a user would, with events that the page cannot tell from real ones. */
export class Actuator {
  /** What the last synthetic copy or cut has put there. */
  private clipboard = new DataTransfer();
  /** What has the keys of the autopilot, also while the user writes elsewhere. */
  private focused: Element | null = null;

  constructor(
    private readonly editor: BoardController,
    private readonly perception: Perception,
    private readonly cursor: SecondCursor,
    private readonly files: ReadonlyMap<string, File>,
  ) {}

  /** Answers what is to be told of it besides what changes. */
  async perform(action: PilotAction, signal: AbortSignal): Promise<string> {
    const work = this.ways[action.do] as ((action: PilotAction, signal: AbortSignal) => Promise<unknown>) | undefined;
    const said = await work?.(action, signal);
    this.focused = this.keyTarget();
    return typeof said === 'string' ? said : '';
  }

  private readonly ways: { readonly [Kind in PilotAction['do']]?: (action: Doing<Kind>, signal: AbortSignal) => Promise<unknown> } = {
    click: ({ ref }) => this.click(this.target(ref)),
    dblclick: async ({ ref }) => {
      const at = this.target(ref);
      await this.click(at);
      await this.click(at, { detail: 2 });
      mouse('dblclick', at.x, at.y, { detail: 2 });
    },
    rightclick: async ({ ref }) => {
      const at = this.target(ref);
      await this.cursor.moveTo(at);
      await this.press(at.x, at.y, { button: 2 });
      mouse('contextmenu', at.x, at.y, { button: 2 });
    },
    hover: async ({ ref }) => {
      const at = this.target(ref);
      await this.cursor.moveTo(at);
      this.hover(at.x, at.y);
    },
    type: async ({ ref, text, enter }) => {
      const at = this.target(ref);
      await this.click(at);
      const field = this.fieldAt(at);
      await typeInto(field, text, !field.isContentEditable);
      if (enter) this.pressKey('Enter', field);
    },
    key: async ({ keys }) => {
      if (this.removesNothing(keys)) throw new Error('nothing is selected yet; click what is meant first');
      this.pressKey(keys);
    },
    drag: async ({ from, to }, signal) => {
      // Either may scroll the board: both are looked for again.
      this.target(to, false);
      const start = this.target(from);
      await drag(this.cursor, start, this.placeOf(to), signal);
    },
    click_board: async (spot) => {
      const at = this.boardPoint(spot);
      const control = controlAt(at);
      // Whether the user is asked before a press depends on what is pressed.
      if (control) throw new Error(`"${clean(controlLabel(control).text, 60)}" lies there; press that itself if it is meant`);
      await this.click(at);
    },
    draw: async ({ points }, signal) => {
      const [first, ...others] = points;
      if (!first) return;
      // The first point may scroll the board, so the others are found after it.
      const start = this.boardPoint(first);
      await drawStroke(this.cursor, [start, ...others.map((point) => this.perception.boardToScreen(point))], signal);
    },
    scroll: async ({ to }) => this.scroll(to),
    select: ({ ref, option }) => this.select(ref, option),
    upload: ({ ref, file }) => this.uploadFile(ref, file),
    find: async ({ text }) => this.perception.find(text).join('; ') || `nothing is called "${text}"`,
    wait: () => sleep(1000),
  };

  /** Finds the place of something, after scrolling to it. What lies over it is no reason against a place where something is dropped. */
  target(spec: string | Readonly<Point>, isPressed = true): Target {
    if (typeof spec !== 'string') return this.boardPoint(spec);
    const found = this.perception.resolve(spec);
    if (!found) throw new Error(`ref ${spec} is not on screen any more; look again`);
    if (found.comp) {
      const { x, y, width, height, eid } = found.comp;
      const middle = this.boardPoint({ x: x + width / 2, y: y + height / 2 });
      const el = document.getElementById(eid);
      return el ? { ...this.pointOn(el, (at) => !controlAt(at)), el } : middle;
    }
    const { coveredBy, ...at } = this.pointOn(found.el);
    if (isPressed && coveredBy && !isIgnored(coveredBy))
      throw new Error(`that control is covered by "${clean(controlLabel(coveredBy).text, 60)}"; close or move it first`);
    return { ...at, el: found.el };
  }

  /** Finds the place of something without scrolling to it. */
  private placeOf(spec: string | Readonly<Point>): Point {
    if (typeof spec !== 'string') return this.perception.boardToScreen(spec);
    const found = this.perception.resolve(spec);
    const element = found?.el ?? document.getElementById(found?.comp?.eid ?? '');
    return element ? middleOf(element) : this.target(spec, false);
  }

  /** A place where a press reaches the element, if possible one that `suits`. */
  pointOn(element: Element, suits: (at: Point) => boolean = () => true): Point & { readonly coveredBy?: Element } {
    const { x, y } = middleOf(element);
    if (x < 0 || y < 0 || x > innerWidth || y > innerHeight)
      element.scrollIntoView({ block: 'center', inline: 'center', behavior: 'instant' });
    const box = element.getBoundingClientRect();
    const tried = places.map(([across, down]) => ({ x: box.x + box.width * across, y: box.y + box.height * down }));
    const free = tried.find((at) => {
      const top = topmostAt(at.x, at.y);
      return top && (liesIn(top, element) || liesIn(element, top)) && suits(at);
    });
    if (free) return free;
    const middle = middleOf(element);
    const coveredBy = topmostAt(middle.x, middle.y);
    return { ...middle, ...(coveredBy && { coveredBy }) };
  }

  /** The place in the window of a point of the board, after scrolling when it lies near the edge or beyond. */
  boardPoint(point: Readonly<Point>): Point {
    const { holder } = this.editor.canvas;
    const { left, top, right, bottom, width, height } = holder.getBoundingClientRect();
    const at = this.perception.boardToScreen(point);
    const isInside = at.x >= left + edge && at.x <= right - edge && at.y >= top + edge && at.y <= bottom - edge;
    if (isInside) return at;
    holder.scrollBy({ left: at.x - left - width / 2, top: at.y - top - height / 2, behavior: 'instant' });
    return this.perception.boardToScreen(point);
  }

  private async click(at: Target, { detail = 1 }: MouseOptions = {}): Promise<void> {
    await this.cursor.moveTo(at);
    const pressed = await this.press(at.x, at.y, { detail });
    const { el } = hitAt(at.x, at.y);
    // As in a browser: what lay under the press and under its end.
    let clicked: Element | null = pressed;
    while (clicked && !liesIn(el, clicked)) clicked = parentOf(clicked);
    mouse('click', at.x, at.y, { detail, ...(clicked?.ownerDocument === document && { el: clicked }) });
  }

  private hover(x: number, y: number): void {
    for (const type of ['pointermove', 'mousemove', 'pointerover', 'mouseover']) mouse(type, x, y);
  }

  async press(x: number, y: number, { button = 0, detail = 0 }: MouseOptions = {}): Promise<Element> {
    this.hover(x, y);
    const buttons = button === 2 ? 2 : 1;
    const { el: pressed } = mouse('pointerdown', x, y, { button, buttons, detail });
    const { el: receiver, isKept } = mouse('mousedown', x, y, { button, buttons, detail });
    const focusable = !isKept && focusableAt(receiver);
    if (focusable) focusElement(focusable);
    await sleep(30);
    for (const type of ['pointerup', 'mouseup']) mouse(type, x, y, { button, detail });
    return pressed;
  }

  /** Answers the keys that were read. */
  pressKey(combo: string, element?: Element): Combination {
    const read = parseCombo(combo);
    const { key, code, mods, printable, codeName } = read;
    const target = element ?? this.keyTarget();
    if (isIgnored(focusedElement() ?? document.body)) focusElement(target);
    const extra = { code: codeName };
    const goesOn = keyEvent('keydown', target, key, code, mods, extra);
    if (goesOn) this.clipboardFor(read, target);
    const isTyped = goesOn && (printable || key === 'Enter') && !mods.ctrl && !mods.meta;
    const isFree = isTyped ? keyEvent('keypress', target, key, code, mods, extra) : goesOn;
    if (isFree) doDefault(target, read);
    keyEvent('keyup', target, key, code, mods, extra);
    return read;
  }

  /** The key that deletes what is selected, while nothing is. */
  removesNothing(keys: string): boolean {
    const target = this.keyTarget();
    const isOnBoard = target === document.body || liesIn(target, this.editor.canvas.holder);
    const isRemoval = ['Delete', 'Backspace'].includes(parseCombo(keys).key);
    return isRemoval && isOnBoard && !isTextField(target) && this.perception.selectedIds().size === 0;
  }

  /** A real key of copy, cut or paste also sends an event of the clipboard. */
  private clipboardFor({ key, mods }: Combination, target: Element): void {
    const type = { c: 'copy', x: 'cut', v: 'paste' }[key.toLowerCase()];
    if (!type || mods.alt || !(mods.ctrl || mods.meta)) return;
    if (type !== 'paste') this.clipboard = new DataTransfer();
    const event = new ClipboardEvent(type, { bubbles: true, cancelable: true, clipboardData: this.clipboard });
    target.dispatchEvent(event);
  }

  /** The element that gets the keys: the one with the focus, unless the user writes in the chat. */
  keyTarget(): Element {
    const focused = focusedElement();
    if (focused && focused !== document.body && !isIgnored(focused)) return focused;
    if (this.focused?.isConnected) return this.focused;
    return document.getElementById('qzclipboard') ?? document.body;
  }

  /** The field that was meant, or the one that a press has opened in its place. */
  private fieldAt({ el }: Target): HTMLElement {
    const isField = (one: Element | null): one is HTMLElement =>
      one instanceof HTMLElement && (one.isContentEditable || one.matches('input, textarea'));
    const focused = this.keyTarget();
    const field = [el ?? null, focused, el?.querySelector('input, textarea, [contenteditable]') ?? null].find(isField);
    if (!field) throw new Error('no text can be written there');
    return field;
  }

  private scroll(to: Doing<'scroll'>['to']): void {
    const { holder } = this.editor.canvas;
    const way = { up: { x: 0, y: -0.7 }, down: { x: 0, y: 0.7 }, left: { x: -0.7, y: 0 }, right: { x: 0.7, y: 0 } }[to];
    let target: Element = holder;
    for (let one: Element | null = this.keyTarget(); one; one = parentOf(one)) {
      if (one.scrollHeight > one.clientHeight + 1 && /auto|scroll/.test(getComputedStyle(one).overflowY)) {
        target = one;
        break;
      }
    }
    target.scrollBy({ left: way.x * target.clientWidth, top: way.y * target.clientHeight, behavior: 'smooth' });
  }

  private async select(ref: string, option: string): Promise<void> {
    const at = this.target(ref);
    const list = at.el as HTMLSelectElement;
    const named = [...list.options].find(({ text, value }) =>
      [text.trim(), value].some((name) => name.toLowerCase() === option.trim().toLowerCase()),
    );
    if (!named) throw new Error(`it has no option "${option}"`);
    await this.cursor.moveTo(at);
    focusElement(list);
    nativeSetValue(list, named.value);
    for (const type of ['input', 'change']) list.dispatchEvent(new Event(type, { bubbles: true }));
  }

  private async uploadFile(ref: string, name: string): Promise<void> {
    const file = this.files.get(name);
    if (!file) throw new Error(`there is no file "${name}"`);
    const at = this.target(ref);
    if (!(await handOverFile(at.el ?? document.body, file, () => this.click(at)))) throw new Error('nothing there has asked for a file');
  }
}

function middleOf(element: Element): Point {
  const { x, y, width, height } = element.getBoundingClientRect();
  return { x: x + width / 2, y: y + height / 2 };
}

/** What a press there would do something with besides writing in it. */
function controlAt({ x, y }: Point): Element | undefined {
  for (let one = topmostAt(x, y); one; one = parentOf(one)) {
    const kind = controlKindOf(one, getComputedStyle(one), 'pointer');
    // The board can be pressed itself.
    if (kind && kind !== 'clickable' && !isTypable(kind)) return one;
  }
  return undefined;
}

function focusableAt(element: Element): Element | null {
  for (let one: Element | null = element; one; one = parentOf(one)) {
    if ((one as HTMLElement).tabIndex >= 0 || (one instanceof HTMLElement && one.isContentEditable)) return one;
    if (one.hasAttribute('tabindex')) return one;
  }
  return null;
}
