import type { Owner } from '../PropertyStore.ts';
import { finish, finishInTurns, type InSteps } from '../sharing/in-steps.ts';
import { goingBackIn, isLongStep, mergeProperty, wayBackIn } from '../sharing/merge.ts';
import type { QZ_UndoDAO } from './QZ_UndoDAO.ts';

/** Restores one property of one component or group, whatever the type of its value. */
export class QZ_PropUndo implements QZ_UndoDAO {
  /** What leads back, where it is kept without the texts. */
  private back: string | undefined;
  private isLong = false;
  /** The text that it leads back to, from that which stood there when this was worked out. */
  private found: { readonly from: unknown; readonly to: string } | undefined;

  constructor(
    readonly obj: Owner,
    readonly name: string,
    public val: unknown,
    /** What the step has made of a merged text: only that difference is taken back. */
    readonly written?: string,
  ) {}

  /** Of a small change to a long text only that change is kept: a hundred steps would else hold the text a hundred times. */
  keepLittle(): void {
    const { obj, name, val, written, back } = this;
    if (written === undefined || back !== undefined) return;
    const find = () => wayBackIn(obj, name, String(val), written);
    this.isLong = isLongStep(obj, name, String(val), written);
    if (this.isLong) setTimeout(async () => this.keep(await finishInTurns(find())));
    else this.keep(finish(find()));
  }

  private keep(back: string | undefined): void {
    if (back !== undefined) Object.assign(this, { back, val: '', written: '' });
  }

  /** Works out ahead what it leads back to, where very much of a long text has changed; nothing for all others. */
  get ahead(): InSteps<void> | undefined {
    const { back, isLong } = this;
    return back === undefined || !isLong ? undefined : this.find(back);
  }

  private *find(back: string): InSteps<void> {
    const { obj, name } = this;
    const from = obj.e2xml.current?.settings.properties[name];
    this.found = { from, to: yield* goingBackIn(obj, name, back, String(from)) };
  }

  undoChange(): void {
    const { obj, name } = this;
    const store = obj.e2xml.current;
    store?.write(name, this.valueAfter(store.settings.properties[name]));
    this.found = undefined;
    if (this.back !== undefined && 'NAME' in obj) obj.followUndo?.(this.back);
  }

  private valueAfter(current: unknown): unknown {
    const { obj, name, val, written, back, found } = this;
    if (found && found.from === current) return found.to;
    if (back !== undefined) return finish(goingBackIn(obj, name, back, String(current)));
    return written === undefined ? val : mergeProperty(obj, name, written, String(val), String(current), true);
  }
}
