import { display_ActionIndicator } from '#common/utils/notices.ts';
import type { Act, Votes } from '#contract/rooms/acts.ts';
import {
  choiceOf,
  ownersOwn,
  readTally,
  recount,
  type Tally,
  type TallyRules,
  tallyAfter,
  voterId,
  votesOf,
} from '#contract/rooms/tally.ts';
import { leaveInUse } from '#editor/model/undo/in-use.ts';
import type { UsedComponent } from '#editor/model/undo/QZ_PositionUndo.ts';
import { keepActs } from '../../base/taking-part.ts';
import { Owned } from './Owned.ts';
import { getCurrentUserId } from './people.ts';

type Recount = Omit<Act<'recount'>, 'type'>;

/** A widget that collects votes. A vote is nobody's undo step, and what an undo does to votes leaves newer ones alone. */
export abstract class Voting extends Owned implements UsedComponent {
  protected abstract readonly rules: TallyRules;
  abstract override readonly mergedTexts: readonly string[];

  get tally(): Tally {
    return readTally(this.tallyText, this.rules);
  }

  /** The key that the current user has voted for. */
  get choice(): string | undefined {
    return choiceOf(this.tally, getCurrentUserId());
  }

  countOf(key: string | number): number {
    return this.tally.get(String(key))?.length ?? 0;
  }

  /** What people have chosen so far, and how often. */
  protected standing(options: Iterable<readonly [key: string | number, name: string]>, chosen = 'votes'): string {
    const counts = Array.from(options, ([key, name]) => [name, this.countOf(key)] as const).filter(([, count]) => count > 0);
    return counts.length > 0 ? `${chosen}: ${counts.map(([name, count]) => `${name} ${count}`).join(', ')}` : '';
  }

  override ownInInstance(): readonly string[] {
    return [...this.mergedTexts, ...ownersOwn];
  }

  watchUse(): () => boolean {
    const known = votesOf(this.tally);
    return () => {
      const widget = (this.e2xml.current?.owner ?? this) as this;
      return [...widget.tally.keys()].some((key) => widget.isHeldByOthers(key, known));
    };
  }

  override textAfter(name: string, text: string, act: Act): string | undefined {
    return name === this.rules.name && (act.type === 'vote' || act.type === 'recount') ? tallyAfter(text, act, this.rules) : undefined;
  }

  /** Takes all votes away, inside an edit. */
  clearVotes(): void {
    this.recountUndoably({ removed: 'all' });
  }

  /** What the current user does in their own name. The service keeps it; where it does not, the board is saved at once. */
  protected takePart(name: string, act: Act<'vote' | 'propose'>): void {
    this.perform(name, act);
    keepActs(this.editor);
  }

  /** The current user's id, unless there is none or one of the refusals holds: the first of them is shown. */
  protected admit(login: string, ...refusals: (string | false)[]): string | undefined {
    const userId = getCurrentUserId();
    const refusal = userId ? refusals.find(Boolean) : login;
    if (refusal) display_ActionIndicator(refusal);
    return refusal ? undefined : userId;
  }

  /** Answers what takes it back. */
  protected recount(change: Recount): Recount {
    const act = { type: 'recount', ...change } as const;
    const { lost, regained } = recount(this.tallyText, act, this.rules);
    this.perform(this.rules.name, act);
    return { removed: regained, restored: lost };
  }

  /** Whether an undo must leave this thing, because others have voted for it since it came with the votes `known`. The user is told. */
  protected isHeldByOthers(key: string, known: Votes): boolean {
    const exempt = [getCurrentUserId(), ...known.flatMap(([each, voter]) => (each === key ? voterId(voter) : []))];
    const isHeld = this.tally.get(key)?.some((voter) => !exempt.includes(voterId(voter))) === true;
    if (isHeld) leaveInUse('Others have voted for this meanwhile, so it stays');
    return isHeld;
  }

  private recountUndoably(change: Recount): void {
    const before = this.tallyText;
    const inverse = this.recount(change);
    if (this.tallyText !== before) this.undoBy((widget) => widget.recountUndoably(inverse));
  }

  private get tallyText(): string {
    return String(Reflect.get(this, this.rules.name));
  }
}
