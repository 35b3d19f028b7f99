import type { Owner } from '../PropertyStore.ts';
import { finish, finishInTurns } from '../sharing/in-steps.ts';
import { goBackIn, isLongStep, mergeProperty, wayBackIn } from '../sharing/merge.ts';
import type { QZ_UndoDAO } from './QZ_UndoDAO.ts';

/** Restores one property of one component or group, whatever the type of its value. */
export class QZ_PropUndo implements QZ_UndoDAO {
  /** What leads back, where it is kept without the texts. */
  private back: string | undefined;

  constructor(
    readonly obj: Owner,
    readonly name: string,
    readonly val: unknown,
    /** What the step has made of a merged text: only that difference is taken back. */
    readonly written?: string,
  ) {}

  /** Of a small change to a long text only that change is kept: a hundred steps would else hold the text a hundred times. */
  keepLittle(): void {
    const { obj, name, val, written, back } = this;
    if (written === undefined || back !== undefined) return;
    const find = () => wayBackIn(obj, name, String(val), written);
    if (isLongStep(obj, name, String(val), written)) setTimeout(async () => this.keep(await finishInTurns(find())));
    else this.keep(finish(find()));
  }

  private keep(back: string | undefined): void {
    if (back !== undefined) Object.assign(this, { back, val: '', written: '' });
  }

  undoChange(): void {
    const { obj, name } = this;
    const store = obj.e2xml.current;
    store?.write(name, this.valueAfter(store.settings.properties[name]));
    if (this.back !== undefined && 'NAME' in obj) obj.followUndo?.(this.back);
  }

  private valueAfter(current: unknown): unknown {
    const { obj, name, val, written, back } = this;
    if (back !== undefined) return goBackIn(obj, name, back, String(current));
    return written === undefined ? val : mergeProperty(obj, name, written, String(val), String(current), true);
  }
}
