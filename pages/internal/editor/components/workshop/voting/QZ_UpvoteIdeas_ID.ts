/*
 * Draws a board on which people add ideas and vote for them, sorted by votes. The ideas are in
 * ideasJson and the votes in votesJson under the id of their idea, so sorting or renaming an idea
 * does not touch its votes. Those who may edit write an idea directly; others send a proposal,
 * which textAfter turns into an entry of the list. putIn and takeOut are the two basic steps, and
 * each registers the other as its undo. Removing an idea also takes its votes along and keeps them
 * for that undo.
 */
import type { Answered } from '#contract/ai/answers.ts';
import './voting.css';
import { html, nothing } from 'lit';
import { repeat } from 'lit/directives/repeat.js';
import { icon } from '#common/icons.ts';
import { counted } from '#common/utils/amounts.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { confirm } from '#common/widgets/questions.ts';
import type { Act, Votes } from '#contract/rooms/acts.ts';
import { readObject, tallyRules, voterId, votesOf } from '#contract/rooms/tally.ts';
import { convertPrompt, modifyPrompt } from '../../base/GeneratingToolbar.ts';
import { toolButton, withProperties } from '../../base/kind.ts';
import { takeListAnswer } from '../base/generating.ts';
import { owned } from '../base/Owned.ts';
import { action, addingField, face, Rewriting } from '../base/parts.ts';
import { getCurrentUserId, getCurrentUserName, getMemberName, getMemberProfileImage, isAnonymous } from '../base/people.ts';
import { Voting } from '../base/Voting.ts';
import { panelWith } from '../base/WidgetPanel.ts';
import { WidgetToolbar } from '../base/WidgetToolbar.ts';

/**
 * The id is what votes, rows and open text fields hold on to. The optional fields may be missing:
 * generated ideas have no submitter.
 */
interface Idea {
  readonly id: string;
  readonly text: string;
  readonly createdAt?: number;
  readonly submitterId?: string;
  readonly submitterName?: string;
}

const board = {
  text: 'Ideas',
  ideasJson: '{"ideas":[]}',
  votesJson: '',
  showSubmitter: true,
  autoHeight: true,
  esize: { width: 400, height: 200 },
};

/** Ideas that everybody adds and upvotes, the most wanted first. */
export class QZ_UpvoteIdeas_ID extends withProperties(Voting, board, owned) {
  override readonly kindTitle = 'Upvote ideas';
  readonly mergedTexts = ['ideasJson', 'votesJson'];
  readonly generating = { noun: 'Idea listing', hint: 'Prompt to generate a new idea listing' };
  protected readonly rules = tallyRules.QZ_UpvoteIdeas_ID;
  /**
   * Keyed by the idea's id, so the open field stays with its idea when votes change the order.
   */
  private readonly rewriting = new Rewriting<string>(this);

  /**
   * The text is parsed at each reading, so two readings give different objects. A method that
   * compares ideas by identity has to keep one list.
   */
  get ideas(): Idea[] {
    return readIdeas(this.ideasJson);
  }

  getSortedIdeas(): Idea[] {
    const { tally } = this;
    const count = ({ id }: Idea) => tally.get(id)?.length ?? 0;
    // More votes come first, and among equals the newer idea; one without a time counts as the
    // oldest. Votes of 1, 3, 1 at the times 30, 10, 20 give the order 10, 30, 20. Sorting in place
    // is harmless because the list is a fresh copy.
    return this.ideas.sort((one, other) => count(other) - count(one) || (other.createdAt ?? 0) - (one.createdAt ?? 0));
  }

  hasUserVotedIdea(id: string): boolean {
    // An idea without votes has no entry in the tally, and the comparison with true makes the
    // undefined a plain false.
    return this.tally.get(id)?.some((voter) => voterId(voter) === getCurrentUserId()) === true;
  }

  /**
   * Counts different voters: somebody who voted for three ideas counts once, and somebody who only
   * added ideas does not count.
   */
  getMemberCount(): number {
    return new Set(votesOf(this.tally).map(([, voter]) => voterId(voter))).size;
  }

  hasExistingIdeasOrVotes(): boolean {
    return this.ideas.length > 0 || this.tally.size > 0;
  }

  /** Gives the current user's vote, or takes it back. */
  upvoteIdea(key: string): void {
    const by = this.admit('Please login to vote', this.readOnly && 'Board is read-only');
    if (!by) return;
    // Read before the vote is sent, since afterwards it would say the opposite and the message
    // would be wrong.
    const isWithdrawn = this.hasUserVotedIdea(key);
    this.takePart('votesJson', { type: 'vote', by, key, isWithdrawn });
    display_ActionIndicator(isWithdrawn ? 'Vote removed' : 'Upvoted!');
    // row() marks each count with the id of its idea. The id is escaped because it stands inside a
    // quoted selector.
    const count = this.element.querySelector(`[data-idea="${CSS.escape(key)}"]`);
    count?.animate({ scale: [1, 1.3, 1] }, { delay: 50, duration: 400 });
  }

