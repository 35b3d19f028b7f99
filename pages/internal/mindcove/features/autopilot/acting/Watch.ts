import { isTextField } from '#common/utils/focus.ts';
import { shownNotice } from '#common/widgets/notice.ts';
import type { QZ_Component } from '#editor/model/QZ_Component.ts';
import type { QZ_Page } from '#editor/model/QZ_Page.ts';
import { QZ_MetaUndo } from '#editor/model/undo/QZ_MetaUndo.ts';
import type { QZ_UndoDAO } from '#editor/model/undo/QZ_UndoDAO.ts';
import { clean, controlLabel } from '../perception/naming.ts';
import { isIgnored } from '../perception/telling.ts';
import { sleep } from './sleep.ts';

/** The page counts as still after so long without a change, and is not waited for longer than that, in milliseconds. */
const stillness = 220;
const patience = 3000;

const opened = '[popover], dialog';

/** Sees what comes of one step. */
export class Watch {
  /** The changes of the page so far. */
  count = 0;
  private last = performance.now();
  private readonly before: ReadonlySet<QZ_UndoDAO>;
  private readonly address = location.href;
  private readonly noticeBefore = shownNotice();
  private readonly heldBefore: ReturnType<Watch['held']>;
  private readonly floating = new Set(floats());
  /** What the page had recorded when the user's own hand came in between. */
  private untilUser: ReadonlySet<QZ_UndoDAO> | undefined;
  private readonly observer = new MutationObserver((changes) => {
    const own = changes.filter(({ target }) => {
      const element = target instanceof Element ? target : target.parentElement;
      return !element || !isIgnored(element);
    });
    if (own.length === 0) return;
    this.count += own.length;
    this.last = performance.now();
  });

  constructor(
    private readonly page: QZ_Page | null,
    /** What is selected, and what has the keys. */
    private readonly held: () => { readonly selection: string; readonly keys: Element },
  ) {
    this.heldBefore = held();
    this.before = new Set(page?.undo);
    const watched = { subtree: true, childList: true, attributes: true, characterData: true };
    this.observer.observe(document, watched);
    // Power-ups draw in these, and a change in there is none of the document.
    for (const { shadowRoot } of page?.element.querySelectorAll('*') ?? []) if (shadowRoot) this.observer.observe(shadowRoot, watched);
  }

  /** What is recorded from now on may be the user's. */
  userCame(): void {
    this.untilUser ??= new Set(this.page?.undo);
  }

  /** Waits until the page has taken in what was done. */
  async settle(signal: AbortSignal): Promise<void> {
    const start = performance.now();
    while (performance.now() - Math.max(this.last, start) < stillness && performance.now() - start < patience) await sleep(40, signal);
  }

  end(): void {
    this.observer.disconnect();
  }

  /** The steps that were recorded, without the user's. */
  get recorded(): readonly QZ_UndoDAO[] {
    const { before, untilUser } = this;
    return (this.page?.undo ?? []).filter((entry) => !before.has(entry) && (!untilUser || untilUser.has(entry)));
  }

  /** The components that they are about. */
  get touched(): readonly QZ_Component[] {
    return [...new Set(this.recorded.flatMap(componentsOf))];
  }

  /** What the window has told the user because of it, such as that they may not do that. */
  get notice(): string {
    const text = shownNotice();
    return text && text !== this.noticeBefore ? `the window says "${clean(text, 100)}"` : '';
  }

  /** What has come of it, in a few words; empty when that is nothing of weight. */
  outcome(nameOf: (component: QZ_Component) => string): string {
    const shown = floats().filter((float) => !this.floating.has(float));
    const gone = [...this.floating].some((float) => !floats().includes(float));
    const parts = [
      this.notice,
      this.edits(nameOf),
      this.removed(nameOf),
      shown.length > 0 && `${shown.map(floatName).join(' and ')} has opened`,
      ...this.taken(),
      gone && shown.length === 0 && 'what was open has closed',
      location.href !== this.address && 'another view shows',
    ].filter(Boolean);
    return parts.join(', ');
  }

  /** Whether it lies on the page now. */
  holds({ cid }: QZ_Component): boolean {
    return this.page?.childComponents.data.some((component) => component.cid === cid) ?? false;
  }

  /** An edit may also take something away. */
  private removed(nameOf: (component: QZ_Component) => string): string {
    const gone = this.touched.filter((component) => !this.holds(component)).map(nameOf);
    return gone.length > 0 ? `${gone.slice(0, 3).join(' and ')} ${gone.length === 1 ? 'is' : 'are'} gone` : '';
  }

  /** What is selected now, and where one can write. */
  private taken(): readonly (string | false)[] {
    const { heldBefore: before } = this;
    const { selection, keys } = this.held();
    return [
      selection !== before.selection && (selection ? `${selection} is selected` : 'nothing is selected'),
      keys !== before.keys && isTextField(keys) && `the field "${controlLabel(keys).text}" has the focus`,
    ];
  }

  /** Which edits the board has recorded; empty for none. */
  edits(nameOf: (component: QZ_Component) => string): string {
    const { recorded } = this;
    if (recorded.length === 0) return '';
    const touched = this.touched.slice(0, 3).map(nameOf);
    return `the board recorded ${recorded.length} ${recorded.length === 1 ? 'edit' : 'edits'}${touched.length > 0 ? ` to ${touched.join(', ')}` : ''}`;
  }
}

const floats = () => [...document.querySelectorAll(opened)].filter((float) => float.matches(':popover-open, :modal') && !isIgnored(float));

function floatName(float: Element): string {
  const name = clean(float.ariaLabel ?? '', 40);
  const kind = float.localName === 'dialog' ? 'dialog' : (float.role ?? 'panel');
  return name
    ? `the ${kind} "${name}"`
    : `a ${kind}${controlLabel(float).fromText && kind === 'alertdialog' ? ` that asks "${controlLabel(float).text}"` : ''}`;
}

function componentsOf(entry: QZ_UndoDAO): readonly QZ_Component[] {
  if (entry instanceof QZ_MetaUndo) return entry.metaObj.flatMap(componentsOf);
  const { obj } = entry;
  return obj && 'eid' in obj && 'NAME' in obj ? [obj] : [];
}
