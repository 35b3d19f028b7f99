import { copyToClipBoard4 } from '#common/utils/clipboard.ts';
import type { Point } from '#common/utils/geometry.ts';
import { parsedJSON } from '#contract/plain-data.ts';
import type { Stage } from './Stage.ts';

/** The last copy of each kind of drawing, also where the system has refused to take it. */
const copied = new Map<string, string>();

/** Copies, cuts and pastes things, also into another drawing of the same kind. */
export class Clipboard<Document> {
  constructor(private readonly stage: Stage<Document>) {
    // While no text is marked, these events go to the body, whatever has the focus.
    const hear = (event: ClipboardEvent) => {
      const { activeElement } = document;
      // In the layers, what is selected there.
      if (activeElement !== stage.element && !activeElement?.matches('[data-stage] [role="tree"]')) return;
      const isUsed = event.type === 'paste' ? this.paste(event.clipboardData) : this.copy(event);
      if (!isUsed) return;
      event.preventDefault();
      event.stopPropagation();
    };
    for (const type of ['copy', 'cut', 'paste'] as const) addEventListener(type, hear, { signal: stage.lifetime, capture: true });
  }

  /** What is selected, as the drawing stores it. */
  get copies(): object | undefined {
    const { scene, work, selection } = this.stage;
    return selection.things.length > 0 ? scene.copy(work.document, selection.ids) : undefined;
  }

  /** Puts copies beside what they were made of, or with their middle at this place, and selects them. */
  insert(copies: unknown, at?: Point): void {
    const { stage } = this;
    const { selection } = stage;
    const group = selection.openGroup;
    const ids = stage.change('paste', { copies, ...(group && { group }), ...(at && { at }) });
    if (ids) selection.select(ids);
  }

  get hasCopies(): boolean {
    return copied.has(this.stage.scene.clipTag);
  }

  /** Copies for a menu, which has no clipboard event. The window keeps the copy if the system refuses it. */
  copyNow(): void {
    const text = this.keep();
    if (text) copyToClipBoard4(text).catch(() => {});
  }

  /** Pastes for a menu, at the place that it is about. */
  pasteLast(at?: Point): void {
    const { last } = this;
    if (last !== undefined) this.insert(last, at);
  }

  private get last(): unknown {
    const { clipTag } = this.stage.scene;
    return parsedJSON((copied.get(clipTag) ?? '').slice(clipTag.length));
  }

  private keep(): string | undefined {
    const { clipTag } = this.stage.scene;
    const { copies } = this;
    if (!copies) return undefined;
    const text = clipTag + JSON.stringify(copies);
    copied.set(clipTag, text);
    this.stage.work.handOver?.(copies);
    return text;
  }

  private copy({ type, clipboardData }: ClipboardEvent): boolean {
    const text = this.keep();
    if (!text) return false;
    clipboardData?.setData('text/plain', text);
    if (type === 'cut') this.stage.commands.delete();
    return true;
  }

  private paste(data: DataTransfer | null): boolean {
    const { scene, view, pointer, work, lifetime } = this.stage;
    const text = data?.getData('text/plain') ?? '';
    const isOwn = text.startsWith(scene.clipTag);
    const given = isOwn ? parsedJSON(text.slice(scene.clipTag.length)) : undefined;
    const isEmpty = text === '' && !data?.files.length;
    // A drawing that takes nothing else has its own last copy, whatever was copied elsewhere since.
    const copies = given ?? (isEmpty || !scene.pasteOther ? this.last : undefined);
    if (copies === undefined) return isOwn || (scene.pasteOther?.(data) ?? true);
    const at = scene.pastesAtPointer && pointer ? view.toDrawing(pointer) : undefined;
    const foreign = given === undefined || text === copied.get(scene.clipTag) ? undefined : work.takeOver?.(copies);
    if (foreign) void foreign.then((copies) => lifetime.aborted || this.insert(copies, at));
    else this.insert(copies, at);
    return true;
  }
}