  addIdea(text: string): void {
    const [by, id, createdAt] = [getCurrentUserId(), guidGenerator(), Date.now()];
    // Without the right to edit, the idea goes out as a proposal, which needs a user id and a
    // board that is not read-only; otherwise nothing happens.
    if (!this.canEdit) {
      if (by && !this.readOnly) this.takePart('ideasJson', { type: 'propose', by, name: getCurrentUserName(), id, text, createdAt });
      return;
    }
    // Without a user id the spread adds nothing, and the idea is stored without a submitter.
    this.edit(() => this.putIn({ id, text, createdAt, ...(by && { submitterId: by, submitterName: getCurrentUserName() }) }));
  }

  updateIdea(id: string, text: string): void {
    // find and indexOf have to work on this one list. In a second reading indexOf would not find
    // the object, and with() would take the resulting -1 for the last idea.
    const { ideas } = this;
    const idea = ideas.find((each) => each.id === id);
    if (idea)
      this.edit(() => {
        this.ideasJson = withIdeas(this.ideasJson, ideas.with(ideas.indexOf(idea), { ...idea, text }));
      });
  }

  removeIdea(id: string): void {
    this.edit(() => this.takeOut(id));
  }

  override textAfter(name: string, text: string, act: Act): string | undefined {
    // Only proposals to the list of ideas are handled here; everything else, votes included, goes
    // to the base class.
    if (name !== 'ideasJson' || act.type !== 'propose') return super.textAfter(name, text, act);
    const ideas = readIdeas(text);
    // A proposal that arrives twice adds nothing, because its id is already in the list.
    if (ideas.some(({ id }) => id === act.id)) return text;
    this.refresh();
    return withIdeas(text, [
      ...ideas,
      { id: act.id, text: act.text, createdAt: act.createdAt, submitterId: act.by, submitterName: act.name },
    ]);
  }

  override startFocusMode(): void {
    this.render();
  }

  override stopFocusMode(): void {
    this.refresh();
  }

  get generatedContent() {
    return { title: this.text, ideas: this.ideas };
  }

  override getSaidContent(): unknown {
    return [this.text, ...this.ideas.map(({ text }) => text), this.getState()].filter(Boolean).join('\n');
  }

  override getState(): string {
    return this.standing(this.ideas.map(({ id, text }) => [id, text]));
  }

  getConvertPrompt(prompt: string, _toComp: string, toCompName: string): string {
    return convertPrompt(prompt, toCompName, 'idea listing', this.described);
  }

  getModifyPrompt(prompt: string): string {
    return modifyPrompt(prompt, 'idea listing data', this.described);
  }

  /**
   * Ideas missing from the answer are taken out together with their votes, known ones get their
   * new text, and the rest are added at the end.
   */
  sendGenText(reply: Answered, replace = false): boolean {
    return takeListAnswer(this, [reply, replace], ['generatedideas', 'ideas'], (list) => {
      const createdAt = Date.now();
      // An entry may be an object or plain text: 'Tea' becomes { id: '', text: 'Tea' }.
      const given = list.map((each) => ({ id: String(Object(each).id ?? ''), text: String(Object(each).text ?? each) }));
      // An idea that was only changed keeps its votes.
      const texts = new Map(given.map(({ id, text }) => [id, text]));
      const isKnown = ({ id }: { id: string }) => this.ideas.some((idea) => idea.id === id);
      const added = given.filter((idea) => !isKnown(idea));
      // The loop runs over the list as read at its start, so takeOut can change the stored one
      // meanwhile.
      for (const { id } of this.ideas) if (!texts.has(id)) this.takeOut(id);
      // Known ideas keep their id, time and submitter; only the text is replaced.
      this.ideasJson = withIdeas(
        this.ideasJson,
        this.ideas.map((idea) => ({ ...idea, text: texts.get(idea.id) ?? idea.text })),
      );
      // New ideas get an id of their own even if the answer gave one. All of them share one time,
      // so they rank equally until votes come.
      for (const { text } of added) this.putIn({ id: guidGenerator(), text, createdAt });
    });
  }

  /**
   * The rows show names and pictures of members, so they are drawn again when presence changes.
   */
  protected override followPresence(): void {
    this.render();
  }

  protected content(): unknown {
    const ideas = this.getSortedIdeas();
    const numbers = `${counted(votesOf(this.tally).length, 'vote')} · ${counted(this.getMemberCount(), 'member')}`;
    // The list is keyed by id, so lit moves the rows when votes change the order and does not
    // rewrite one idea's row with another's content.
    return html`${this.heading(html`<span class="widget-quiet">${numbers}</span>`)}
      ${this.readOnly && this.onPage ? nothing : addingField('Add an idea', (text) => this.addIdea(text))}
      <ul class="widget-list">${repeat(
        ideas,
        ({ id }) => id,
        (idea) => this.row(idea),
      )}</ul>
      ${ideas.length > 0 ? nothing : html`<p class="widget-empty">No ideas yet. Add the first one.</p>`}`;
  }

