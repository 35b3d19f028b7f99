import './modes.css';
import { html, nothing } from 'lit';
import { focusedElement } from '#common/utils/focus.ts';
import { keyName } from '#common/utils/key-name.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { announce } from '#common/widgets/announce.ts';
import { focusCanvas } from '#common/widgets/canvas-focus.ts';
import { layerName } from '../../components/base/layers.ts';
import { isGroup, isPresent, type Owner } from '../../model/PropertyStore.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import type { EditorController } from '../EditorController.ts';
import type { EditorState } from '../EditorState.ts';
import { Mark } from '../selection/Mark.ts';
import { QZ_Selector } from '../selection/QZ_Selector.ts';
import { itemAfter } from '../selection/selection.ts';
import type { WritableEditor } from '../WritableEditor.ts';

/** The purpose of a pick. With "selectcomporgroup" a click on a member picks its group, with Ctrl the member itself. */
export type PickKind =
  | 'internallink'
  | 'internalmultilink'
  | 'selectcomporgroup'
  | 'powerup-pagepreview'
  | 'powerup-selectedcomponent'
  | 'powerup-specsmode'
  | 'artifact';

/** The user points at something on the page for a dialog or a panel that asks. */
export const pickingOperations = {
  /** What the user clicks next, also on a master page; null when the pick is given up. The selection stays as it is. */
  pickComponent(kind: PickKind, prompt = 'Pick component to navigate'): Promise<Owner | null> {
    const signal = startPick(this, kind, prompt);
    return new Promise((resolve) => {
      signal.addEventListener('abort', () => resolve(null));
      this.followChoosing(signal, kind === 'selectcomporgroup', (item) => {
        if (!item) return;
        resolve(item);
        this.disableSelectMode();
      });
    });
  },

  /** One component of the open page, or several until the user is done; null when the pick is given up. */
  pickComponents(
    kind: PickKind,
    prompt: string,
    { several, refusalOf, tools }: { several: boolean; refusalOf(item: QZ_Component, count: number): string; tools?: () => unknown },
  ): Promise<QZ_Component[] | null> {
    const chosen = new Map<QZ_Component, Mark>();
    let isDone = false;
    const finish = () => {
      isDone = true;
      this.disableSelectMode();
    };
    const done = () =>
      html`<button class="qz-btn is-main" ?disabled=${chosen.size === 0} @click=${finish}>Done${chosen.size > 0 ? ` (${chosen.size})` : ''}</button>`;
    const signal = startPick(this, kind, prompt, () => [tools?.(), several ? done() : nothing]);
    const toggle = (item: QZ_Component) => {
      chosen.get(item)?.remove();
      if (chosen.delete(item)) return;
      const mark = new Mark(this, 'is-chosen', () => item);
      mark.renderNow();
      chosen.set(item, mark);
    };
    return new Promise((resolve) => {
      signal.addEventListener('abort', () => {
        for (const mark of chosen.values()) mark.remove();
        const items = [...chosen.keys()].filter(isPresent);
        resolve(isDone && items.length > 0 ? items : null);
      });
      this.followChoosing(signal, false, (item) => {
        if (!item || isGroup(item) || item.onPage !== this.page) return;
        const refusal = chosen.has(item) ? '' : refusalOf(item, chosen.size);
        if (refusal) return display_ActionIndicator(refusal);
        toggle(item);
        if (several) this.redraw();
        else finish();
      });
    });
  },

  /** The same for a link in a document. */
  async pickForDocument(): Promise<Owner | null> {
    this.DOCMODE_SELECT = true;
    const item = await this.pickComponent('selectcomporgroup', 'Click on a component');
    this.DOCMODE_SELECT = false;
    return item;
  },

  /** The page is there for one thing, which a bar names, until `disableSelectMode()` aborts `pick.end`. */
  holdForPick(kind: PickKind, pick: NonNullable<EditorState['pick']>): void {
    this.pressing = 'pick';
    this.SELECTMODE_TYPE = kind;
    this.pick = pick;
    this.tellView();
  },

  disableSelectMode(): void {
    if (!this.SELECTMODE) return;
    this.pick?.end.abort();
    this.pressing = '';
    this.SELECTMODE_TYPE = '';
    this.pick = null;
    this.enableShortcuts();
    this.tellView();
  },

  /**
   * Marks what lies under the pointer until the signal ends. `choose` hears of each click: null for one beside all components. In a pick the
   * keys that select the next item mark it, and Enter chooses it.
   */
  followChoosing(signal: AbortSignal, takesGroups: boolean, choose: (item: Owner | null) => void): void {
    const { holder, outlines } = this.canvas;
    let mark: QZ_Selector | null = null;
    const find = (event: MouseEvent) => {
      const component = this.loadedComponentAt(event);
      const isWhole = takesGroups && !event.ctrlKey && !event.metaKey;
      return (isWhole && component?.onPage?.groupManager.withParents(component.GROUPID).at(-1)) || component;
    };
    const show = (item: Owner | null) => {
      if (item === (mark?.item ?? null)) return;
      mark?.element.remove();
      mark = item && new QZ_Selector([item]);
      if (!mark) return;
      mark.element.classList.add('is-choosing');
      mark.draw(this.SCALE);
      outlines.append(mark.element);
    };
    holder.addEventListener('pointermove', (event) => show(find(event)), { signal });
    for (const type of ['pointerleave', 'wheel']) holder.addEventListener(type, () => show(null), { signal, passive: true });
    holder.addEventListener('click', (event) => choose(find(event)), { signal });
    const items = () =>
      takesGroups ? this.shownItems : this.loadedPages.flatMap((page) => page.childComponents.data.filter(({ isShown }) => isShown));
    const press = (event: KeyboardEvent) => {
      // A field or a button keeps its keys, and so does who only inspects the page.
      if (!this.SELECTMODE || event.repeat || focusedElement()?.id !== 'qzclipboard') return;
      const at = mark?.item ?? this.selectedItems[0] ?? null;
      const step = { 'Alt+ArrowRight': 1, 'Alt+ArrowLeft': -1 }[keyName(event)];
      if (step) {
        const next = itemAfter(items(), at, step);
        if (!next) return;
        show(next);
        this.scrollToComponent(next);
        announce(layerName(next));
      } else if (event.key === 'Enter' && at) choose(at);
      else return;
      event.preventDefault();
      event.stopPropagation();
    };
    addEventListener('keydown', press, { capture: true, signal });
    holder.classList.add('is-choosing');
    signal.addEventListener('abort', () => {
      show(null);
      holder.classList.remove('is-choosing');
    });
  },

  /** The topmost component under the pointer, on the open page or on a master, whether it is locked or lies in a group. */
  loadedComponentAt(event: MouseEvent): QZ_Component | null {
    return this.loadedComponentsAt(event)[0] ?? null;
  },

  /** All of them, from the top. */
  loadedComponentsAt(event: MouseEvent): QZ_Component[] {
    const place = this.canvas.toPage(event, this.SCALE);
    const elements = [event.target as Element, ...document.elementsFromPoint(event.clientX, event.clientY)];
    return [...new Set(elements.map((element) => element.closest('.qzWFCompCls')))].flatMap((element) => {
      const page = this.loadedPages.find((page) => page.loaded && page.element.contains(element));
      const component = page?.getComponentByID(element?.id ?? '');
      return component && component.hasInkAt?.(place, 6 / this.SCALE) !== false ? component : [];
    });
  },
} satisfies ThisType<WritableEditor>;

/** Makes the page ready to be pointed at, until the signal ends. `tools` stand beside the prompt. */
function startPick(editor: EditorController, kind: PickKind, prompt: string, tools?: () => unknown): AbortSignal {
  editor.disableSelectMode();
  editor.disableCropMode();
  editor.stopEditingText();
  editor.closeCompMode();
  const end = new AbortController();
  const signal = AbortSignal.any([end.signal, editor.lifetime]);
  editor.disableShortcuts();
  editor.holdForPick(kind, { prompt, end, tools });
  addEventListener('keydown', ({ key }) => key === 'Escape' && editor.disableSelectMode(), { signal });
  focusCanvas(editor.canvas.holder);
  announce(`${prompt}. Alt with the right or left arrow goes to the next one, and Enter takes it.`);
  return signal;
}