  private row({ id, text, createdAt, submitterId, submitterName }: Idea): unknown {
    // The name stays empty when submitters are switched off, when the idea has none or in
    // anonymous viewing; the row then shows the time alone.
    const name = this.showSubmitter && submitterId && !isAnonymous() ? getMemberName(String(submitterId), submitterName) : '';
    const { canEdit } = this;
    return html`<li class="widget-row">
      <button class="idea-vote" aria-label="Upvote ${text}" aria-pressed=${this.hasUserVotedIdea(id)} @click=${() => this.upvoteIdea(id)}>
        ${icon('chevron-up')}<b data-idea=${id}>${this.countOf(id)}</b>
      </button>
      <span class="widget-column">
        ${this.rewriting.text(id, text, 'Idea', canEdit && ((text) => this.updateIdea(id, text)))}
        <span class="widget-quiet idea-by">${name && html`${face(name, getMemberProfileImage(submitterId))}<span class="qz-clip">${name}</span>·`} ${getTimeAgo(createdAt)}</span>
      </span>
      ${canEdit ? html`<span class="widget-actions">${action('Edit idea', 'pencil', () => this.rewriting.open(id))}${action('Delete idea', 'trash', () => this.removeIdea(id))}</span>` : nothing}
    </li>`;
  }

  private get described(): string {
    return `${this.text} : ${JSON.stringify({ ideas: this.ideas })}`;
  }

  /**
   * restored holds the votes of an idea that comes back through undo; a new idea has none.
   */
  private putIn(idea: Idea, restored: Votes = []): void {
    this.share([...this.ideas, idea]);
    if (restored.length > 0) this.recount({ restored });
    // Undoing an addition removes the idea only if isHeldByOthers denies it; otherwise the idea
    // stays on the board.
    this.undoBy((widget) => widget.isHeldByOthers(idea.id, restored) || widget.takeOut(idea.id));
  }

  private takeOut(id: string): void {
    const { ideas } = this;
    const idea = ideas.find((each) => each.id === id);
    // An unknown id changes nothing and leaves no undo step behind.
    if (!idea) return;
    // Moving the votes to null takes them off the idea. What recount returns as restored is kept
    // for the undo, which puts the idea at the end of the stored list; on screen, sorting gives it
    // its place.
    const { restored } = this.recount({ moved: [[id, null]] });
    this.share(ideas.filter((each) => each.id !== id));
    this.undoBy((widget) => widget.putIn(idea, restored));
  }

  private share(ideas: readonly Idea[]): void {
    this.e2xml.addPropSingle('ideasJson', withIdeas(this.ideasJson, ideas), 'default', true);
  }
}

/**
 * Entries without a text for id and text are left out, null among them, and anything but an array
 * gives an empty list.
 */
function readIdeas(text: string): Idea[] {
  const { ideas } = readObject(text);
  return Array.isArray(ideas) ? ideas.filter((idea) => typeof idea?.id === 'string' && typeof idea.text === 'string') : [];
}

/**
 * Other fields of the stored object stay as they are; only ideas is replaced.
 */
const withIdeas = (text: string, ideas: readonly Idea[]) => JSON.stringify({ ...readObject(text), ideas });

/**
 * Every unit is rounded down: 59 minutes give '59m', 90 minutes '1h', 29 days '29d' and 365 days
 * '12mo'. A missing time gives an empty text, and one slightly in the future gives 'now', since
 * its minutes are below 1.
 */
export function getTimeAgo(timestamp?: number, now = Date.now()): string {
  if (!timestamp) return '';
  const minutes = Math.floor((now - timestamp) / 60_000);
  const days = Math.floor(minutes / 1440);
  if (minutes < 60) return minutes < 1 ? 'now' : `${minutes}m`;
  if (days < 1) return `${Math.floor(minutes / 60)}h`;
  return days < 30 ? `${days}d` : `${Math.floor(days / 30)}mo`;
}

export class QZ_UpvoteIdeas_IDQuickSettings extends WidgetToolbar<QZ_UpvoteIdeas_ID> {
  override controls() {
    return [
      this.accent(),
      this.autoSize(),
      this.toggle('Show submitter', 'showSubmitter', 'user'),
      toolButton('Reset votes', 'restore', () => this.resetVotes()),
    ];
  }

  resetVotes(): Promise<void> {
    return this.command({
      refusal: 'Only the board owner can reset votes',
      question: ['Are you sure you want to reset all votes?', 'Reset'],
      // Only the votes go; the ideas stay.
      run: (board) => board.clearVotes(),
      done: 'Votes have been reset',
    });
  }

  /**
   * An empty board without votes is replaced without a question, which undefined stands for.
   */
  protected override warnBeforeReplacing(board: QZ_UpvoteIdeas_ID): Promise<boolean> | undefined {
    if (!board.hasExistingIdeasOrVotes()) return undefined;
    const detail =
      'Generating or modifying the ideas list will replace existing ideas and reset all vote data. This action cannot be undone. Do you want to continue?';
    return confirm('Warning: Existing Data Will Be Reset', { detail, action: 'Continue', danger: true });
  }
}

export const QZ_UpvoteIdeas_IDSettings = panelWith(QZ_UpvoteIdeas_IDQuickSettings);
